/*
 * Drives the property tree through its rendered rows and compares their text. The objects come in
 * three ways: local JSON values, real JavaScript objects behind a TestRuntime, which answers at
 * once, and bare payloads, for which the test itself hands out or withholds the replies. With
 * payloads the order of replies matters, because one load can take several requests and a later
 * step is asked for only after an earlier answer. Small helpers open a section in the document,
 * find a row by the beginning of its text and type into its value.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startDOMModel } from '../dom/testing.ts';
import { longestWait } from '../foundation/edit-queue.ts';
import { Velsor } from '../foundation/velsor.ts';
import { mutationsOf, startModels, TestBackend } from '../network/testing.ts';
import type { ObjectHandle } from '../runtime/objects/object-handle.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { RuntimeModel } from '../runtime/runtime-model.ts';
import { TestRuntime } from '../runtime/testing.ts';
import type { TreeElement } from '../ui/tree/tree-element.ts';
import type { TreeNode } from '../ui/tree/tree-node.ts';
import { ObjectPropertiesSection } from './object-property-tree.ts';
import { createValueElement } from './property-row.ts';

/**
 * The section goes into the document because the editing tests look at the focused element and the
 * selection, which need connected nodes. skipProto is set before expand, since expanding reads the
 * properties and builds the rows under that setting.
 */
function open(object: ObjectHandle): ObjectPropertiesSection {
  const section = new ObjectPropertiesSection(object, object.description);
  section.skipProto = true;
  document.body.replaceChildren(section.element);
  section.expand();
  return section;
}

const openLocal = (value: unknown) => open(RemoteObject.fromLocalObject(value));
const texts = (node: TreeNode) => node.children.map(({ listItemElement }) => listItemElement!.textContent);
const rowsOf = (section: ObjectPropertiesSection) => texts(section.propertiesTreeOutline);

/**
 * The first row whose text starts with the name wins, so `[id2000` is enough to find `[id2000 …
 * id2001]`. When nothing matches, the result is undefined in spite of the declared type, and the
 * check for a removed row relies on that.
 */
function row(section: ObjectPropertiesSection, name: string): TreeElement {
  const isNamed = ({ listItemElement }: TreeElement) => listItemElement!.textContent.startsWith(name);
  return section.propertiesTreeOutline.children.find(isNamed)!;
}

test('a JSON value is listed by name, each row with its value in short', () => {
  // Digits in names compare as numbers, so 1a comes before 2 and 2 before 10. The empty name and
  // those with a space or a line feed are shown in quotes, the others bare.
  const section = openLocal({
    '10': 1n,
    '2': null,
    '1a': true,
    b: 'two\nlines',
    B: [1, 2],
    '': '',
    ' x': { y: 1 },
    'line\nfeed': [],
  });
  expect(rowsOf(section)).toEqual([
    '"": ""',
    '1a: true',
    '2: null',
    '10: 1',
    '" x": {y:1}',
    'B: [1, 2]',
    'b: "two↵lines"',
    '"line↵feed": []',
  ]);
  // The two are ' x' and B. The empty array and the primitive values have nothing to open.
  expect(section.propertiesTreeOutline.children.filter(({ hasChildren }) => hasChildren)).toHaveLength(2);
  expect(rowsOf(openLocal({}))).toEqual(['No Properties']);
});

test('a long array opens in buckets, which read their elements when they are opened', () => {
  // 10,001 elements are one more than the big bucket holds, so index 10000 stands beside it as a
  // plain row. The bucket splits into 100 smaller ones of 100 each; the last begins at 9900, which
  // makes its fourth row 9903.
  const section = openLocal({ list: Array.from({ length: 10_001 }, (_, index) => ({ index })) });
  const list = row(section, 'list');
  list.expand();
  expect(texts(list)).toEqual(['[0 … 9999]', '10000: {index:10000}']);
  const [bucket] = list.children;
  bucket.expand();
  expect(texts(bucket)).toHaveLength(100);
  bucket.children[99].expand();
  expect(texts(bucket.children[99])).toHaveLength(100);
  expect(texts(bucket.children[99])[3]).toBe('9903: {index:9903}');
});

