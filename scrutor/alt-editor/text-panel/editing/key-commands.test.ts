/*
 * Sends real keys to an editable frame and compares the text, caret and selection that result, or
 * what is then in view. The states are strings with "|" at the caret and "^" at the anchor, so
 * that one line of the table holds a whole case. The hooks of `failOnComplaints` detach the frames
 * after each test.
 */
import { expect, test } from 'vitest';
import { server, userEvent } from 'vitest/browser';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { EditedFrame, failOnComplaints, undoKey } from '../../testing.ts';

failOnComplaints();

const shifted = (key: string) => `{Shift>}${key}{/Shift}`;

// Enter repeats the blanks before the caret and adds four after an open bracket, so the second
// case gets two and four, which is six. At column 0 there is nothing to repeat, and the browser
// makes the break.
test.for([
  ['  a|b', '{Enter}', '  a\n  |b'],
  ['  a[ |', '{Enter}', '  a[ \n      |'],
  ['  a {|}', '{Enter}', '  a {\n      |\n  }'],
  ['  a^b\nc|d', '{Enter}', '  a\n  |d'],
  ['|  a', '{Enter}', '\n|  a'],
  ['a|b', '{Tab}', 'a    |b'],
  ['a^b\ncd\n|ef', '{Tab}', '    a^b\n    cd\n|ef'],
  ['      a|b', shifted('{Tab}'), '  a|b'],
  ['  ab|', '{Home}', '  |ab'],
  // The second one is the browser's, and on a Mac that only scrolls.
  ...(server.platform === 'darwin' ? [] : [['  ab|', '{Home}{Home}', '|  ab']]),
  ['  ab|', shifted('{Home}'), '  |ab^'],
  ['a|', `bc${undoKey}{Control>}y{/Control}`, 'abc|'],
  ['a|', `bc${undoKey}${shifted(undoKey)}`, 'abc|'],
])('%j, then %s', async ([before, keys, after]) => {
  const frame = new EditedFrame('');
  frame.setState(before);
  await userEvent.keyboard(keys);
  expect(frame.state()).toBe(after);
});

test('no key changes a read-only text', async () => {
  const frame = new EditedFrame('');
  frame.setState('  a|');
  await userEvent.keyboard('b');
  frame.editor.setReadOnly(true);
  // The b typed while the text was editable gives undo something that it could wrongly take back.
  await userEvent.keyboard(`c{Enter}{Backspace}${undoKey}{Tab}`);
  expect(frame.shownText()).toBe('  ab');
});

test('a page of the text is what its view shows, however high the window is', async () => {
  const frame = new EditedFrame('');
  frame.setState(`a|b${'\nab'.repeat(200)}`);
  const { editor } = frame;
  const lastSeen = editor.lastVisibleLine();
  await userEvent.keyboard('{PageDown}');
  const { endLine } = editor.selection();
  expect(endLine).toBeGreaterThan(lastSeen / 2);
  expect(endLine).toBeLessThanOrEqual(lastSeen);
  expect(editor.firstVisibleLine()).toBe(endLine);
  await userEvent.keyboard(shifted('{PageUp}'));
  // The anchor stays where the page down ended, while the caret returns to row 0.
  expect(editor.selection()).toEqual(new TextRange(endLine, 1, 0, 1));
});

test('undo brings the place of the edit into view', async () => {
  const frame = new EditedFrame('');
  frame.setState(`${'\n'.repeat(500)}${'a'.repeat(900)}|${'\n'.repeat(500)}`);
  await userEvent.keyboard('b');
  const [view] = frame.all('.text-editor-contents');
  view.scrollTo(0, 0);
  await userEvent.keyboard(undoKey);
  const { x, y } = frame.editor.cursorPositionToCoordinates(500, 900)!;
  // Outside the window `elementFromPoint` answers null, for which `contains` is false.
  expect(view.contains(document.elementFromPoint(x, y))).toBe(true);
});
