/*
 * Drives the text editor in a real browser and checks what reaches the page: rows, colours, boxes,
 * coordinates and the selection. Each test builds its own EditedFrame from a text, acts through
 * the editor's methods, the keyboard, the mouse or the scroll offset, and then reads classes,
 * texts or geometry back. Painting that follows scrolling or typing is polled for, as it may come
 * later, while effects of direct editor calls are expected as soon as the call returns.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { DefaultTextEditor } from '../default-text-editor.ts';
import { EditedFrame, failOnComplaints } from '../testing.ts';

failOnComplaints();

/**
 * Line n declares the identifier "a" plus n, so a text found on the page tells its line number.
 * There is no break at the end, so the count is exact.
 */
const lines = (count: number) => Array.from({ length: count }, (_, index) => `var a${index};`).join('\n');

test('only the lines around the view are rows, and the selection outlives its own', async () => {
  const frame = new EditedFrame(lines(3000));
  const selection = new TextRange(12, 5, 3, 1);
  frame.editor.setSelection(selection);
  const [view] = frame.all('.text-editor-contents');
  const height = view.scrollHeight;
  view.scrollTop = height / 2;
  await expect.poll(() => frame.textsOf('.gravik-javascript-ident')).toContain('a1505');
  expect(frame.textsOf('.gravik-javascript-ident')).not.toContain('a3');
  expect(frame.all('.gravik-line-content').length).toBeLessThan(300);
  // Lines must take the same height as rows and as collapsed text, or the scrollbar would jump.
  expect(view.scrollHeight).toBe(height);
  expect(frame.editor.selection()).toEqual(selection);
});

test('an opened comment colours the rows below it, and gives them back', async () => {
  const frame = new EditedFrame('');
  frame.setState(`|\n${lines(70)}`);
  await userEvent.keyboard('/*');
  await expect.poll(() => frame.all('.gravik-javascript-keyword')).toEqual([]);
  // Leaves a lone slash, which opens no comment.
  await userEvent.keyboard('{Backspace}');
  await expect.poll(() => frame.all('.gravik-javascript-comment')).toEqual([]);
  expect(frame.textsOf('.gravik-javascript-ident')).toContain('a20');
});

test('blanks that are shown come in pieces of fixed sizes', () => {
  settings.showWhitespacesInEditor.set(true);
  // The setting outlives the frame, so it is reset even when an expectation fails.
  onTestFinished(() => {
    settings.showWhitespacesInEditor.set(false);
  });
  const frame = new EditedFrame(`a${' '.repeat(37)}b`);
  const pieces = frame
    .all('.gravik-whitespace')
    .map(piece => `${piece.classList[1]}: ${piece.textContent.length}`);
  // The largest pieces come first: 37 = 16 + 16 + 4 + 1.
  expect(pieces).toEqual([16, 16, 4, 1].map(size => `gravik-whitespace-${size}: ${size}`));
});

test('a link shows its value as it is written, with the quotes outside', () => {
  const long = 'x'.repeat(400);
  const text = `<a href="${long}"><img src=''><img src=b><a href="open\nend">`;
  const frame = new EditedFrame(text, 'text/html');
  expect(frame.shownText()).toBe(text);
  // The last value runs over a line break and its link ends with the row, hence "open" alone.
  expect(frame.textsOf('a').slice(0, 4)).toEqual([long, '', 'b', 'open']);
});

test('boxes lie under their characters, and empty matches get none', () => {
  const frame = new EditedFrame('var b = "b", abb;\n\nbb');
  const { editor } = frame;
  if (!(editor instanceof DefaultTextEditor)) throw new Error('Not the second editor');
  const origin = editor.cursorPositionToCoordinates(0, 0)!;
  const places = (selector: string) =>
    frame.all(selector).map(box => {
      const { left, right, top, height } = box.getBoundingClientRect();
      // Takes the box's height for that of a line. A box slightly above its line rounds to -0,
      // which becomes 0 here.
      const line = Math.abs(Math.round((top - origin.y) / height));
      // Together with the 0 added below, these are all caret places of the line, its end included.
      const columns = Array.from(editor.line(line), (_, column) => column + 1);
      // Boxes have whole pixels.
      const columnOf = (x: number) =>
        [0, ...columns].find(
          column => Math.abs(editor.cursorPositionToCoordinates(line, column)!.x - x) < 1.5,
        );
      return `${line}: ${columnOf(left)}-${columnOf(right)}`;
    });

  // This pattern also matches emptily between other characters, and those matches must leave no
  // box.
  const matches = editor.highlightRegex('b*', 'match');
  editor.highlightRange(new TextRange(0, 13, 2, 0), 'range');
  expect(places('.match')).toEqual(['0: 4-5', '0: 9-10', '0: 14-16', '2: 0-2']);
  editor.removeHighlight(matches);
  expect(places('.match')).toEqual([]);
  expect(places('.range')).toEqual(['0: 13-17', '2: 0-1']);
});

