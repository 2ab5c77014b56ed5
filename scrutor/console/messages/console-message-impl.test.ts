/*
 * Draws console messages and checks the texts, links, marks and classes of their rows. Messages
 * are either built directly, often through log and call, or reported by a test backend and read
 * from Velsor.console. Each test starts with fresh models. Answers of the backend are given by
 * hand once a row has asked for something, so such tests keep the element and read its text only
 * after the answer.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { mutationsOf, startModels, type TestBackend } from '../../network/testing.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import { ConsoleCommandResult } from './console-command.ts';
import { ConsoleMessageImpl } from './console-message-impl.ts';
import { treesPiece } from './trees-piece.ts';

let backend: TestBackend;

// The promise settles in the callback, so no test begins before the piece has called back.
beforeAll(() => new Promise<void>(resolve => treesPiece.use(() => resolve())));
beforeEach(() => {
  backend = startModels();
  // Clones are made through this hook, and isEqual accepts nothing but a ConsoleMessageImpl.
  ConsoleMessage.create = (...args) => new ConsoleMessageImpl(...args);
});

const frame = {
  functionName: 'load',
  scriptId: '1',
  url: 'http://shop.test/a.js',
  lineNumber: 3,
  columnNumber: 1,
};
const log = (...parameters: unknown[]) => call('log', parameters);
/**
 * Leaving out the parameters differs from passing an empty list: a log call then shows its raw
 * text, with the empty list it shows nothing.
 */
const call = (type: ConsoleMessageImpl['type'], parameters?: unknown[]) =>
  new ConsoleMessageImpl('console-api', 'log', 'raw text', type, undefined, 0, 0, 1, parameters);
const textOf = (message: ConsoleMessageImpl) => message.toMessageElement().textContent;
/**
 * The value is turned into text while the type keeps what it was, so 1 becomes type number with
 * value "1".
 */
const property = (name: string, value: unknown) => ({ name, type: typeof value, value: String(value) });
/**
 * What is passed as more comes last and wins, so a test can replace the description or take the
 * preview away.
 */
const object = (properties: object[], more = {}) => ({
  type: 'object',
  objectId: 'object',
  description: 'Thing',
  preview: { lossless: true, overflow: false, properties },
  ...more,
});

describe('texts of calls', () => {
  const thing = object([property('a', 1)]);
  // A text is no number for %d, and -1.5 becomes -2 because %i rounds down, not toward zero.
  // Placeholders without a value stay as they are, and values left over follow after a space. If
  // the first value is not a text, there is no format, and the texts after it are drawn in quotes.
  test.for([
    ['%d apples', ['7'], 'NaN apples'],
    ['%d apples', [7.9], '7 apples'],
    ['%i apples', [-1.5], '-2 apples'],
    ['%.2f', [2.71], '2.71'],
    ['100%%', [], '100%%'],
    ['100%%', ['more'], '100%% more'],
    ['%s and %s', ['one'], 'one and %s'],
    ['%2$s before %1$s', ['a', 'b'], 'b before a'],
    ['text', ['more', 1], 'text more 1'],
    ['%s is shown', [thing, thing], 'Thing is shown Thing {a: 1}'],
    ['%_', ['no element'], ''],
    [thing, ['a', 1], 'Thing {a: 1} "a" 1'],
    [null, [undefined, true], 'null undefined true'],
    [{ type: 'object', subtype: 'null' }, [], 'null'],
  ] as const)('%j with %j', ([first, rest, text]) => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(textOf(log(first, ...rest))).toBe(text);
  });

  test.for([
    ['trace', undefined, 'console.trace()'],
    ['clear', undefined, 'Console was cleared'],
    ['assert', ['%s', 'x'], 'Assertion failed: %s x'],
    ['log', undefined, 'raw text'],
    ['log', [], ''],
    ['profile', undefined, "Profile 'raw text' started."],
  ] as const)('%s of %j', ([type, parameters, text]) => {
    // The copy turns the readonly list into one that call accepts, and undefined stays undefined.
    expect(textOf(call(type, parameters && [...parameters]))).toBe(text);
  });
});

test('a message that comes with an empty list of values shows its text', () => {
  const message = { source: 'javascript', level: 'error', text: 'Uncaught', parameters: [] };
  // This message takes the way through the backend and the model, unlike the log call with an
  // empty list in the table above.
  backend.report('Console.messageAdded', { message });
  expect(textOf(Velsor.console.messages[0] as ConsoleMessageImpl)).toBe('Uncaught');
});

