/*
 * Drives a console view in a real browser page and checks what it draws, counts and sends. Before
 * a test, fresh models, a test backend, a root view and a console are built and kept in three
 * shared variables. Messages enter as reported protocol events and pass through the models into
 * the view, while commands are typed with real keys and answered by the test. The list is written
 * in later frames, so a test waits for it to be drawn before it reads rows from the page. An
 * answer has to follow the action that makes the view ask for it.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, parseScript, pause } from '../debugger/testing.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { incompleteReply } from '../protocol/foreign.ts';
import { RuntimeModel } from '../runtime/runtime-model.ts';
import { ShortcutsScreen } from '../shell/shortcuts-screen.ts';
import type { ContextMenuDescriptor } from '../ui/menu/menu-choice.ts';
import { selectedText } from '../ui/text/selected-text.ts';
import { View } from '../ui/view/view.ts';
import { ConsoleView } from './console-view.ts';
import { treesPiece } from './messages/trees-piece.ts';

let backend: TestBackend;
let page: View;
let view: ConsoleView;

// Tests start after this callback has run, so none has to wait between a report and the row that
// shows an object.
beforeAll(() => new Promise<void>(resolve => treesPiece.use(() => resolve())));
// The settings outlive a single console, so a filter or a history left by one test would change
// the next. They are emptied before the console is built, not after.
beforeEach(() => {
  settings.consoleHistory.set([]);
  settings.messageURLFilters.set({});
  settings.messageLevelFilters.set({});
  openConsole();
});

/**
 * The order matters: the runtime model is handed the resource tree model, and the view's
 * constructor adds its listeners to the models, so they have to exist first. It is a function of
 * its own because a test may need a second console that starts from settings changed in the
 * meantime.
 */
function openConsole(): void {
  backend = startModels();
  Velsor.domAgent = new DOMAgent();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  // A pause between two keys would have the backend evaluate for completions, too.
  Velsor.runtimeModel.completionsForTextPrompt = (_proxy, _word, _force, ready) => ready([]);
  Velsor.shortcutsScreen = new ShortcutsScreen();
  view = new ConsoleView();
  page = new View();
  page.markAsRoot();
  // The fixed height makes the long lists scroll. The tests below that compare distances with 400
  // pixels rely on it.
  Object.assign(page.element.style, { position: 'absolute', inset: '0 0 auto', height: '400px' });
  page.show(document.body);
  view.show(page.element);
}

afterEach(() => {
  page.detach();
});

/** The list is written with the next frame, and scrolled after it. */
const drawn = async () => {
  // The frames are awaited one after the other. Three requests made at once would all be served in
  // the same frame.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
};

/**
 * Gives the rows that are in the page at the moment, which for a long list are a small part of it.
 * A selector with a comma yields document order, so commands and messages come mixed as they stand
 * on screen.
 */
const rows = () =>
  [...view.element.querySelectorAll<HTMLElement>('.console-message, .console-user-command')].map(row =>
    row.textContent.trim(),
  );

const report = (...messages: object[]) => {
  for (const message of messages) {
    const defaults = { source: 'javascript', level: 'log', type: 'log' };
    // The message is spread last, so its own fields win over the defaults: a group's start
    // replaces the type and keeps the level `log`.
    backend.report('Console.messageAdded', { message: { ...defaults, ...message } });
  }
};
/**
 * One event carries all the strings, which suits the tests with thousands of lines.
 */
