import type { ChangeSet, Text } from '@codemirror/state';
import { isWordChar } from '../text-utils.ts';

/**
 * The stretches that a change has touched, widened to whole words: as they were, and as they are. No word lies in
 * two of them.
 */
export function changedWords(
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

/** Adds the widened range, without what lies before `done`. Returns where it ends. */
function collect(doc: Text, from: number, to: number, done: number, stretches: string[]): number {
  const [first, last] = [doc.lineAt(from), doc.lineAt(to)];
  let [start, end] = [from, to];
  while (start > done && mayBeInWord(first.text.charAt(start - first.from - 1))) start--;
  while (mayBeInWord(last.text.charAt(end - last.from))) end++;
  stretches.push(doc.sliceString(Math.max(start, done), end));
  return end;
}

/** Half of a character does not tell whether the whole is a letter. */
function mayBeInWord(codeUnit: string): boolean {
  return isWordChar(codeUnit) || /[\ud800-\udfff]/.test(codeUnit);
}
