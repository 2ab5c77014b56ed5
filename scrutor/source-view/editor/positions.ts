import type { ChangeSet, EditorState, Text } from '@codemirror/state';
import { TextRange } from '../../foundation/text/text-range.ts';

/** Between lines and columns from 0 and offsets in the whole text. Places beyond the text become its nearest. */

export function offsetOf(doc: Text, line: number, column: number): number {
  if (line < 0) return 0;
  if (line >= doc.lines) return doc.length;
  const { from, length } = doc.line(line + 1);
  return from + Math.min(Math.max(column, 0), length);
}

export function rangeOf(doc: Text, start: number, end: number): TextRange {
  const startLine = doc.lineAt(start);
  const endLine = doc.lineAt(end);
  return new TextRange(startLine.number - 1, start - startLine.from, endLine.number - 1, end - endLine.from);
}

export function offsetsOf(doc: Text, range: TextRange): { from: number; to: number } {
  const { startLine, startColumn, endLine, endColumn } = range.normalize();
  return { from: offsetOf(doc, startLine, startColumn), to: offsetOf(doc, endLine, endColumn) };
}

export function hasLine(doc: Text, line: number): boolean {
  return Number.isInteger(line) && line >= 0 && line < doc.lines;
}

/** What was replaced, and what has taken its place. Changes in several places become one that covers them all. */
export function changedRanges(update: {
  startState: EditorState;
  state: EditorState;
  changes: ChangeSet;
}): [old: TextRange, current: TextRange] {
  let [start, end, newStart, newEnd] = [Number.POSITIVE_INFINITY, 0, Number.POSITIVE_INFINITY, 0];
  update.changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    [start, end] = [Math.min(start, fromA), toA];
    [newStart, newEnd] = [Math.min(newStart, fromB), toB];
  });
  return [rangeOf(update.startState.doc, start, end), rangeOf(update.state.doc, newStart, newEnd)];
}
