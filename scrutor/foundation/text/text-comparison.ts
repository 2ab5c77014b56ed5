import { bisect } from '../lists.ts';
import { linesOf } from './text.ts';

/** After this time, in ms, changed lines are no longer held against each other, and count as gone. */
const timeLimit = 300;

/**
 * So many pairs of lines are held against each other in one passage. Longer ones are halved until they have no more,
 * so that the work grows with the length of a text, not with its square.
 */
const mostPairs = 2500;

/**
 * Lines that both texts have, or old ones and the new ones in their place, either of them possibly none. Lines count
 * from 0, the ends are not part of it. The passages of a comparison follow each other and cover both texts.
 */
export interface Passage {
  isCommon: boolean;
  oldStart: number;
  oldEnd: number;
  newStart: number;
  newEnd: number;
}

/** For the way back, from the new text to the old one. */
export function turnedAround({ isCommon, oldStart, oldEnd, newStart, newEnd }: Passage): Passage {
  return { isCommon, oldStart: newStart, oldEnd: newEnd, newStart: oldStart, newEnd: oldEnd };
}

/** A piece of the old text and what has taken its place. In the offsets every line end counts as one character. */
export interface TextChange {
  from: number;
  to: number;
  insert: string;
}

/** Answers where a line of the old text stands in the new one; nothing for a line that has gone. */
export function lineFollower(oldText: string, newText: string): (line: number) => number | undefined {
  const passages = sameLines(linesOf(oldText), linesOf(newText));
  return line => followLine(passages, line);
}

export function followLine(passages: readonly Passage[], line: number): number | undefined {
  const passage = passageOf(passages, line);
  return passage?.isCommon ? passage.newStart + line - passage.oldStart : undefined;
}

function passageOf(passages: readonly Passage[], line: number): Passage | undefined {
  return passages[bisect(passages, ({ oldEnd }) => oldEnd <= line)];
}

/** For a line and a column. What has gone is now where the text before it ends, or in what has taken its place. */
export function placeFollower(
  oldLines: readonly string[],
  newLines: readonly string[],
  passages: readonly Passage[] = sameLines(oldLines, newLines),
): (line: number, column: number) => [line: number, column: number] {
  /** By old line: a long one may hold many places. */
  const columnFollowers = new Map<number, (column: number) => number>();
  return (line, column) => {
    const newLine = followLine(passages, line);
    if (newLine === undefined) {
      const { oldStart, newStart, newEnd } = passageOf(passages, line) ?? passages.at(-1)!;
      const successor = newStart + line - oldStart;
      if (successor < newEnd) return [successor, Math.min(column, newLines[successor].length)];
      return newEnd > 0 ? [newEnd - 1, newLines[newEnd - 1].length] : [0, 0];
    }
    const follow = columnFollowers.get(line) ?? columnFollower(oldLines[line], newLines[newLine]);
    columnFollowers.set(line, follow);
    return [newLine, follow(column)];
  };
}

/** A line that was moved in or out, or of which more than half is still there, is the same line. */
export function sameLines(oldLines: readonly string[], newLines: readonly string[]): Passage[] {
  const [old, now] = [oldLines, newLines].map(lines => lines.map(line => line.trim()));
  return pairLines(old, now, likenessOf);
}

/** Lines that are equal to the letter. */
export function equalLines(old: readonly string[], now: readonly string[]): Passage[] {
  return pairLines(old, now, (a, b) => (a === b ? 1 : 0));
}

/**
 * What makes the new text of the old one, in its order. Common lines are changed only where they differ; the others
 * come and go as a whole.
 */
export function changesBetween(
  oldLines: readonly string[],
  newLines: readonly string[],
  passages: readonly Passage[],
): TextChange[] {
  const changes: TextChange[] = [];
  /** Where the next old line begins. */
  let offset = 0;
  for (const { isCommon, oldStart, oldEnd, newStart, newEnd } of passages) {
    const from = offset;
    for (let line = oldStart; line < oldEnd; line++) {
      const [old, now] = [oldLines[line], newLines[newStart + line - oldStart]];
      if (isCommon && old !== now) changes.push(changeInLine(old, now, offset));
      offset += old.length + 1;
    }
    if (isCommon) continue;
    const lines = newLines.slice(newStart, newEnd);
    // Lines go with the end behind them. The last one has none, so it goes with that of the line before.
    if (oldEnd < oldLines.length)
      changes.push({ from, to: offset, insert: lines.map(line => `${line}\n`).join('') });
    else if (from > 0)
      changes.push({ from: from - 1, to: offset - 1, insert: lines.map(line => `\n${line}`).join('') });
    else changes.push({ from, to: offset - 1, insert: lines.join('\n') });
  }
  return changes;
}