const push = (...messages: string[]) => backend.report('Network.corvaneConsoleMessages', { messages });
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`);

const textFilter = () => view.element.querySelector<HTMLInputElement>('.filter-text-filter > input')!;
const filterBy = async (text: string) => {
  // Setting the value from a script fires no event, so the input event is sent by hand. The wait
  // covers the drawing but not the verdicts of an expression, which arrive later and have to be
  // polled for.
  textFilter().value = text;
  textFilter().dispatchEvent(new Event('input'));
  await drawn();
};
/**
 * The first child is the text alone. The button that shows all messages comes after it, and its
 * label would otherwise be part of the result.
 */
const hiddenNotice = () => {
  const status = view.element.querySelector('.console-filter-status')!;
  return status.classList.contains('hidden') ? undefined : status.firstChild!.textContent;
};

describe('groups', () => {
  const group = (text: string, type = 'startGroup') => ({ text, type });
  const end = { type: 'endGroup', text: '' };

  test('hold what comes before their end, and open with a click', async () => {
    // The first end finds no open group and has no effect. `two` lies in the closed inner group
    // and is not drawn; the next end leads back to the outer group, which takes `three`, and the
    // last one leaves `four` outside of both.
    report(end, group('outer'), { text: 'one' }, group('inner', 'startGroupCollapsed'), { text: 'two' });
    report(end, { text: 'three' }, end, { text: 'four' });
    await drawn();
    expect(rows()).toEqual(['outer', 'one', 'inner', 'three', 'four']);
    const title = (text: string) =>
      [...view.element.querySelectorAll<HTMLElement>('.console-group-title')].find(
        element => element.textContent === text,
      )!;
    title('inner').click();
    await drawn();
    expect(rows()).toEqual(['outer', 'one', 'inner', 'two', 'three', 'four']);
    // The inner group is still open itself, but what it holds disappears too, because a row is
    // drawn only when the groups around it are all open.
    title('outer').click();
    await drawn();
    expect(rows()).toEqual(['outer', 'four']);
  });

  test('never hide what the user runs, and end with their page', async () => {
    // This tells the model which frame is the main one. The navigation of `top` below then counts
    // as a new page and ends the group that was left open, so `next page` is not swallowed by it.
    backend.answer('Page.getResourceTree', { frameTree: { frame: { id: 'top', loaderId: '1', url: '' } } });
    report(group('closed', 'startGroupCollapsed'), { text: 'hidden' });
    await run('1 + 1', { type: 'number', value: 2 });
    expect(rows()).toEqual(['closed', '1 + 1', '2']);
    backend.report('Page.frameNavigated', { frame: { id: 'top', loaderId: '2', url: 'http://h/' } });
    report({ text: 'next page' });
    await drawn();
    expect(rows()).toEqual(['closed', '1 + 1', '2', 'next page']);
  });

  // Rows in closed groups still count as visible to the search, as no filter hides them. Stepping
  // to such a match opens the groups around it.
  test('open for a search result', async () => {
    report(group('closed', 'startGroupCollapsed'), { text: 'needle' });
    await drawn();
    await search('needle');
    expect(rows()).toEqual(['closed', 'needle']);
    expect(view.element.querySelector('.collapsed')).toBe(null);
  });
});

describe('filters', () => {
  test('hide messages, but neither groups nor what the user has typed', async () => {
    report({ text: 'apple' }, { type: 'startGroup', text: 'group' }, { text: 'pear' });
    await run('1 + 1', { type: 'number', value: 2 });
    // Five rows exist and only `pear` is hidden: the group's title, the command and its result
    // stay although none of them contains the text.
    await filterBy('apple');
    expect([rows(), hiddenNotice()]).toEqual([
      ['apple', 'group', '1 + 1', '2'],
      '1 message is hidden by filters.',
    ]);
    // `pineapple` contains `apple` and joins the list, while `plum` raises the number of hidden
    // messages to two.
    report({ text: 'plum' }, { text: 'pineapple' });
    await drawn();
    expect(rows()).toEqual(['apple', 'group', '1 + 1', '2', 'pineapple']);
    expect(hiddenNotice()).toBe('2 messages are hidden by filters.');
    await filterBy('');
    expect([rows(), hiddenNotice()]).toEqual([
      ['apple', 'group', 'pear', '1 + 1', '2', 'plum', 'pineapple'],
      undefined,
    ]);
  });

  test('by an expression, in the order of the messages; what it takes too long for stays', async () => {
    // For `(a+)+b` there is no match in this text, but the nested repetition can divide the
    // letters in exponentially many ways before it fails. The short `ab` matches at once.
    const trap = 'a'.repeat(2000);
    view.element.querySelector<HTMLElement>('#text-filter-regex')!.click();
    report({ text: 'ab' }, { text: 'pear' }, { text: trap });
    await filterBy('^p|^n');
    await expect.poll(rows).toEqual(['pear']);
    // The command needs no verdict and can be drawn before those on `no` and `other` are in. Once
    // they are, `no` has to go in front of it, so the view filters all rows anew instead of adding
    // to the end. Hidden in the end are `ab`, the long text and `other`.
    report({ text: 'no' }, { text: 'other' });
    await run('1 + 1', { type: 'number', value: 2 });
    report({ text: 'new' });
    await expect.poll(rows).toEqual(['pear', 'no', '1 + 1', '2', 'new']);
    await expect.poll(hiddenNotice).toBe('3 messages are hidden by filters.');

    await filterBy('(a+)+b');
    // What is hidden is what was found out last.
    expect(rows()).toEqual(['pear', 'no', '1 + 1', '2', 'new']);
    // Eight rows exist by now. `pear`, `no`, `other` and `new` do not match and make up the four;
    // the long text got no verdict in time and is shown, with a notice of its own.
    await expect.poll(rows).toEqual(['ab', trap, '1 + 1', '2']);
    expect(hiddenNotice()).toBe(
      '4 messages are hidden by filters. 1 message is shown because the expression takes too long for it.',
    );
    // An expression that is not complete hides nothing, so typing one does not empty the list: all
    // eight rows are back.
    await filterBy('(a+');
    expect([rows().length, hiddenNotice()]).toEqual([8, undefined]);
  });

  test('a new message costs no look at the others, by an expression either', async () => {
    view.element.querySelector<HTMLElement>('#text-filter-regex')!.click();
    push(...numbered(1000));
    // Of a thousand lines, those whose number ends in 9 stay, which is a hundred.
    await filterBy('^line .*9$');
    await expect.poll(hiddenNotice).toBe('900 messages are hidden by filters.');
    // The spy is set once the first verdicts are in, so it counts just the looks caused by the two
    // new lines. Each is looked at when it comes and again when its verdict arrives, about four
    // calls in all; filtering the list anew would take more than a thousand.
    const look = vi.spyOn(view.filter, 'shouldBeVisible');
    push('line 1000', 'line 1009');
    await expect.poll(() => rows().at(-1)).toBe('line 1009');
    expect(hiddenNotice()).toBe('901 messages are hidden by filters.');
    expect(look.mock.calls.length).toBeLessThan(10);
  });

  test('by level and address, until all are shown again', async () => {
    const url = 'http://shop.test/a.js';
    report({ text: 'error', level: 'error' }, { text: 'from a', url }, { text: 'log' });
    settings.messageLevelFilters.set({ log: true });
    view.filter.addMessageURLFilter(url);
    await drawn();
    expect([rows(), settings.messageURLFilters.get()]).toEqual([['log'], { [url]: true }]);
    // With the level, the address and now a text, three kinds of filter are in force. The one
    // button has to undo them together, in the settings and in the text field.
    await filterBy('nothing');
    view.element.querySelector<HTMLElement>('.console-filter-status > button')!.click();
    await drawn();
    expect([rows().length, settings.messageURLFilters.get(), textFilter().value]).toEqual([3, {}, '']);
  });

  test('a failed request counts for the page that made it, though its row was never drawn', async () => {
    // An address here, which hides the shared view of the same name within this test.
    const page = 'http://shop.test/index.html';
    const fail = (requestId: string) => {
      const url = `http://shop.test/${requestId}.png`;
      const initiator = { type: 'parser', url: page, lineNumber: 7 };
      const request = { url, method: 'GET', headers: {} };
      // The request is reported before its message, which refers to it by the id. The message's
      // own address is that of the image; the initiator supplies the page under which it is to be
      // filtered and counted.
      backend.report('Network.requestWillBeSent', { requestId, request, timestamp: 1, initiator });
      report({ source: 'network', level: 'error', text: 'failed', url, networkRequestId: requestId });
    };
    fail('before');
    // The filter is added with no frame in between, so the row of the first message is never
    // drawn. Both messages must be hidden and counted for the page, whether they came before the
    // filter or after it.
    view.filter.addMessageURLFilter(page);
    fail('after');
    await drawn();
    expect([rows(), view.messageCountForURL(page)]).toEqual([[], 2]);
  });
});

