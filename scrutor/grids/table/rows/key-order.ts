/** What a row is ordered by. Rows without a key come before numbers, numbers before texts. */
export type SortKey = number | string | undefined;

/** Negative, zero or positive; numbers by size, texts by code units. */
export function compareKeys(a: SortKey, b: SortKey): number {
  if (a === b) return 0;
  const kind = rankOfKind(a);
  if (kind !== rankOfKind(b)) return kind - rankOfKind(b);
  return kind === 0 ? 0 : a! < b! ? -1 : 1;
}

function rankOfKind(key: SortKey): number {
  return typeof key === 'string' ? 2 : key === undefined || Number.isNaN(key) ? 0 : 1;
}

/**
 * The indices of the keys in their order. Equal keys stay as they are in `order`, which holds every index.
 *
 * Never compares 100,000 texts with each other, which would take a second: a new sort order has to be on the
 * screen at once.
 */
export function orderOfKeys(
  keys: SortKey[],
  order: Uint32Array<ArrayBuffer>,
  isDescending: boolean,
): Uint32Array {
  const ranks = rankFewKeys(keys);
  if (ranks) return sortByRanks(order, ranks, isDescending);

  // Noted once, in the order of the memory: a look at a text that lies elsewhere takes long.
  const kinds = new Uint8Array(keys.length);
  for (let index = 0; index < keys.length; ++index) kinds[index] = rankOfKind(keys[index]);
  const sorted = [
    order.filter(index => kinds[index] === 0),
    sortByWords(
      order.filter(index => kinds[index] === 1),
      () => numberWords(keys),
      isDescending,
    ),
    sortByWords(
      order.filter(index => kinds[index] === 2),
      () => textWords(keys, 8) ?? textWords(keys, 16)!,
      isDescending,
    ),
  ];
  if (isDescending) sorted.reverse();
  let start = 0;
  for (const indices of sorted) {
    order.set(indices, start);
    start += indices.length;
  }
  return order;
}

/** When no more than this share of the keys are different, these are put in order, and the others counted. */
const FewKeys = 1 / 16;

interface Ranks {
  /** Of each key, by its index: the same for equal keys. */
  ranks: Uint32Array;
  /** How many there are. */
  count: number;
}

/** None when there are many different keys, as fractions nearly always are. */
function rankFewKeys(keys: SortKey[]): Ranks | undefined {
  if (typeof keys[0] === 'number' && !Number.isInteger(keys[0])) return undefined;
  const numbers = new Map<SortKey, number>();
  const ranks = new Uint32Array(keys.length);
  for (let index = 0; index < keys.length; ++index) {
    let number = numbers.get(keys[index]);
    if (number === undefined) {
      number = numbers.size;
      if (number > keys.length * FewKeys) return undefined;
      numbers.set(keys[index], number);
    }
    ranks[index] = number;
  }
  const sorted = [...numbers].sort(([a], [b]) => compareKeys(a, b));
  const rankOfNumber = new Uint32Array(sorted.length);
  let rank = 0;
  sorted.forEach(([key, number], index) => {
    if (index && compareKeys(sorted[index - 1][0], key)) rank++;
    rankOfNumber[number] = rank;
  });
  for (let index = 0; index < ranks.length; ++index) ranks[index] = rankOfNumber[ranks[index]];
  return { ranks, count: rank + 1 };
}

