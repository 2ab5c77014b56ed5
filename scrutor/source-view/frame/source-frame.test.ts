/*
 * Drives a `SourceFrame` in a real page through its public methods and checks what the editor, the
 * DOM and the callbacks then hold. `TextProvider` plays the source of the text: it can answer at
 * once, refuse, or be made to keep its callback, so a test decides when the text arrives and can
 * count the requests. Searches for plain text call back before `performSearch` returns if the text
 * is loaded, while those between slashes answer later and are polled for. Each test shows its
 * frames under a root view of its own, which is detached afterwards.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { notifications } from '../../foundation/velsor-object.ts';
import type { ContentCallback } from '../../network/content-provider.ts';
import { startModels } from '../../network/testing.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { View } from '../../ui/view/view.ts';
import { nextFrame, showRoot, TextProvider } from '../testing.ts';
import { ResourceSourceFrame } from './resource-source-frame.ts';
import { SourceFrame } from './source-frame.ts';

let root: View;
beforeEach(() => {
  root = showRoot();
});
afterEach(() => root.detach());

/**
 * The provider answers during `show`, so the text is loaded when this returns and a test can go on
 * without waiting.
 */
function showFrame(text: string): SourceFrame {
  const frame = new SourceFrame(new TextProvider(text));
  frame.show(root.element);
  return frame;
}

/**
 * An empty range. Lines and columns count from 0, as everywhere but in the status bar and in the
 * line of a message.
 */
const caret = (line: number, column: number) => TextRange.createFromLocation(line, column);
/**
 * Each line tells its own index, the last one being `count - 1`, so a test can see which lines
 * were kept or moved.
 */
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join('\n');

test('2 MB on one line: coloured, under one number, and the end is a scroll away', async () => {
  const statement = 'function f(a){return"x"+a}';
  // 26 characters times 80,000 are 2,080,000, without a single line break.
  const text = `${statement.repeat(80_000)}/* the end */`;
  const provider = new TextProvider(text);
  const frame = new ResourceSourceFrame(provider);
  frame.setHighlighterType('text/javascript');
  frame.show(root.element);
  await expect
    .poll(() => frame.element.querySelector('.cm-javascript-keyword')?.textContent)
    .toBe('function');
  // Gutter elements without height, such as the spacer CodeMirror uses to hold the width, are not
  // line numbers to a reader and are left out.
  const numbers = [...frame.element.querySelectorAll<HTMLElement>('.cm-gutterElement')];
  expect(numbers.filter(({ offsetHeight }) => offsetHeight).map(({ textContent }) => textContent)).toEqual([
    '1',
  ]);

  // The editor draws only what is near the visible part, so the end gets into the DOM only by
  // scrolling. The bottom is read again in each frame, as the height may change once more text is
  // drawn.
  const scroller = frame.element.querySelector('.cm-scroller')!;
  let frames = 0;
  for (; !frame.element.querySelector('.cm-content')!.textContent.endsWith('/* the end */'); frames++) {
    scroller.scrollTop = scroller.scrollHeight;
    await nextFrame();
  }
  // Those of a second, however long they take beside other tests.
  expect(frames).toBeLessThan(60);

  // Hiding and showing must neither lose the place nor ask again: `_loaded` stays true, so the
  // provider has had one request.
  frame.detach();
  frame.show(root.element);
  await nextFrame();
  expect(frame.element.querySelector('.cm-content')!.textContent).toContain('/* the end */');
  expect(provider.requests).toBe(1);
});

test('a refused text says why, and is asked for again at the next look and by a search', () => {
  const provider = new TextProvider('a foo');
  provider.refusal = 'busy';
  const frame = new SourceFrame(provider);
  const look = () => {
    frame.detach();
    frame.show(root.element);
    return [frame.element.textContent, frame.textEditor.isShowing()];
  };
  // A refusal clears `_askedAt`, so each look asks anew. The second round also shows that the new
  // note replaces the old one, as the sentence would otherwise stand there twice.
  for (const _ of [1, 2]) expect(look()).toEqual(['The content could not be loaded: busy', false]);
  const found = vi.fn();
  // The search asks for the text again and is refused again. It must still call back, with 0
  // matches, or its caller would wait for ever.
  frame.performSearch('foo', true, found);
  provider.refusal = undefined;
  // This time the text comes: the note gives way to the editor before the waiting search runs and
  // finds its one match.
  frame.performSearch('foo', true, found);
  expect(found.mock.calls.map(([, matches]) => matches)).toEqual([0, 1]);
  expect([frame.textEditor.isShowing(), frame.textEditor.text()]).toEqual([true, 'a foo']);
});

