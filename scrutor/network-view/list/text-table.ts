import { lowerBound } from '../../foundation/lists.ts';
import { compareKeys } from '../../grids/table/rows/key-order.ts';

/** What the user has typed, and the pattern that finds it in any letter case. */
export interface TextQuery {
  text: string;
  pattern: RegExp;
}

/** Tests a text, which is given by its number. Valid until others are taken in. */
export type TextTest = (number: number) => boolean;

/** Texts by number. */
export class TextTable {
  private readonly _numbers = new Map<string, number>();
  private readonly _texts: string[] = [];
  /**
   * Which characters each text holds, as bits: first its letters, then its signs. They answer a query of one letter,
   * and rule out most texts for others.
   */
  private _characters = new Uint32Array(1024);
  private readonly _matches = new WeakMap<RegExp, boolean[]>();
  /** The numbers of the first `_sortedCount` texts, in the order of the texts; behind them room for more. */
  private _sorted = new Uint32Array(1024);
  private _sortedCount = 0;
  /** By number; worked out when somebody asks. */
  private _ranks = new Uint32Array();

  /** Takes each different text in once. */
  numberOf(text: string): number {
    let number = this._numbers.get(text);
    if (number === undefined) {
      number = this.add(text);
      this._numbers.set(text, number);
    }
    return number;
  }

  /** The number that `numberOf` has given to the text, if it has. */
  find(text: string): number | undefined {
    return this._numbers.get(text);
  }

  /** Takes a text in under the next number, also one that is there already. */
  add(text: string): number {
    const number = this._texts.push(text) - 1;
    if (2 * number === this._characters.length) this._characters = withRoom(this._characters);
    markCharacters(text, this._characters, 2 * number);
    return number;
  }

  textOf(number: number): string {
    return this._texts[number];
  }

  /** Tests whether the query finds something in a text. A pattern is tried on each text once. */
  matches({ text, pattern }: TextQuery): TextTest {
    const { _texts: texts, _characters: characters } = this;
    const [letters, signs] = markCharacters(text, new Uint32Array(2), 0);
    const hasAll = (number: number) =>
      !(letters & ~characters[2 * number]) && !(signs & ~characters[2 * number + 1]);
    if (text.length === 1 && (letters | signs) !== 0) return hasAll;
    const matches = this._matches.get(pattern) ?? [];
    this._matches.set(pattern, matches);
    const start = matches.length;
    matches.length = texts.length;
    for (let number = start; number < texts.length; ++number)
      matches[number] = hasAll(number) && pattern.test(texts[number]);
    return number => matches[number];
  }

  /** The text's place among all texts, by code units. Good until another text comes. */
  rankOf(number: number): number {
    if (this._ranks.length !== this._texts.length) this._rank();
    return this._ranks[number];
  }

  private _rank(): void {
    this.sortNewTexts();
    const sorted = this._sorted;
    const ranks = new Uint32Array(this._sortedCount);
    for (let rank = 0; rank < ranks.length; ++rank) ranks[sorted[rank]] = rank;
    this._ranks = ranks;
  }

  /** Called whenever texts have come, it keeps `rankOf` fast, however many there are by then. */
  sortNewTexts(): void {
    const texts = this._texts;
    const added = texts.slice(this._sortedCount).sort();
    while (this._sorted.length < texts.length) this._sorted = withRoom(this._sorted);
    // From the end, so that each number moves once.
    const sorted = this._sorted;
    const compare = (text: string, number: number) => compareKeys(text, texts[number]);
    let end = this._sortedCount;
    for (let index = added.length - 1; index >= 0; --index) {
      const place = lowerBound(sorted.subarray(0, end), added[index], compare);
      sorted.copyWithin(place + index + 1, place, end);
      sorted[place + index] = this._numbers.get(added[index])!;
      end = place;
    }
    this._sortedCount = texts.length;
  }
}

/** A copy of twice the length. */
function withRoom(list: Uint32Array): Uint32Array<ArrayBuffer> {
  const copy = new Uint32Array(2 * list.length);
  copy.set(list);
  return copy;
}

/**
 * Writes two numbers: a bit for each letter from a to z, which is the same in either case, and one for each sign from
 * the blank to the question mark, which are the digits and most of what divides an address.
 */
function markCharacters(text: string, marks: Uint32Array, at: number): Uint32Array {
  let letters = 0;
  let signs = 0;
  for (let index = 0; index < text.length; ++index) {
    const code = text.charCodeAt(index);
    const small = code | 0x20;
    if (small >= 0x61 && small <= 0x7a) letters |= 1 << (code & 31);
    else if (code >> 5 === 1) signs |= 1 << (code & 31);
  }
  marks[at] = letters;
  marks[at + 1] = signs;
  return marks;
}
