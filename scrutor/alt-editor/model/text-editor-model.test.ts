/*
 * Checks the text model through its public methods: cutting a text into lines, announcing changes,
 * undoing and redoing in steps, keeping attributes with their lines, indenting and finding words.
 * Most tests build a model with `modelOf`, edit it and compare the whole text. `type` imitates
 * single keys, because the undo steps depend on how small edits follow one another.
 */
import { afterEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { modelOf } from './testing.ts';
import type { TextChange, TextEditorModel } from './text-editor-model.ts';

const caret = TextRange.createFromLocation;

// The indent is a setting shared by the tests, so a change to it must not reach the next one.
afterEach(() => settings.textEditorIndent.set('    '));

/** As keys from the end of the text: "<" is Backspace, ">" Delete, "←" moves the caret. */
function type(model: TextEditorModel, keys: string): void {
  // Typing starts at the end of the text in each call, wherever the last edit was.
  let at = model.range().collapseToEnd();
  for (const key of keys) {
    if (key === '←') at = caret(at.startLine, at.startColumn - 1);
    else if (key === '<') at = model.editRange(model.growRangeLeft(at), '', at);
    else if (key === '>') at = model.editRange(model.growRangeRight(at), '', at);
    else at = model.editRange(at, key).collapseToEnd();
  }
}

// Mixed breaks come out as one kind, here "\r\n" throughout. A lone "\r" is no break and stays
// inside its line.
test.each([
  ['', [''], ''],
  ['a\n', ['a', ''], 'a\n'],
  ['a\r\nb\nc', ['a', 'b', 'c'], 'a\r\nb\r\nc'],
  ['a\rb', ['a\rb'], 'a\rb'],
])('%j is cut into lines and joined by one kind of break', (text, lines, joined) => {
  const model = modelOf(text);
  expect(lines.map((_, line) => model.line(line))).toEqual(lines);
  expect([model.text(), model.copyRange(), model.slice().text()]).toEqual([joined, joined, joined]);
  expect(() => model.line(lines.length)).toThrow(`Out of bounds:${lines.length}`);
});

test('an edit is announced as one, a new text is not, and it leaves nothing of the old one', () => {
  const model = modelOf('ab\ncd');
  const changes: TextChange[] = [];
  model.addEventListener('TextChanged', ({ data }) => changes.push(data));
  model.editRange(new TextRange(0, 1, 1, 1), 'x\n\nyz');
  expect(model.text()).toBe('ax\n\nyzd');
  model.setAttribute(0, 'a', 1);
  // The attribute and the clean mark are set just before `setText`, so that the last check can
  // show that both are gone, along with the undo steps.
  model.markClean();
  model.setText('e');
  // `toStrictEqual` also tells a missing key from an undefined one: the change made by `setText`
  // must have no `editRange` at all.
  expect(changes).toStrictEqual([
    { oldRange: new TextRange(0, 1, 1, 1), newRange: new TextRange(0, 1, 2, 2), editRange: true },
    { oldRange: new TextRange(0, 0, 2, 3), newRange: new TextRange(0, 0, 0, 1) },
  ]);
  expect([model.undo(), model.isClean(), model.getAttribute(0, 'a')]).toEqual([null, false, undefined]);
});

// Texts are listed from the newest to the oldest. In "abc<<" the letters form one step and the two
// Backspaces another, which gives xya, xyabc, xy. In "<<ab" the letters join the step of the
// deletion before them.
test.each([
  ['abc', ['xyabc', 'xy']],
  ['ab←c', ['xyacb', 'xyab', 'xy']],
  ['ab\ncd', ['xyab\ncd', 'xyab', 'xy']],
  ['<<ab', ['ab', 'xy']],
  ['abc<<', ['xya', 'xyabc', 'xy']],
  ['\n<<', ['x', 'xy\n', 'xy']],
  ['←←a>>', ['a', 'xy']],
])('the keys %j are undone and redone in steps', (keys, texts) => {
  const model = modelOf('xy');
  type(model, keys);
  const undone = [model.text()];
  while (model.undo()) undone.push(model.text());
  const redone = [model.text()];
  // Each redone text goes to the front, so this list has the same order as the undone one.
  while (model.redo()) redone.unshift(model.text());
  expect([undone, redone]).toEqual([texts, texts]);
});

test('a larger edit is a step of its own; undo answers the selection before it, redo the caret after it', () => {
  const model = modelOf('');
  type(model, 'ab');
  const backwards = new TextRange(0, 2, 0, 1);
  // The answer is the caller's to change.
  model.editRange(backwards.normalize(), 'cd', backwards).endColumn = 0;
  type(model, 'e');
  expect([model.undo(), model.undo(), model.text()]).toEqual([caret(0, 3), backwards, 'ab']);
  expect([model.redo(), model.text()]).toEqual([caret(0, 3), 'acd']);
  // A new edit discards the step that was undone, so nothing is left to redo.
  type(model, 'f');
  expect(model.redo()).toBeNull();
});

test('the clean text is found again, also in the midst of typing, until its history is discarded', () => {
  const model = modelOf('');
  type(model, 'a');
  model.markClean();
  type(model, 'b');
  expect(model.isClean()).toBe(false);
  model.undo();
  expect([model.text(), model.isClean()]).toEqual(['a', true]);
  // This goes back past the clean text. Typing "c" then brings the undo stack to the height it had
  // at the clean mark, and only dropping the mark together with the redo steps keeps `isClean`
  // false.
  model.undo();
  type(model, 'c');
  expect(model.isClean()).toBe(false);
});

test('undo loses nothing: neither a carriage return at the end of a line, nor a very long paste', () => {
  const model = modelOf('a\rb');
  // The lines are now "a\r" and "b". Joined by "\n" and cut again, they would lose the "\r" to a
  // "\r\n" break, so the next undo must put back the lines themselves.
  model.editRange(caret(0, 2), '\n');
  model.editRange(model.range(), '\n'.repeat(300_000));
  expect(model.linesCount).toBe(300_001);
  model.undo();
  model.undo();
  expect(model.text()).toBe('a\rb');
});

test.each([
  [caret(2, 0), '\n', [0, 1, undefined, 2]],
  [caret(2, 1), '\n', [0, 1, 2, undefined]],
  [new TextRange(1, 0, 2, 0), '', [0, 2]],
  [new TextRange(1, 1, 2, 0), '', [0, 1]],
  [new TextRange(0, 1, 1, 1), '\n', [0, undefined, 2]],
  [new TextRange(1, 0, 1, 2), 'x', [0, 1, 2]],
])('attributes go with the first character of their line: %s becomes %j', (range, text, values) => {
  const model = modelOf('aa\nbb\ncc');
  for (const line of [3, 2, 1, 0, -1]) model.setAttribute(line, 'a', line);
  model.editRange(range, text);
  expect(values.map((_, line) => model.getAttribute(line, 'a'))).toEqual(values);
  expect(model.linesWithAttribute('a')).toEqual(
    values.flatMap((value, line) => (value === undefined ? [] : [line])),
  );
});

test('indenting and unindenting shift the covered lines and the range, in one step', () => {
  const text = 'a\n      b\n\tc\nd';
  const model = modelOf(text);
  expect(model.indentLines(new TextRange(1, 2, 3, 0))).toEqual(new TextRange(1, 6, 3, 0));
  expect(model.text()).toBe('a\n          b\n    \tc\nd');
  model.undo();
  settings.textEditorIndent.set('\t');
  expect(model.unindentLines(new TextRange(0, 1, 2, 2))).toEqual(new TextRange(0, 1, 2, 1));
  expect(model.text()).toBe('a\n  b\nc\nd');
  model.undo();
  expect(model.text()).toBe(text);
});

// Without the flag a search that starts at a separator passes over it to the far end of the next
// word, 4 to 0 and 3 to 7. With the flag it stays where it is.
test('words end at separators; ranges grow no further than the text; a slice is a text of its own', () => {
  const model = modelOf('foo.bar\nx');
  expect([
    model.wordStart(0, 4),
    model.wordStart(0, 4, true),
    model.wordEnd(0, 3),
    model.wordEnd(0, 3, true),
  ]).toEqual([0, 4, 7, 3]);
  expect(model.wordRange(0, 5)).toEqual(new TextRange(0, 4, 0, 7));
  expect(model.growRangeLeft(model.growRangeRight(model.range()))).toEqual(model.range());
  // At the end of a line the range grows over the break to the start of the next line.
  expect(model.growRangeRight(caret(0, 7))).toEqual(new TextRange(0, 7, 1, 0));
  const slice = model.slice(1);
  type(slice, 'y');
  // Typing into the slice leaves the model's own line as it was. A slice from past the last line
  // is an empty text, which still has one line.
  expect([slice.text(), model.line(1), model.slice(2).linesCount]).toEqual(['xy', 'x', 1]);
});