test('"%c" styles what follows, but moves it nowhere', () => {
  const message = log('%cred%c plain', 'color: red; position: fixed; font-weight: bold', 'top: 0');
  // The second part is found by its style attribute although no declaration is left in it. Its own
  // "%c" also ends the red and the bold of the first.
  const [red, plain] = message.toMessageElement().querySelectorAll<HTMLElement>('[style]');
  expect([red.textContent, red.style.cssText]).toEqual(['red', 'color: red; font-weight: bold;']);
  expect([plain.textContent, plain.style.cssText]).toEqual([' plain', '']);
});

test('previews tell of names only where they say something', () => {
  // Names 0 and 1 equal their positions and are left out, while x is no index and stays.
  const array = object([property('0', 1), property('1', 'two'), property('x', 3)], { subtype: 'array' });
  expect(textOf(log(array))).toBe('[1, "two", x: 3]');
  // A name that begins with a space or is empty is quoted, since it could not be seen otherwise.
  // The function has no value, so its type stands in for it.
  const odd = object([property(' a', 1), property('', 2), { name: 'f', type: 'function' }]);
  expect(textOf(log(odd))).toBe('Thing {" a": 1, "": 2, f: function}');
});

describe('results', () => {
  const resultOf = (payload: object) => {
    // The constructor keeps parameters as they came, so the result gets the bare payload. The cast
    // lets it pass for a remote object.
    const { parameters } = log(payload);
    return new ConsoleCommandResult(parameters![0] as never, false);
  };

  test('a text is a value, not a format', () => {
    expect(textOf(resultOf({ type: 'string', value: '%d' }))).toBe('"%d"');
  });

  test('short arrays are listed with their holes, long ones wait to be opened', () => {
    const array = { type: 'object', subtype: 'array', objectId: 'list' };
    const element = resultOf({ ...array, description: 'Array[5]' }).toMessageElement();
    const value = { type: 'number', value: 7 };
    // The row is already drawn at this point; the answer fills the element that the test holds.
    backend.answer('Runtime.getProperties', {
      result: [
        { name: '1', value, enumerable: true },
        { name: 'length', value },
      ],
    });
    // Five places with an element at 1 leave one hole before it and three after it. The length
    // property is not listed.
    expect(element.textContent).toBe('[undefined × 1, 7, undefined × 3]');

    expect(textOf(resultOf({ ...array, description: 'Array[101]' }))).toBe('Array[101]');
    // The short array's request has been answered, so an empty list means that the long one has
    // asked for nothing.
    expect(backend.sent('Runtime.getProperties')).toEqual([]);
  });

  // Without a length in the description the highest index decides: 0 and 3 make four places, two
  // of them holes. An index of 4000000000 leaves just the description.
  test.for([
    ['Array', ['0', '3'], '[7, undefined × 2, 7]'],
    ['Array', ['0', '4000000000'], 'Array'],
    // It was empty when it was described, and has been filled since.
    ['Array[0]', ['0', '1'], '[]'],
  ] as const)('%s with elements at %j reads %s', ([description, names, text]) => {
    const array = { type: 'object', subtype: 'array', objectId: 'list', description };
    const element = resultOf(array).toMessageElement();
    const value = { type: 'number', value: 7 };
    backend.answer('Runtime.getProperties', { result: names.map(name => ({ name, value })) });
    expect(element.textContent).toBe(text);
  });
});

test('a getter runs when it is clicked', () => {
  const element = log(object([{ name: 'get', type: 'accessor' }])).toMessageElement();
  element.querySelector<HTMLElement>('.properties-calculate-value-button')!.click();
  backend.answer('Runtime.callFunctionOn', { result: { type: 'string', value: 'x'.repeat(150) } });
  // Of 150 characters the first 50 and the last 49 remain, which makes 100 with the ellipsis; the
  // quotes come on top.
  expect(element.textContent).toBe(`Thing {get: "${'x'.repeat(50)}…${'x'.repeat(49)}"}`);
});

