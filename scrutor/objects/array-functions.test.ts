/*
 * Checks the functions that cut an array into ranges and copy parts of it, in both of their forms:
 * the text evaluated as a page would do it, and the local function. Where both forms are run on
 * the same array they must agree. Holes, wide gaps and extra properties are tried on the text
 * alone.
 */
import { expect, test } from 'vitest';
import type { RuntimeFunction } from '../runtime/objects/object-handle.ts';
import {
  bucketThreshold,
  buildArrayFragment,
  buildObjectFragment,
  packRanges,
  sparseIterationThreshold,
} from './array-functions.ts';

/** Runs the text as the inspected page does. */
function run(callee: RuntimeFunction, array: unknown, ...values: unknown[]): unknown {
  // biome-ignore lint/security/noGlobalEval: this is what the runtime of a page does
  return Reflect.apply(globalThis.eval(`(${callee.text})`), array, values);
}

/**
 * The text cannot see the constants of its module, so both thresholds are passed in, in the order
 * of its parameters.
 */
const pack = (array: unknown[], last: number) =>
  run(packRanges, array, 0, last, bucketThreshold, sparseIterationThreshold);

const upTo = (length: number) => Array.from({ length }, (_, index) => index);

// A bucket size grows by a factor of 100 while that still leaves more than one bucket. For 250
// elements it stays at 100, as 100 times 100 is not below 250; for 10,001 it rises to 10,000. The
// last case spans more than the sparse threshold, so it also covers reading by names.
test.each([
  [100, [[0, 99, 100]]],
  [
    101,
    [
      [0, 99, 100],
      [100, 100, 1],
    ],
  ],
  [
    250,
    [
      [0, 99, 100],
      [100, 199, 100],
      [200, 249, 50],
    ],
  ],
  [
    10_001,
    [
      [0, 9999, 10_000],
      [10_000, 10_000, 1],
    ],
  ],
  [300_000, upTo(30).map(bucket => [bucket * 10_000, bucket * 10_000 + 9999, 10_000])],
])('an array of %d elements is cut alike in the page and here', (length, ranges) => {
  const array = upTo(length);
  expect(pack(array, length - 1)).toEqual(ranges);
  expect(packRanges.local(array, 0, length - 1)).toEqual(ranges);
});

test('buckets count what is there: holes are left out, however wide they are', () => {
  const holey: number[] = [];
  // Elements stand at 5, 8, 11 and so on. The hundredth is at 99 * 3 + 5 = 302, where the first
  // bucket ends, and the next begins at 305.
  for (let index = 0; index < 150; index++) holey[index * 3 + 5] = index;
  expect(pack(holey, holey.length - 1)).toEqual([
    [5, 302, 100],
    [305, 452, 50],
  ]);
  // The span is beyond the threshold, so names are read, and "name" is dropped because it is no
  // index. Three elements fit one range, however far apart they are.
  const sparse = Object.assign([], { 7: 'a', 500000: 'b', 999999: 'c', name: 'd' });
  expect(pack(sparse, 999_999)).toEqual([[7, 999_999, 3]]);
  expect(pack([], 200)).toEqual([]);
});

test('fragments hold the elements of a range, or everything but the elements', () => {
  // The largest index of an array is 4294967294, so the number here is an ordinary property and
  // belongs to the rest.
  const array = Object.assign(['a', 'b', 'c', 'd'], { name: 'n', 4294967295: 'no index' });
  Object.defineProperty(array, 'first', { get: () => 'got', enumerable: false });
  for (const fragment of [
    run(buildArrayFragment, array, 1, 2, sparseIterationThreshold),
    buildArrayFragment.local(array, 1, 2),
  ]) {
    expect(Object.entries(fragment as object)).toEqual([
      ['1', 'b'],
      ['2', 'c'],
    ]);
  }
  const rest = run(buildObjectFragment, array) as object;
  expect(Object.getOwnPropertyNames(rest)).toEqual(['length', 'name', '4294967295', 'first']);
  expect(Object.getOwnPropertyDescriptor(rest, 'first')).toMatchObject({ enumerable: false });
});
