/*
 * Checks what is marked in a line and how a long one is cut. `read` turns ranges back into words,
 * so that cases name text and not offsets.
 */
import { expect, test } from 'vitest';
import { excerptOf, marksOfText } from './line-excerpt.ts';

function read(line: string, ...patterns: RegExp[]) {
  const marks = patterns.map(pattern => marksOfText(line, pattern));
  const { text, ranges, column } = excerptOf(line, marks);
  return { text, column, marked: ranges.map(({ offset, length }) => text.slice(offset, offset + length)) };
}

// In `abcde` the finds `ab`, `bcd` and `c` overlap and become one mark; the column is 1, from
// `bcd`, the first query found.
test.each([
  ['bar foo bar', [/foo/g, /bar/g], 4, ['bar', 'foo', 'bar']],
  ['abcde', [/x/g, /bcd/g, /ab/g, /c/g], 1, ['abcd']],
  ['a bb', [/b*/g], 2, ['bb']],
  ['plain', [/(?:)/g], 0, []],
])('marks in "%s" what %s find', (line, patterns, column, marked) => {
  expect(read(line, ...patterns)).toEqual({ text: line, column, marked });
});

// A cut on both sides gives 1 + 40 + 4 + 954 + 1 = 1000 characters.
test.each([
  [0, 5000, /^cart-{995}…$/],
  [5000, 5000, /^…-{40}cart-{954}…$/],
  [5000, 3, /^…-{40}cart---$/],
  [990, 6, /^-{990}cart-{6}$/],
])('shows at most 1000 characters of a match after %d and before %d others', (before, after, shown) => {
  const excerpt = read(`${'-'.repeat(before)}cart${'-'.repeat(after)}`, /cart/g);
  expect(excerpt).toEqual({ text: expect.stringMatching(shown), column: before, marked: ['cart'] });
});
