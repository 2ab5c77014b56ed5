/*
 * Drives an editor in a browser by keyboard and mouse, and compares what it holds with what the
 * page shows. Each test builds its own EditedFrame, sets text or marks, sends input and reads the
 * result back. In states `|` is the caret and `^` the other end of a selection. Lines and columns
 * count from zero, but the gutter shows numbers from one.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextRange } from '../foundation/text/text-range.ts';
import { startModels } from '../network/testing.ts';
import { ConsoleMessage } from '../runtime/console/console-message.ts';
import { caret, numbered } from '../source-view/editor/testing.ts';
import { nextFrame } from '../source-view/testing.ts';
import { EditedFrame, failOnComplaints, undoKey } from './testing.ts';

failOnComplaints();

test('a function is typed, in colour, and undone step by step', async () => {
  const page = new EditedFrame('');
  // `{{` types one literal brace, so `{{{Enter}` is a brace and then the Enter key. The closing
  // brace in the expected text is never typed: the editor adds it.
  await userEvent.keyboard('function f() {{{Enter}return 1;');
  expect(page.state()).toBe('function f() {\n    return 1;|\n}');
  expect(page.shownText()).toBe(page.editor.text());
  expect(page.textsOf('.gravik-javascript-keyword')).toEqual(['function', 'return']);
  const colorOf = (selector: string) => getComputedStyle(page.all(selector)[0]).color;
  const kinds = ['.gravik-javascript-keyword', '.gravik-javascript-number', '.gravik-line-content'];
  expect(new Set(kinds.map(colorOf)).size).toBe(3);

  // The text typed after Enter is one step, and Enter with its indentation another, so the added
  // closing brace outlasts both.
  await userEvent.keyboard(undoKey);
  expect(page.state()).toBe('function f() {\n    |\n}');
  await userEvent.keyboard(undoKey);
  expect(page.state()).toBe('function f() {|}');
});

test('full stops are typed like letters: one step of undo, and the line keeps its attributes', async () => {
  const page = new EditedFrame('');
  page.setState('x = |;\ny');
  page.editor.setAttribute(0, 'name', 'kept');
  await userEvent.keyboard('a.b.c');
  expect([page.state(), page.editor.getAttribute(0, 'name')]).toEqual(['x = a.b.c|;\ny', 'kept']);
  await userEvent.keyboard(undoKey);
  expect([page.state(), page.editor.isClean()]).toEqual(['x = |;\ny', true]);
});

test('marks ride along with their lines, and every number stays level with its text', async () => {
  const page = new EditedFrame(`${numbered(120)}\n${'wide '.repeat(200)}`);
  const { editor, frame } = page;
  const topOf = (element: Element) => element.getBoundingClientRect().top;
  /** How far the numbers in view are from their lines. */
  const offsets = () => {
    const numbers = page.all('.gravik-line-number');
    const rows = page.all('.gravik-line-content');
    const found = new Set<number>();
    for (let line = editor.firstVisibleLine(); line <= editor.lastVisibleLine(); line++) {
      const number = numbers.find(({ textContent }) => textContent === String(line + 1));
      const row = rows.find(({ textContent }) => textContent.split(/(?<=\d)(?=\D)/)[0] === editor.line(line));
      found.add(number && row ? Math.round(topOf(number) - topOf(row)) : Number.NaN);
    }
    return [...found];
  };

  const field = document.createElement('input');
  editor.addBreakpoint(6, false, true);
  editor.addDecoration(6, field);
  editor.setExecutionLine(8);
  startModels();
  const { MessageSource, MessageLevel } = ConsoleMessage;
  for (const line of [5, 10, 115])
    frame.addMessageToSource(line, ConsoleMessage.create(MessageSource.JS, MessageLevel.Error, 'Broken'));
  await userEvent.click(field);
  await userEvent.keyboard('n > 1');
  expect([field.value, editor.isClean()]).toEqual(['n > 1', true]);
  await expect.poll(offsets).toEqual([0]);
  editor.scrollToLine(120);
  await expect.poll(offsets).toEqual([0]);
  expect(editor.lastVisibleLine()).toBe(120);

  editor.scrollToLine(0);
  editor.setSelection(caret(1, editor.line(1).length));
  editor.focus();
  await userEvent.keyboard('{Enter}new');
  expect(page.textsOf('.gravik-line-number.gravik-breakpoint-conditional')).toEqual(['8']);
  expect(page.textsOf('.gravik-execution-line')).toEqual(expect.arrayContaining(['10', 'line 8']));
  expect(page.all('.gravik-html-message-bubble')).toEqual([]);
  expect(field.closest('.gravik-line-content')?.textContent).toBe('line 6');
  await expect.poll(offsets).toEqual([0]);

  editor.clearExecutionLine();
  editor.removeDecoration(6, field);
  expect([page.all('.gravik-execution-line'), field.isConnected]).toEqual([[], false]);
  await expect.poll(offsets).toEqual([0]);
});

