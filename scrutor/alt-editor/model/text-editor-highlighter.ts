import type { TextRange } from '../../foundation/text/text-range.ts';
import type { SourceTokenizer } from '../tokenizers/source-tokenizer.ts';
import { TokenizerRegistry } from '../tokenizers/tokenizer-registry.ts';
import { highlightAttribute, highlightOf, isBraceType, type LineHighlight } from './line-highlight.ts';
import type { TextEditorModel } from './text-editor-model.ts';

/** Told after each pass of the lines whose records were made or confirmed; the end line is not among them. */
export type DamageCallback = (startLine: number, endLine: number) => void;

/** A line's former record, which comes back without work when the line starts in its condition again. */
const outdatedAttribute = 'highlight-outdated';

/** Milliseconds between two passes: time for keys and painting. */
const sliceDelay = 10;
/** Milliseconds of waiting while the requested line keeps moving, as it does during a scroll. */
const scrollDelay = 100;

/**
 * Files the tokens of each line in the model, from the top down to the line that is asked for, in passes of bounded
 * size. The complete lines always form the start of the text. Until it has a MIME type it does nothing.
 */
export class TextEditorHighlighter {
  /** A longer text gets no colours. */
  static readonly _MaxLineCount = 10000;

  private _tokenizer?: SourceTokenizer;
  private _mimeType = '';
  /** Tokenizer calls a pass: few enough to leave most of a frame. */
  private _highlightChunkLimit = 5000;
  /** Tokens that start at or after this column are read but not kept, which bounds the spans of a row. */
  private _highlightLineLimit = 1000;
  private _highlightTimer?: ReturnType<typeof setTimeout>;
  private _requestedEndLine = 0;
  /** The line at which the last pass stopped. */
  private _lastHighlightedLine = 0;

  /** `_sliceEndLine` stops a pass in the background early, below its start line, where its damage would be costly. */
  constructor(
    private readonly _textModel: TextEditorModel,
    private readonly _damageCallback: DamageCallback,
    private readonly _sliceEndLine?: (startLine: number) => number | undefined,
  ) {}

  get mimeType(): string {
    return this._mimeType;
  }

  /** A type without a tokenizer changes nothing. Another type drops every record; the caller highlights again. */
  set mimeType(mimeType: string) {
    const tokenizer = TokenizerRegistry.getInstance().getTokenizer(mimeType);
    if (!tokenizer || mimeType === this._mimeType) return;
    this._tokenizer = tokenizer;
    this._mimeType = mimeType;
    this.reset();
  }

  set highlightChunkLimit(limit: number) {
    this._highlightChunkLimit = limit;
  }

  setHighlightLineLimit(limit: number): void {
    this._highlightLineLimit = limit;
  }

  /** Drops the records of all lines. */
  reset(): void {
    this._textModel.removeAttributeEverywhere(highlightAttribute);
    this._textModel.removeAttributeEverywhere(outdatedAttribute);
  }

  /**
   * Asks for the lines above the end line. The first pass runs at once, unless one is waiting for its time. True when
   * they are complete.
   */
  highlight(endLine: number, forceRun?: boolean): boolean {
    if (!this._canHighlight()) return false;
    if (this._isComplete(endLine - 1)) return true;
    this._requestedEndLine = endLine;
    if (this._highlightTimer === undefined || forceRun) this._highlightInChunks(endLine);
    return this._isComplete(endLine - 1);
  }

  /**
   * To be called after every change of the text, with what the new text covers; goes on at most to the end line.
   * True when the lines below those that were reported have kept valid records.
   */
  updateHighlight(newRange: TextRange, endLine: number): boolean {
    if (!this._canHighlight()) {
      // A text that has just outgrown the limit still has records, and nobody keeps them true from here on.
      this.reset();
      return false;
    }
    const { startLine } = newRange;
    for (let line = startLine; line <= newRange.endLine; line++) this._setRecords(line, undefined, undefined);
    if (startLine && !this._isComplete(startLine - 1)) return false;
    if (this._highlightLines(startLine, Math.min(endLine, this._textModel.linesCount))) return true;

    this._invalidateFrom(this._lastHighlightedLine, Math.max(endLine, newRange.endLine + 1));
    if (this._highlightTimer !== undefined) {
      this._requestedEndLine = endLine;
      this._scheduleSlice(sliceDelay);
    }
    return false;
  }

  private _scheduleSlice(delay: number): void {
    const endLine = this._requestedEndLine;
    clearTimeout(this._highlightTimer);
    this._highlightTimer = setTimeout(() => {
      this._highlightTimer = undefined;
      this._highlightInChunks(endLine, this._sliceEndLine);
    }, delay);
  }

