/** Negative, zero or positive as `a` sorts before, with or after `b`. */
export type Comparator<A, B = A> = (a: A, b: B) => number;

/** Lists and typed arrays alike. */
interface MutableList<T> {
  readonly length: number;
  [index: number]: T;
  sort(comparator: Comparator<T>): unknown;
}

/**
 * The order that people expect: file2 before file10. Of equal numbers the one with more leading zeros
 * comes first; "0" comes before "00".
 */
export function naturalOrderComparator(a: string, b: string): number {
  let at = 0;
  while (at < a.length && at < b.length && a[at] === b[at]) at++;
  if (at === a.length && at === b.length) return 0;

  // Where the texts part there may be a number in both, begun before that place or right there.
  let start = at;
  while (isDigit(a, start - 1)) start--;
  if ((isDigit(a, at) || isDigit(b, at)) && isDigit(a, start) && isDigit(b, start)) {
    return compareDigits(digitsFrom(a, start), digitsFrom(b, start));
  }
  if (at === a.length || at === b.length) return a.length - b.length;
  // Between other characters a digit ends the run, and the shorter run comes first.
  if (isDigit(a, at) !== isDigit(b, at)) return isDigit(a, at) ? -1 : 1;
  return a.charCodeAt(at) - b.charCodeAt(at);
}

function isDigit(text: string, index: number): boolean {
  const code = text.charCodeAt(index);
  return code >= 48 && code <= 57;
}

function digitsFrom(text: string, start: number): string {
  let end = start;
  while (isDigit(text, end)) end++;
  return text.slice(start, end);
}

/** As texts, since ids have more digits than a number can hold. */
function compareDigits(a: string, b: string): number {
  const valueOfA = a.replace(/^0+/, '');
  const valueOfB = b.replace(/^0+/, '');
  if (valueOfA.length !== valueOfB.length) return valueOfA.length - valueOfB.length;
  if (valueOfA !== valueOfB) return valueOfA < valueOfB ? -1 : 1;
  return valueOfA ? b.length - a.length : a.length - b.length;
}

/** Removes every occurrence of the value, or the first alone. */
export function remove<T>(list: T[], value: T, onlyFirst?: boolean): void {
  let index = list.indexOf(value);
  if (index < 0) return;
  if (onlyFirst) {
    list.splice(index, 1);
    return;
  }
  for (let i = index; i < list.length; i++) {
    if (list[i] !== value) list[index++] = list[i];
  }
  list.length = index;
}

/** The elements as the keys of a record that has no others, not even inherited ones. */
export function keySet(list: readonly (string | number)[]): Record<string, true> {
  const keys: Record<string, true> = Object.create(null);
  for (const element of list) keys[element] = true;
  return keys;
}

/** In a sorted list, the first index whose element is not less than the object. */
export function lowerBound<T, Sought = T>(
  list: ArrayLike<T>,
  object: Sought,
  comparator: Comparator<Sought, T> = compareByOperators,
): number {
  return bisect(list, element => comparator(object, element) > 0);
}

/** In a sorted list, the first index whose element is greater than the object. */
export function upperBound<T, Sought = T>(
  list: ArrayLike<T>,
  object: Sought,
  comparator: Comparator<Sought, T> = compareByOperators,
): number {
  return bisect(list, element => comparator(object, element) >= 0);
}

/** The first index whose element does not lie before what is sought; the length when all do. */
export function bisect<T>(list: ArrayLike<T>, liesBefore: (element: T) => boolean): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (liesBefore(list[middle])) low = middle + 1;
    else high = middle;
  }
  return high;
}

function compareByOperators(a: unknown, b: unknown): number {
  const [left, right] = [a as number, b as number];
  if (left < right) return -1;
  return left > right ? 1 : 0;
}

/** The index of the first equal element of a sorted list, or -1. */
export function binaryIndexOf<T, Sought = T>(
  list: ArrayLike<T>,
  value: Sought,
  comparator: Comparator<Sought, T>,
): number {
  const index = lowerBound(list, value, comparator);
  return index < list.length && comparator(value, list[index]) === 0 ? index : -1;
}

/** Where a new element keeps the list sorted: before its equals, or after them. */
export function insertionIndexForObjectInListSortedByFunction<T>(
  object: T,
  list: ArrayLike<T>,
  comparator: Comparator<T>,
  insertionIndexAfter?: boolean,
): number {
  return insertionIndexAfter ? upperBound(list, object, comparator) : lowerBound(list, object, comparator);
}

