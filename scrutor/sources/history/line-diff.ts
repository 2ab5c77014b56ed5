import { linesOf } from '../../foundation/text/text.ts';
import { equalLines } from '../../foundation/text/text-comparison.ts';

/** Line numbers count from 0. A separator stands for lines that are not shown. */
export type DiffRow =
  | { kind: 'removed'; baseLine: number; text: string }
  | { kind: 'added'; newLine: number; text: string }
  | { kind: 'separator' };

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
  for (const { isCommon, oldStart, oldEnd, newStart, newEnd } of equalLines(base, current)) {
    if (isCommon) {
      yield { kind: 'separator' };
      continue;
    }
    let [baseLine, newLine] = [oldStart, newStart];
    while (baseLine < oldEnd || newLine < newEnd) {
      if (baseLine < oldEnd) yield { kind: 'removed', baseLine, text: base[baseLine++] };
      if (newLine < newEnd) yield { kind: 'added', newLine, text: current[newLine++] };
    }
  }
}
