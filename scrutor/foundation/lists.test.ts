/*
 * Checks the list helpers with small lists whose results can be read off, and the partial sort
 * against a full sort of the same numbers. Cost is measured in calls of the comparator, not in
 * time, so the result does not depend on the machine.
 */
import { expect, test } from 'vitest';
import * as lists from './lists.ts';

const byValue = (a: number, b: number) => a - b;

test('names are in the order that people expect', () => {
  // As numbers, the two ids that end in 31 and 32 would round to the same value, and 400 ones
  // would overflow to infinity.
  const ordered = [
    '',
    '0',
    '00',
    '007',
    '07',
    '7',
    '7a',
    '10',
    '90071992547409931',
    '90071992547409932',
    '1'.repeat(400),
    'B',
    'a',
    'a1',
    'a1b',
    'a02',
    'a2',
    'a10',
    'a/',
    'ab',
    'file2',
    'file10',
  ];
  for (const [i, a] of ordered.entries()) {
    for (const [j, b] of ordered.entries()) {
      expect(Math.sign(lists.naturalOrderComparator(a, b)), `${a} and ${b}`).toBe(Math.sign(i - j));
    }
  }
});

test('bisection finds the bounds of equals', () => {
  const list = [1, 2, 2, 3];
  expect([0, 2, 4].map(value => lists.lowerBound(list, value))).toEqual([0, 1, 4]);
  expect([0, 2, 4].map(value => lists.upperBound(list, value))).toEqual([0, 3, 4]);
  // 0 would go before the first element and 4 behind the last; the latter gives an index equal to
  // the length, where there is nothing to compare.
  expect([2, 0, 4].map(value => lists.binaryIndexOf(list, value, byValue))).toEqual([1, -1, -1]);
  expect(lists.insertionIndexForObjectInListSortedByFunction(2, list, byValue, true)).toBe(3);
});

test('merging, intersecting, removing', () => {
  const [a, b] = [
    [1, 2, 4],
    [2, 3, 4, 5],
  ];
  expect(lists.mergeOrdered(a, b, byValue)).toEqual([1, 2, 3, 4, 5]);
  expect(lists.intersectOrdered(a, b, byValue)).toEqual([2, 4]);
  expect(lists.intersectOrdered(a, [], byValue)).toEqual([]);
  const list = [1, 2, 2, 3, 2];
  lists.remove(list, 2, true);
  expect(list).toEqual([1, 2, 3, 2]);
  lists.remove(list, 2);
  expect(list).toEqual([1, 3]);
});

test('a window of a sorted range holds what a full sort puts there', () => {
  // Scattered, yet the same on every run. Only 263 values are possible for 500 places, so many
  // occur twice.
  const random = Array.from({ length: 500 }, (_, i) => (i * 7919) % 263);
  for (const [left, right, windowLeft, windowRight] of [
    [0, 499, 0, 499],
    [0, 499, 240, 260],
    [0, 499, 0, 0],
    [100, 300, 300, 300],
  ]) {
    // This copy begins at `left`, so window positions are shifted by it: with left 100, position
    // 300 is element 200 here.
    const expected = [...random.slice(left, right + 1)].sort(byValue);
    const sorted = lists.sortRange(Uint32Array.from(random), byValue, left, right, windowLeft, windowRight);
    expect([...sorted.slice(windowLeft, windowRight + 1)]).toEqual(
      expected.slice(windowLeft - left, windowRight - left + 1),
    );
    expect([...sorted.slice(0, left)]).toEqual(random.slice(0, left));
  }
});

test('selection by rank, and lists of equals take no longer than others', () => {
  const list = [5, 1, 4, 2, 3];
  expect(lists.qselect(list, 2)).toBe(3);
  expect(lists.qselect(list, 5)).toBeUndefined();

  let comparisons = 0;
  const counting = (a: number, b: number) => {
    comparisons++;
    return a - b;
  };
  // No element is less than the pivot, so a round that settled the pivot alone would shorten the
  // stretch by one, and the comparisons would run into tens of millions. Gathering the equals ends
  // each of the two calls after one round, with about 40,000 in all.
  const equals = new Uint32Array(10_000).fill(7);
  expect(lists.qselect(equals, 5_000, counting)).toBe(7);
  lists.sortRange(equals, counting, 0, 9_999, 5_000, 5_100);
  expect(comparisons).toBeLessThan(100_000);
});
