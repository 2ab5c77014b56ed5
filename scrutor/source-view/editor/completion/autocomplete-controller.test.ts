/*
 * Types into a real editor in the browser and reads the suggestion box and the dictionary behind
 * it. The editor counts the words of its text into the dictionary, and each typed character looks
 * up what fits before the caret. The two must stay in step: a word that is miscounted on an edit
 * shows up later as a wrong order or as a stale suggestion.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { SampleCompletionDictionary } from '../../../foundation/text/completion-dictionary.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import type { View } from '../../../ui/view/view.ts';
import { showRoot, silentDelegate } from '../../testing.ts';
import { ComponentTextEditor } from '../component-text-editor.ts';

let root: View;
let editor: ComponentTextEditor;
let dictionary: SampleCompletionDictionary;

beforeEach(() => {
  root = showRoot();
  editor = new ComponentTextEditor(undefined, silentDelegate);
  editor.show(root.element);
  dictionary = new SampleCompletionDictionary();
});
afterEach(() => root.detach());

const suggestions = () =>
  [...document.querySelectorAll('.generic-suggest .suggest-box-content-item')].map(item => item.textContent);

/**
 * The dictionary is set after the text, so the words already there are counted when it is set. The
 * focus comes last, for the keyboard input that follows.
 */
function edit(text: string, line: number, column: number): void {
  editor.setText(text);
  editor.setCompletionDictionary(dictionary);
  editor.setSelection(TextRange.createFromLocation(line, column));
  editor.focus();
}

test('words of the text are offered, the frequent ones first, until one is taken', async () => {
  // "for" stands five times, "foo" and "format" twice each, so the shorter of these goes first.
  // "4ever" begins with a digit and is not counted. The typed "fo" is a word of the text too, but
  // the place at the caret is left out.
  edit('for for for for for format format foo foo 4ever\n', 1, 0);
  await userEvent.keyboard('fo');
  expect(suggestions()).toEqual(['for', 'foo', 'format']);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Tab}');
  expect(editor.line(1)).toBe('format');
  expect(suggestions()).toEqual([]);

  await userEvent.keyboard(' f{Enter}');
  expect(editor.line(1)).toBe('format for');
  // Escape closes the box, so Enter breaks the line instead of taking a word.
  await userEvent.keyboard(' f{Escape}{Enter}4');
  expect(editor.linesCount).toBe(3);
  expect(suggestions()).toEqual([]);
});

test('only what stands left of the caret is replaced', async () => {
  edit('value\nv()', 1, 1);
  await userEvent.keyboard('{Control>} {/Control}{Enter}');
  expect(editor.line(1)).toBe('value()');
  // Typing makes it "vaX" with the caret before X. Only "va" is replaced, and X stays behind
  // "value".
  edit('value\nvX', 1, 1);
  await userEvent.keyboard('a{Enter}');
  expect(editor.line(1)).toBe('valueX');
});

test('the dictionary holds the words of the text, as often as they stand there', async () => {
  edit('one two\ntwo', 0, 0);
  const counts = () => ['one', 'two', 'six', 'xone'].map(word => dictionary.wordCount(word));
  expect(counts()).toEqual([1, 2, 0, 0]);
  // The caret is at the very start, so the letter joins "one": that word loses its only use and
  // "xone" gains one.
  await userEvent.keyboard('x');
  expect(counts()).toEqual([0, 2, 0, 1]);
  editor.undo();
  editor.editRange(new TextRange(0, 4, 1, 3), 'six\nsix');
  expect(counts()).toEqual([1, 0, 2, 0]);
  editor.setText('six');
  expect(counts()).toEqual([0, 0, 1, 0]);
  // More lines than a call has room for as its arguments.
  editor.setText('t\n'.repeat(200_000));
  expect([...counts(), dictionary.wordCount('t')]).toEqual([0, 0, 0, 0, 200_000]);
});

test('the box closes when the caret leaves the word, and when the focus goes', async () => {
  for (const leave of [
    () => userEvent.keyboard('{ArrowLeft}{ArrowLeft}'),
    () => editor.setSelection(TextRange.createFromLocation(0, 0)),
    () => (document.activeElement as HTMLElement).blur(),
    () => editor.scrollToLine(150),
  ]) {
    edit(`word\n${'\n'.repeat(200)}`, 1, 0);
    await userEvent.keyboard('w');
    expect(suggestions()).toEqual(['word']);
    await leave();
    await expect.poll(suggestions).toEqual([]);
  }
});

test('an edit counts the words that it touches, not its line', () => {
  edit('one two 𝒳yz six', 0, 0);
  // Spied on only now, so the count of the whole text is not among the calls.
  const added = vi.spyOn(dictionary, 'addWord');
  editor.editRange(new TextRange(0, 5, 0, 5), ' ');
  // The first letter of the third word takes two columns, and the blank has moved it by one: z now
  // stands at 12.
  editor.editRange(new TextRange(0, 12, 0, 13), 'w');
  expect(added.mock.calls.flat()).toEqual(['t', 'wo', '𝒳yw']);
  expect(dictionary.wordsWithPrefix('').sort()).toEqual(['one', 'six', 't', 'wo', '𝒳yw']);
});

test('a very long text has no dictionary, however it came to be so long', () => {
  // 100,001 × 5 = 500,005 characters, just above the limit of 500,000. The text is first too long
  // when the dictionary is set, then grows too long by an edit.
  const long = 'word '.repeat(100_001);
  edit(long, 0, 0);
  edit('short', 0, 0);
  editor.editRange(new TextRange(0, 0, 0, 0), long);
  expect(dictionary.hasWord('word')).toBe(false);
});
