/*
 * Checks `TextRange` on literal ranges: turning reversed ends round, order and adjacency, and the
 * move of a range after an edit. Results are compared as JSON text or by structure, not by
 * identity.
 */
import { expect, test } from 'vitest';
import { TextRange } from './text-range.ts';

test('a range whose end lies before its start is turned round', () => {
  const normalized = (...ends: [number, number, number, number]) => `${new TextRange(...ends).normalize()}`;
  expect(normalized(5, 3, 5, 1)).toBe('{"startLine":5,"startColumn":1,"endLine":5,"endColumn":3}');
  expect(normalized(4, 7, 2, 9)).toBe(`${new TextRange(2, 9, 4, 7)}`);
  expect(normalized(2, 0, 4, 0)).toBe(`${new TextRange(2, 0, 4, 0)}`);
});

test('order and neighbours', () => {
  const range = new TextRange(1, 2, 9, 9);
  const others = [new TextRange(1, 2, 1, 3), new TextRange(0, 9, 9, 9), new TextRange(1, 3, 1, 3)];
  // The first neighbour differs from `range` in its end alone and still compares as 0.
  expect(others.map(other => range.compareTo(other))).toEqual([0, 1, -1]);
  expect(range.immediatelyPrecedes(new TextRange(9, 9, 10, 0))).toBe(true);
  expect(range.immediatelyFollows(new TextRange(0, 0, 1, 2))).toBe(true);
  expect(range.immediatelyFollows(undefined)).toBe(false);
});

type Ends = [number, number, number, number];

test.each<[string, Ends, Ends]>([
  ['before it', [2, 0, 2, 3], [2, 0, 2, 3]],
  ['around it', [2, 0, 9, 0], [2, 0, 9, 0]],
  ['behind it on its last line', [4, 5, 4, 8], [6, 2, 6, 5]],
  ['from there on', [4, 5, 5, 8], [6, 2, 7, 8]],
  ['on a later line', [5, 1, 6, 2], [7, 1, 8, 2]],
])('when an edit adds two lines, a range %s comes to lie at its text', (_where, range, moved) => {
  const [before, after] = [new TextRange(3, 1, 4, 5), new TextRange(3, 1, 6, 2)];
  expect(new TextRange(...range).followEdit(before, after)).toEqual(new TextRange(...moved));
});
