import { diffArrays } from 'diff';

/** After this time, in ms, the search for common lines is given up, and one text simply replaces the other. */
const timeLimit = 300;

/**
 * Answers where a line of the old text stands in the new one; nothing for a line that has gone. One that was moved in
 * or out, or of which more than half is still there, is the same line.
 */
export function lineFollower(oldText: string, newText: string): (line: number) => number | undefined {
  const [oldLines, newLines] = [oldText, newText].map(text => linesOf(text).map(line => line.trim()));
  const passages = [...passagesOf(oldLines, newLines)];
  return line => {
    const passage = passages.find(({ baseEnd }) => line < baseEnd);
    if (!passage) return undefined;
    if (passage.isCommon) return passage.newStart + line - passage.baseStart;
    return mostAlike(oldLines[line], newLines, passage.newStart, passage.newEnd);
  };
}

function mostAlike(text: string, lines: string[], start: number, end: number): number | undefined {
  let [best, bestLine]: [number, number | undefined] = [0.5, undefined];
  for (let line = start; line < end; line++) {
    const likeness = likenessOf(text, lines[line]);
    if (likeness > best) [best, bestLine] = [likeness, line];
  }
  return bestLine;
}

/** Which part of the longer text is the same at the start and the end of both. */
function likenessOf(a: string, b: string): number {
  const shorter = Math.min(a.length, b.length);
  let [start, end] = [0, 0];
  while (start < shorter && a[start] === b[start]) start++;
  while (end < shorter - start && a.at(-1 - end) === b.at(-1 - end)) end++;
  return (start + end) / Math.max(a.length, b.length, 1);
}

/** Lines that are in both texts, or old ones and the new ones in their place. The ends are not part of it. */
export interface Passage {
  isCommon: boolean;
  baseStart: number;
  baseEnd: number;
  newStart: number;
  newEnd: number;
}

export function* passagesOf(base: string[], current: string[]): Generator<Passage> {
  let [baseStart, newStart, baseEnd, newEnd] = [0, 0, 0, 0];
  for (const { removed, added, count } of diffArrays(base, current, { timeout: timeLimit }) ?? []) {
    if (!removed && !added) {
      yield { isCommon: false, baseStart, baseEnd, newStart, newEnd };
      [baseStart, newStart] = [baseEnd + count, newEnd + count];
      yield { isCommon: true, baseStart: baseEnd, baseEnd: baseStart, newStart: newEnd, newEnd: newStart };
    }
    if (!added) baseEnd += count;
    if (!removed) newEnd += count;
  }
  yield { isCommon: false, baseStart, baseEnd: base.length, newStart, newEnd: current.length };
}

/** Carriage returns end lines only in a text without line feeds. */
export function linesOf(text: string): string[] {
  return text.includes('\n')
    ? text.split('\n').map(line => line.replace(/^\r+|\r+$/g, ''))
    : text.split('\r');
}