test('a text that is late says so, and nothing flashes up before one that comes soon', async () => {
  const answers: ContentCallback[] = [];
  const provider = new TextProvider();
  // The callbacks are only collected, which leaves the frame waiting until the test answers.
  provider.requestContent = callback => answers.push(callback);
  const frame = new SourceFrame(provider);
  frame.show(root.element);
  frame.focus();
  const note = frame.element.querySelector<HTMLElement>('.awaited-view')!;
  expect(note.textContent).toBe('The content is still on its way.');
  // The note is in the DOM from the start but invisible for a while, so a text that comes soon
  // replaces it unseen.
  expect(getComputedStyle(note).visibility).toBe('hidden');
  await expect.poll(() => getComputedStyle(note).visibility).toBe('visible');
  // The second look falls within the time allowed for the first request, so it reuses the note and
  // asks for nothing.
  frame.detach();
  frame.show(root.element);
  expect(frame.element.querySelectorAll('.awaited-view')).toHaveLength(1);
  frame.focus();
  answers[0]('a text');
  expect(frame.element.querySelector('.awaited-view')).toBeNull();
  expect(frame.textEditor.text()).toBe('a text');
  // The focus was set while the note was up and must not be lost to the page when the note goes.
  expect(frame.element.contains(document.activeElement)).toBe(true);
});

test('a text that has not come for long is asked for again, and a second answer changes nothing', () => {
  const answers: ContentCallback[] = [];
  const provider = new TextProvider();
  provider.requestContent = callback => answers.push(callback);
  const frame = new SourceFrame(provider);
  const now = performance.now();
  // A stopped clock stands in for waiting. It is given back even if an expectation fails, since
  // later tests need the real one.
  const clock = vi.spyOn(performance, 'now');
  onTestFinished(() => clock.mockRestore());
  const lookAfter = (seconds: number) => {
    clock.mockReturnValue(now + 1000 * seconds);
    frame.detach();
    frame.show(root.element);
    return answers.length;
  };
  // The first look asks, one second later the request still counts as under way, and after 60
  // seconds it is given up and a second one is made.
  expect([0, 1, 60].map(lookAfter)).toEqual([1, 1, 2]);
  answers[1]('text');
  frame.textEditor.setText('edited');
  // The late answer to the first request is dropped because the text is already loaded. Were it
  // set, the edit would be lost.
  answers[0]('text');
  expect([lookAfter(120), frame.textEditor.text()]).toEqual([2, 'edited']);
});

test('a search starts from the caret, and minds case only between slashes', async () => {
  const lines = Array.from({ length: 12 }, (_, index) => ([3, 6, 10].includes(index + 1) ? 'a foo' : 'bar'));
  const frame = showFrame(lines.join('\n'));
  frame.textEditor.setSelection(caret(6, 0));
  const found = vi.fn();
  const current = vi.fn();
  frame.performSearch('FOO', true, found, current);
  expect(found).toHaveBeenCalledExactlyOnceWith(frame, 3);
  expect(frame.textEditor.selection()).toEqual(caret(9, 2));
  expect(frame.element.querySelector('.cm-line-with-selection .cm-column-with-selection')?.textContent).toBe(
    'foo',
  );
  frame.jumpToPreviousSearchResult();
  expect(frame.textEditor.selection()).toEqual(caret(5, 2));
  frame.jumpToNextSearchResult();
  frame.jumpToNextSearchResult();
  expect(current.mock.calls).toEqual([[2], [1], [2], [0]]);
  frame.searchCanceled();
  expect(frame.textEditor.selection()).toEqual(new TextRange(2, 2, 2, 5));

  frame.performSearch('/FOO/', true, found);
  await expect.poll(() => found.mock.lastCall).toEqual([frame, 0]);
  expect(frame.element.querySelector('.cm-search-highlight')).toBeNull();
  // Without matches a jump does nothing, and the index stays at -1.
  frame.jumpToSearchResult(0);
  expect(frame.currentSearchResultIndex).toBe(-1);
});

test.each([
  ['aa', 'aaaa', 3],
  ['/a+/', 'aabA', 2],
  ['/a+', 'x/A+', 1],
  ['/[/', '/[/', 1],
  ['//', 'a//', 1],
  ['/x*/', 'axx', 2],
  ['a.b', 'axb a.B', 1],
])('the query %s finds in %s: %i', async (query, text, count) => {
  const found = vi.fn();
  const frame = showFrame(text);
  frame.performSearch(query, false, found);
  await expect.poll(() => found.mock.calls).toEqual([[frame, count]]);
});

