import { TextRange } from '../../foundation/text/text-range.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';

export interface Position {
  line: number;
  column: number;
}

export function rangeBetween(start: Position, end: Position): TextRange {
  return new TextRange(start.line, start.column, end.line, end.column);
}

export function startOf(range: TextRange): Position {
  return { line: range.startLine, column: range.startColumn };
}

export function endOf(range: TextRange): Position {
  return { line: range.endLine, column: range.endColumn };
}

export function comparePositions(a: Position, b: Position): number {
  return a.line - b.line || a.column - b.column;
}

/** Where a text ends that begins with the given line. */
export function positionAfter(text: string, firstLine: number): Position {
  const lines = text.split('\n');
  return { line: firstLine + lines.length - 1, column: lines.at(-1)!.length };
}

/** Each end goes to the nearest place in the text. */
export function clampRange(range: TextRange, textModel: TextEditorModel): TextRange {
  const clamp = ({ line, column }: Position): Position => {
    if (line < 0) return { line: 0, column: 0 };
    if (line >= textModel.linesCount) return endOf(textModel.range());
    return { line, column: Math.max(0, Math.min(column, textModel.lineLength(line))) };
  };
  return rangeBetween(clamp(startOf(range)), clamp(endOf(range)));
}

/** Where a range lies after an edit. An end inside the replaced text goes to the end of the new text. */
export function followEdit(range: TextRange, oldRange: TextRange, newRange: TextRange): TextRange {
  const follow = (position: Position): Position => {
    if (comparePositions(position, startOf(oldRange)) <= 0) return position;
    if (comparePositions(position, endOf(oldRange)) <= 0) return endOf(newRange);
    const columnShift = position.line === oldRange.endLine ? newRange.endColumn - oldRange.endColumn : 0;
    return {
      line: position.line + newRange.endLine - oldRange.endLine,
      column: position.column + columnShift,
    };
  };
  return rangeBetween(follow(startOf(range)), follow(endOf(range)));
}
