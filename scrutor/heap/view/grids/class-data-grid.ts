import { safely } from '../../../foundation/safely.ts';
import { compareKeys, type SortKey } from '../../../grids/table/rows/key-order.ts';
import { runInSlices } from '../../../host/slices.ts';
import { nothingFoundText } from '../../../ui/view/empty-view.ts';
import type { HeapSnapshotClassNode } from '../rows/class-node.ts';
import { HeapSnapshotSortableDataGrid } from './sortable-data-grid.ts';

/** A grid with a row for each class. These rows are all on the page's side, and are sorted and filtered here. */
export abstract class HeapSnapshotClassDataGrid<
  Row extends HeapSnapshotClassNode = HeapSnapshotClassNode,
> extends HeapSnapshotSortableDataGrid {
  protected readonly _classRows: Row[] = [];
  private _stopFilling: (() => void) | undefined;
  /** There while the grid is being filled. */
  private _waitingForRows: (() => void)[] | undefined;
  /** In lower case. */
  private _nameFilter = '';
  /** What the grid says once it is filled and has no class at all. */
  protected readonly _noClassText: string = nothingFoundText();
  private _isFilled = false;

  override emptyText = () => {
    if (this._classRows.length) return nothingFoundText();
    return this._isFilled ? this._noClassText : '';
  };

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
    this._clear();
  }

  /** Also gives up the rows that are on their way. */
  protected _clear(): void {
    this._stopFilling?.();
    this._waitingForRows = undefined;
    this._isFilled = false;
    this._removeClassRows();
  }

  /** In place of those that are there. Many classes take some slices of time; the first rows come first. */
  protected _showClasses<Facts>(
    classes: Map<string, Facts>,
    createRow: (className: string, facts: Facts) => Row,
  ): void {
    this._stopFilling?.();
    const waiting = this._waitingForRows ?? [];
    this._waitingForRows = waiting;
    this._stopFilling = runInSlices(this._fill(classes, createRow), () => {
      this._waitingForRows = undefined;
      // A header may have been clicked meanwhile.
      this.sortingChanged();
      this._isFilled = true;
      this.updateEmptyText();
      for (const callback of waiting) safely(callback);
    });
  }

  /** At once, unless `_showClasses` is at work. */
  protected _whenRowsAreThere(callback: () => void): void {
    if (this._waitingForRows) this._waitingForRows.push(callback);
    else callback();
  }

  private *_fill<Facts>(
    classes: Map<string, Facts>,
    createRow: (className: string, facts: Facts) => Row,
  ): Generator<void> {
    const rows: Row[] = [];
    for (const [className, facts] of classes) {
      rows.push(createRow(className, facts));
      yield;
    }
    const [column, sign] = this._order();
    rows.sort((a, b) => this._compareRows(a, b, column, sign));
    yield;
    this._removeClassRows();
    for (const row of rows) {
      this._classRows.push(row);
      this.rootNode.appendChild(row);
      yield;
    }
  }

  private _removeClassRows(): void {
    for (const row of this._classRows.splice(0)) row.dispose();
    this.rootNode.removeChildren();
  }

  protected sortingChanged(): void {
    if (!this.snapshot) return;
    this.recursiveSortingEnter();
    const [column, sign] = this._order();
    this.sortNodes<Row>((a, b) => this._compareRows(a, b, column, sign));
    for (const row of this._classRows) {
      if (row.expanded) row.sort();
      else row.forgetChildren();
    }
    this.recursiveSortingLeave();
  }

  private _order(): [column: string, sign: number] {
    return [this.sortColumnIdentifier!, this.isSortOrderAscending() ? 1 : -1];
  }

  private _compareRows(a: Row, b: Row, column: string, sign: number): number {
    return (
      sign * compareKeys(this._sortKeyOf(a, column), this._sortKeyOf(b, column)) ||
      this._breakTie(a, b, column)
    );
  }
}
