import type { RuntimeFunction } from '../runtime/objects/object-handle.ts';

/** First and last index of a stretch of an array, and how many elements it has there. */
export type IndexRange = [first: number, last: number, count: number];

/** Elements that are listed one by one; more are put into buckets. */
export const bucketThreshold = 100;

/** From this span on, the names of the elements are read instead of trying every index. */
export const sparseIterationThreshold = 250000;

/** Calls back with the indexes of a range that hold something. The threshold is that of the function around it. */
const visitIndexes = `function visitIndexes(array, from, to, callback) {
    var index;
    if (to - from < sparseIterationThreshold) {
      for (index = from; index <= to; ++index) if (index in array) callback(index);
      return;
    }
    var names = Object.getOwnPropertyNames(array);
    for (var i = 0; i < names.length; ++i) {
      index = names[i] >>> 0;
      if (String(index) === names[i] && index >= from && index <= to) callback(index);
    }
  }`;

/** Cuts a range into buckets of the largest power of 100 elements that makes more than one of them. */
export const packRanges: RuntimeFunction<IndexRange[]> = {
  text: `function(from, to, bucketThreshold, sparseIterationThreshold) {
  ${visitIndexes}
  var size = 0;
  visitIndexes(this, from, to, function() { ++size; });
  if (size > bucketThreshold) {
    var count = size;
    for (size = bucketThreshold; size * bucketThreshold < count;) size *= bucketThreshold;
  }
  var ranges = [];
  var first, last, collected = 0;
  visitIndexes(this, from, to, function(index) {
    if (!collected) first = index;
    last = index;
    if (++collected < size) return;
    ranges.push([first, last, collected]);
    collected = 0;
  });
  if (collected) ranges.push([first, last, collected]);
  return ranges;
}`,
  /** Arrays from JSON have no holes, so there is nothing to visit. */
  local(_array: unknown, from: number, to: number) {
    const count = to - from + 1;
    let size = count;
    if (count > bucketThreshold) {
      for (size = bucketThreshold; size * bucketThreshold < count; ) size *= bucketThreshold;
    }
    const ranges: IndexRange[] = [];
    for (let first = from; first <= to; first += size) {
      const last = Math.min(first + size - 1, to);
      ranges.push([first, last, last - first + 1]);
    }
    return ranges;
  },
};

/** What the page has answered to `packRanges`; none unless all of it is ranges. */
export function rangesOf(result: unknown): IndexRange[] | undefined {
  const isRange = (range: unknown) =>
    Array.isArray(range) && range.length === 3 && range.every(Number.isInteger);
  return Array.isArray(result) && result.every(isRange) ? result : undefined;
}

/** Copies the elements of a range into an object without any other property. */
export const buildArrayFragment: RuntimeFunction = {
  text: `function(from, to, sparseIterationThreshold) {
  ${visitIndexes}
  var array = this;
  var fragment = Object.create(null);
  visitIndexes(array, from, to, function(index) { fragment[index] = array[index]; });
  return fragment;
}`,
  local(array: readonly unknown[], from: number, to: number) {
    return Object.fromEntries(array.slice(from, to + 1).map((value, offset) => [from + offset, value]));
  },
};

/** Copies everything but the elements, accessors included. */
export const buildObjectFragment: RuntimeFunction = {
  text: `function() {
  var fragment = Object.create(Object.getPrototypeOf(this));
  var names = Object.getOwnPropertyNames(this);
  for (var i = 0; i < names.length; ++i) {
    var index = names[i] >>> 0;
    if (String(index) === names[i] && index !== 4294967295) continue;
    Object.defineProperty(fragment, names[i], Object.getOwnPropertyDescriptor(this, names[i]));
  }
  return fragment;
}`,
  /** Arrays from JSON have nothing else. */
  local: () => ({}),
};
