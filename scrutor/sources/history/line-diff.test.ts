/*
 * Checks lineDiff in a compact notation: each changed row becomes a sign, its zero-based line
 * number and its text, and each separator an ellipsis.
 */
import { expect, test } from 'vitest';
import { lineDiff } from './line-diff.ts';

const sketch = (base: string, text: string) =>
  lineDiff(base, text)
    .map(row => {
      if (row.kind === 'separator') return '…';
      return row.kind === 'added' ? `+${row.newLine}${row.text}` : `-${row.baseLine}${row.text}`;
    })
    .join(' ');

test.for([
  ['a\nb\nc\nd\ne', 'a\nB\nC\nd\ne', '… -1b +1B -2c +2C …'],
  ['a\nb\nc', 'A\nb\nc', '-0a +0A …'],
  ['a\nb\nc', 'a\nX\nY\nZ', '… -1b +1X -2c +2Y +3Z'],
  ['a\nb\nc\nd', 'b\nc\nX\nd', '-0a … +2X …'],
  ['a\r\nb', 'a\nb', '…'],
  ['a\rb', 'a\rc', '… -1b +1c'],
])('%j to %j is %s', ([base, text, rows]) => expect(sketch(base, text)).toBe(rows));

test('long texts without a common line end in time, after a thousand rows', () => {
  const lines = (letter: string) => Array.from({ length: 50_000 }, (_, index) => letter + index).join('\n');
  const rows = sketch(lines('a'), lines('b')).split(' ');
  expect([rows.length, ...rows.slice(-3)]).toEqual([1001, '-499a499', '+499b499', '…']);
});