test('a click that brings the focus back puts the caret there, also inside what was selected', async () => {
  const page = new EditedFrame('');
  page.setState('one ^two| three');
  const { editor, root } = page;
  const field = root.element.appendChild(document.createElement('input'));
  field.focus();
  const origin = editor.element.getBoundingClientRect();
  const { x, y } = editor.cursorPositionToCoordinates(0, 6)!;
  // Positions count from the element's corner, hence the subtraction; 6 pixels further down is
  // inside the line, not on its edge. Column 6 lies within `two`, which the `x` would replace if
  // the selection outlived the click.
  await userEvent.click(editor.element, { position: { x: x - origin.x, y: y - origin.y + 6 } });
  await userEvent.keyboard('x');
  expect(page.state()).toBe('one twx|o three');
});

test('search and replace work while the focus is in a find bar', async () => {
  const page = new EditedFrame(numbered(300).replace(/line (20|150|290)\b/g, 'a needle'));
  const { editor, frame } = page;
  const findBar = page.root.element.appendChild(document.createElement('input'));
  findBar.focus();
  const found = vi.fn();
  frame.performSearch('needle', true, found);
  expect(found).toHaveBeenCalledWith(frame, 3);
  frame.jumpToNextSearchResult();
  await nextFrame();
  expect(editor.selection()).toEqual(new TextRange(150, 2, 150, 8));
  expect(page.textsOf('.highlighted-search-result')).toEqual(['needle']);
  expect(editor.firstVisibleLine()).toBeGreaterThan(100);

  frame.replaceSearchMatchWith('pin');
  expect([editor.line(150), editor.selection()]).toEqual(['a pin', caret(150, 5)]);
  frame.replaceAllWith('needle', 'nail');
  expect([20, 150, 290].map(line => editor.line(line))).toEqual(['a nail', 'a pin', 'a nail']);
  expect(page.shownText()).toBe(editor.text());
  await userEvent.keyboard('x');
  expect(findBar.value).toBe('x');
});

test('a shorter text full of bad links comes while the caret is far down', async () => {
  const page = new EditedFrame(numbered(1000), 'text/html');
  page.editor.highlightPosition(500, 3);
  const lines = [
    `<a href="${'long/'.repeat(80)}">1</a> <a href="">2</a>`,
    '<a href="java\tscript:document.title = `ran`">3</a>',
    '<img src="left/open',
  ];
  page.frame.setContent(lines.join('\n'));
  await expect.poll(() => page.all('a').length).toBeGreaterThanOrEqual(3);
  expect(page.shownText()).toBe(lines.join('\n'));
  // URL parsing drops the tab in `java\tscript:`, so the parsed protocol is compared and not the
  // attribute as written.
  const protocols = page.all('a').map(link => (link as HTMLAnchorElement).protocol);
  expect(protocols).not.toContain('javascript:');

  await userEvent.keyboard('x');
  lines[2] += 'x';
  expect(page.state()).toBe(`${lines.join('\n')}|`);
  for (const line of [0, 1]) {
    page.editor.setSelection(caret(line, lines[line].length));
    await userEvent.keyboard('y');
    lines[line] += 'y';
  }
  expect([page.editor.text(), page.shownText()]).toEqual([lines.join('\n'), lines.join('\n')]);
});

test('a carriage return that Enter leaves at the end of a line is copied with it', async () => {
  const page = new EditedFrame('');
  page.setState('a\r|b');
  // The lone carriage return is a character of its line, so Enter leaves the lines `a\r` and `b`,
  // and the copy must keep it before the line feed.
  await userEvent.keyboard('{Enter}');
  expect(page.editor.copyRange(page.editor.range())).toBe('a\r\nb');
});
