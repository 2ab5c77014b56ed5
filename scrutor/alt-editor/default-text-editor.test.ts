/*
 * Runs the test suite shared by text editors against this one, then tests what is particular to
 * it: gutter and text staying level, showing and hiding, scroll positions, links and selection.
 * The tests that hide a frame detach it, change something, and show it again in its root element.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { SourceRange, TextRange } from '../foundation/text/text-range.ts';
import { caret, describeTextEditor, numbered } from '../source-view/editor/testing.ts';
import { nextFrame } from '../source-view/testing.ts';
import { DefaultTextEditor } from './default-text-editor.ts';
import { EditedFrame, failOnComplaints } from './testing.ts';

failOnComplaints();

// The suite finds things on the page by these selectors, so a class renamed in the editor must be
// renamed here.
describeTextEditor(delegate => new DefaultTextEditor(undefined, delegate), {
  scroller: '.text-editor-contents',
  line: '.gravik-line-content',
  lineNumber: '.gravik-line-number',
  breakpoint: '.gravik-breakpoint',
  conditional: '.gravik-breakpoint-conditional',
  disabled: '.gravik-breakpoint-disabled',
  executionLine: '.gravik-line-content.gravik-execution-line',
  positionHighlight: '.gravik-highlighted-line',
  currentMatch: '.highlighted-search-result',
  framedWord: '.text-editor-token-highlight',
});

// The first call asks for a conditional breakpoint, the second for a disabled one; nothing of the
// first may remain.
test('a breakpoint takes the variants that it is given last', () => {
  const page = new EditedFrame('a\nb');
  page.editor.addBreakpoint(1, false, true);
  page.editor.addBreakpoint(1, true, false);
  expect(page.textsOf('.gravik-breakpoint.gravik-breakpoint-disabled')).toEqual(['2']);
  expect(page.all('.gravik-breakpoint-conditional')).toEqual([]);
});

test('the text makes room for longer numbers', () => {
  const page = new EditedFrame(numbered(999));
  const [gutter, text] = page.all('.text-editor-lines, .text-editor-contents');
  const before = gutter.offsetWidth;
  // The line break makes 1000 lines out of 999, so the longest number grows from three digits to
  // four.
  page.editor.editRange(caret(0, 0), '\n');
  expect(gutter.offsetWidth).toBeGreaterThan(before);
  // The 2 is the gap in pixels that the editor leaves between gutter and text.
  expect(text.offsetLeft).toBe(gutter.offsetWidth + 2);
});

test('it counts as being edited while it is editable and shown; read-only, it can still be selected', async () => {
  const { editor, frame, root } = new EditedFrame('a\nb');
  const isEdited = () => editor.element.classList.contains('being-edited');
  expect(isEdited()).toBe(true);
  frame.detach();
  expect(isEdited()).toBe(false);
  frame.show(root.element);
  expect(isEdited()).toBe(true);
  editor.setReadOnly(true);
  expect(isEdited()).toBe(false);

  editor.focus();
  await userEvent.keyboard('{Control>}a{/Control}');
  // The editor's own range and the selection of the page must agree, though nothing can be typed.
  expect([editor.selection(), getSelection()!.toString()]).toEqual([new TextRange(0, 0, 1, 1), 'a\nb']);
});

test('what a hidden frame is asked to show wins over the place where it was left', () => {
  const { editor, frame, root } = new EditedFrame(numbered(1000));
  frame.scrollToLine(200);
  frame.detach();
  // The new text arrives while the frame is hidden, yet the line scrolled to before must still be
  // the first one shown.
  frame.setContent(numbered(900));
  frame.show(root.element);
  expect(editor.firstVisibleLine()).toBe(200);

  frame.detach();
  // Column 99 lies beyond the end of the line, so the caret is expected at column 0.
  frame.highlightPosition(700, 99);
  frame.show(root.element);
  expect(editor.firstVisibleLine()).toBeLessThan(700);
  expect(editor.lastVisibleLine()).toBeGreaterThan(700);
  expect(editor.selection()).toEqual(caret(700, 0));
});

test('a frame opens where another one was left', () => {
  const text = `${numbered(1000)} ${'wide '.repeat(200)}`;
  const [first, second] = [new EditedFrame(text), new EditedFrame(text)];
  first.all('.text-editor-contents')[0].scrollTo(120, 3400);
  // Both frames are out of the page when the position is handed over, so it cannot be read from
  // the layout at that moment.
  for (const { frame } of [first, second]) frame.detach();
  second.frame.inheritScrollPositions(first.frame);
  second.frame.show(second.root.element);
  const [gutter, panel] = second.all('.text-editor-lines, .text-editor-contents');
  expect([panel.scrollLeft, panel.scrollTop, gutter.scrollTop]).toEqual([120, 3400, 3400]);
});

test('the wheel scrolls over the line numbers too', async () => {
  const page = new EditedFrame(numbered(1000));
  await userEvent.wheel(page.all('.text-editor-lines')[0], { delta: { y: 1700 } });
  await expect.poll(() => page.editor.firstVisibleLine()).toBe(100);
});

test('a link has the menu of the browser, and spans that a caller adds are no edit', async () => {
  const page = new EditedFrame('<a href="next.html">more</a>', 'text/html');
  const populate = vi.spyOn(page.frame, 'populateTextAreaContextMenu');
  await userEvent.click(page.all('a')[0], { button: 'right' });
  expect(populate).not.toHaveBeenCalled();

  const [row] = page.all('.gravik-line-content');
  // The opening tag takes 20 characters, so offset 20 with length 4 covers "more".
  (page.editor as DefaultTextEditor).highlightRangesWithStyleClass(row, [new SourceRange(20, 4)], 'probe');
  // Gives a change of the page's elements time to be noticed, so that one mistaken for an edit
  // would show up in `isClean`.
  await nextFrame();
  expect([page.textsOf('.probe'), page.editor.isClean()]).toEqual([['more'], true]);
});

test('a selection that is set wins over one that the focus has left behind in the text', async () => {
  const { editor, root } = new EditedFrame(numbered(200));
  editor.setReadOnly(true);
  editor.focus();
  editor.setSelection(new TextRange(1, 0, 1, 4));
  // The focus leaves the text, but the page's selection may still lie in it and must not replace
  // the range set next.
  root.element.appendChild(document.createElement('button')).focus();
  editor.highlightSearchResults([], new TextRange(150, 5, 150, 8));
  // Waiting two frames lets late news of the old selection arrive before the check.
  await nextFrame();
  await nextFrame();
  expect(editor.selection()).toEqual(new TextRange(150, 5, 150, 8));
});