test('of the boxes in a minified line, those around the view are drawn, wherever that is', async () => {
  const frame = new EditedFrame('f(a);'.repeat(3000));
  (frame.editor as DefaultTextEditor).highlightRegex('a', 'match');
  const [view] = frame.all('.text-editor-contents');
  const boxAtRightEdge = () => {
    const { right } = view.getBoundingClientRect();
    // A match comes every five characters, so wherever the boxes are drawn, one ends near the
    // edge.
    return frame.all('.match').some(box => Math.abs(box.getBoundingClientRect().right - right) < 50);
  };
  expect(boxAtRightEdge()).toBe(true);
  view.scrollLeft = view.scrollWidth / 2;
  await expect.poll(boxAtRightEdge).toBe(true);
  expect(frame.all('.match').length).toBeLessThan(300);
});

test('a point maps to the character under it, up to one blank beyond the line', () => {
  const { editor } = new EditedFrame('var abc\n\nx');
  const columnAt = (line: number, column: number, offset: number) => {
    const { x, y } = editor.cursorPositionToCoordinates(line, column)!;
    return editor.coordinatesToCursorPosition(x + offset, y + 4)?.startColumn;
  };
  // In turn: just left of column 5 is character 4, just past the end is column 7, an empty line
  // gives 0, and 20 pixels past the end is too far.
  expect([columnAt(0, 5, -1), columnAt(0, 7, 1), columnAt(1, 0, 1), columnAt(0, 7, 20)]).toEqual([
    4,
    7,
    0,
    undefined,
  ]);
});

test('a line that the highlighter has not reached still has its tokens', () => {
  const { editor } = new EditedFrame(lines(3000));
  // The end column is that of the last character: a2999 fills columns 4 to 8.
  expect(editor.tokenAtTextPosition(2999, 5)).toEqual({
    startColumn: 4,
    endColumn: 8,
    type: 'javascript-ident',
  });
});

test('the caret of an empty line stays out of the bubble under it, whose field takes clicks and keys', async () => {
  const frame = new EditedFrame('a\n\nb');
  const bubble = document.createElement('div');
  const field = document.createElement('input');
  bubble.append('Condition', field);
  frame.editor.addDecoration(1, bubble);
  frame.editor.setSelection(TextRange.createFromLocation(1, 0));
  expect(bubble.contains(getSelection()!.focusNode)).toBe(false);
  await userEvent.click(field);
  await userEvent.keyboard('f(x){Backspace}');
  // Had the editor handled the bracket or Backspace itself, its own text would differ.
  expect([field.value, frame.editor.text()]).toEqual(['f(x', 'a\n\nb']);
});

test('the search mark goes with any change, also one far away', async () => {
  const frame = new EditedFrame(lines(20));
  frame.editor.highlightSearchResults([], new TextRange(9, 2, 9, 6));
  // Here the end column is exclusive: columns 2 to 5 of "var a9;".
  expect(frame.textsOf('.highlighted-search-result')).toEqual(['r a9']);
  frame.editor.editRange(TextRange.createFromLocation(0, 0), '\n');
  expect(frame.all('.highlighted-search-result')).toEqual([]);
});

test('the highlight of a position is cleared where its line has gone', () => {
  const frame = new EditedFrame(lines(20));
  frame.editor.highlightPosition(9);
  frame.editor.editRange(TextRange.createFromLocation(0, 0), '\n');
  expect(frame.textsOf('.gravik-highlighted-line')).toEqual(['var a9;']);
  frame.editor.clearPositionHighlight();
  expect(frame.all('.gravik-highlighted-line')).toEqual([]);
});
