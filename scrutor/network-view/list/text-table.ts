/**
 * Texts by number, each different one once. A hundred thousand requests share a few thousand names and fewer
 * paths: a filter letter looks at these, and at no request.
 */
export class TextTable {
  private _numbers = new Map<string, number>();
  private _texts: string[] = [];
  private _pattern: RegExp | undefined;
  private _matches: boolean[] = [];

  clear(): void {
    this._numbers = new Map();
    this._texts = [];
    this._matches = [];
  }

  numberOf(text: string): number {
    let number = this._numbers.get(text);
    if (number === undefined) {
      number = this._texts.push(text) - 1;
      this._numbers.set(text, number);
    }
    return number;
  }

  /** Whether the pattern finds something, by the number of the text. Good until the next call. */
  matches(pattern: RegExp): readonly boolean[] {
    if (pattern !== this._pattern) this._matches = [];
    this._pattern = pattern;
    const { _matches: matches, _texts: texts } = this;
    while (matches.length < texts.length) matches.push(pattern.test(texts[matches.length]!));
    return matches;
  }
}