function sortByRanks(order: Uint32Array, { ranks, count }: Ranks, isDescending: boolean): Uint32Array {
  const places = new Uint32Array(count);
  for (let index = 0; index < ranks.length; ++index) places[ranks[index]]++;
  let place = 0;
  for (let step = 0; step < count; ++step) {
    const rank = isDescending ? count - 1 - step : step;
    const size = places[rank];
    places[rank] = place;
    place += size;
  }
  const sorted = new Uint32Array(order.length);
  for (let index = 0; index < order.length; ++index) sorted[places[ranks[order[index]]]++] = order[index];
  return sorted;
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
function textWords(keys: SortKey[], bits: 8 | 16): Words | undefined {
  const wordsPerKey = (PrefixLength * bits) / 32;
  const table = new Uint32Array(keys.length * wordsPerKey);
  for (let row = 0; row < keys.length; ++row) {
    const text = keys[row];
    if (typeof text !== 'string') continue;
    const length = Math.min(text.length, PrefixLength);
    let place = row * wordsPerKey;
    let shift = 32;
    for (let index = 0; index < length; ++index) {
      let code = text.charCodeAt(index) + 1;
      if (code >> bits) {
        if (bits === 8) return undefined;
        // The last one of all, which is no character, counts as the one before it.
        code = 0xffff;
      }
      shift -= bits;
      table[place] |= code << shift;
      if (shift === 0) {
        shift = 32;
        place++;
      }
    }
  }
  return { table, wordsPerKey, compare: (a, b) => compareKeys(keys[a], keys[b]) };
}

/** The two halves of a number's bits: those of a positive number rise with it, those of a negative fall. */
function numberWords(keys: SortKey[]): Words {
  // The sum turns -0 into 0.
  const numbers = new Float64Array(keys.length);
  for (let index = 0; index < keys.length; ++index) {
    const key = keys[index];
    if (typeof key === 'number') numbers[index] = key + 0;
  }
  const halves = new Uint32Array(numbers.buffer);
  const table = new Uint32Array(halves.length);
  for (let index = 0; index < table.length; index += 2) {
    const low = halves[index];
    const high = halves[index + 1];
    table[index] = high >>> 31 ? ~high : high | 0x80000000;
    table[index + 1] = high >>> 31 ? ~low : low;
  }
  return { table, wordsPerKey: 2 };
}

/** Fewer keys than this are put in order one by one. */
const SmallGroup = 24;

/** Sorts the indices in place. */
function sortByWords(
  order: Uint32Array<ArrayBuffer>,
  readWords: () => Words,
  isDescending: boolean,
): Uint32Array {
  if (order.length < 2) return order;
  const { table, wordsPerKey, compare: compareRest } = readWords();
  const flip = isDescending ? 0xffffffff : 0;
  let from = { order, words: new Uint32Array(order.length) };
  let to = { order: new Uint32Array(order.length), words: new Uint32Array(order.length) };
  const places = new Uint32Array(256);
  const compare = (a: number, b: number) => {
    let left = a * wordsPerKey;
    let right = b * wordsPerKey;
    for (const end = left + wordsPerKey; left < end; ++left, ++right) {
      if (table[left] !== table[right]) return table[left] < table[right] !== isDescending ? -1 : 1;
    }
    const result = compareRest?.(a, b) ?? 0;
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
      if (compareRest) order.set(Array.from(order.subarray(start, end)).sort(compare), start);
      continue;
    }

    let all = 0xffffffff;
    let any = 0;
    for (let index = start; index < end; ++index) {
      const word = (table[order[index] * wordsPerKey + column] ^ flip) >>> 0;
      from.words[index] = word;
      all &= word;
      any |= word;
    }
    for (let shift = 0; shift < 32; shift += 8) {
      // Bytes that are the same in all words order nothing.
      if (!(((any & ~all) >>> shift) & 0xff)) continue;
      places.fill(0);
      for (let index = start; index < end; ++index) places[(from.words[index] >>> shift) & 0xff]++;
      let place = start;
      for (let byte = 0; byte < 256; ++byte) {
        const count = places[byte];
        places[byte] = place;
        place += count;
      }
      for (let index = start; index < end; ++index) {
        const word = from.words[index];
        const target = places[(word >>> shift) & 0xff]++;
        to.words[target] = word;
        to.order[target] = from.order[index];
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
      const word = from.words[first];
      while (index < end && from.words[index] === word) index++;
      // Texts that are equal up to a word of zeros have ended.
      if (index - first > 1 && word !== flip) groups.push(first, index, column + 1);
    }
  }

  return order;
}

function insertInOrder(
  order: Uint32Array,
  start: number,
  end: number,
  compare: (a: number, b: number) => number,
): void {
  for (let index = start + 1; index < end; ++index) {
    const moved = order[index];
    let place = index;
    for (; place > start && compare(order[place - 1], moved) > 0; --place) order[place] = order[place - 1];
    order[place] = moved;
  }
}
