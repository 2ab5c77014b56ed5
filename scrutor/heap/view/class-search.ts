import { NewestOnly } from '../../foundation/newest-only.ts';
import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import type { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { HeapSnapshotClassDataGrid } from './grids/class-data-grid.ts';
import type { HeapSnapshotSortableDataGrid } from './grids/sortable-data-grid.ts';
import { HeapSnapshotGridNode } from './rows/grid-node.ts';

type ReportCount = (matchCount: number) => void;

/** The search of a heap view: for names among the rows that are there, or for one object by "@" and its id. */
export class ClassSearch {
  /** -1 while no result is current. */
  currentIndex = -1;
  private _results: HeapSnapshotGridNode[] = [];
  private _nameSearch: { query: string; report: ReportCount } | undefined;
  private readonly _idSearch = new NewestOnly();
  private _isRepeating = false;

  get resultCount(): number {
    return this._results.length;
  }

  /** Reports nothing for an empty query, and of a grid that is not one of classes. */
  perform(grid: HeapSnapshotSortableDataGrid, typed: string, report: ReportCount): void {
    this.cancel();
    const query = typed.trim();
    if (!query || !(grid instanceof HeapSnapshotClassDataGrid)) return;
    if (query.startsWith('@')) {
      this._findObject(grid, Number.parseInt(query.slice(1), 10), report);
      return;
    }
    this._nameSearch = { query, report };
    const pattern = createPlainTextSearchRegex(query, 'i');
    this._results = fetchedRowsOf(grid).filter(row => pattern.test(row._name) && !row.isFilteredOut());
    for (const row of this._results) row.setSearchMatched(true);
    report(this._results.length);
  }

  private _findObject(grid: HeapSnapshotSortableDataGrid, id: number, report: ReportCount): void {
    const answer = this._idSearch.callback((found: boolean) => report(found ? 1 : 0));
    if (Number.isNaN(id)) answer(false);
    else grid.highlightObjectByHeapSnapshotId(id, answer);
  }

  /**
   * The rows are others now: takes back the matches of a search for names, and searches again. Whoever jumps to
   * a result when told their number stays where he is: the user has not searched, but sorted, say.
   */
  repeat(grid: HeapSnapshotSortableDataGrid): void {
    if (!this._nameSearch) return;
    const { query, report } = this._nameSearch;
    this._isRepeating = true;
    report(-this._results.length);
    this.perform(grid, query, report);
    this._isRepeating = false;
  }

  cancel(): void {
    for (const row of this._results) row.setSearchMatched(false);
    this._results = [];
    this.currentIndex = -1;
    this._nameSearch = undefined;
    this._idSearch.forget();
  }

  /** Past the last result comes the first. */
  jumpTo(index: number): void {
    const count = this._results.length;
    if (!count || this._isRepeating) return;
    this.currentIndex = index < 0 ? count - 1 : index % count;
    this._results[this.currentIndex].revealAndSelect();
  }
}

/** In the grid's order, open or not. Fetches nothing: that would be a provider for every class. */
function fetchedRowsOf(grid: HeapSnapshotSortableDataGrid): HeapSnapshotGridNode[] {
  const rows: HeapSnapshotGridNode[] = [];
  for (
    let row: DataGridNode | undefined = grid.rootNode;
    row;
    row = row.traverseNextNode(false, undefined, true)
  ) {
    if (row instanceof HeapSnapshotGridNode) rows.push(row);
  }
  return rows;
}