type LineRun = [oldLine: number, newLine: number, count: number];

/**
 * Equal lines at the start and the end of both texts belong together. So do those between them that either text has
 * but once, with the equal ones beside them: brackets and blank lines alone say nothing. What is left is paired by
 * likeness.
 */
function pairLines(old: readonly string[], now: readonly string[], likeness: Likeness): Passage[] {
  const deadline = performance.now() + timeLimit;
  const atEdges = (gap: Passage) => edgeRuns(old, now, gap);
  let passages: Passage[] = [
    { isCommon: false, oldStart: 0, oldEnd: old.length, newStart: 0, newEnd: now.length },
  ];
  passages = searchBetween(passages, atEdges);
  passages = searchBetween(passages, gap => uniqueRuns(old, now, gap));
  passages = searchBetween(passages, atEdges);
  return searchBetween(passages, gap => alikeRuns(old, now, gap, likeness, deadline));
}

/** Adds the common lines that the search finds where there were none so far. */
function searchBetween(passages: readonly Passage[], search: (gap: Passage) => LineRun[]): Passage[] {
  const result: Passage[] = [];
  let [oldStart, newStart] = [0, 0];
  const addUntil = (oldEnd: number, newEnd: number, isCommon: boolean) => {
    if (oldStart === oldEnd && newStart === newEnd) return;
    const last = result.at(-1);
    if (last?.isCommon === isCommon) [last.oldEnd, last.newEnd] = [oldEnd, newEnd];
    else result.push({ isCommon, oldStart, oldEnd, newStart, newEnd });
    [oldStart, newStart] = [oldEnd, newEnd];
  };
  for (const passage of passages) {
    for (const [oldLine, newLine, count] of passage.isCommon ? [] : search(passage)) {
      addUntil(oldLine, newLine, false);
      addUntil(oldLine + count, newLine + count, true);
    }
    addUntil(passage.oldEnd, passage.newEnd, passage.isCommon);
  }
  return result;
}

/** Equal lines at the start and the end. */
function edgeRuns(
  old: readonly string[],
  now: readonly string[],
  { oldStart, oldEnd, newStart, newEnd }: Passage,
): LineRun[] {
  const shared = Math.min(oldEnd - oldStart, newEnd - newStart);
  let above = 0;
  while (above < shared && old[oldStart + above] === now[newStart + above]) above++;
  let below = 0;
  while (below < shared - above && old[oldEnd - 1 - below] === now[newEnd - 1 - below]) below++;
  return [
    [oldStart, newStart, above],
    [oldEnd - below, newEnd - below, below],
  ];
}

/** Of the equal lines that come once in the old passage and once in the new one, as many as are in order. */
function uniqueRuns(old: readonly string[], now: readonly string[], gap: Passage): LineRun[] {
  const newLines = uniqueLines(now, gap.newStart, gap.newEnd);
  /** By length: the last pair of the row of so many pairs that ends the earliest in the new text. */
  const ends: Pair[] = [];
  for (const [text, oldLine] of uniqueLines(old, gap.oldStart, gap.oldEnd)) {
    const newLine = newLines.get(text);
    if (oldLine === undefined || newLine === undefined) continue;
    const length = bisect(ends, end => end.newLine < newLine);
    ends[length] = { oldLine, newLine, before: ends[length - 1] };
  }
  const runs: LineRun[] = [];
  for (let pair = ends.at(-1); pair; pair = pair.before) runs.push([pair.oldLine, pair.newLine, 1]);
  return runs.reverse();
}

interface Pair {
  oldLine: number;
  newLine: number;
  before: Pair | undefined;
}

/** Those with a word, by their text and in their order; undefined for one that comes again. */
function uniqueLines(lines: readonly string[], start: number, end: number): Map<string, number | undefined> {
  const found = new Map<string, number | undefined>();
  for (let line = start; line < end; line++) {
    const text = lines[line];
    if (/[\p{L}\p{N}]/u.test(text)) found.set(text, found.has(text) ? undefined : line);
  }
  return found;
}

