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
 * The keys of many rows, to be put in order at once. Each is kept as 64 bits that rise as the keys do, so that
 * they can be sorted by counting: to compare 100,000 rows with each other takes ten times as long.
 *
 * Different texts are compared, each of them once. Where they are many, their ranks make the faster keys.
 */
export class SortKeys {
  /** Two for each key, the less significant one first. */
  private readonly _words: Uint32Array;
  private readonly _textNumbers = new Map<string, number>();

  constructor(count: number) {
    this._words = new Uint32Array(2 * count);
  }

  /** Once for each index. A row without a key keeps the least bits, all zero. */
  set(index: number, key: SortKey): void {
    if (typeof key === 'string') this._setText(index, key);
    else if (key !== undefined && !Number.isNaN(key)) this._setNumber(index, key);
  }

  /** The bits of a positive number rise with it, those of a negative one fall. */
  private _setNumber(index: number, key: number): void {
    // The sum turns -0 into 0.
    float[0] = key + 0;
    const flip = floatWords[1] >> 31;
    this._words[2 * index] = floatWords[0] ^ flip;
    this._words[2 * index + 1] = floatWords[1] ^ (flip | 0x80000000);
  }

  private _setText(index: number, key: string): void {
    let number = this._textNumbers.get(key);
    if (number === undefined) {
      number = this._textNumbers.size;
      this._textNumbers.set(key, number);
    }
    this._words[2 * index] = number;
    this._words[2 * index + 1] = textWord;
  }

  /**
   * The indices in the order of their keys; to be asked once. Equal keys stay as they are in `order`, which holds
   * every index and is written over.
   */
  sort(order: Uint32Array, isDescending: boolean): Uint32Array {
    if (this._textNumbers.size) this._rankTexts();
    const digits = new Uint16Array(this._words.buffer);
    const places = new Uint32Array(2 ** 16);
    let from = order;
    let to: Uint32Array = new Uint32Array(order.length);
    for (let digit = 0; digit < digitsPerKey; ++digit) {
      countDigits(digits, digit, places);
      // A digit that all keys share orders nothing.
      if (places[digits[digit]] === order.length) continue;
      sumUp(places, isDescending);
      distribute(from, to, digits, digit, places);
      [from, to] = [to, from];
    }
    return from;
  }

  /** The texts were numbered as they came; from here on they are numbered in their order. */
  private _rankTexts(): void {
    const { _words: words, _textNumbers: numbers } = this;
    const ranks = new Uint32Array(numbers.size);
    [...numbers.keys()].sort().forEach((text, rank) => {
      ranks[numbers.get(text)!] = rank;
    });
    for (let low = 0; low < words.length; low += 2) {
      if (words[low + 1] === textWord) words[low] = ranks[words[low]];
    }
  }
}

/** The upper word of a text: more than that of any number. */
const textWord = 0xffffffff;
const digitsPerKey = 4;

/** One number, and its bits. */
const float = new Float64Array(1);
const floatWords = new Int32Array(float.buffer);

function countDigits(digits: Uint16Array, digit: number, counts: Uint32Array): void {
  counts.fill(0);
  for (let index = digit; index < digits.length; index += digitsPerKey) counts[digits[index]]++;
}

/** Turns how often each value occurs into the place at which its keys begin. */
function sumUp(counts: Uint32Array, isDescending: boolean): void {
  const flip = isDescending ? counts.length - 1 : 0;
  let place = 0;
  for (let step = 0; step < counts.length; ++step) {
    const count = counts[step ^ flip];
    counts[step ^ flip] = place;
    place += count;
  }
}

function distribute(
  from: Uint32Array,
  to: Uint32Array,
  digits: Uint16Array,
  digit: number,
  places: Uint32Array,
): void {
  for (let place = 0; place < from.length; ++place) {
    const index = from[place];
    to[places[digits[digitsPerKey * index + digit]]++] = index;
  }
}
