import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { runInSlices } from '../../host/slices.ts';
import type { ProfileDataGridNode, SearchMarks } from './trees/profile-data-grid-node.ts';
import { allRowsBelow, type RowParent } from './trees/row-operations.ts';

/** One search through one tree, with its marks on the rows. It makes every row, so it runs in slices. */
export class CallTreeSearch {
  /** -1 while no result is current. */
  currentIndex = -1;
  /** Of the finished search; none until then. */
  matchCount: number | undefined;
  /** In the order of display. */
  private readonly _results: ProfileDataGridNode[] = [];
  private _stop: (() => void) | undefined;

  start(tree: RowParent, query: string, finished: (matchCount: number) => void): void {
    this._stop = runInSlices(this._markRows(tree, createMatcher(query)), () => {
      this.matchCount = this._results.length;
      finished(this.matchCount);
    });
  }

  cancel(): void {
    this._stop?.();
    for (const row of this._results) setMarks(row, undefined);
  }

  /** Wraps at both ends. Without a current result, forwards leads to the first one and backwards to the last. */
  jump(step: 1 | -1): void {
    const count = this.matchCount;
    if (!count) return;
    const from = this.currentIndex < 0 && step < 0 ? 0 : this.currentIndex;
    this.currentIndex = (from + step + count) % count;
    this._results[this.currentIndex].revealAndSelect();
  }

  private *_markRows(tree: RowParent, match: Matcher): Generator<void> {
    for (const row of allRowsBelow(tree)) {
      const marks = match(row);
      if (marks.self || marks.total || marks.function) {
        setMarks(row, marks);
        this._results.push(row);
      }
      yield;
    }
  }
}

function setMarks(row: ProfileDataGridNode, marks: SearchMarks | undefined): void {
  row.searchMarks = marks;
  row.refresh();
}

type Matcher = (row: ProfileDataGridNode) => SearchMarks;

/** Any query is looked for in names and addresses; one such as ">=5ms", "1.5s" or "<2%" also among the times. */
function createMatcher(query: string): Matcher {
  const text = createPlainTextSearchRegex(query, 'i');
  const [, operator = '=', rest] = /^([<>]=?|=)?(.*)$/s.exec(query)!;
  const unit = /(%|ms|s)$/.exec(rest)?.[1];
  const limit = unit ? Number.parseFloat(rest) * (unit === 's' ? 1000 : 1) : Number.NaN;
  const [less, equal, greater] = ['<', '=', '>'].map(sign => operator.includes(sign));
  const meets = (value: number) =>
    (less && value < limit) || (equal && value === limit) || (greater && value > limit);
  return row => ({
    self: meets(unit === '%' ? row.selfPercent : row.selfTime),
    total: meets(unit === '%' ? row.totalPercent : row.totalTime),
    function: text.test(row.functionName) || text.test(row.url),
  });
}
