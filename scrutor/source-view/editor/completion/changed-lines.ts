import type { ChangeSet, Text } from '@codemirror/state';

/** The lines that a change has touched, each once: as they were, and as they are. */
export function changedLines(
  before: Text,
  after: Text,
  changes: ChangeSet,
): { old: string[]; new: string[] } {
  const old: string[] = [];
  const current: string[] = [];
  let [oldEnd, newEnd] = [0, 0];
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    oldEnd = collect(before, fromA, toA, oldEnd, old);
    newEnd = collect(after, fromB, toB, newEnd, current);
  });
  return { old, new: current };
}

/** Adds the lines of the range, without those up to a line's number. Returns the number of its last one. */
function collect(doc: Text, from: number, to: number, done: number, lines: string[]): number {
  const last = doc.lineAt(to).number;
  const first = Math.max(doc.lineAt(from).number, done + 1);
  if (first <= last) for (const line of doc.iterLines(first, last + 1)) lines.push(line);
  return Math.max(done, last);
}
