import { FormattedContentBuilder } from './content-builder.ts';

/** Keeps the line breaks of the style sheet, or else adds those that are asked for, all of them. */
export class CSSFormattedContentBuilder extends FormattedContentBuilder {
  private _wantedLineBreaks = 0;
  private _isSpaceWanted = false;

  /** Between two tokens on a line. Several make one. */
  addSpace(): void {
    this._isSpaceWanted = true;
  }

  addNewLine(): void {
    this._wantedLineBreaks++;
  }

  ensureNewLine(): void {
    this._wantedLineBreaks ||= 1;
  }

  addToken(start: number, end: number): void {
    const lineFeeds = this._lineFeedsBefore(start);
    if (lineFeeds) {
      for (let i = 0; i < lineFeeds; i++) {
        this._write('\n');
        this._writeIndentation();
      }
      this._wantedLineBreaks = 0;
    } else if (this._wantedLineBreaks) {
      this.flushNewLines();
      this._writeIndentation();
    } else if (this._isSpaceWanted) {
      this._write(' ');
    }
    this._isSpaceWanted = false;
    this._copy(start, end);
  }

  /** A token that spans lines stays as it is. */
  continueToken(end: number): void {
    this._copyUpTo(end);
  }

  flushNewLines(atLeastOne = false): void {
    this._write('\n'.repeat(this._wantedLineBreaks || Number(atLeastOne)));
    this._wantedLineBreaks = 0;
  }
}