test('matches are framed by their first and last character', () => {
  const frame = showFrame('abcde');
  // Takes the shared class name and the spaces away, so that only the suffix for the place in the
  // match is left after the text: "a-start". The middle of a match has no suffix.
  const marks = () =>
    [...frame.element.querySelectorAll('.cm-search-highlight')].map(
      ({ textContent, className }) => textContent + className.replaceAll(/cm-search-highlight| /g, ''),
    );
  for (const [query, expected] of [
    ['a', ['a-full']],
    ['ab', ['a-start', 'b-end']],
    ['abcde', ['a-start', 'bcd', 'e-end']],
  ] as const) {
    frame.performSearch(query, false, () => {});
    expect(marks()).toEqual(expected);
  }
});

test('all matches are replaced line by line, in one step, and line ends stay', async () => {
  const text = 'foo1 foo9\r\nfoo2\r\nfoo3\r\nbar';
  const frame = showFrame(text);
  // Each line is matched by itself, so `^` holds at every line start without a flag, and "foo9" in
  // the middle of the first line stays.
  frame.performSearch('/^foo(\\d)/', true, () => {});
  frame.replaceAllWith('/^foo(\\d)/', 'bar$1');
  await expect.poll(() => frame.textEditor.text()).toBe('bar1 foo9\r\nbar2\r\nbar3\r\nbar');
  // A single undo brings back all three lines, so the replacements were one edit.
  frame.textEditor.undo();
  expect(frame.textEditor.text()).toBe(text);
  frame.replaceAllWith('', 'x');
  frame.replaceAllWith('/a\\s+b/', 'x');
  expect(frame.textEditor.text()).toBe(text);
  // Plain text again ignores case, so "o1 f" is replaced. The `$&` goes in as it stands, since
  // only expressions have groups to refer to.
  frame.replaceAllWith('o1 F', '$&');
  expect(frame.textEditor.line(0)).toBe('fo$&oo9');
});

test('an expression that takes too long for a line finds what is in the others, and replaces nothing', async () => {
  // The 2000 letters without a "b" make the nested repetition try an exponential number of splits.
  // The other lines give three matches: one in "ab", and two in "aab", at 0 and 1.
  const text = `ab\n${'a'.repeat(2000)}\naab`;
  const frame = showFrame(text);
  Velsor.showErrorMessage = vi.fn();
  const count = vi.fn();
  frame.performSearch('/(a+)+b/', true, count);
  await expect.poll(() => count.mock.calls).toEqual([[frame, 3]]);
  expect(frame.isSearchComplete()).toBe(false);
  // Replacing only the matches found in time would leave the text half changed, so an error is
  // shown instead and nothing is touched.
  frame.replaceAllWith('/(a+)+b/', 'x');
  await expect.poll(() => Velsor.showErrorMessage).toHaveBeenCalledOnce();
  expect(frame.textEditor.text()).toBe(text);

  // A search is overtaken by the next.
  frame.performSearch('/(a+)+b/', true, count);
  frame.performSearch('b', true, count);
  // The overtaken search never calls back. The only new call is that for "b", which is in the
  // first and the last line.
  expect(count.mock.calls.slice(1)).toEqual([[frame, 2]]);
  expect(frame.isSearchComplete()).toBe(true);
});

test('one match is replaced; only other edits make the results stale', async () => {
  const frame = showFrame('foo foo');
  const stale = vi.fn();
  frame.performSearch('foo', true, () => {}, undefined, stale);
  frame.replaceSearchMatchWith('ab');
  expect(frame.textEditor.text()).toBe('ab foo');
  expect(frame.textEditor.selection()).toEqual(caret(0, 2));
  expect(stale).not.toHaveBeenCalled();
  // Taking the focus drops the current match but leaves the caret behind "ab", where the typed
  // letter then goes.
  frame.textEditor.focus();
  await userEvent.keyboard('c');
  expect(frame.textEditor.text()).toBe('abc foo');
  expect(stale).toHaveBeenCalledOnce();
});

test('another text is searched anew: nothing is replaced where a match of the old one was', () => {
  const frame = showFrame('a\nfoo');
  const found = vi.fn();
  frame.performSearch('foo', true, found);
  frame.setContent('foo\na\nfoo');
  expect(found).toHaveBeenLastCalledWith(frame, 2);
  expect(frame.textEditor.selection()).toEqual(caret(2, 0));
  frame.replaceSearchMatchWith('bar');
  expect(frame.textEditor.text()).toBe('foo\na\nfoo');
  frame.jumpToNextSearchResult();
  frame.replaceSearchMatchWith('bar');
  expect(frame.textEditor.text()).toBe('foo\na\nbar');

  // A cancelled search is forgotten: the next text does not set it off again, and the count of
  // calls stays at two.
  frame.searchCanceled();
  frame.setContent('foo');
  expect(found).toHaveBeenCalledTimes(2);
});

