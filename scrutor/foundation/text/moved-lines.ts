/**
 * Where a line of one text stands in a later one, taken that they differ in one piece. A line of that piece keeps
 * its number.
 */
export function movedLines(before: string, after: string): (line: number) => number {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const { below } = sharedLines(old.length, now.length, (oldLine, newLine) => old[oldLine] === now[newLine]);
  return line => (line >= old.length - below ? line + now.length - old.length : line);
}

/** As `movedLines`, for a column of a line. */
export function movedColumn(before: string, after: string, column: number): number {
  const shared = Math.min(before.length, after.length);
  let start = 0;
  while (start < shared && before[start] === after[start]) start++;
  let end = 0;
  while (end < shared - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const isBehind = column > start && column >= before.length - end;
  return isBehind ? column + after.length - before.length : column;
}

/** How many lines two texts have in common at their start, and of the others at their end. Lines count from 0. */
export function sharedLines(
  oldCount: number,
  newCount: number,
  isSame: (oldLine: number, newLine: number) => boolean,
): { above: number; below: number } {
  const shared = Math.min(oldCount, newCount);
  let above = 0;
  while (above < shared && isSame(above, above)) above++;
  let below = 0;
  while (below < shared - above && isSame(oldCount - 1 - below, newCount - 1 - below)) below++;
  return { above, below };
}