/**
 * Moves the elements of left to right, both included, that are less than the pivot to the front and puts
 * the pivot right behind them. Gives the pivot's new position.
 */
export function partition<T>(
  list: MutableList<T>,
  comparator: Comparator<T>,
  left: number,
  right: number,
  pivotIndex: number,
): number {
  const pivot = list[pivotIndex];
  swap(list, pivotIndex, right);
  const position = gather(list, left, right, element => comparator(element, pivot) < 0);
  swap(list, right, position);
  return position;
}

/** Moves what belongs to the front of start to end, end excluded; gives the index behind it. */
function gather<T>(
  list: MutableList<T>,
  start: number,
  end: number,
  belongs: (element: T) => boolean,
): number {
  let store = start;
  for (let i = start; i < end; i++) {
    if (belongs(list[i])) swap(list, store++, i);
  }
  return store;
}

function swap<T>(list: MutableList<T>, i: number, j: number): void {
  const element = list[i];
  list[i] = list[j];
  list[j] = element;
}

/**
 * Sorts positions leftBound to rightBound only as far as the window needs: afterwards its positions hold
 * what a full sort would put there. All four bounds are included.
 */
export function sortRange<T, List extends MutableList<T>>(
  list: List & MutableList<T>,
  comparator: Comparator<T>,
  leftBound: number,
  rightBound: number,
  sortWindowLeft: number,
  sortWindowRight: number,
): List {
  const isWhole = leftBound === 0 && rightBound === list.length - 1;
  if (isWhole && sortWindowLeft === 0 && sortWindowRight >= rightBound) list.sort(comparator);
  else sortWindow(list, comparator, leftBound, rightBound, sortWindowLeft, sortWindowRight);
  return list;
}

function sortWindow<T>(
  list: MutableList<T>,
  comparator: Comparator<T>,
  left: number,
  right: number,
  windowLeft: number,
  windowRight: number,
): void {
  while (left < right) {
    const pivotIndex = left + Math.floor(Math.random() * (right - left));
    const [start, end] = partitionWithEquals(list, comparator, left, right, pivotIndex);
    if (windowLeft < start) sortWindow(list, comparator, left, start - 1, windowLeft, windowRight);
    if (windowRight < end) return;
    left = end;
  }
}

/**
 * Partitions and gives the stretch that is in its final place, end excluded. A list with many equal
 * elements would lose one of them a round; when a round gains little, its equals are gathered too.
 */
function partitionWithEquals<T>(
  list: MutableList<T>,
  comparator: Comparator<T>,
  left: number,
  right: number,
  pivotIndex: number,
): [start: number, end: number] {
  const start = partition(list, comparator, left, right, pivotIndex);
  const gainedLittle = start - left < (right - left) / 8;
  if (!gainedLittle) return [start, start + 1];
  const pivot = list[start];
  return [start, gather(list, start + 1, right + 1, element => comparator(element, pivot) === 0)];
}

/** The k-th smallest element, from 0. Reorders the list. */
export function qselect<T = number>(
  list: MutableList<T>,
  k: number,
  comparator: Comparator<T> = subtract,
): T | undefined {
  if (k < 0 || k >= list.length) return undefined;
  let low = 0;
  let high = list.length - 1;
  for (;;) {
    const [start, end] = partitionWithEquals(list, comparator, low, high, (low + high) >>> 1);
    if (k < start) high = start - 1;
    else if (k >= end) low = end;
    else return list[k];
  }
}

function subtract(a: unknown, b: unknown): number {
  return (a as number) - (b as number);
}

/** The union of two sorted lists; of equal elements the first list's alone. */
export function mergeOrdered<T>(list: readonly T[], other: readonly T[], comparator: Comparator<T>): T[] {
  return combineOrdered(list, other, comparator, true);
}

/** What two sorted lists share, taken from the first. */
export function intersectOrdered<T>(list: readonly T[], other: readonly T[], comparator: Comparator<T>): T[] {
  return combineOrdered(list, other, comparator, false);
}

function combineOrdered<T>(
  list: readonly T[],
  other: readonly T[],
  comparator: Comparator<T>,
  keepsUnshared: boolean,
): T[] {
  const result: T[] = [];
  let i = 0;
  let j = 0;
  while (i < list.length && j < other.length) {
    const order = comparator(list[i], other[j]);
    if (order === 0 || keepsUnshared) result.push(order <= 0 ? list[i] : other[j]);
    if (order <= 0) i++;
    if (order >= 0) j++;
  }
  return keepsUnshared ? [...result, ...list.slice(i), ...other.slice(j)] : result;
}