describe('long lists', () => {
  const scroller = () => view.messagesElement;
  // Zero at the very end. The tests allow up to two pixels, as scroll offsets can be fractions
  // while the heights are rounded.
  const distanceToEnd = () => scroller().scrollHeight - scroller().clientHeight - scroller().scrollTop;

  test('keep few elements, and follow their end while it is in view', async () => {
    push(...numbered(5000));
    await drawn();
    expect(rows().at(-1)).toBe('line 4999');
    expect(rows().length).toBeLessThan(100);
    expect(distanceToEnd()).toBeLessThan(2);

    // Once the user has left the end, a new line must not pull the list down, so the distance
    // grows by that line. The result of a command does scroll to the end, wherever the list stood.
    scroller().scrollTop -= 200;
    await drawn();
    push('later');
    await drawn();
    expect(distanceToEnd()).toBeGreaterThan(200);
    await run('command', { type: 'number', value: 7 });
    expect([rows().at(-1), distanceToEnd() < 2]).toEqual(['7', true]);
  });

  test('come along with the prompt when the user has scrolled up, and types', async () => {
    push(...numbered(100));
    await drawn();
    scroller().scrollTop -= 400;
    await drawn();
    // Focus alone could scroll the prompt into view. Preventing that leaves the key press as the
    // cause of the move, and the line pushed afterwards shows that the list follows its end again.
    view.defaultFocusedElement().focus({ preventScroll: true });
    await userEvent.keyboard('x');
    await drawn();
    push('later');
    await drawn();
    expect(distanceToEnd()).toBeLessThan(2);
  });

  test('what is opened at their end stays in view, though its content and new lines come later', async () => {
    push(...numbered(100));
    const object = { type: 'object', objectId: '1', description: 'Thing' };
    // The object is a message without text of its own, and the closed group after it holds a
    // hundred lines that are not drawn yet. Opening either one adds more than the height of the
    // view below its title.
    report({ text: '', parameters: [object] }, { type: 'startGroupCollapsed', text: 'group' });
    report(...numbered(100).map(text => ({ text })), { type: 'endGroup', text: '' });
    await drawn();
    // A list that went on following its end would push the opened title out past the upper edge,
    // so comparing the tops is enough.
    const isInView = (title: Element) =>
      title.getBoundingClientRect().top > scroller().getBoundingClientRect().top;

    const thing = view.element.querySelector<HTMLElement>('.section > .header')!;
    thing.click();
    push('later');
    await drawn();
    const properties = numbered(100).map(name => ({ name, value: { type: 'number', value: 1 } }));
    // Opening the object leads to two requests for properties. The first gets none and the second
    // a hundred, which makes the section grow long after the click, with new lines arriving before
    // and after.
    for (const result of [[], properties]) backend.answer('Runtime.getProperties', { result });
    await drawn();
    push('later');
    await drawn();
    expect([thing.closest('.section')!.clientHeight > 400, isInView(thing)]).toEqual([true, true]);

    thing.click();
    // The offset is far beyond the end and the browser limits it, so the list is at its end again
    // before the group is opened.
    scroller().scrollTop = 1e6;
    await drawn();
    const group = view.element.querySelector<HTMLElement>('.console-group-title')!;
    group.click();
    await drawn();
    expect([distanceToEnd() > 400, isInView(group)]).toEqual([true, true]);
  });

  test('neither filters nor a smaller window take the user away from older messages', async () => {
    push(...numbered(500));
    await drawn();
    scroller().scrollTop = 4000;
    await drawn();
    // Not the offset itself: that takes in the true heights of the rows above, which depend on the font.
    const row = view.element.querySelectorAll('.console-message')[25];
    const placeOfRow = () => row.getBoundingClientRect().top - scroller().getBoundingClientRect().top;
    const before = placeOfRow();
    // Showing the filters takes room above the list, and the lower page takes room below. The row
    // must keep its exact place within the list and still be the same element; a detached one
    // would report zeros.
    view.element.querySelector<HTMLElement>('.filter-status-bar-item')!.click();
    page.element.style.height = '300px';
    page.doResize();
    await drawn();
    expect([row.isConnected, placeOfRow()]).toEqual([true, before]);
    // The same change of height at the end of the list has the opposite rule: there the end stays
    // in view.
    scroller().scrollTop = 1e6;
    await drawn();
    page.element.style.height = '200px';
    page.doResize();
    await drawn();
    expect(distanceToEnd()).toBeLessThan(2);
  });

  test('stay in place while the heights of rows above become known', async () => {
    // Three lines to a row make its true height differ from that of a plain message, so the rows
    // above the view change the height of the list when they are first drawn.
    push(...numbered(500).map(line => `${line}\nsecond\nthird`));
    await drawn();
    const topOf = (text: string) =>
      [...view.element.querySelectorAll('.console-message')]
        .find(row => row.textContent.startsWith(`${text}\n`))!
        .getBoundingClientRect().top;
    scroller().scrollTop = 3000;
    await drawn();
    const first = rows()[25].split('\n')[0];
    for (let step = 0; step < 5; step++) {
      const before = topOf(first);
      scroller().scrollTop -= 30;
      await drawn();
      // Scrolling up by 30 must move the row down by 30, to within half a pixel. If newly measured
      // rows above were not made up for, it would jump by the difference.
      expect(topOf(first) - before).toBeCloseTo(30, 0);
    }
  });

  test('a selection is copied with the rows that are not in the page', async () => {
    const [first, ...others] = numbered(1000);
    push(first);
    report({ type: 'startGroup', text: 'group' });
    push(...others);
    report({ text: 'placed', url: 'http://shop.test/a.js', line: 3 }, { type: 'endGroup', text: '' });
    push('last');
    await drawn();
    scroller().scrollTop = 0;
    await drawn();
    const rowOf = (text: string) =>
      [...view.element.querySelectorAll('.console-message')].find(row => row.textContent === text)!;
    await userEvent.dblClick(rowOf('line 4'), { position: { x: 50, y: 10 } });
    view.messagesElement.scrollTop = 1_000_000;
    await drawn();
    // Extending keeps the start and moves the other end, here behind the second letter of `last`,
    // hence `la` as the final line. That row has to be drawn first, which is why the scrolling
    // comes before.
    getSelection()!.extend(rowOf('last').querySelector('.console-message-text > span')!.firstChild!, 2);
    scroller().scrollTop = 10_000;
    await drawn();
    expect(rows().length).toBeLessThan(100);
    const placed = 'placed shop.test/a.js:3';
    expect(selectedText().split('\n')).toEqual([...numbered(1000).slice(4), placed, 'la']);

    // A filter takes the row away in which the selection began.
    await filterBy('9');
    expect(selectedText().split('\n').slice(0, 3)).toEqual(['line 9', 'line 19', 'line 29']);
    getSelection()!.removeAllRanges();
  });
});

