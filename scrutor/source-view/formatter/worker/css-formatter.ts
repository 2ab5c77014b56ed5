import { createTokenizer, type Token } from '../../editor/language/tokenizer.ts';
import type { CSSFormattedContentBuilder } from './css-content-builder.ts';

/** All other blanks, such as U+00A0, are letters to a style sheet. */
const whiteSpace = /^[ \t\r\f]+$/;

/** Writes a style sheet with one declaration a line. */
export class CSSFormatter {
  private _line = -1;
  /** White space is skipped here: at the start of a line, after the colon of a declaration. */
  private _eatWhitespace = false;
  private _seenProperty = false;
  private _inPropertyValue = false;
  private _afterClosingBrace = false;
  /** Nothing but comments stands between here and the last ";", "{" or "}". */
  private _atStart = true;

  constructor(
    private readonly _text: string,
    private readonly _builder: CSSFormattedContentBuilder,
  ) {}

  format(): void {
    // The grammar knows addresses in small letters only. The builder copies from the text as it is.
    createTokenizer('text/css')(this._text.replace(/url\(/gi, 'url('), token => this._write(token));
    this._builder.flushNewLines(true);
  }

  private _write(token: Token): void {
    const { text, type, offset, line } = token;
    const end = offset + text.length;
    if (line !== this._line) this._eatWhitespace = true;
    this._line = line;
    if (token.continues && type) {
      this._eatWhitespace = false;
      this._builder.continueToken(end);
      return;
    }
    if (type === 'css-property' && !this._inPropertyValue) this._seenProperty = true;
    if (!type && whiteSpace.test(text)) {
      if (!this._eatWhitespace) this._builder.addSpace();
      return;
    }
    this._eatWhitespace = false;
    if (this._afterClosingBrace && text !== '}') {
      this._builder.addNewLine();
      this._afterClosingBrace = false;
    }

    if (text === '}') this._closeBlock(offset, end);
    else if (text === ':' && this._seenProperty && !this._inPropertyValue) this._startValue(offset, end);
    else if (text === '{') this._openBlock(offset, end);
    else {
      this._builder.addToken(offset, end);
      if (type === 'css-comment') {
        // In the middle of a selector the break would make two of one.
        if (this._atStart) this._builder.addNewLine();
      } else if (text === ';') {
        // Rules without a block end so too, and what only old browsers take for a declaration.
        this._builder.addNewLine();
        this._startOver();
      } else {
        this._atStart = false;
      }
    }
  }

  private _openBlock(start: number, end: number): void {
    this._builder.addSpace();
    this._builder.addToken(start, end);
    this._builder.addNewLine();
    this._builder.increaseNestingLevel();
    if (!this._inPropertyValue) this._startOver();
  }

  private _closeBlock(start: number, end: number): void {
    this._builder.ensureNewLine();
    this._builder.decreaseNestingLevel();
    this._afterClosingBrace = true;
    this._startOver();
    this._builder.addToken(start, end);
    this._builder.addNewLine();
  }

  private _startValue(start: number, end: number): void {
    this._builder.addToken(start, end);
    this._builder.addSpace();
    this._eatWhitespace = this._inPropertyValue = true;
    this._seenProperty = false;
  }

  private _startOver(): void {
    this._inPropertyValue = this._seenProperty = false;
    this._atStart = true;
  }
}
