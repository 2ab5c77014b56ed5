import { FormattedContentBuilder } from '../content-builder.ts';

/** Keeps the line breaks of the script and adds those that are asked for. */
export class JavaScriptFormattedContentBuilder extends FormattedContentBuilder {
  private _isLineBreakWanted = false;

  addSpace(): void {
    this._write(' ');
  }

  /** Before the next token. Several make one. */
  addNewLine(): void {
    this._isLineBreakWanted = true;
  }

  addComment(start: number, end: number): void {
    const lineFeeds = this._lineFeedsBefore(start);
    if (lineFeeds) {
      this._write('\n'.repeat(lineFeeds));
      this._writeIndentation();
      this._isLineBreakWanted = false;
    } else {
      this._write(' ');
    }
    this._copy(start, end);
  }

  addToken(start: number, end: number): void {
    const lineFeeds = this._lineFeedsBefore(start) || Number(this._isLineBreakWanted);
    for (let i = 0; i < lineFeeds; i++) {
      this._write('\n');
      this._writeIndentation();
    }
    this._isLineBreakWanted = false;
    this._copy(start, end);
  }
}