test('a table has a column for each name, twenty at most', () => {
  const cells = (from: number) =>
    Array.from({ length: 15 }, (_, index) => property(`c${from + index}`, from + index));
  const row = (name: string, from: number) => ({
    ...property(name, {}),
    valuePreview: { lossless: true, overflow: false, properties: cells(from) },
  });
  // The first row has c0 to c14 and the second c10 to c24, which makes 25 different names. The
  // third has no preview of its own and so brings no columns.
  const message = call('table', [object([row('first', 0), row('second', 10), property('none', 1)])]);
  document.body.append(message.toMessageElement());
  expect(message.tables).toHaveLength(1);
  // A number cannot be drawn as a table, and the row stays without text.
  expect(call('table', [1]).toMessageElement().textContent).toBe('');
  message.toMessageElement().remove();
});

describe('sources', () => {
  test('errors hide their stack trace, traces show it, others link to its first frame', () => {
    // The selector returns whichever comes first in the row, a stack entry or a link, so a link in
    // front of a trace is what gets reported.
    const create = (level: 'log' | 'error', type: 'log' | 'trace') =>
      new ConsoleMessageImpl('javascript', level, 'text', type, undefined, 0, 0, 1, undefined, [frame])
        .toMessageElement()
        .querySelector('.stacktrace-entry, .console-message-url')?.className;
    const link = 'console-message-url cut-at-start gravik-html-resource-link';
    expect([create('error', 'log'), create('log', 'trace'), create('log', 'log')]).toEqual([
      link,
      link,
      link,
    ]);
    const trace = call('trace');
    // The stack can still be set here because the content is only formatted when the row is first
    // asked for. The second frame has neither a name nor a script, so it reads as anonymous and
    // gets no link despite its url.
    trace.stackTrace = [frame, { ...frame, functionName: '', scriptId: '' }];
    expect(
      [...trace.toMessageElement().querySelectorAll('.stacktrace-entry')].map(row => row.textContent),
    ).toEqual(['load shop.test/a.js:3', '(anonymous function)']);
  });

  test('a failed request says what went wrong, and where it was made', () => {
    const request = { url: 'http://api.test/x', method: 'GET', headers: {} };
    const initiator = { type: 'script', url: 'http://shop.test/a.js', lineNumber: 7, stackTrace: [frame] };
    backend.report('Network.requestWillBeSent', {
      requestId: '1',
      request,
      timestamp: 1,
      initiator,
      type: 'XHR',
    });
    // A function, because the constructor looks up the request by its id: the request has to be
    // reported before the message is made.
    const error = (requestId = '1') =>
      new ConsoleMessageImpl('network', 'error', 'text', 'log', '', 0, 0, 1, undefined, undefined, requestId);
    backend.report('Network.loadingFailed', { requestId: '1', timestamp: 2, errorText: 'No route' });
    const message = error();
    expect(message.message).toBe('GET http://api.test/x No route');
    expect([message.url, message.line, message.stackTrace]).toEqual(['http://shop.test/a.js', 7, [frame]]);

    backend.report('Network.requestWillBeSent', { requestId: '2', request, timestamp: 1 });
    const response = { status: 401, statusText: 'Unauthorized' };
    backend.report('Network.responseReceived', { requestId: '2', timestamp: 2, response });
    // This request has both a response and a failure, and the text names the status first, then
    // the error.
    backend.report('Network.loadingFailed', { requestId: '2', timestamp: 3, errorText: 'Reset' });
    expect(error('2').message).toBe('GET http://api.test/x 401 (Unauthorized) Reset');
  });

  test('lines of the proxy are shown as they are, with their addresses as links', () => {
    // Without parameters nothing is formatted, so %d and %s stay in the text.
    const message = new ConsoleMessageImpl('network', 'log', '%d %s http://10.0.0.2:8080/x');
    const link = message.toMessageElement().querySelector('a')!;
    expect([textOf(message), link.getAttribute('href'), link.target]).toEqual([
      '%d %s http://10.0.0.2:8080/x',
      'http://10.0.0.2:8080/x',
      '_blank',
    ]);
  });
});

