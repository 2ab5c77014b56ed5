/*
 * Drives the editor in a real browser with key presses and clicks, then checks both the state it
 * returns and the gutter cells and lines it draws. A fresh editor with six lines and the focus in
 * it is built before each test, and the shared `root`, `editor` and `onTextChanged` carry it to
 * the helpers and test bodies. Rows are counted from 0 in calls and from 1 in the gutter.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextRange } from '../../foundation/text/text-range.ts';
import { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { nextFrame, showRoot, silentDelegate, TextProvider } from '../../source-view/testing.ts';
import type { View } from '../../ui/view/view.ts';
import { AlternateComponentTextEditor } from './alternate-component-text-editor.ts';

const onTextChanged = vi.fn();
let root: View;
let editor: AlternateComponentTextEditor;

// `setText` tells the delegate nothing, so a test begins with no recorded calls. The caret starts
// at row 0, column 0, and the key sequences below count on that.
beforeEach(() => {
  root = showRoot(400, 300);
  editor = new AlternateComponentTextEditor(undefined, { ...silentDelegate, onTextChanged });
  editor.show(root.element);
  editor.setText(numbered(6));
  editor.focus();
});

// The mock is shared by the tests, and the expectations on its calls would see those of earlier
// tests if it were not cleared.
afterEach(() => {
  root.detach();
  onTextChanged.mockClear();
  vi.restoreAllMocks();
});

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join('\n');
const all = (selector: string) => [...editor.element.querySelectorAll<HTMLElement>(selector)];
/**
 * Turns the number shown in a cell back into a row: the cell with "4" stands for row 3.
 */
const markedLines = (className: string) =>
  all(`.cm-gutterElement.${className}`).map(cell => Number(cell.textContent) - 1);

test('the delegate hears of edits with their ranges, and not of a new text, which starts afresh', async () => {
  // Enter and Backspace at the end of row 1 cancel each other out. The selection then runs from
  // (1, 6) to (2, 6), and typing over it must arrive as one edit, not as a removal and an
  // insertion.
  await userEvent.keyboard('{ArrowDown}{End}{Enter}{Backspace}{Shift>}{ArrowDown}{/Shift}x');
  expect(onTextChanged.mock.calls).toEqual([
    [new TextRange(1, 6, 1, 6), new TextRange(1, 6, 2, 0)],
    [new TextRange(1, 6, 2, 0), new TextRange(1, 6, 1, 6)],
    [new TextRange(1, 6, 2, 6), new TextRange(1, 6, 1, 7)],
  ]);
  // Joining rows 1 and 2 leaves five lines, so row 5 is past the end and reads as an empty string.
  expect([editor.line(1), editor.linesCount, editor.line(5)]).toEqual(['line 1x', 5, '']);

  editor.addBreakpoint(0, false, false);
  editor.setAttribute(1, 'mine', 1);
  editor.setText('a\r\nb');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.text()).toBe('a\r\nb');
  expect(onTextChanged).toHaveBeenCalledTimes(3);
  expect([editor.getAttribute(1, 'mine'), markedLines('gravik-breakpoint')]).toEqual([null, []]);
});

test.each([
  ['breaks in front of a line', '{Enter}{Enter}', [3, 5]],
  ['a break in the middle of a line', '{ArrowRight}{Enter}', [1, 4]],
  ['that break taken out again', '{ArrowRight}{Enter}{Backspace}', [1, 3]],
  [
    'a removal from the middle of one to the middle of the other',
    '{ArrowRight}{Shift>}{ArrowDown}{ArrowDown}{/Shift}{Delete}',
    [1],
  ],
  ['a whole line removed', '{Shift>}{ArrowDown}{/Shift}{Delete}', [2]],
])('attributes and breakpoints of lines 1 and 3 follow %s', async (_what, keys, lines) => {
  // With the caret at the start of row 1, two breaks push the marks from 1 and 3 to 3 and 5.
  // Removing all of row 1 takes its mark along and moves the other from 3 to 2.
  for (const line of [1, 3]) {
    editor.addBreakpoint(line, false, false);
    editor.setAttribute(line, 'mine', line);
  }
  await userEvent.keyboard(`{ArrowDown}${keys}`);
  expect(editor.linesWithAttribute('mine')).toEqual(lines);
  expect(markedLines('gravik-breakpoint')).toEqual(lines);
});

