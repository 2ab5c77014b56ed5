/*
 * Pins down the exact steps that `editOperations` returns, for short strings and for lists of
 * thousands of items. `steps` cuts the letters out by the returned offsets, so a wrong boundary
 * shows up as wrong text.
 */
import { expect, test } from 'vitest';
import { editOperations } from './sequence-matcher.ts';

/** "=ab" stays, "+ab" is new, "-ab" goes, "-a+b" is replaced. */
function steps(from: string, to: string): string {
  const parts = editOperations(from, to).map(({ tag, fromStart, fromEnd, toStart, toEnd }) => {
    const removed = from.slice(fromStart, fromEnd);
    const added = to.slice(toStart, toEnd);
    return {
      equal: `=${added}`,
      insert: `+${added}`,
      delete: `-${removed}`,
      replace: `-${removed}+${added}`,
    }[tag];
  });
  return parts.join(' ');
}

// In "qabxcd" to "abycdf" the stretch "ab" is found first and "cd" behind it. The gaps around them
// give the other steps: "q" goes, "x" becomes "y" and "f" is new.
test.each([
  ['', '', ''],
  ['abc', 'abc', '=abc'],
  ['ab', 'xaxb', '+x =a +x =b'],
  ['ba', 'ab', '+a =b -a'],
  ['abxcd', 'abcd', '=ab -x =cd'],
  ['qabxcd', 'abycdf', '-q =ab -x+y =cd +f'],
  // The longest stretch first, though more letters could stay otherwise.
  ['wxyzabc', 'abcw-x-y-z', '-wxyz =abc +w-x-y-z'],
  ['aaa', 'aaaaa', '=aaa +aa'],
])('from "%s" to "%s"', (from, to, expected) => {
  expect(steps(from, to)).toBe(expected);
});

test('long lists with many equal lines', () => {
  // Every second item is the same empty string, so each of them has thousands of places in the
  // other list.
  const lines = Array.from({ length: 6000 }, (_, i) => (i % 2 ? '' : `line ${i}`));
  const changed = lines.with(3000, 'changed').toSpliced(5000, 2);
  const operations = editOperations(lines, changed);
  expect(operations.map(({ tag, fromStart, fromEnd }) => [tag, fromStart, fromEnd])).toEqual([
    ['equal', 0, 3000],
    ['replace', 3000, 3001],
    ['equal', 3001, 5000],
    ['delete', 5000, 5002],
    ['equal', 5002, 6000],
  ]);
});