test('a click beside the text ends a selection and goes into the prompt', async () => {
  push('one', 'two');
  await drawn();
  // The press ends the selection, and the click that follows finds it collapsed and moves the
  // focus. A click that ended with text still selected would leave the focus alone.
  getSelection()!.selectAllChildren(view.element.querySelector('.console-message')!);
  await userEvent.click(view.messagesElement, { position: { x: 300, y: 200 } });
  expect([String(getSelection()), document.activeElement]).toEqual(['', view.defaultFocusedElement()]);
});

/**
 * The text is typed with no element named, so it depends on the search field taking the focus when
 * it is shown.
 */
const search = async (text: string) => {
  view.searchableView().showSearchField();
  await userEvent.keyboard(text);
  await drawn();
};
/**
 * The second value is undefined when no result is highlighted, or when the highlight is not within
 * a message.
 */
const found = () => [
  view.element.querySelector('.search-results-matches')!.textContent,
  view.element.querySelector('.highlighted-search-result')?.closest('.console-message')?.textContent,
];

test('search steps through the messages that are visible', async () => {
  push('one needle', 'hay', 'two needle needle', ...numbered(300), 'three needle');
  // Messages are counted, not places in them: `two needle needle` is a single match, which gives
  // three.
  await search('needle');
  expect(found()).toEqual(['1 of 3', 'one needle']);
  // Going back from the first match wraps to the last, which lies behind 300 other lines and has
  // to be brought into the page. Two steps forward then wrap to the first and go on to the second.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  await drawn();
  expect(found()).toEqual(['3 of 3', 'three needle']);
  await userEvent.keyboard('{Enter}{Enter}');
  await drawn();
  expect(found()).toEqual(['2 of 3', 'two needle needle']);
  push('four needle');
  // The new match is counted as soon as its message arrives, with no frame awaited, and the
  // current position stays.
  expect(found()[0]).toBe('2 of 4');
  await filterBy('one');
  expect(found()).toEqual(['1 match', undefined]);
  await userEvent.keyboard('{Escape}');
});

