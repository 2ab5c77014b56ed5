import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { View } from '../../ui/view/view.ts';
import { nextFrame, showRoot } from '../testing.ts';
import { ComponentTextEditor } from './component-text-editor.ts';
import { TextEditor } from './text-editor.ts';

const delegate = {
  onTextChanged: vi.fn(),
  selectionChanged: vi.fn(),
  scrollChanged: vi.fn(),
  editorFocused: vi.fn(),
  populateLineGutterContextMenu: vi.fn(),
  populateTextAreaContextMenu: vi.fn(),
  createLink: vi.fn(),
};
let root: View;
let editor: ComponentTextEditor;

beforeEach(() => {
  root = showRoot();
  editor = new ComponentTextEditor(undefined, delegate);
  editor.show(root.element);
});

afterEach(() => {
  root.detach();
  vi.resetAllMocks();
  vi.useRealTimers();
});

const caret = (line: number, column: number) => TextRange.createFromLocation(line, column);
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join('\n');
/** Frames go on. */
const stopTimers = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
const inText = (selector: string) => [...editor.element.querySelectorAll(`.cm-content ${selector}`)];

test('a text comes back with one kind of line ends, and the first one cannot be undone', () => {
  for (const [text, result] of [
    ['', ''],
    ['a\r\nb', 'a\r\nb'],
    ['a\r\nb\nc', 'a\r\nb\r\nc'],
    ['a\rb', 'a\nb'],
  ]) {
    editor.setText(text);
    expect(editor.text()).toBe(result);
  }

  const other = new ComponentTextEditor(undefined, delegate);
  other.setText('first');
  other.undo();
  expect(other.text()).toBe('first');
  other.setText('second');
  other.undo();
  expect(other.text()).toBe('first');
  expect(delegate.onTextChanged.mock.calls).toHaveLength(1);
});

test('edits are reported once, when the editor already has the new text', () => {
  editor.setText('one\ntwo\nthree');
  editor.markClean();
  delegate.onTextChanged.mockImplementation(() => {
    expect(editor.text()).toBe('one\n2\n2b\nthree');
    expect(editor.isClean()).toBe(false);
  });
  expect(editor.editRange(new TextRange(1, 0, 1, 3), '2\r\n2b')).toEqual(new TextRange(1, 0, 2, 2));
  expect(delegate.onTextChanged).toHaveBeenCalledExactlyOnceWith(
    new TextRange(1, 0, 1, 3),
    new TextRange(1, 0, 2, 2),
  );
  delegate.onTextChanged.mockReset();
  editor.undo();
  expect(editor.isClean()).toBe(true);
});

test('an edit by the delegate is reported after the one that caused it', async () => {
  editor.setText('a');
  const texts: string[] = [];
  delegate.onTextChanged.mockImplementation(() => {
    texts.push(editor.text());
    if (texts.length === 1) editor.editRange(new TextRange(0, 0, 0, 0), '!');
  });
  editor.focus();
  await userEvent.keyboard('b');
  expect(texts).toEqual(['ba', '!ba']);
  expect(delegate.selectionChanged.mock.lastCall).toEqual([editor.selection()]);
});

test('attributes move with their lines, end with them, and come back when that is undone', () => {
  editor.setText('a\nb\nc\nd');
  const lines = () =>
    Array.from({ length: editor.linesCount }, (_, line) => editor.getAttribute(line, 'name') ?? '-').join('');
  const mark = () => {
    editor.setText('a\nb\nc\nd');
    for (const line of [0, 1, 2, 3]) editor.setAttribute(line, 'name', editor.line(line));
  };
  const cases: [name: string, range: TextRange, text: string, result: string][] = [
    ['a line break in front of a line', caret(1, 0), '\n', 'a-bcd'],
    ['a line break behind a line', caret(1, 1), '\n', 'ab-cd'],
    ['text in front of a line', caret(1, 0), 'x', 'abcd'],
    ['a complete line removed', new TextRange(1, 0, 2, 0), '', 'acd'],
    ['complete lines replaced', new TextRange(1, 0, 3, 0), 'x\ny\n', 'a--d'],
    ['two lines joined', new TextRange(1, 1, 2, 0), '', 'abd'],
    ['from one line into another', new TextRange(0, 1, 2, 0), 'x\ny\nz', 'a-cd'],
    ['a whole line without its end', new TextRange(1, 0, 1, 1), 'new', 'abcd'],
  ];
  for (const [name, range, text, result] of cases) {
    mark();
    editor.editRange(range, text);
    expect(lines(), name).toBe(result);
    editor.undo();
    expect(lines(), `${name}, undone`).toBe('abcd');
  }
  editor.setAttribute(9, 'name', 'x');
  expect(editor.getAttribute(9, 'name')).toBeUndefined();
  editor.setText('a\nb\nc\nd');
  expect(lines()).toBe('----');
});

