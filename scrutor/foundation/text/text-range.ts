/** A range as settings and messages hold it. */
export interface TextRangeRecord {
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;
}

/** Lines and columns from 0, the end exclusive. Operations yield new ranges; none changes its own. */
export class TextRange implements TextRangeRecord {
  constructor(
    public startLine: number,
    public startColumn: number,
    public endLine: number,
    public endColumn: number,
  ) {}

  static createFromLocation(line: number, column: number): TextRange {
    return new TextRange(line, column, line, column);
  }

  static fromObject(record: TextRangeRecord): TextRange {
    return new TextRange(record.startLine, record.startColumn, record.endLine, record.endColumn);
  }

  isEmpty(): boolean {
    return this.startLine === this.endLine && this.startColumn === this.endColumn;
  }

  immediatelyPrecedes(range?: TextRange | null): boolean {
    return Boolean(range) && this.endLine === range!.startLine && this.endColumn === range!.startColumn;
  }

  immediatelyFollows(range?: TextRange | null): boolean {
    return range?.immediatelyPrecedes(this) ?? false;
  }

  /** 0 for a range within one line. */
  get linesCount(): number {
    return this.endLine - this.startLine;
  }

  collapseToEnd(): TextRange {
    return TextRange.createFromLocation(this.endLine, this.endColumn);
  }

  /** With the start before the end. */
  normalize(): TextRange {
    const { startLine, startColumn, endLine, endColumn } = this;
    const isReversed = startLine > endLine || (startLine === endLine && startColumn > endColumn);
    return isReversed ? new TextRange(endLine, endColumn, startLine, startColumn) : this.clone();
  }

  clone(): TextRange {
    return TextRange.fromObject(this);
  }

  serializeToObject(): TextRangeRecord {
    const { startLine, startColumn, endLine, endColumn } = this;
    return { startLine, startColumn, endLine, endColumn };
  }

  /** Orders by the start alone. */
  compareTo(other: TextRange): number {
    return Math.sign(this.startLine - other.startLine || this.startColumn - other.startColumn);
  }

  shift(lineOffset: number): TextRange {
    return new TextRange(
      this.startLine + lineOffset,
      this.startColumn,
      this.endLine + lineOffset,
      this.endColumn,
    );
  }

  /** Where this lies once the text of the range `before` has become that of the range `after`. */
  followEdit(before: TextRange, after: TextRange): TextRange {
    const lineOffset = after.endLine - before.endLine;
    const isOnLastLine = this.startLine === before.endLine;
    const isMoved = isOnLastLine
      ? this.startColumn >= before.endColumn
      : lineOffset && this.startLine > before.endLine;
    if (!isMoved) return this;
    const moved = this.shift(lineOffset);
    const columnOffset = after.endColumn - before.endColumn;
    if (isOnLastLine) moved.startColumn += columnOffset;
    if (this.endLine === before.endLine) moved.endColumn += columnOffset;
    return moved;
  }

  toString(): string {
    return JSON.stringify(this.serializeToObject());
  }
}

/** A stretch of one text by character offset. */
export class SourceRange {
  constructor(
    public offset: number,
    public length: number,
  ) {}
}