/** Types a command and answers it. */
async function run(text: string, result: object | string): Promise<void> {
  // Puts the focus into the prompt, so that the keys that follow go there.
  view.afterShow();
  await userEvent.keyboard(`${text}{Enter}`);
  // An object is wrapped as the result of the evaluation. A string is passed on as it is and
  // stands for the reason why the command was refused.
  backend.answer('Runtime.evaluate', typeof result === 'string' ? result : { result });
  await drawn();
}

describe('prompt', () => {
  test('keeps what has run for the next time', async () => {
    const commands = Array.from({ length: 31 }, (_, index) => `c${index}`);
    // The history is full with 30 commands. The console built before the test began with an empty
    // one, so it is replaced by another that starts from these; running `c30` then pushes out
    // `c0`.
    settings.consoleHistory.set(commands.slice(0, 30));
    page.detach();
    openConsole();
    await run('c30', { type: 'number', value: 30 });
    expect(settings.consoleHistory.get()).toEqual(commands.slice(1));
    // A command that stops at a breakpoint has no result yet, and may never have one.
    await userEvent.keyboard('stopped{Enter}half{ArrowUp}');
    expect(view.defaultFocusedElement().textContent).toBe('stopped');
    // The refusal arrives while the user is looking through the history. It must not disturb that:
    // one step down still brings back the unfinished `half`.
    backend.answer('Runtime.evaluate', 'refused');
    await userEvent.keyboard('{ArrowDown}');
    expect(view.defaultFocusedElement().textContent).toBe('half');
    expect(rows().slice(0, 3)).toEqual(['c30', '30', 'stopped']);
  });

  test('says why a command was not run, whatever else is hidden', async () => {
    report({ type: 'startGroupCollapsed', text: 'closed' });
    await filterBy('nothing');
    const said = (reason: string) => `The expression could not be evaluated: ${reason}`;
    // The `%s` in the reason is to be shown literally, not taken as the place for an argument.
    await run('a', '100%s busy');
    expect(rows()).toEqual(['closed', 'a', said('100%s busy')]);
    parseScript(backend, '1');
    // While the debugger is paused, the expression goes to the call frame instead of the runtime.
    // The empty answer has no result in it, and that too must be reported, although a closed group
    // and a filter are in force.
    pause(backend, [callFrame('1', 0)]);
    view.evaluateUsingTextPrompt('b', true);
    backend.answer('Debugger.evaluateOnCallFrame', {});
    await drawn();
    expect(rows().at(-1)).toBe(said(incompleteReply));
  });

  test('runs where the user has chosen, while frames come and go', async () => {
    const top = { id: 'top', loaderId: '1', url: 'http://shop.test/' };
    backend.answer('Page.getResourceTree', { frameTree: { frame: top } });
    const addContext = (id: number, frameId: string, name = '') =>
      backend.report('Runtime.executionContextCreated', {
        context: { id, frameId, name, isPageContext: !name },
      });
    // The extension's context comes first on purpose: the one of the page must be preferred, so
    // the current id is 2 and not 1.
    addContext(1, 'top', 'extension');
    addContext(2, 'top');
    const [, contexts] = view.element.querySelectorAll<HTMLSelectElement>('.console-context');
    expect([contexts.value, Velsor.runtimeModel.currentExecutionContext()?.id]).toEqual([
      '<page context>',
      2,
    ]);
    await userEvent.selectOptions(contexts, 'extension');
    // An unrelated frame comes and goes, and the list of contexts changes with it. The user's
    // choice has to outlast that.
    backend.report('Page.frameAttached', { frameId: 'advert', parentFrameId: 'top' });
    addContext(3, 'advert');
    addContext(4, 'top', 'another');
    backend.report('Page.frameDetached', { frameId: 'advert' });
    expect([contexts.value, Velsor.runtimeModel.currentExecutionContext()?.id]).toEqual(['extension', 1]);
    // The navigation ends the chosen context with the old document, so the page context of the new
    // one, with id 5, takes over.
    backend.report('Page.frameNavigated', { frame: top });
    addContext(5, 'top');
    expect(Velsor.runtimeModel.currentExecutionContext()?.id).toBe(5);
  });

  test('runs nothing while a line is added or there is no text', async () => {
    view.afterShow();
    // The first Enter meets an empty prompt and the second is pressed with Shift, which adds a
    // line. Neither may send anything.
    await userEvent.keyboard('{Enter}a{Shift>}{Enter}{/Shift}b');
    expect(backend.sent('Runtime.evaluate')).toEqual([]);
    await userEvent.keyboard('{Enter}');
    expect(backend.sent('Runtime.evaluate')[0].params?.expression).toBe('a\nb');
  });

  test('others can run an expression without losing what is being typed', async () => {
    view.afterShow();
    await userEvent.keyboard('half');
    // `x` shows its result alone and stays out of the history, while `y` appears as a command and
    // is kept. The row of `y` stands before both results because neither has been answered yet.
    view.evaluateUsingTextPrompt('x', true);
    view.evaluateUsingTextPrompt('y');
    for (const value of [1, 2]) backend.answer('Runtime.evaluate', { result: { type: 'number', value } });
    await drawn();
    expect([rows(), settings.consoleHistory.get()]).toEqual([['y', '1', '2'], ['y']]);
    expect(view.defaultFocusedElement().textContent).toBe('half');
  });

  test('takes its proposals back when the user turns to something else', async () => {
    // Replaces the empty answer given when the console was opened, so that a list of proposals
    // appears.
    Velsor.runtimeModel.completionsForTextPrompt = (_proxy, _word, _force, ready) =>
      ready(['colour', 'column']);
    const list = () => document.querySelector('.suggest-box');
    view.afterShow();
    await userEvent.keyboard('col');
    await expect.poll(list).not.toBeNull();
    view.defaultFocusedElement().blur();
    // Read right after the blur with no frame awaited: the list must be gone at once, and the
    // typed text must not have been completed by a proposal.
    expect([list(), view.defaultFocusedElement().textContent]).toEqual([null, 'col']);
  });

  test('clears the console with Ctrl+L', async () => {
    report({ text: 'old' });
    view.afterShow();
    await userEvent.keyboard('{Control>}l{/Control}');
    await drawn();
    expect([rows(), backend.sent('Console.clearMessages').length]).toEqual([[], 1]);
  });
});