test('a JSON object with thousands of members opens in groups', () => {
  const section = openLocal(Object.fromEntries(Array.from({ length: 2002 }, (_, id) => [`id${id}`, { id }])));
  expect(rowsOf(section)).toEqual(['[id0 … id999]', '[id1000 … id1999]', '[id2000 … id2001]']);
  const group = row(section, '[id2000');
  // Opening a group a second time must not append its members again: there are still two rows
  // afterwards.
  group.expand();
  group.collapse();
  group.expand();
  expect(texts(group)).toEqual(['id2000: {id:2000}', 'id2001: {id:2001}']);
  group.children[1].expand();
  expect(texts(group.children[1])).toEqual(['id: 2001']);
});

test('a very long text shows its beginning', () => {
  // The value has 500,000 characters. The bound of 10,100 covers the name and the quotes as well,
  // and the ellipsis has to stand inside the closing quote.
  const [text] = rowsOf(openLocal({ body: 'line\n'.repeat(100_000) }));
  expect(text.length).toBeLessThan(10_100);
  expect(text).toMatch(/↵line…"$/);
});

test('what an object of the page can tell', () => {
  const runtime = new TestRuntime();
  class Base {
    get inherited(): string {
      return 'from base';
    }
    set writeOnly(_value: number) {}
  }
  // `call` will be an own property, while `inherited` lives on the prototype and is listed all the
  // same. `writeOnly` has nothing but an inherited setter and gets no row.
  const object = Object.assign(new Base(), {
    call: function call() {
      return 1;
    },
  });
  // An own accessor gives three rows: the value still to be asked for, then its getter and its
  // setter as functions. This getter throws, which must not disturb the listing, because a getter
  // runs only when its button is clicked.
  Object.defineProperty(object, 'own', {
    get() {
      throw new Error('no');
    },
    set() {},
    enumerable: true,
  });
  const section = open(runtime.handle(object));
  expect(rowsOf(section)).toEqual([
    'call: function call() {',
    'inherited: (...)',
    'own: (...)',
    'get own: get() {',
    'set own: set() {}',
  ]);
  const read = (name: string) =>
    row(section, name)
      .listItemElement!.querySelector<HTMLElement>('.properties-calculate-value-button')!
      .click();
  read('inherited');
  read('own');
  expect(rowsOf(section)).toEqual(
    expect.arrayContaining(['inherited: "from base"', 'own: [Exception: Error: no]']),
  );
});

test('a long array of the page also shows what it has besides its elements', () => {
  const runtime = new TestRuntime();
  // 250 elements give buckets of 100, 100 and 50. `length` and `name` are not elements and follow
  // as rows of their own.
  const section = open(runtime.handle(Object.assign(Array(250).fill(0), { name: 'n' })));
  expect(rowsOf(section)).toEqual(['[0 … 99]', '[100 … 199]', '[200 … 249]', 'length: 250', 'name: "n"']);
});

test('thousands of properties become rows in slices, the first at once, until the object is read again', async () => {
  const names = Array.from({ length: 2000 }, (_, index) => [`id${index}`, index]);
  const section = open(new TestRuntime().handle(Object.fromEntries(names)));
  const { propertiesTreeOutline: outline } = section;
  expect(outline.children.length).toBeGreaterThanOrEqual(100);
  expect(outline.children.length).toBeLessThan(2000);
  // Starts a second load while slices of the first are still due. If the old slices kept coming,
  // names would appear twice, and the number of distinct texts would fall short of the number of
  // rows.
  section.update();
  await expect.poll(() => outline.children.length).toBe(2000);
  expect(new Set(rowsOf(section)).size).toBe(2000);
});

/** Double-clicks the row's value, types over it and presses the key. */
function edit(section: ObjectPropertiesSection, name: string, text: string | undefined, key: string): string {
  // Returns the text that the field began with, or `not editable` when the double click opened no
  // field. Without `text` the content stays as it is, so Enter then takes the path of an unchanged
  // value.
  const { listItemElement } = row(section, name);
  listItemElement!.querySelector('.value')!.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  const field = listItemElement!.querySelector<HTMLElement>('.editing');
  if (!field) return 'not editable';
  const before = field.textContent;
  // The field must have the focus and its whole content selected, so that typing replaces the old
  // value.
  expect([document.activeElement, String(getSelection())]).toEqual([field, before]);
  if (text !== undefined) field.textContent = text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  return before;
}

test('a value is edited where it stands, as an expression', () => {
  startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  Velsor.showErrorMessage = vi.fn();
  const runtime = new TestRuntime();
  const object = {
    text: 'one\ntwo',
    count: 1,
    inner: { deep: 1 },
    get double(): number {
      return this.count * 2;
    },
  };
  // defineProperty with a value alone makes the property neither writable nor enumerable. Its row
  // is listed, but without `writable` or a setter a double click opens no field.
  Object.defineProperty(object, 'fixed', { value: 5 });
  const section = open(runtime.handle(object));
  // Commands are counted from here. Entering an unchanged text and giving up an edit must send
  // nothing: both Runtime.getProperties come from opening `inner`, whose children return after
  // Escape without being read again.
  const { length } = runtime.commands;
  expect(edit(section, 'text', undefined, 'Enter')).toBe('"one\\ntwo"');
  expect(edit(section, 'fixed', '6', 'Enter')).toBe('not editable');
  row(section, 'inner').expand();
  edit(section, 'inner', 'nothing', 'Escape');
  expect(texts(row(section, 'inner'))).toEqual(['deep: 1']);
  expect(runtime.commands.slice(length)).toEqual(['Runtime.getProperties', 'Runtime.getProperties']);

  // The text is trimmed and evaluated, so the property receives the number 21. The next expression
  // throws: the property keeps 21, and the row gives up the typed text for the old value.
  edit(section, 'count', ' 20 + 1 ', 'Enter');
  expect([object.count, row(section, 'count').listItemElement!.textContent]).toEqual([21, 'count: 21']);
  edit(section, 'count', 'nowhere.at', 'Enter');
  expect([object.count, row(section, 'count').listItemElement!.textContent]).toEqual([21, 'count: 21']);
  edit(section, 'text', '', 'Enter');
  expect([object.text, row(section, 'text')]).toEqual([undefined, undefined]);

  section.editable = false;
  expect(edit(section, 'count', '1', 'Enter')).toBe('not editable');
  // The `length` of an array is writable in JavaScript, yet its row must refuse editing when the
  // array is long enough for buckets.
  const elements = open(runtime.handle(Array(150).fill(0)));
  expect(edit(elements, 'length', '1', 'Enter')).toBe('not editable');
});

test('the text of a value is edited as the expression that it is', () => {
  startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  // Each text holds something that a string literal must escape or carry through unharmed. Were
  // the backslash in `C:\new` not doubled, for example, evaluating the field would turn `\n` into
  // a line feed.
  const texts = ['C:\\new', 'say "hi"', 'one\ntwo\r\n\ttabbed', "it's `so`", '\u2028 \u00a0\0'];
  const object: Record<string, unknown> = Object.fromEntries(texts.map((text, index) => [`t${index}`, text]));
  const section = open(new TestRuntime().handle(object));
  const before = texts.map((_, index) => edit(section, `t${index}`, undefined, 'Enter'));
  // Cuts off the closing quote and puts `!"` in its place, so the field must use double quotes.
  // `"say \"hi\""` becomes `"say \"hi\"!"`, which evaluates to `say "hi"!`.
  for (const [index, text] of before.entries()) edit(section, `t${index}`, `${text.slice(0, -1)}!"`, 'Enter');
  expect(Object.values(object)).toEqual(texts.map(text => `${text}!`));
});

test('a function whose text was changed is a function still', () => {
  startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  const object: Record<string, () => unknown> = {
    named: function named() {
      return 1;
    },
    later: async function later() {
      return 1;
    },
  };
  const section = open(new TestRuntime().handle(object));
  // The field holds the bare source, without parentheses around it. It has to be evaluated as an
  // expression nevertheless, since as a statement the same text would be a declaration and give no
  // value to assign.
  for (const name of Object.keys(object)) {
    const text = edit(section, name, undefined, 'Escape');
    edit(section, name, text.replace('1', '2'), 'Enter');
    expect(String(object[name])).toBe(text.replace('1', '2'));
  }
});

let backend: TestBackend;

// A new backend for each test keeps requests that one test leaves unanswered from reaching the
// next.
beforeEach(() => {
  backend = new TestBackend();
});

/**
 * The length of 200 is given nowhere but in the description. It is enough to send the section down
 * the path for long arrays, which begins with Runtime.callFunctionOn.
 */
const array = () =>
  RemoteObject.fromPayload({ type: 'object', subtype: 'array', objectId: '1', description: 'A[200]' });

test('answers that come late are dropped: another load has begun, or the row is gone', () => {
  // Opening starts one load and update a second, so two requests for ranges are waiting. The first
  // answer belongs to the load that was overtaken; two rows instead of four show that only one
  // answer was used.
  const section = open(array());
  section.update();
  const ranges = {
    result: {
      value: [
        [0, 99, 100],
        [100, 199, 100],
      ],
    },
  };
  backend.answer('Runtime.callFunctionOn', ranges);
  backend.answer('Runtime.callFunctionOn', ranges);
  expect(rowsOf(section)).toEqual(['[0 … 99]', '[100 … 199]']);
  // After the ranges come the properties that are not elements: first an object that holds them,
  // then its own list, which is empty here.
  backend.answer('Runtime.callFunctionOn', { result: { type: 'object', objectId: 'others' } });
  backend.answer('Runtime.getProperties', { result: [] });

  const [bucket] = section.propertiesTreeOutline.children;
  bucket.expand();
  // The bucket has already sent its request when its row is removed. The loop also answers
  // requests that earlier answers bring about, and none of them may put rows back.
  section.propertiesTreeOutline.removeChildren();
  while (backend.commands.length) backend.answer(backend.commands[0].method, ranges);
  expect(rowsOf(section)).toEqual([]);
});

test('an array whose elements are refused does not pass for an empty one, and is read when it is opened again', () => {
  const section = open(array());
  backend.answer('Runtime.callFunctionOn', {
    result: {
      value: [
        [0, 99, 100],
        [100, 199, 100],
      ],
    },
  });
  const [bucket] = section.propertiesTreeOutline.children;
  // Drops the waiting request for the properties besides the elements, so that the next answers go
  // to the bucket.
  backend.commands.length = 0;
  bucket.expand();
  // A single range that covers the whole bucket means that it needs no further division, so the
  // elements themselves are asked for next. That second request is the one refused.
  backend.answer('Runtime.callFunctionOn', { result: { value: [[0, 99, 100]] } });
  backend.refuse('Runtime.callFunctionOn', 'Not now');
  expect(texts(bucket)).toEqual([expect.stringContaining('cannot be read')]);
  // Closing and opening starts again from the ranges. This time three answers are needed: the
  // range, an object with that part of the array, and the properties of that object.
  bucket.collapse();
  bucket.expand();
  backend.answer('Runtime.callFunctionOn', { result: { value: [[0, 99, 100]] } });
  backend.answer('Runtime.callFunctionOn', { result: { type: 'object', objectId: 'part', description: '' } });
  const value = { type: 'number', value: 7, description: '7' };
  backend.answer('Runtime.getProperties', { result: [{ name: '0', value }] });
  expect(texts(bucket)).toEqual(['0: 7']);
});

test('properties that never come are asked for again when the row or the whole object is opened anew', () => {
  const section = open(RemoteObject.fromPayload({ type: 'object', objectId: '1', description: 'Object' }));
  // Emptying the queue first makes sure that the old requests stay unanswered and that only those
  // sent by opening again remain. If opening sent none, there would be nothing for `answer` to
  // reply to.
  const reopen = (node: { expand(): void; collapse(): void }) => {
    backend.commands.length = 0;
    node.collapse();
    node.expand();
  };
  const value = { type: 'object', objectId: '2', description: 'Object' };
  // One load sends Runtime.getProperties twice and shows its rows after both replies. The property
  // comes with the second here.
  const answer = (name: string) => {
    backend.answer('Runtime.getProperties', { result: [] });
    backend.answer('Runtime.getProperties', { result: [{ name, value }] });
  };
  reopen(section);
  answer('outer');
  row(section, 'outer').expand();
  reopen(row(section, 'outer'));
  answer('inner');
  expect([rowsOf(section), texts(row(section, 'outer'))]).toEqual([['outer: Object'], ['inner: Object']]);
});

test('an edit that is answered late takes away no other field; one that never is gives way to what the page has', () => {
  // The clock must be replaced before an edit is committed, because committing sets the timer that
  // advanceTimersByTime is to fire.
  vi.useFakeTimers();
  startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  backend = new TestBackend();
  const number = (value: number) => ({ type: 'number', value, description: String(value) });
  const section = open(RemoteObject.fromPayload({ type: 'object', objectId: 'o', description: 'Object' }));
  // Without `writable` a double click would not open a field on these rows.
  const answerValues = (a: number, b: number) => {
    const result = Object.entries({ a, b }).map(([name, value]) => ({
      name,
      value: number(value),
      writable: true,
    }));
    for (const properties of [[], result]) backend.answer('Runtime.getProperties', { result: properties });
  };
  answerValues(1, 2);
  // Committing takes two steps: the text is evaluated, then the result is assigned by a function
  // called on the object.
  const acceptEdit = (value: number) => {
    backend.answer('Runtime.evaluate', { result: number(value) });
    backend.answer('Runtime.callFunctionOn', { result: { type: 'undefined' } });
  };

  edit(section, 'a', '5', 'Enter');
  // ArrowLeft neither commits nor cancels, so this field stays open while the answer for `a`
  // arrives. The level is then only noted as stale, since reading it now would replace the row
  // being typed in. `a: 5` is still the typed text.
  edit(section, 'b', 'half a', 'ArrowLeft');
  acceptEdit(5);
  expect([document.activeElement!.textContent, rowsOf(section)]).toEqual(['half a', ['a: 5', 'b: half a']]);
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  // With no field open any more, this answer lets the level be read again, and answerValues
  // replies to that reading.
  acceptEdit(6);
  answerValues(5, 6);
  expect(rowsOf(section)).toEqual(['a: 5', 'b: 6']);

  edit(section, 'a', '7', 'Enter');
  // Nothing has answered for `7`, so the row returns to the last known value, 5. The answer is not
  // void, though: when it comes after all, the level is read again and shows 7.
  vi.advanceTimersByTime(longestWait);
  expect(rowsOf(section)).toEqual(['a: 5', 'b: 6']);
  acceptEdit(7);
  answerValues(7, 6);
  expect(rowsOf(section)).toEqual(['a: 7', 'b: 6']);
  vi.useRealTimers();
});

test('a function lists the scopes that it sees, a bound one has none', () => {
  // Silences the message about the unknown scope type and records it for the check below.
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const section = open(
    RemoteObject.fromPayload({ type: 'function', objectId: 'f', description: 'function' }),
  );
  const answerProperties = (internalProperties: object[]) => {
    backend.answer('Runtime.getProperties', { result: [] });
    backend.answer('Runtime.getProperties', { result: [], internalProperties });
  };
  answerProperties([]);
  row(section, '<function scope>').expand();
  const object = { type: 'object', objectId: 's', description: 'Object' };
  // Three scopes give two rows: the unknown type `module` is reported and left out, and the others
  // are still shown.
  const scopeChain = ['closure', 'module', 'global'].map(type => ({ type, object }));
  backend.answer('Debugger.getFunctionDetails', { details: { scopeChain } });
  expect(texts(row(section, '<function scope>'))).toEqual(['Closure', 'Global: Object']);
  expect(error).toHaveBeenCalledWith('Unknown scope type: module');

  section.update();
  // A bound function names its target among the internal properties, and then the row for the
  // scopes is not added.
  answerProperties([{ name: '[[TargetFunction]]', value: object }]);
  expect(rowsOf(section)).toEqual(['[[TargetFunction]]: Object']);
});

test('an object that the page does not hand out says so, and is asked for again when it is opened again', () => {
  const object = { type: 'object', objectId: 'o', description: 'Object' };
  const answer = (...replies: (string | object)[]) => {
    for (const reply of replies) backend.answer('Runtime.getProperties', reply as object);
  };
  const refusal = 'Could not find object with given id';
  const section = open(RemoteObject.fromPayload(object));
  // Refuses both requests of the load. Closing the section afterwards makes it count as not yet
  // read, which is why the next expand asks again.
  backend.answerAll('Runtime.getProperties', refusal);
  expect(rowsOf(section)).toEqual([expect.stringContaining('cannot be read')]);
  section.collapse();
  section.expand();
  answer({ result: [] }, { result: [{ name: 'inner', value: object }] });
  expect(rowsOf(section)).toEqual(['inner: Object']);

  const inner = row(section, 'inner');
  inner.expand();
  backend.answerAll('Runtime.getProperties', refusal);
  expect(texts(inner)).toEqual([expect.stringContaining('cannot be read')]);
  inner.collapse();
  inner.expand();
  answer({ result: [] }, { result: [{ name: 'x', value: { type: 'number', value: 1 } }] });
  expect(texts(inner)).toEqual(['x: 1']);
});

const primitive = { type: 'string', value: 'a', description: 'a' };
const callable = { type: 'function', objectId: 'f', description: 'function() {}' };
const longArray = { type: 'object', subtype: 'array', objectId: 'a', description: 'Array[500]' };
/**
 * One reply serves each request of its method, whatever object it is for. So the result of
 * Runtime.callFunctionOn carries both the ranges and an objectId, as it must do for the question
 * about ranges and for the one about a part of the array.
 */
const soundReplies = {
  'Runtime.getProperties': {
    result: [
      { name: 'function', value: callable },
      { name: 'array', value: longArray },
      { name: 'accessor', get: callable, set: callable, isOwn: true },
    ],
    internalProperties: [{ name: '[[Value]]', value: primitive }],
  },
  'Runtime.callFunctionOn': {
    result: {
      type: 'object',
      objectId: 'part',
      value: [
        [0, 99, 100],
        [100, 100, 1],
      ],
    },
  },
  'Debugger.getFunctionDetails': { details: { scopeChain: [{ type: 'closure', object: callable }] } },
};

test.for(Object.entries(soundReplies))('no reply to %s breaks a tree', ([method, sound]) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // One method at a time gets an altered reply while the other two stay sound. An exception in any
  // step fails the test, as does an object that reaches the rows as plain text.
  for (const mutated of mutationsOf(sound)) {
    const backend = new TestBackend();
    const replies: Record<string, unknown> = { ...soundReplies, [method]: mutated };
    const section = open(RemoteObject.fromPayload(callable));
    // Answers can lead to new requests, so the queue is worked off until it is empty.
    const answerAll = () => {
      while (backend.commands.length) {
        const [next] = backend.commands;
        backend.answer(next.method, replies[next.method] as object);
      }
    };
    answerAll();
    // Only the first level is opened. The functions in it receive the same properties again, so
    // opening every row below would never end.
    for (const child of section.propertiesTreeOutline.children) child.expand();
    answerAll();
    expect(section.element.textContent).not.toContain('[object Object]');
  }
});

test('a node is shown by its title, and highlighted in the page under the pointer', () => {
  const backend = startDOMModel();
  const node = RemoteObject.fromPayload({
    type: 'object',
    subtype: 'node',
    objectId: 'n',
    description: 'p#a.b',
  });
  const element = createValueElement(node, false);
  expect([...element.children].map(part => part.textContent)).toEqual(['p', '#a', '.b']);
  element.dispatchEvent(new MouseEvent('mouseenter'));
  element.dispatchEvent(new MouseEvent('mouseleave'));
  // Only the last two commands count, as others may have been sent before the pointer came.
  expect(backend.commands.slice(-2)).toMatchObject([
    { method: 'DOM.highlightNode', params: { objectId: 'n' } },
    { method: 'DOM.hideHighlight' },
  ]);
});
