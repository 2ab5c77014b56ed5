/**
 * Where a line of one text stands in a later one, taken that they differ in one piece. A line of that piece keeps
 * its number.
 */
export function movedLines(before: string, after: string): (line: number) => number {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const shared = Math.min(old.length, now.length);
  let above = 0;
  while (above < shared && old[above] === now[above]) above++;
  let below = 0;
  while (below < shared - above && old.at(-1 - below) === now.at(-1 - below)) below++;
  return line => (line >= old.length - below ? line + now.length - old.length : line);
}
