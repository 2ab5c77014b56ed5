import type { Spans } from './script-tokens.ts';

/** What comes before each token of a text, by the token's index: a blank, a line break, another depth. */
export class TokenNotes {
  private readonly _indexes: Int32Array;
  private readonly _blanks: Uint8Array;
  private readonly _breaks: Uint8Array;
  private readonly _closings: Uint8Array;
  private readonly _depths: Int32Array;

  constructor(
    private readonly _text: string,
    private readonly _tokens: Spans,
  ) {
    const { starts } = _tokens;
    this._indexes = new Int32Array(_text.length + 1);
    for (let offset = 0, index = 0; offset <= _text.length; offset++) {
      while (starts[index] < offset) index++;
      this._indexes[offset] = index;
    }
    // One more than there are tokens: notes about what follows the last one go nowhere.
    const length = starts.length + 1;
    this._blanks = new Uint8Array(length);
    this._breaks = new Uint8Array(length);
    this._closings = new Uint8Array(length);
    this._depths = new Int32Array(length);
  }

  /** The first token that begins at the offset or after it. */
  at(offset: number): number {
    return this._indexes[offset];
  }

  /** Whether the token begins with one of these characters. */
  is(token: number, ...characters: string[]): boolean {
    return characters.includes(this._text[this._tokens.starts[token]]);
  }

  blank(...tokens: number[]): void {
    for (const token of tokens) this._blanks[token] = 1;
  }

  lineBreak(token: number): void {
    this._breaks[token] = 1;
  }

  /** From the one token up to the other, which is on the old depth again. */
  deeper(from: number, to: number): void {
    this._depths[from]++;
    this._depths[to]--;
  }

  /** What is between the brackets is deeper than they are, comments before the closing one as well. */
  enclose(open: number, close: number): void {
    this.deeper(open + 1, close);
    this._closings[close] = 1;
  }

  hasBlank(token: number): boolean {
    return this._blanks[token] > 0;
  }

  hasBreak(token: number): boolean {
    return this._breaks[token] > 0;
  }

  /** Whether the text between the two tokens takes several lines, as far as it has notes by now. */
  hasBreakBetween(open: number, close: number): boolean {
    return this._breaks.subarray(open + 1, close).includes(1);
  }

  isClosing(token: number): boolean {
    return this._closings[token] > 0;
  }

  /** How much deeper the token is than the one before it. */
  step(token: number): number {
    return this._depths[token];
  }
}