test('markers of a line: breakpoint, execution line, revealed position', async () => {
  stopTimers();
  editor.setText('a\nb\nc');
  editor.addBreakpoint(1, true, true);
  editor.addBreakpoint(3, false, false);
  editor.setExecutionLine(1);
  editor.highlightPosition(9);
  editor.editRange(caret(0, 0), '\n');
  await nextFrame();
  const gutter = [...editor.element.querySelectorAll('.cm-gutterElement.cm-breakpoint')];
  expect(gutter.map(cell => cell.textContent)).toEqual(['3']);
  expect(gutter[0].matches('.cm-breakpoint-conditional.cm-breakpoint-disabled')).toBe(true);
  expect(inText('.cm-execution-line').map(line => line.textContent)).toEqual(['b']);
  expect(inText('.cm-highlight').map(line => line.textContent)).toEqual(['c']);

  editor.removeBreakpoint(2);
  editor.clearExecutionLine();
  editor.clearPositionHighlight();
  expect(
    editor.element.querySelector('[class*=cm-breakpoint], .cm-execution-line, .cm-highlight'),
  ).toBeNull();
});

test('a highlighted range ends with its last column', () => {
  editor.setText('var value = 1');
  const highlight = editor.highlightRange(new TextRange(0, 4, 0, 8), 'probe');
  const textOf = (selector: string) => inText(selector).map(element => element.textContent);
  expect(textOf('.cm-persist-highlight.probe')).toEqual(['value']);
  expect([textOf('.probe-start'), textOf('.probe-end')]).toEqual([['v'], ['e']]);
  editor.removeHighlight(highlight);
  editor.highlightRange(new TextRange(0, 1, 0, 1), 'probe');
  expect(textOf('.probe')).toEqual(['a']);
});

test('an element under a line keeps working, until the text changes', async () => {
  editor.setText('a\nb');
  const field = createElementWithClass('input', 'condition');
  editor.addDecoration(0, field);
  field.focus();
  await userEvent.keyboard('x > 1');
  expect(field.value).toBe('x > 1');
  const [first, second] = inText('.cm-line');
  expect(first.getBoundingClientRect().bottom).toBeLessThanOrEqual(field.getBoundingClientRect().top);
  expect(second.getBoundingClientRect().top).toBeGreaterThanOrEqual(field.getBoundingClientRect().bottom);
  editor.editRange(caret(1, 0), 'x');
  expect(field.isConnected).toBe(false);
});

test('positions and points in the window', () => {
  editor.setText('first\nsecond');
  const box = editor.cursorPositionToCoordinates(1, 3)!;
  expect(editor.coordinatesToCursorPosition(box.x, box.y + box.height / 2)).toEqual(caret(1, 3));
  expect(editor.cursorPositionToCoordinates(1, 6)).toBeDefined();
  for (const [line, column] of [
    [1, 7],
    [2, 0],
    [0, -1],
  ])
    expect(editor.cursorPositionToCoordinates(line, column)).toBeUndefined();
  expect(editor.coordinatesToCursorPosition(3, box.y)).toBeUndefined();
  const cover = root.element.appendChild(createElementWithClass('div', 'fill'));
  expect(editor.coordinatesToCursorPosition(box.x, box.y)).toBeUndefined();
  cover.remove();
});

test('tokens have names', async () => {
  editor.setText('x.name = this');
  editor.setMimeType('text/javascript');
  expect(editor.tokenAtTextPosition(0, 4)).toEqual({
    startColumn: 2,
    endColumn: 5,
    type: 'javascript-ident',
  });
  expect(editor.tokenAtTextPosition(0, 9)?.type).toBe('javascript-keyword');
  for (const column of [1, 6, 13, -1]) expect(editor.tokenAtTextPosition(0, column)).toBeUndefined();

  // Too long to be parsed as a whole.
  editor.setText(`${'a { top: 0 }\n'.repeat(20_000)}b { width: 12.5px }`);
  editor.setMimeType('text/css; charset=utf-8');
  expect(editor.tokenAtTextPosition(20_000, 15)).toEqual({
    startColumn: 11,
    endColumn: 16,
    type: 'css-number',
  });

  editor.setText(`<p><script>${'f(a);'.repeat(50_000)}`);
  editor.setMimeType('text/html');
  expect(editor.tokenAtTextPosition(0, 240_011)?.type).toBe('javascript-ident');

  editor.setText('def f(): pass');
  editor.setMimeType('text/x-python');
  await expect.poll(() => editor.tokenAtTextPosition(0, 0)?.type).toBe('code-keyword');
});

