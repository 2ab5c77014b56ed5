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
 * Sorts by 32 bits of every key at a time. For 100,000 texts that takes a fraction of the time of a sort that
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
  const sorted = [
    absent,
    sortByWords(numbers, numberWords(keys, numbers), isDescending),
    sortByWords(texts, textWords(keys, texts, 8) ?? textWords(keys, texts, 16)!, isDescending),
  ];
  if (isDescending) sorted.reverse();
  return sorted[0]!.concat(sorted[1]!, sorted[2]!);
}

/** Keys as rows of 32-bit numbers, side by side in the memory, which order them as they order themselves. */
interface Words {
  table: Uint32Array;
  wordsPerKey: number;
  /** Compares keys whose words are the same. */
  compare?: (a: number, b: number) => number;
}

/** So many characters of a text are looked at before texts are compared: addresses can be very long. */
const PrefixLength = 64;

/** None when a character needs more than that many bits. Zeros stand behind the end of a text. */
function textWords(keys: SortKey[], positions: number[], bits: 8 | 16): Words | undefined {
  const wordsPerKey = (PrefixLength * bits) / 32;
  const table = new Uint32Array(positions.length * wordsPerKey);
  for (let row = 0; row < positions.length; ++row) {
    const text = keys[positions[row]!] as string;
    const length = Math.min(text.length, PrefixLength);
    let place = row * wordsPerKey;
    let shift = 32;
    for (let index = 0; index < length; ++index) {
      const code = text.charCodeAt(index) + 1;
      if (code >> bits) return undefined;
      shift -= bits;
      table[place]! |= code << shift;
      if (shift === 0) {
        shift = 32;
        place++;
      }
    }
  }
  return {
    table,
    wordsPerKey,
    compare: (a, b) => compareKeys(keys[positions[a]!], keys[positions[b]!]),
  };
}

/** The two halves of a number's bits: those of a positive number rise with it, those of a negative fall. */
function numberWords(keys: SortKey[], positions: number[]): Words {
  // The sum turns -0 into 0.
  const halves = new Uint32Array(
    Float64Array.from(positions, position => (keys[position] as number) + 0).buffer,
  );
  const table = new Uint32Array(halves.length);
  for (let index = 0; index < table.length; index += 2) {
    const low = halves[index]!;
    const high = halves[index + 1]!;
    table[index] = high >>> 31 ? ~high : high | 0x80000000;
    table[index + 1] = high >>> 31 ? ~low : low;
  }
  return { table, wordsPerKey: 2 };
}

/** Fewer keys than this are put in order one by one. */
const SmallGroup = 24;

function sortByWords(positions: number[], words: Words, isDescending: boolean): number[] {
  const { table, wordsPerKey } = words;
  const flip = isDescending ? 0xffffffff : 0;
  const order = new Uint32Array(positions.length);
  for (let index = 0; index < order.length; ++index) order[index] = index;
  let from = { order, words: new Uint32Array(order.length) };
  let to = { order: new Uint32Array(order.length), words: new Uint32Array(order.length) };
  const places = new Uint32Array(256);
  const compare = (a: number, b: number) => {
    let left = a * wordsPerKey;
    let right = b * wordsPerKey;
    for (const end = left + wordsPerKey; left < end; ++left, ++right) {
      if (table[left] !== table[right]) return table[left]! < table[right]! !== isDescending ? -1 : 1;
    }
    const result = words.compare?.(a, b) ?? 0;
    return isDescending ? -result : result;
  };

  /** Stretches whose keys are equal before a word: start, end, word. */
  const groups = [0, order.length, 0];
  while (groups.length) {
    const column = groups.pop()!;
    const end = groups.pop()!;
    const start = groups.pop()!;
    if (end - start < SmallGroup) {
      insertInOrder(order, start, end, compare);
      continue;
    }
    if (column === wordsPerKey) {
      if (words.compare) order.set(Array.from(order.subarray(start, end)).sort(compare), start);
      continue;
    }

    let all = 0xffffffff;
    let any = 0;
    for (let index = start; index < end; ++index) {
      const word = (table[order[index]! * wordsPerKey + column]! ^ flip) >>> 0;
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
      // Texts that are equal up to a word of zeros have ended.
      if (index - first > 1 && word !== flip) groups.push(first, index, column + 1);
    }
  }

  const sorted: number[] = [];
  for (let index = 0; index < order.length; ++index) sorted.push(positions[order[index]!]!);
  return sorted;
}

function insertInOrder(
  order: Uint32Array,
  start: number,
  end: number,
  compare: (a: number, b: number) => number,
): void {
  for (let index = start + 1; index < end; ++index) {
    const moved = order[index]!;
    let place = index;
    for (; place > start && compare(order[place - 1]!, moved) > 0; --place) order[place] = order[place - 1]!;
    order[place] = moved;
  }
}
