import { compareKeys, type SortKey } from '../../../grids/table/rows/key-order.ts';
import type { HeapSnapshotClassNode } from '../rows/class-node.ts';
import { HeapSnapshotSortableDataGrid } from './sortable-data-grid.ts';

/** A grid with a row for each class. These rows are all on the page's side, and are sorted and filtered here. */
export abstract class HeapSnapshotClassDataGrid<
  Row extends HeapSnapshotClassNode = HeapSnapshotClassNode,
> extends HeapSnapshotSortableDataGrid {
  protected _classRows: Row[] = [];
  /** In lower case. */
  private _nameFilter = '';

  protected abstract _sortKeyOf(row: Row, column: string): SortKey;

  /** The order of two rows that are equal in the column, whatever the grid's direction. */
  protected _breakTie(a: Row, b: Row, _column: string): number {
    return compareKeys(a._name, b._name);
  }

  /** Hides the classes whose names do not contain the text, those that come later too. */
  changeNameFilter(text: string): void {
    this._nameFilter = text.toLowerCase();
    this.updateFilter();
    this.contentEvents.dispatchEventToListeners('NameFilterChanged', text);
  }

  passesNameFilter(className: string): boolean {
    return !this._nameFilter || className.toLowerCase().includes(this._nameFilter);
  }

  dispose(): void {
    this._removeClassRows();
  }

  protected _removeClassRows(): void {
    const rows = this._classRows;
    this._classRows = [];
    for (const row of rows) row.dispose();
    this.rootNode.removeChildren();
  }

  protected _showClassRows(rows: Row[]): void {
    this._removeClassRows();
    this._classRows = rows;
    for (const row of rows) this.rootNode.appendChild(row);
    this.sortingChanged();
  }

  protected sortingChanged(): void {
    if (!this.snapshot) return;
    const column = this.sortColumnIdentifier!;
    const sign = this.isSortOrderAscending() ? 1 : -1;
    this.recursiveSortingEnter();
    this.sortNodes<Row>(
      (a, b) =>
        sign * compareKeys(this._sortKeyOf(a, column), this._sortKeyOf(b, column)) ||
        this._breakTie(a, b, column),
    );
    for (const row of this._classRows) {
      if (row.expanded) row.sort();
      else row.forgetChildren();
    }
    this.recursiveSortingLeave();
  }
}