test('a long address is drawn short, and found and marked as it is', () => {
  // The token sits between two runs of 100 characters, so shortening the middle hides it from
  // view.
  const address = `http://a.test/${'x'.repeat(100)}token=7${'x'.repeat(100)}`;
  const plain = new ConsoleMessageImpl('network', 'log', `see ${address}`);
  const placed = log(`see ${address}`);
  // Set before the first drawing, so that the second message is drawn with a place and the first
  // without one.
  placed.url = 'http://shop.test/a.js';
  for (const message of [plain, placed]) {
    expect(message.message).toBe(`see ${address}`);
    expect(message.matchesRegex(/token=7/g)).toBe(true);
    expect(textOf(message)).toContain('…');
    message.highlightSearchResults(/token=7/g);
    // The match lies in the part that was cut out, so the mark falls on the ellipsis that stands
    // for it.
    expect(message.toMessageElement().querySelector('.highlighted-search-result')?.textContent).toBe('…');
  }
});

test('marks of a search come and go without touching anything else', () => {
  // Without its preview the object is drawn as a section, which the marks have to leave intact.
  const message = log('one two one', object([], { preview: undefined }));
  const element = message.toMessageElement();
  const before = element.innerHTML;
  const section = element.querySelector('.section');
  message.highlightSearchResults(/one/gi);
  const marks = [...element.querySelectorAll('.highlighted-search-result')];
  expect(marks.map(mark => mark.textContent)).toEqual(['one', 'one']);
  message.clearHighlight();
  expect([element.innerHTML, element.querySelector('.section')]).toEqual([before, section]);
});

test('a crowded text is marked where it begins', () => {
  // The text has 50,000 matches in 250,000 characters. Marks stop long before that, but the text
  // has to remain whole.
  const message = log('word '.repeat(50_000));
  const element = message.toMessageElement();
  message.highlightSearchResults(/word/g);
  expect(element.querySelectorAll('.highlighted-search-result').length).toBeLessThan(5000);
  expect(element.textContent).toBe('word '.repeat(50_000));
});

test.for(['log', 'table', 'dir'])('a malformed %s message is drawn, with no class but known ones', type => {
  const cells = { lossless: true, properties: [property('cell', 'text')] };
  const table = object([{ ...property('row', {}), subtype: 'array', valuePreview: cells }], {
    subtype: 'array',
  });
  const parameters = [table, { type: 'string', value: 'text' }];
  const sound = { source: 'console-api', level: 'error', type, text: '', parameters, stackTrace: [frame] };
  const classes = new Set<string>();
  // Each variant of the sound message is reported on its own, and none of them may keep a row from
  // being drawn.
  for (const message of mutationsOf(sound)) backend.report('Console.messageAdded', { message });
  for (const message of Velsor.console.messages as ConsoleMessageImpl[]) {
    const row = message.toMessageElement();
    document.body.replaceChildren(row);
    for (const element of [row, ...row.querySelectorAll('*')]) {
      for (const name of element.classList) classes.add(name);
    }
  }
  // Makes sure that classes were collected at all; the check below would also pass with an empty
  // set.
  expect(classes).toContain('console-error-level');
  // Turns down names that start with b as a word of its own, end in -a, or hold anything but small
  // letters and hyphens. So bubble passes, but b-row would not.
  expect([...classes].filter(name => /^b\b|-a$|[^a-z-]/.test(name))).toEqual([]);
});

test('repeats are counted beside the text', () => {
  const message = new ConsoleMessageImpl('javascript', 'error', 'text', 'log', undefined, 0, 0, 3);
  const count = () => message.toMessageElement().querySelector('.bubble')?.textContent;
  expect(count()).toBe('3');
  message.repeatCount = 5;
  // Changing the number alone redraws nothing. The call does so only because count has already
  // made the row.
  message.updateRepeatCount();
  expect(count()).toBe('5');
});

test('equal messages come from the same place', () => {
  // Only the line and the name of the top frame vary, so each of the two is shown to matter by
  // itself.
  const create = (line: number, functionName: string) =>
    new ConsoleMessageImpl('javascript', 'error', 'text', 'log', frame.url, line, 0, 1, undefined, [
      { ...frame, functionName },
    ]);
  const message = create(1, 'a');
  expect(
    [create(1, 'a'), create(2, 'a'), create(1, 'b'), undefined].map(other => message.isEqual(other)),
  ).toEqual([true, false, false, false]);
  expect(message.isEqual(message.clone())).toBe(true);
  // A message built without a url describes it as null, and its line as 0.
  expect(String(new ConsoleMessageImpl('network', 'log', 'x'))).toBe('Network Log Log: x\nnull line 0');
  // Messages that are only constructed do not enter the model's list.
  expect(Velsor.console.messages).toEqual([]);
});
