/*
 * Checks which line ends a text is saved with after an edit, for uniform and for mixed ends.
 */
import { Text } from '@codemirror/state';
import { expect, test } from 'vitest';
import { LineEnds } from './line-ends.ts';

// In the fifth row "c" was the last line and had no end, so it gets "\n".
test.for([
  ['a\r\nb\r\nc', 'a\nx\nb\nc', 'a\r\nx\r\nb\r\nc'],
  ['a\rb', 'a\nb\nc', 'a\rb\rc'],
  ['a\r\nb\nc\nd\n', 'a\nb\nc\nd\n', 'a\r\nb\nc\nd\n'],
  ['a\r\nb\nc\r\nd\n', 'a\nx\nc\nd\n', 'a\r\nx\nc\r\nd\n'],
  ['a\nb\r\nc', 'b\nc\nd', 'b\r\nc\nd'],
  ['a\nb\nc\r\nd', 'a\nb\ncc\nnew\nd', 'a\nb\ncc\r\nnew\nd'],
])('the lines of %j keep their ends when the text becomes %j', ([text, edited, saved]) => {
  expect(new LineEnds(text).join(Text.of(edited.split('\n')))).toBe(saved);
});