  /** The text may have changed since the slice was scheduled, so it looks for its start anew. */
  private _highlightInChunks(endLine: number, stopLine?: (startLine: number) => number | undefined): void {
    if (!this._canHighlight() || this._isComplete(this._requestedEndLine - 1)) return;
    if (this._requestedEndLine !== endLine) {
      this._scheduleSlice(scrollDelay);
      return;
    }
    this._requestedEndLine = Math.min(endLine, this._textModel.linesCount);
    let startLine = this._requestedEndLine;
    while (startLine > 0 && !this._isComplete(startLine - 1)) startLine--;
    if (startLine === this._requestedEndLine) return;

    this._highlightLines(startLine, Math.min(this._requestedEndLine, stopLine?.(startLine) ?? Infinity));
    if (!this._isComplete(this._requestedEndLine - 1)) this._scheduleSlice(sliceDelay);
  }

  /** One pass, below a complete line. True when it came to records that are still valid, and stopped there. */
  private _highlightLines(startLine: number, endLine: number): boolean {
    let condition =
      highlightOf(this._textModel, startLine - 1)?.postConditionStringified ??
      JSON.stringify(this._tokenizer!.createInitialCondition());
    let callsLeft = this._highlightChunkLimit;
    let line = startLine;
    let restIsValid = false;
    while (line < endLine && !restIsValid) {
      const record = this._selectHighlightState(line, condition);
      if (!record.postConditionStringified) callsLeft = this._tokenize(line, record, callsLeft);
      if (!record.postConditionStringified) break;
      condition = record.postConditionStringified;
      restIsValid = highlightOf(this._textModel, ++line)?.preConditionStringified === condition;
    }

    this._lastHighlightedLine = line;
    this._damageCallback(startLine, line);
    return restIsValid;
  }

  /** Goes on where the record stopped, for at least one token. Returns how many calls are left. */
  private _tokenize(lineNumber: number, record: LineHighlight, calls: number): number {
    const tokenizer = this._tokenizer!;
    const line = this._textModel.line(lineNumber);
    tokenizer.line = line;
    tokenizer.condition = JSON.parse(record.midConditionStringified ?? record.preConditionStringified);
    let column = record.lastHighlightedColumn ?? 0;
    let callsLeft = calls;
    do {
      const startColumn = column;
      column = tokenizer.nextToken(startColumn);
      const token = tokenizer.tokenType;
      if (!token || startColumn >= this._highlightLineLimit) continue;
      if (isBraceType(token)) record.braces.push({ startColumn, endColumn: column - 1, token });
      else record.ranges.push({ startColumn, endColumn: column - 1, token });
    } while (--callsLeft >= 0 && column < line.length);

    const condition = JSON.stringify(tokenizer.condition);
    const isComplete = column >= line.length;
    record.lastHighlightedColumn = isComplete ? undefined : column;
    record.midConditionStringified = isComplete ? undefined : condition;
    record.postConditionStringified = isComplete ? condition : undefined;
    return callsLeft;
  }

  /** Makes the record for this start condition the line's current one, and sets another aside. */
  private _selectHighlightState(line: number, preConditionStringified: string): LineHighlight {
    const current = highlightOf(this._textModel, line);
    if (current?.preConditionStringified === preConditionStringified) return current;
    const outdated = this._textModel.getAttribute(line, outdatedAttribute) as LineHighlight | undefined;
    if (outdated?.preConditionStringified === preConditionStringified) {
      this._setRecords(line, outdated, current);
      return outdated;
    }
    const fresh: LineHighlight = { preConditionStringified, ranges: [], braces: [] };
    this._setRecords(line, fresh, current ?? outdated);
    return fresh;
  }

  /** Above the end line there may be gaps between the records; below it the first gap is the end of them. */
  private _invalidateFrom(startLine: number, endLine: number): void {
    for (let line = startLine; line < this._textModel.linesCount; line++) {
      const record = highlightOf(this._textModel, line);
      if (!record && line >= endLine) return;
      this._setRecords(line, undefined, record);
    }
  }

  private _setRecords(
    line: number,
    current: LineHighlight | undefined,
    outdated: LineHighlight | undefined,
  ): void {
    if (current) this._textModel.setAttribute(line, highlightAttribute, current);
    else this._textModel.removeAttribute(line, highlightAttribute);
    if (outdated) this._textModel.setAttribute(line, outdatedAttribute, outdated);
    else this._textModel.removeAttribute(line, outdatedAttribute);
  }

  private _isComplete(line: number): boolean {
    return highlightOf(this._textModel, line)?.postConditionStringified !== undefined;
  }

  private _canHighlight(): boolean {
    return this._tokenizer !== undefined && this._textModel.linesCount <= TextEditorHighlighter._MaxLineCount;
  }
}
