import './heap-grids.css';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import type { ColumnDescriptor } from '../../../grids/table/columns/columns.ts';
import { DataGrid } from '../../../grids/table/data-grid.ts';
import type { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';

export interface HeapGridEvents {
  /** When the first sort is complete, and whenever the grid is shown after that. */
  ContentShown: HeapSnapshotSortableDataGrid;
  /** Every open row is in the grid's order. New top-level rows are followed by this too. */
  'sorting complete': undefined;
  NameFilterChanged: string;
  ExpandRetainersComplete: undefined;
}

const highlightClass = 'highlighted-row';

/** What the grids over a snapshot share. Most rows are sorted in the worker, so a sort takes its time. */
export abstract class HeapSnapshotSortableDataGrid extends DataGrid {
  /** Beside the events of every grid. */
  readonly contentEvents = new VelsorObject<HeapGridEvents>();
  /** Absent until `setDataSource`. */
  snapshot: HeapSnapshotProxy | undefined;
  /** Whether an object's children are its retainers rather than what it holds. */
  readonly showRetainingEdges: boolean = false;
  private _recursiveSortingDepth = 0;
  private _populatedAndSorted = false;
  private _highlightedNode: DataGridNode | undefined;

  constructor(columns: ColumnDescriptor[]) {
    super(columns);
    this.element.classList.add('heap-grid');
    // A narrow column cuts its title.
    for (const { headerCell, title = '' } of this.columnsArray) headerCell.title = title;
    this.addEventListener('SortingChanged', () => this.sortingChanged());
  }

  abstract setDataSource(snapshot: HeapSnapshotProxy): void;

  /** Releases what the rows hold in the workers. */
  abstract dispose(): void;

  protected abstract sortingChanged(): void;

  /** How many children a row fetches at a time. */
  defaultPopulateCount(): number {
    return 100;
  }

  /** A grid that cannot look for objects never calls back. */
  highlightObjectByHeapSnapshotId(_id: number, _callback: (found: boolean) => void): void {}

  /** Brings the row into view and marks it; the mark starts again on a row that has it. */
  highlightNode(row: DataGridNode): void {
    this._clearHighlight();
    this._revealInTheMiddle(row);
    // The browser has to see the row without the class, or the mark would go on fading.
    row.element?.getAnimations({ subtree: true });
    this._highlightedNode = row;
    row.setRowClass(highlightClass, true);
  }

  /** A row that is in view stays where it is. */
  private _revealInTheMiddle(row: DataGridNode): void {
    const view = this.scrollContainer.getBoundingClientRect();
    const box = row.element?.getBoundingClientRect();
    if (box && box.top >= view.top && box.bottom <= view.bottom) return;
    row.reveal();
    const rowsAround = Math.floor(view.height / this.rowHeight / 2) - 1;
    for (const step of [1, -1] as const) {
      let far = row;
      for (let count = 0; count < rowsAround; ++count) far = this.neighbourOf(far, step) ?? far;
      far.reveal();
    }
  }

  /** For the rows. */
  nodeWasDetached(row: DataGridNode): void {
    if (row === this._highlightedNode) this._clearHighlight();
  }

  private _clearHighlight(): void {
    this._highlightedNode?.setRowClass(highlightClass, false);
    this._highlightedNode = undefined;
  }

  recursiveSortingEnter(): void {
    this._recursiveSortingDepth++;
  }

  recursiveSortingLeave(): void {
    if (--this._recursiveSortingDepth) return;
    this.contentEvents.dispatchEventToListeners('sorting complete');
    if (this._populatedAndSorted) return;
    this._populatedAndSorted = true;
    this.contentEvents.dispatchEventToListeners('ContentShown', this);
  }

  override wasShown(): void {
    super.wasShown();
    if (this._populatedAndSorted) this.contentEvents.dispatchEventToListeners('ContentShown', this);
  }

  override willHide(): void {
    super.willHide();
    this._clearHighlight();
  }
}
