import { createChild } from '../../../foundation/page/elements.ts';
import { withThousandsSeparator } from '../../../foundation/text/numbers.ts';
import { trimEnd } from '../../../foundation/text/text.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import { setWholeText } from '../../../ui/text/whole-text.ts';
import { createComparator, type ItemsComparator, type SortFields } from '../../channel/records.ts';
import type { HeapSnapshotSortableDataGrid } from '../grids/sortable-data-grid.ts';
import { type ChildKey, ChildRows, type ChildrenProvider } from './child-rows.ts';

/** In characters, more than any screen has room for. The page's own strings may have a million. */
const maxDrawnLength = 1000;

/** What a cell of a column of numbers shows. */
export interface CellValue {
  text: string;
  /** From 0 to 100. */
  percent?: number;
}

/**
 * A row of the heap grids. Its children, which are made from `Item`s, stay in the worker until they are asked for.
 * Fires "PopulateComplete" whenever all that one fetch asked for has become rows.
 */
export abstract class HeapSnapshotGridNode<Item = unknown> extends DataGridNode {
  /** What searches and the class filter look at. */
  abstract readonly _name: string;
  private _childRows: ChildRows<Item> | undefined = undefined;
  private _populated = false;
  private _searchMatched = false;

  /** Unlike `dataGrid`, `_dataGrid` is there while the row is in no table. */
  constructor(
    readonly _dataGrid: HeapSnapshotSortableDataGrid,
    hasChildren: boolean,
  ) {
    super(null, hasChildren);
  }

  abstract _createChildNode(item: Item): HeapSnapshotGridNode;

  abstract _childHashForEntity(item: Item): ChildKey;

  protected abstract createProvider(): ChildrenProvider<Item>;

  /** The order of the children while the grid is sorted by that column. */
  protected abstract _sortFields(column: string | undefined, ascending: boolean): SortFields;

  /** None for a column in which the row has nothing to say. */
  protected abstract _valueOf(column: string): CellValue | undefined;

  comparator(): ItemsComparator {
    const grid = this._dataGrid;
    return createComparator(this._sortFields(grid.sortColumnIdentifier, grid.isSortOrderAscending()));
  }

  /** Makes the provider when there is none. */
  protected get childRows(): ChildRows<Item> {
    this._childRows ??= new ChildRows(this, this.createProvider());
    return this._childRows;
  }

  override populate(): void {
    if (this._populated) return;
    this._populated = true;
    this.childRows.rewind(() => this.childRows.fetch());
  }

  /** Brings the children, and all that is open below them, into the grid's order. */
  sort(): void {
    this._populated = true;
    this.childRows.sort();
  }

  /** For a row that is closed: it fetches its children anew when it opens. */
  forgetChildren(): void {
    if (!this._populated) return;
    const { hasChildren } = this;
    this._disposeChildren();
    this.removeChildren();
    this._populated = false;
    this.hasChildren = hasChildren;
    this.shouldRefreshChildren = true;
  }

  /** Releases what the row and those below it hold in the workers. */
  dispose(): void {
    this.deselect();
    this._disposeChildren();
  }

  private _disposeChildren(): void {
    const childRows = this._childRows;
    this._childRows = undefined;
    childRows?.dispose();
  }

  /** Opens the row at the chunk that begins with the object; closes it when the object is no child of it. */
  retrieveChildBySnapshotObjectId(
    snapshotObjectId: number,
    callback: (row: HeapSnapshotGridNode | undefined) => void,
  ): void {
    const { childRows } = this;
    const fetchFrom = (position: number) => {
      if (position >= 0) {
        childRows.fetch(position, undefined, () => callback(childRows.childForPosition(position)));
        return;
      }
      this.collapse();
      if (!this.children.length) this.forgetChildren();
      callback(undefined);
    };
    // The worker may not have said yet whether there are children.
    this.hasChildren = true;
    this._expandWithoutPopulate(() => childRows.nodePosition(snapshotObjectId, fetchFrom));
  }

  private _expandWithoutPopulate(callback: () => void): void {
    this._populated = true;
    this.expand();
    this.childRows.rewind(callback);
  }

  setSearchMatched(isMatched: boolean): void {
    this._searchMatched = isMatched;
    this.refresh();
  }

  /** What lies below a hidden class is hidden too. */
  override isFilteredOut(): boolean {
    return this.parent?.isFilteredOut() ?? false;
  }

  override wasDetached(): void {
    this._dataGrid.nodeWasDetached(this);
  }

  override createCell(column: string): HTMLTableCellElement {
    const cell = this.createTD(column);
    if (column === this._dataGrid.disclosureColumnIdentifier) {
      cell.classList.add('disclosure');
      if (this.leftPadding) cell.style.paddingLeft = `${this.leftPadding}px`;
      this._fillObjectCell(createChild(cell, 'div'));
    } else {
      this._fillValueCell(cell, this._valueOf(column));
    }
    if (this._searchMatched) cell.classList.add('highlight');
    return cell;
  }

  protected _fillObjectCell(content: HTMLElement): void {
    writeName(content, this._name);
  }

  /** Stays empty in a snapshot without size, of which nothing is a share. */
  protected _fillValueCell(cell: HTMLElement, value: CellValue | undefined): void {
    if (!value || !this._dataGrid.snapshot?.totalSize) return;
    const content = createChild(cell, 'div');
    createChild(content, 'span').textContent = value.text;
    if (value.percent === undefined) return;
    content.className = 'heap-snapshot-multiple-values';
    // Not drawn, but copied: two numbers would read as one.
    content.append(' ');
    createChild(content, 'span', 'percent-column').textContent = `${Math.round(value.percent)}\u2009%`;
  }
}

/** Copied and searched, the name is whole. */
export function writeName(element: HTMLElement, name: string): void {
  element.textContent = trimEnd(name, maxDrawnLength);
  setWholeText(element, name);
}

/** A count or a size, with its share when there is a whole. */
export function amountOf(amount: number, whole?: number): CellValue {
  const text = withThousandsSeparator(amount);
  return whole ? { text, percent: (100 * amount) / whole } : { text };
}