/** Up to 1, for equal lines. Those that do not exceed the half are no pair. */
type Likeness = (a: string, b: string) => number;

/** The lines of a passage that are the most alike, in the order of both texts. */
function alikeRuns(
  old: readonly string[],
  now: readonly string[],
  gap: Passage,
  likenessOf: Likeness,
  deadline: number,
): LineRun[] {
  const { oldStart, oldEnd, newStart, newEnd } = gap;
  const [oldCount, newCount] = [oldEnd - oldStart, newEnd - newStart];
  if (oldCount > 1 && newCount > 1 && oldCount * newCount > mostPairs) {
    const [oldMiddle, newMiddle] = [(oldStart + oldEnd) >>> 1, (newStart + newEnd) >>> 1];
    return [
      ...alikeRuns(old, now, { ...gap, oldEnd: oldMiddle, newEnd: newMiddle }, likenessOf, deadline),
      ...alikeRuns(old, now, { ...gap, oldStart: oldMiddle, newStart: newMiddle }, likenessOf, deadline),
    ];
  }
  /** The greatest likeness that the first lines of both can have together, by their numbers. */
  const best = [new Float64Array(newCount + 1)];
  for (let i = 1; i <= oldCount; i++) {
    if (performance.now() > deadline) return [];
    const above = best[i - 1];
    let row = above;
    for (let j = 1; j <= newCount; j++) {
      const likeness = likenessOf(old[oldStart + i - 1], now[newStart + j - 1]);
      // Most lines are like no other, and have nothing to add.
      if (row === above && likeness <= 0.5) continue;
      if (row === above) row = above.slice();
      row[j] = Math.max(likeness > 0.5 ? likeness + above[j - 1] : 0, above[j], row[j - 1]);
    }
    best.push(row);
  }
  const runs: LineRun[] = [];
  let [i, j] = [oldCount, newCount];
  while (i > 0 && j > 0) {
    if (best[i][j] === best[i - 1][j]) i--;
    else if (best[i][j] === best[i][j - 1]) j--;
    else runs.push([oldStart + --i, newStart + --j, 1]);
  }
  return runs.reverse();
}

/** Which part of the longer text is the same at the start and the end of both; 0 where it is less than half. */
function likenessOf(a: string, b: string): number {
  const longer = Math.max(a.length, b.length);
  if (Math.min(a.length, b.length) * 2 <= longer) return 0;
  // Else a quarter is the same at one of them. This is asked for millions of pairs.
  const quarter = longer >>> 2;
  const isSame =
    a.charCodeAt(quarter) === b.charCodeAt(quarter) ||
    a.charCodeAt(a.length - 1 - quarter) === b.charCodeAt(b.length - 1 - quarter);
  if (!isSame) return 0;
  const { start, end } = sharedEnds(a, b);
  return (start + end) / longer;
}

/** Of a line that is changed in one piece, beside its indentation. */
function columnFollower(oldLine: string, newLine: string): (column: number) => number {
  const [old, now] = [oldLine.trimStart(), newLine.trimStart()];
  const [oldIndent, newIndent] = [oldLine.length - old.length, newLine.length - now.length];
  const { start, end } = sharedEnds(old, now);
  return column => {
    const inText = column - oldIndent;
    if (inText < 0) return Math.min(column, newIndent);
    const isBehind = inText > start && inText >= old.length - end;
    return newIndent + (isBehind ? inText + now.length - old.length : Math.min(inText, now.length - end));
  };
}

function changeInLine(old: string, now: string, offset: number): TextChange {
  const { start, end } = sharedEnds(old, now);
  return { from: offset + start, to: offset + old.length - end, insert: now.slice(start, now.length - end) };
}

/** How many characters two texts have in common at their start, and of the others at their end. */
function sharedEnds(a: string, b: string): { start: number; end: number } {
  const shorter = Math.min(a.length, b.length);
  let [start, end] = [0, 0];
  while (start < shorter && a.charCodeAt(start) === b.charCodeAt(start)) start++;
  while (end < shorter - start && a.charCodeAt(a.length - 1 - end) === b.charCodeAt(b.length - 1 - end))
    end++;
  return { start, end };
}
