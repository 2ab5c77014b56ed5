import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { Indent } from '../../source-view/editor/text-utils.ts';
import { EditHistory, TextEditorCommand } from './edit-history.ts';
import { LineAttributes } from './line-attributes.ts';

export interface TextChange {
  /** In positions from before the change. */
  oldRange: TextRange;
  newRange: TextRange;
  /** Absent for a whole new text. */
  editRange?: true;
}

export interface TextEditorModelEvents {
  /** Once for each elementary edit, when text, attributes and history have changed. */
  TextChanged: TextChange;
}

export type LineBreak = '\n' | '\r\n';

/** A carriage return on its own is a character like any other. */
export const anyLineBreak = /\r?\n/;

const wordSeparators = new Set(' !%&()*+,-.:;<=>?[]^{|}~');

/** How many blanks stand for one level where the unit is the tab character. */
const blanksPerTab = 4;

/**
 * A text as lines, with values that follow their lines and a history in which small adjacent edits are one step.
 * Ranges that are passed in are normalized and lie inside the text.
 */
export class TextEditorModel extends VelsorObject<TextEditorModelEvents> {
  static readonly Events = { TextChanged: 'TextChanged' } as const;
  static readonly endsWithBracketRegex = /[{([]\s*$/;

  /** Never empty. */
  private _lines = [''];
  private _lineBreak: LineBreak = '\n';
  private _history = new EditHistory();
  private readonly _attributes = new LineAttributes();

  /** False for a new text until `markClean`. */
  isClean(): boolean {
    return this._history.isClean();
  }

  markClean(): void {
    this._history.markClean();
  }

  get linesCount(): number {
    return this._lines.length;
  }

  text(): string {
    return this._lines.join(this._lineBreak);
  }

  range(): TextRange {
    const lastLine = this._lines.length - 1;
    return new TextRange(0, 0, lastLine, this.lineLength(lastLine));
  }

  /** Chosen by `setText`; edits never change it. */
  get lineBreak(): LineBreak {
    return this._lineBreak;
  }

  /** Throws for a line past the end. */
  line(lineNumber: number): string {
    if (lineNumber >= this._lines.length) throw new Error(`Out of bounds:${lineNumber}`);
    return this._lines[lineNumber];
  }

  lineLength(lineNumber: number): number {
    return this._lines[lineNumber].length;
  }

  clearHistory(): void {
    this._history = new EditHistory();
  }

  /** Starts a new history. Attributes go, unless somebody knows where their lines are in the new text. */
  setText(text = '', newLineOf: (line: number) => number | undefined = () => undefined): void {
    const oldRange = this.range();
    this.clearHistory();
    this._attributes.follow(newLineOf);
    this._lineBreak = text.includes('\r\n') ? '\r\n' : '\n';
    this._lines = text.split(anyLineBreak);
    this.dispatchEventToListeners('TextChanged', { oldRange, newRange: this.range() });
  }

  /** Returns what the new text covers; that range is the caller's to change. */
  editRange(range: TextRange, text: string, originalSelection?: TextRange | null): TextRange {
    const isBoundary = this._isEditRangeUndoBoundary(range, text, originalSelection);
    if (isBoundary || !this._isEditRangeAdjacentToLastCommand(range, text)) this._history.closeGroup();
    const newRange = this._innerEditRange(range, text.split(anyLineBreak), originalSelection);
    if (isBoundary) this._history.closeGroup();
    return newRange;
  }

  /** The word that touches the column; empty when there is none. */
  wordRange(lineNumber: number, column: number): TextRange {
    const start = this.wordStart(lineNumber, column, true);
    return new TextRange(lineNumber, start, lineNumber, this.wordEnd(lineNumber, column, true));
  }

  /** Of the nearest word to the left, which must end at the column when `gapless`. Without one, the column. */
  wordStart(lineNumber: number, column: number, gapless?: boolean): number {
    const line = this._lines[lineNumber];
    let end = column;
    while (!gapless && end > 0 && wordSeparators.has(line[end - 1])) end--;
    let start = end;
    while (start > 0 && !wordSeparators.has(line[start - 1])) start--;
    return start < end ? start : column;
  }

  /** Of the nearest word to the right, which must begin at the column when `gapless`. Without one, the column. */
  wordEnd(lineNumber: number, column: number, gapless?: boolean): number {
    const line = this._lines[lineNumber];
    let start = column;
    while (!gapless && start < line.length && wordSeparators.has(line[start])) start++;
    let end = start;
    while (end < line.length && !wordSeparators.has(line[end])) end++;
    return start < end ? end : column;
  }

  /** Lines are joined by the model's line break. */
  copyRange(range = this.range()): string {
    return this._linesOf(range).join(this._lineBreak);
  }

  /** The value is shared, not copied. A line outside the text is ignored. */
  setAttribute(line: number, name: string, value: unknown): void {
    if (line >= 0 && line < this._lines.length) this._attributes.set(line, name, value);
  }

  getAttribute(line: number, name: string): unknown {
    return this._attributes.get(line, name);
  }

  removeAttribute(line: number, name: string): void {
    this._attributes.remove(line, name);
  }

  removeAttributeEverywhere(name: string): void {
    this._attributes.removeEverywhere(name);
  }

  /** In ascending order. */
  linesWithAttribute(name: string): number[] {
    return this._attributes.linesWith(name);
  }

  /** The selection to restore; null when there is nothing to undo. */
  undo(): TextRange | null {
    return this._history.undo(command => this._revert(command));
  }

  /** The caret at the end of the redone text; null when there is nothing to redo. */
  redo(): TextRange | null {
    return this._history.redo(command => this._revert(command));
  }

  /** One undo step. Returns the range as it lies in the shifted text. */
  indentLines(range: TextRange): TextRange {
    this._history.closeGroup();
    const indent = settings.textEditorIndent.get();
    for (let line = range.startLine; line <= lastCoveredLine(range); line++)
      this._innerEditRange(TextRange.createFromLocation(line, 0), [indent]);

    const result = range.clone();
    if (result.startColumn) result.startColumn += indent.length;
    if (result.endColumn) result.endColumn += indent.length;
    return result;
  }

  /** One undo step. Returns the range as it lies in the shifted text. */
  unindentLines(range: TextRange): TextRange {
    this._history.closeGroup();
    const indent = settings.textEditorIndent.get();
    const oneLevel = new RegExp(
      `^(?:\t| {1,${indent === Indent.TabCharacter ? blanksPerTab : indent.length}})`,
    );
    const result = range.clone();
    for (let line = range.startLine; line <= lastCoveredLine(range); line++) {
      const count = oneLevel.exec(this._lines[line])?.[0].length;
      if (!count) continue;
      this._innerEditRange(new TextRange(line, 0, line, count), ['']);
      if (line === range.startLine) result.startColumn = Math.max(0, result.startColumn - count);
      if (line === range.endLine) result.endColumn = Math.max(0, result.endColumn - count);
    }
    return result;
  }

  /** A model of its own with these lines, at least an empty one; without attributes, history or listeners. */
  slice(from = 0, to = this.linesCount): TextEditorModel {
    const copy = new TextEditorModel();
    const lines = this._lines.slice(from, to);
    if (lines.length) copy._lines = lines;
    copy._lineBreak = this._lineBreak;
    return copy;
  }

  /** By one character or one line break, where there is one. */
  growRangeLeft(range: TextRange): TextRange {
    const result = range.clone();
    if (result.startColumn) result.startColumn--;
    else if (result.startLine) result.startColumn = this.lineLength(--result.startLine);
    return result;
  }

  /** By one character or one line break, where there is one. */
  growRangeRight(range: TextRange): TextRange {
    const result = range.clone();
    if (result.endColumn < this.lineLength(result.endLine)) {
      result.endColumn++;
    } else if (result.endLine < this.linesCount - 1) {
      result.endLine++;
      result.endColumn = 0;
    }
    return result;
  }

  /** Everything but one character typed at a caret, or one deleted, is an undo step of its own. */
  private _isEditRangeUndoBoundary(range: TextRange, text: string, selection?: TextRange | null): boolean {
    if (selection && !selection.isEmpty()) return true;
    return text ? text.length > 1 || !range.isEmpty() : !this._rangeHasOneCharacter(range);
  }

  private _rangeHasOneCharacter(range: TextRange): boolean {
    if (!range.linesCount) return range.endColumn - range.startColumn === 1;
    return (
      range.linesCount === 1 && !range.endColumn && range.startColumn === this.lineLength(range.startLine)
    );
  }

  private _isEditRangeAdjacentToLastCommand(range: TextRange, text: string): boolean {
    const last = this._history.lastCommand?.newRange;
    if (!last) return true;
    if (!text) return last.immediatelyPrecedes(range) || last.immediatelyFollows(range);
    return !text.includes('\n') && last.immediatelyPrecedes(range);
  }

  private _revert({ newRange, originalLines }: TextEditorCommand): void {
    this._innerEditRange(newRange, originalLines);
  }

  private _innerEditRange(
    oldRange: TextRange,
    lines: readonly string[],
    selection?: TextRange | null,
  ): TextRange {
    const originalLines = this._linesOf(oldRange);
    const newRange = this._replace(oldRange, lines);
    this._attributes.followChange(oldRange, newRange);
    this._history.record(
      new TextEditorCommand(newRange.clone(), originalLines, (selection ?? oldRange).clone()),
    );
    this.dispatchEventToListeners('TextChanged', { oldRange, newRange: newRange.clone(), editRange: true });
    return newRange;
  }

  private _linesOf({ startLine, startColumn, endLine, endColumn }: TextRange): string[] {
    const lines = this._lines.slice(startLine, endLine + 1);
    lines[endLine - startLine] = this._lines[endLine].slice(0, endColumn);
    lines[0] = lines[0].slice(startColumn);
    return lines;
  }

  private _replace(
    { startLine, startColumn, endLine, endColumn }: TextRange,
    lines: readonly string[],
  ): TextRange {
    const inserted = [...lines];
    const last = inserted.length - 1;
    inserted[0] = this._lines[startLine].slice(0, startColumn) + inserted[0];
    const newRange = new TextRange(startLine, startColumn, startLine + last, inserted[last].length);
    inserted[last] += this._lines[endLine].slice(endColumn);
    // Not `splice`: a long paste has more lines than a call takes arguments.
    if (!last && startLine === endLine) this._lines[startLine] = inserted[0];
    else this._lines = this._lines.slice(0, startLine).concat(inserted, this._lines.slice(endLine + 1));
    return newRange;
  }
}

/** A range that ends in column 0 covers nothing of its end line. */
function lastCoveredLine(range: TextRange): number {
  return range.endColumn ? range.endLine : range.endLine - 1;
}