test('a far match in a long line is brought into view and selected', async () => {
  const frame = showFrame(`${'x'.repeat(5000)}needle`);
  frame.performSearch('needle', true, () => {});
  expect(frame.textEditor.selection()).toEqual(new TextRange(0, 5000, 0, 5006));
  await nextFrame();
  const match = frame.element.querySelector('.cm-column-with-selection')!.getBoundingClientRect();
  expect(match.right).toBeLessThanOrEqual(800);
  expect(match.left).toBeGreaterThan(0);
});

test('what is asked for before the text is there waits for it', async () => {
  const provider = new TextProvider();
  const frame = new SourceFrame(provider);
  frame.show(root.element);
  const early = vi.fn();
  const late = vi.fn();
  // Only one search can wait for the text, so the second takes the place of the first, whose
  // callback is never called.
  frame.performSearch('line 1', true, early);
  frame.performSearch('line 2', true, late);
  frame.revealLine(500);
  frame.highlightPosition(300);
  frame.setContent(numbered(1000));
  expect(early).not.toHaveBeenCalled();
  expect(late).toHaveBeenCalledExactlyOnceWith(frame, 111);
  // Showing the frame and both searches wanted the text, yet the first request still counted as
  // under way.
  expect(provider.requests).toBe(1);
});

test('requests wait until the frame is shown; a waiting highlight ends with hiding, a scroll does not', async () => {
  const frame = new SourceFrame(new TextProvider());
  frame.scrollToLine(40);
  frame.setSelection(new TextRange(2, 0, 2, 4));
  frame.setContent(numbered(1000));
  frame.show(root.element);
  expect(frame.textEditor.firstVisibleLine()).toBe(40);
  expect(frame.textEditor.selection()).toEqual(new TextRange(2, 0, 2, 4));

  const other = new SourceFrame(new TextProvider());
  other.show(root.element);
  other.highlightPosition(500);
  // Hiding drops the waiting highlight, so the text that comes afterwards opens at its first line.
  other.detach();
  other.setContent(numbered(1000));
  other.show(root.element);
  expect(other.textEditor.firstVisibleLine()).toBe(0);
});

test('a later text keeps the place and the selection as far as it goes', () => {
  const frame = showFrame(numbered(1000));
  frame.scrollToLine(200);
  frame.setSelection(new TextRange(100, 2, 900, 3));
  frame.setContent(numbered(400));
  expect(frame.textEditor.firstVisibleLine()).toBe(200);
  expect(frame.textEditor.selection()).toEqual(new TextRange(100, 2, 399, 8));
});

test('place and selection stay at their code when a later text has other lines above or below it', () => {
  const frame = showFrame(numbered(1000));
  frame.scrollToLine(200);
  frame.setSelection(caret(210, 2));
  // Ten lines below the first visible one, hence `line - 10` in the expectation. The texts follow
  // one another in the same frame: two lines more above move 210 to 212, taking them away moves it
  // back, and a line below changes nothing.
  for (const [text, line] of [
    [`new\nlines\n${numbered(1000)}`, 212],
    [numbered(1000), 210],
    [`${numbered(1000)}\nnew`, 210],
  ] as const) {
    frame.setContent(text);
    expect([frame.textEditor.firstVisibleLine(), frame.textEditor.selection()]).toEqual([
      line - 10,
      caret(line, 2),
    ]);
  }
});

test('the caret stays at its code when a later text has more or less in front of it in its line', () => {
  const frame = showFrame('a {\n  width: 1.5em; }');
  // Column 15 is just behind the semicolon, and each later text must keep the caret there: one
  // more digit makes it 16, three characters fewer 13, and the two spaces put back 15.
  frame.setSelection(caret(1, 15));
  for (const [line, column] of [
    ['  width: 1.25em; }', 16],
    ['width: 1.5em; }', 13],
    ['  width: 1.5em; color: red }', 15],
  ] as const) {
    frame.setContent(`a {\n${line}`);
    expect(frame.textEditor.selection(), line).toEqual(caret(1, column));
  }
});

test('the status bar tells the caret or what is selected, and listeners hear of it', () => {
  const frame = showFrame('abc\nde\nf');
  const heard = vi.fn();
  notifications.addEventListener('SelectionChanged', heard);
  const cases: [TextRange, string][] = [
    [caret(1, 1), 'Line 2, Column 2'],
    [new TextRange(0, 0, 0, 2), '2 characters selected'],
    [new TextRange(2, 0, 0, 1), '3 lines, 6 characters selected'],
  ];
  for (const [range, text] of cases) {
    frame.setSelection(range);
    expect(frame.statusBarText().textContent).toBe(text);
    expect(heard.mock.lastCall![0].data).toEqual(range);
  }
  // `notifications` is shared by all frames, so a listener left behind would hear those of later
  // tests.
  notifications.removeEventListener('SelectionChanged', heard);
});

