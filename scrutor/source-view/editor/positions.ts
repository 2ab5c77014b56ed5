import type { ChangeSet, EditorState, Text } from '@codemirror/state';
import { sharedLines } from '../../foundation/text/moved-lines.ts';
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

export function hasLongLine(doc: Text, length: number): boolean {
  if (doc.length < length) return false;
  for (const line of doc.iterLines()) if (line.length >= length) return true;
  return false;
}

/** The one change that makes the second text of the first, without the lines that both have at their start and end. */
export function changeBetween(before: Text, after: Text): { from: number; to: number; insert: Text } {
  const isSame = (oldLine: number, newLine: number) =>
    before.line(oldLine + 1).text === after.line(newLine + 1).text;
  let { above, below } = sharedLines(before.lines, after.lines, isSame);
  // A line at the end of one text has a break in the other.
  if (above === Math.min(before.lines, after.lines)) above--;
  const end = (text: Text) => (below ? text.line(text.lines - below + 1).from : text.length);
  const start = before.line(above + 1).from;
  return { from: start, to: end(before), insert: after.slice(start, end(after)) };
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