test('scrolling: by line, into view, and back after the editor was hidden', async () => {
  stopTimers();
  editor.setText(numbered(1000));
  editor.scrollToLine(500);
  expect(editor.firstVisibleLine()).toBe(500);
  const top = () => editor.element.querySelector('.cm-scroller')!.scrollTop;
  const before = top();
  editor.revealLine(510);
  expect(top()).toBe(before);

  editor.revealLine(900);
  const middle = (editor.firstVisibleLine() + editor.lastVisibleLine()) / 2;
  expect(Math.abs(middle - 900)).toBeLessThan(2);
  // The browser tells of a scroll with the next frame.
  await nextFrame();
  expect(delegate.scrollChanged).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(delegate.scrollChanged).toHaveBeenCalledExactlyOnceWith(editor.firstVisibleLine());

  const place = top();
  editor.detach();
  expect(editor.element.childElementCount).toBe(0);
  editor.show(root.element);
  await nextFrame();
  expect(top()).toBe(place);

  // The last line can be put at the top, but the only one cannot be moved.
  editor.scrollToLine(999);
  expect(editor.firstVisibleLine()).toBe(999);
  editor.setText('one');
  await nextFrame();
  const { scrollHeight, clientHeight } = editor.element.querySelector('.cm-scroller')!;
  expect(scrollHeight).toBe(clientHeight);
});

test('a hidden editor does what it is told, and shows it later', async () => {
  editor.detach();
  editor.setText(numbered(1000));
  editor.setSelection(new TextRange(3, 4, 2, 0));
  expect(editor.selection()).toEqual(new TextRange(3, 4, 2, 0));
  expect(editor.copyRange(editor.selection())).toBe('line 2\nline');
  editor.scrollToLine(700);
  editor.editRange(caret(0, 0), 'more\n');
  expect(delegate.onTextChanged).toHaveBeenCalledOnce();
  editor.show(root.element);
  expect(editor.firstVisibleLine()).toBe(701);
});

test('the occurrences of a selected word are framed', () => {
  editor.setText('foo food\nfoo(a.foo)\n$foo');
  const words = () => inText('.cm-token-highlight').length;
  editor.setSelection(new TextRange(0, 0, 0, 3));
  expect(words()).toBe(3);
  editor.setSelection(new TextRange(0, 4, 0, 7));
  expect(words()).toBe(0);
  editor.setSelection(new TextRange(0, 0, 1, 3));
  expect(words()).toBe(0);
});

test('presses in the gutter, and menus for gutter and text', async () => {
  editor.setText('a\nb\nc');
  const pressed = vi.fn();
  editor.addEventListener(TextEditor.Events.GutterClick, ({ data }) =>
    pressed(data.lineNumber, data.event.button),
  );
  const cell = [...editor.element.querySelectorAll('.cm-gutterElement')].find(
    ({ textContent }) => textContent === '3',
  )!;
  await userEvent.click(cell);
  expect(pressed).toHaveBeenCalledExactlyOnceWith(2, 0);
  await userEvent.click(cell, { button: 'right' });
  expect(delegate.populateLineGutterContextMenu.mock.lastCall?.[1]).toBe(2);
  await userEvent.click(inText('.cm-line')[1], { button: 'right', position: { x: 8, y: 5 } });
  expect(delegate.populateTextAreaContextMenu.mock.lastCall?.[1]).toBe(1);
});

test('settings reach editors that are shown, and those that are shown again', () => {
  editor.setText('a  b');
  try {
    settings.showWhitespacesInEditor.set(true);
    expect(inText('.cm-whitespace').map(({ textContent }) => textContent)).toEqual(['  ']);
    editor.detach();
    settings.showWhitespacesInEditor.set(false);
    editor.show(root.element);
    expect(inText('.cm-whitespace')).toEqual([]);
  } finally {
    settings.showWhitespacesInEditor.set(false);
  }
});