test('Ctrl and S commits the text of a frame that can be edited; other keys go on', async () => {
  const frame = showFrame('a');
  const commit = vi.spyOn(frame, 'commitEditing');
  const passed = vi.fn();
  // Listens above the frame, so it sees only the keys that the frame has let through. Preventing
  // the default keeps the browser's own save command away.
  root.element.addEventListener('keydown', event => {
    passed(event.key);
    event.preventDefault();
  });
  frame.textEditor.focus();
  await userEvent.keyboard('{Control>}s{/Control}');
  expect(commit).toHaveBeenCalledExactlyOnceWith('a');
  expect(passed.mock.calls).toEqual([['Control']]);
  // `saveEdits` now returns false, which leaves the key unhandled, and the "s" goes on to the
  // root.
  frame.textEditor.setReadOnly(true);
  await userEvent.keyboard('{Control>}s{/Control}');
  expect(commit).toHaveBeenCalledOnce();
  expect(passed.mock.lastCall).toEqual(['s']);
});

test('messages share one bubble a line, and equal ones one row', async () => {
  startModels();
  const message = (line: number, text: string, level: ConsoleMessage['level'] = 'error', count?: number) =>
    ConsoleMessage.create('javascript', level, text, undefined, undefined, line, undefined, count);
  const frame = showFrame('a\nb\nc');
  const rows = () =>
    [...frame.element.querySelectorAll('.gravik-html-message-line')].map(({ textContent }) => textContent);
  const first = message(2, 'bad');
  frame.addMessage(first);
  const repeated = message(2, 'bad', 'error', 3);
  frame.addMessage(repeated);
  frame.addMessage(message(2, 'odd', 'warning'));
  frame.addMessage(message(0, 'no line', 'log'));
  frame.addMessage(message(99, 'beyond'));
  // The equal messages add up: 1 + 3 = 4.
  expect(rows()).toEqual(['no line', 'bad (repeated 4 times)', 'odd', 'beyond']);
  const bubbles = frame.element.querySelectorAll('.gravik-html-message-bubble');
  expect(bubbles).toHaveLength(3);
  // A bubble has the class of each level among its rows.
  expect(bubbles[1].matches('.gravik-html-error-message.gravik-html-warning-message')).toBe(true);

  frame.setContent('a\nb\nc\nd');
  expect(rows()).toHaveLength(4);
  // Adding a known message again replaces its share of the count instead of adding to it: 4 - 1 +
  // 2 = 5.
  first.repeatCount = 2;
  frame.addMessageToSource(1, first);
  expect(rows()[1]).toBe('bad (repeated 5 times)');
  // The row stays while one of its equal messages is left, and goes with the second. The bubble
  // remains for "odd".
  frame.removeMessageFromSource(1, first);
  frame.removeMessageFromSource(1, repeated);
  expect(rows()).toEqual(['no line', 'odd', 'beyond']);
  // An edit forgets the kept messages too, so the next text does not bring them back.
  frame.textEditor.editRange(caret(0, 0), 'x');
  frame.setContent('a');
  expect(rows()).toEqual([]);

  const empty = showFrame('');
  empty.addMessage(first);
  // Setting the same empty text must put the message back once, not beside its old bubble.
  empty.setContent('');
  expect(empty.element.querySelectorAll('.gravik-html-message-line')).toHaveLength(1);
});

// Opening and closing tag must share a line, so the second text stays plain PHP. The third has
// 300,000 openings and no end, which an expression would search anew from each of them. `test.for`
// hands over each row as one argument, hence the brackets.
test.for([
  ['<p><?php echo 1 ?>', 'application/x-httpd-php'],
  ['<?php\n?>', 'text/x-php'],
  ['<?'.repeat(300_000), 'text/x-php'],
])('PHP is markup when one line holds a whole tag, however long the search: %#', ([text, mimeType]) => {
  const frame = new SourceFrame(new TextProvider(text));
  frame.setHighlighterType('text/x-php');
  // Watched only from here, because the type is chosen a first time without a text and again when
  // `show` brings the text.
  const setMimeType = vi.spyOn(frame.textEditor, 'setMimeType');
  frame.show(root.element);
  expect(setMimeType).toHaveBeenLastCalledWith(mimeType);
});
