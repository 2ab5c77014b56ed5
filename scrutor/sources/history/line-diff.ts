import { diffArrays } from 'diff';

/** Line numbers count from 0. A separator stands for lines that are not shown. */
export type DiffRow =
  | { kind: 'removed'; baseLine: number; text: string }
  | { kind: 'added'; newLine: number; text: string }
  | { kind: 'separator' };

/** After this time, in ms, the search for common lines is given up, and one text simply replaces the other. */
const timeLimit = 300;

/** Nobody reads further, and a minified file that was formatted has a hundred times as many rows. */
const mostRows = 1000;

/** What was changed, in the order of the texts. Where lines replace others, old and new ones take turns. */
export function lineDiff(baseText: string, newText: string): DiffRow[] {
  const rows: DiffRow[] = [];
  for (const row of allRows(linesOf(baseText), linesOf(newText))) {
    if (rows.length < mostRows) rows.push(row);
    else return rows.at(-1)?.kind === 'separator' ? rows : [...rows, { kind: 'separator' }];
  }
  return rows;
}

function* allRows(base: string[], current: string[]): Generator<DiffRow> {
  let [baseLine, newLine] = [0, 0];
  /** The rows of the lines up to these. */
  function* replacement(baseEnd: number, newEnd: number): Generator<DiffRow> {
    while (baseLine < baseEnd || newLine < newEnd) {
      if (baseLine < baseEnd) yield { kind: 'removed', baseLine, text: base[baseLine++] };
      if (newLine < newEnd) yield { kind: 'added', newLine, text: current[newLine++] };
    }
  }

  let [baseEnd, newEnd] = [0, 0];
  for (const { removed, added, count } of diffArrays(base, current, { timeout: timeLimit }) ?? []) {
    if (!removed && !added) {
      yield* replacement(baseEnd, newEnd);
      yield { kind: 'separator' };
      baseLine += count;
      newLine += count;
    }
    if (!added) baseEnd += count;
    if (!removed) newEnd += count;
  }
  yield* replacement(base.length, current.length);
}

/** Carriage returns end lines only in a text without line feeds. */
function linesOf(text: string): string[] {
  return text.includes('\n')
    ? text.split('\n').map(line => line.replace(/^\r+|\r+$/g, ''))
    : text.split('\r');
}