test('an empty line is as high as any other', async () => {
  push('text', '');
  await drawn();
  const [text, empty] = view.element.querySelectorAll('.console-message');
  expect(empty.getBoundingClientRect().height).toBeCloseTo(text.getBoundingClientRect().height, 0);
});

test('the menu hides the messages of one address, and says how many there were', async () => {
  const menus: ContextMenuDescriptor[][] = [];
  // Catches the descriptors instead of showing a menu, so the newest entry belongs to the latest
  // right click.
  ScrutorFrontendHost.showContextMenu = (_event, items) => menus.push(items);
  const url = 'http://shop.test/a.js';
  report({ text: 'first', url }, { text: 'second', url }, { text: 'other' });
  await drawn();
  const menuOf = (text: string) => {
    const row = [...view.element.querySelectorAll('.console-message')].find(row =>
      row.textContent.startsWith(text),
    )!;
    row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }));
    return menus.pop()!.find(item => item.type === 'subMenu')!;
  };
  const labels = (item: ContextMenuDescriptor) =>
    item.type === 'subMenu' ? item.subItems.map(entry => ('label' in entry ? entry.label : '-')) : [];
  // `other` has no address and nothing is hidden yet, so its submenu has nothing to offer. Once an
  // address is filtered, the same message can bring it back, and the number in brackets counts the
  // messages from there, `first` and `second`.
  expect(menuOf('other')).toMatchObject({ enabled: false });
  expect(labels(menuOf('first'))[0]).toMatch(/^Hide messages from a\.js$/i);
  view.filter.addMessageURLFilter(url);
  await drawn();
  expect(labels(menuOf('other'))).toEqual([expect.stringMatching(/^unhide all$/i), '-', 'a.js (2)']);
});