test('each kind of mark has its own look, and goes when it is removed', () => {
  // Clearing must also work when no execution line has been set.
  editor.clearExecutionLine();
  editor.addBreakpoint(0, false, false);
  editor.addBreakpoint(1, true, true);
  editor.setExecutionLine(2);
  const cells = all('.cm-gutterElement[class*="gravik"]');
  expect(cells[1].className).toContain('gravik-breakpoint-conditional gravik-breakpoint-disabled');
  const drawn = (part: string) => cells.map(cell => getComputedStyle(cell, part));
  expect(drawn('::before')[0].backgroundColor).not.toBe(drawn('::before')[1].backgroundColor);
  expect(drawn('::after').map(pointer => pointer.content)).toEqual(['none', 'none', '""']);
  expect(all('.gravik-execution-line').map(line => line.textContent)).toEqual(['line 2']);

  editor.clearExecutionLine();
  editor.removeBreakpoint(1);
  expect(all('[class*="gravik"]').map(cell => cell.textContent)).toEqual(['1']);
});

test('a press on a number is reported, one below the last number is not, and typing goes on', async () => {
  const lines: number[] = [];
  editor.addEventListener('GutterClick', ({ data }) => lines.push(data.lineNumber));
  await userEvent.click(all('.cm-gutterElement').find(cell => cell.textContent === '3')!);
  // Six lines do not reach down to y = 250, so this press hits the gutter where it has no cell.
  await userEvent.click(all('.cm-lineNumbers')[0], { position: { x: 20, y: 250 } });
  expect(lines).toEqual([2]);
  await userEvent.keyboard('x');
  expect(editor.line(0)).toBe('xline 0');
});

test('mode and read-only state outlast a new text, and an unknown type leaves the mode', async () => {
  editor.setMimeType('text/css');
  editor.setMimeType('text/plain');
  editor.setReadOnly(true);
  editor.setText('a { color: red }');
  await userEvent.keyboard('x');
  expect(editor.text()).toBe('a { color: red }');
  expect(all('.cm-css-property').map(token => token.textContent)).toEqual(['color']);
});

test('a selection is scrolled to the middle and not made; a revealed line comes to the top', async () => {
  // Gives NaN while the line is not in the DOM, which holds only the lines near the viewport. NaN
  // fails `toBeLessThan`, so the poll goes on until the line is drawn.
  const offsetOf = (text: string) => {
    const line = all('.cm-line').find(line => line.textContent === text);
    return line ? line.getBoundingClientRect().top - editor.element.getBoundingClientRect().top : NaN;
  };
  editor.setText(numbered(500));
  editor.setSelection(new TextRange(200, 0, 202, 1));
  // In a view 300 high a centred line begins half its own height above 150, hence 141 with some
  // tolerance.
  await expect.poll(() => Math.abs(offsetOf('line 200') - 141)).toBeLessThan(5);
  expect(getSelection()!.isCollapsed).toBe(true);
  editor.revealLine(300);
  await expect.poll(() => Math.abs(offsetOf('line 300'))).toBeLessThan(2);
});

test('a source frame can search it and give it a second text, though it offers no selection', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  editor.detach();
  const frame = new SourceFrame(new TextProvider('one\ntwo one'), (url, delegate) => {
    editor = new AlternateComponentTextEditor(url, delegate);
    return editor;
  });
  frame.show(root.element);
  const found = vi.fn();
  frame.performSearch('one', true, found);
  frame.jumpToNextSearchResult();
  expect(found).toHaveBeenCalledWith(frame, 2);

  frame.setContent('three');
  await nextFrame();
  // The stub answers with an empty range at the start and leaves the text alone, which the next
  // expectation confirms.
  expect(editor.editRange(new TextRange(0, 0, 0, 1), 'x')).toEqual(new TextRange(0, 0, 0, 0));
  expect(editor.text()).toBe('three');
  expect(log).toHaveBeenCalledWith('AlternateEditor.selection not implemented');
  expect(log).toHaveBeenLastCalledWith('AlternateEditor.editRange not implemented');
});
