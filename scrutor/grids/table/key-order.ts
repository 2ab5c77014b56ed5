/** What a row is ordered by. Rows without a key come before numbers, numbers before texts. */
export type SortKey = number | string | undefined;

/** Negative, zero or positive; numbers by size, texts by code units. */
export function compareKeys(a: SortKey, b: SortKey): number {
  if (typeof a !== typeof b) return rankOfKind(a) - rankOfKind(b);
  if (a === b || a === undefined || b === undefined) return 0;
  return a < b ? -1 : a > b ? 1 : 0;
}

function rankOfKind(key: SortKey): number {
  return key === undefined ? 0 : typeof key === 'number' ? 1 : 2;
}

/**
 * The positions of the keys in their order; equal keys stay in the order in which they are given.
 *
 * Sorts by 32 bits of every key at a time. For 100,000 texts that takes a third of the time of a sort that
 * compares them, and a new sort order has to be on the screen at once.
 */
export function orderOfKeys(keys: SortKey[], isDescending: boolean): number[] {
  const absent: number[] = [];
  const numbers: number[] = [];
  const texts: number[] = [];
  for (let position = 0; position < keys.length; ++position) {
    const key = keys[position];
    if (typeof key === 'string') texts.push(position);
    else if (key === undefined || Number.isNaN(key)) absent.push(position);
    else numbers.push(position);
  }
  const sign = isDescending ? -1 : 1;
  const compare = (a: number, b: number) => {
    const left = keys[a]!;
    const right = keys[b]!;
    return left === right ? 0 : left < right ? -sign : sign;
  };
  const kinds = [
    absent,
    sortByWords(numbers, numberWords(keys), compare, isDescending),
    sortByWords(texts, textWords(keys), compare, isDescending),
  ].filter(kind => kind.length);
  if (isDescending) kinds.reverse();
  return kinds.length === 1 ? kinds[0]! : kinds.flat();
}

/** A key as a row of 32-bit numbers, which order keys as the keys themselves do. */
interface Words {
  at(position: number, level: number): number;
  /** Whether keys that are equal up to this word can differ behind it. */
  goOn(word: number, level: number): boolean;
}

/** Words that are read from a text at a time: texts lie all over the memory, and each visit waits for it. */
const WordsAtOnce = 8;

/** Two characters a word; 0 stands behind the end. */
function textWords(keys: SortKey[]): Words {
  const read = new Uint32Array(keys.length * WordsAtOnce);
  return {
    at(position, level) {
      const offset = position * WordsAtOnce;
      const column = level % WordsAtOnce;
      if (column === 0) {
        const text = keys[position] as string;
        const start = 2 * level;
        const end = Math.min(text.length, start + 2 * WordsAtOnce);
        read.fill(0, offset, offset + WordsAtOnce);
        for (let index = start; index < end; ++index) {
          read[offset + ((index - start) >> 1)]! += (text.charCodeAt(index) + 1) << (index & 1 ? 0 : 16);
        }
      }
      return read[offset + column]!;
    },
    goOn: word => (word & 0xffff) !== 0,
  };
}

/** The two halves of a number's bits: those of a positive number rise with it, those of a negative fall. */
function numberWords(keys: SortKey[]): Words {
  const number = new Float64Array(1);
  const halves = new Uint32Array(number.buffer);
  return {
    at(position, level) {
      // Turns -0 into 0.
      number[0] = (keys[position] as number) + 0;
      const high = halves[1]!;
      const half = level === 0 ? high : halves[0]!;
      if (high >>> 31) return ~half >>> 0;
      return level === 0 ? (half | 0x80000000) >>> 0 : half;
    },
    goOn: (_word, level) => level === 0,
  };
}

/** Fewer keys than this are compared. */
const SmallGroup = 32;
/** Keys that are equal up to here are compared: addresses can be very long. */
const LastLevel = 30;

function sortByWords(
  positions: number[],
  words: Words,
  compare: (a: number, b: number) => number,
  isDescending: boolean,
): number[] {
  const flip = isDescending ? 0xffffffff : 0;
  const order = Uint32Array.from(positions);
  let from = { order, words: new Uint32Array(order.length) };
  let to = { order: new Uint32Array(order.length), words: new Uint32Array(order.length) };
  const places = new Uint32Array(256);
  /** Stretches whose keys are equal before a level: start, end, level. */
  const groups = [0, order.length, 0];
  while (groups.length) {
    const level = groups.pop()!;
    const end = groups.pop()!;
    const start = groups.pop()!;
    if (end - start < SmallGroup) {
      insertInOrder(order, start, end, compare);
      continue;
    }
    if (level > LastLevel) {
      order.set(Array.from(order.subarray(start, end)).sort(compare), start);
      continue;
    }

    let all = 0xffffffff;
    let any = 0;
    for (let index = start; index < end; ++index) {
      const word = (words.at(order[index]!, level) ^ flip) >>> 0;
      from.words[index] = word;
      all &= word;
      any |= word;
    }
    for (let shift = 0; shift < 32; shift += 8) {
      // Bytes that are the same in all words order nothing.
      if (!(((any & ~all) >>> shift) & 0xff)) continue;
      places.fill(0);
      for (let index = start; index < end; ++index) places[(from.words[index]! >>> shift) & 0xff]!++;
      let place = start;
      for (let byte = 0; byte < 256; ++byte) {
        const count = places[byte]!;
        places[byte] = place;
        place += count;
      }
      for (let index = start; index < end; ++index) {
        const word = from.words[index]!;
        const target = places[(word >>> shift) & 0xff]!++;
        to.words[target] = word;
        to.order[target] = from.order[index]!;
      }
      [from, to] = [to, from];
    }
    if (from.order !== order) {
      order.set(from.order.subarray(start, end), start);
      to.words.set(from.words.subarray(start, end), start);
      [from, to] = [to, from];
    }

    for (let index = start; index < end; ) {
      const first = index;
      const word = from.words[first]!;
      while (index < end && from.words[index] === word) index++;
      if (index - first > 1 && words.goOn((word ^ flip) >>> 0, level)) groups.push(first, index, level + 1);
    }
  }
  return Array.from(order);
}

function insertInOrder(
  order: Uint32Array,
  start: number,
  end: number,
  compare: (a: number, b: number) => number,
): void {
  for (let index = start + 1; index < end; ++index) {
    const position = order[index]!;
    let place = index;
    for (; place > start && compare(order[place - 1]!, position) > 0; --place)
      order[place] = order[place - 1]!;
    order[place] = position;
  }
}
