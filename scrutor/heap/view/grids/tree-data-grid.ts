import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { HeapSnapshotGridNode } from '../rows/grid-node.ts';
import { HeapSnapshotSortableDataGrid } from './sortable-data-grid.ts';

/** A grid whose top level is fetched like every other: as the children of an object, its invisible root. */
export abstract class HeapSnapshotTreeDataGrid extends HeapSnapshotSortableDataGrid {
  protected _root: HeapSnapshotGridNode | undefined;

  dispose(): void {
    this._setRoot(undefined);
  }

  /** Without a root the grid is empty. */
  protected _setRoot(root: HeapSnapshotGridNode | undefined): void {
    this._root?.dispose();
    this._root = root;
    this.setRootNode(root ?? new DataGridNode());
    root?.sort();
  }

  protected sortingChanged(): void {
    this._root?.sort();
  }
}
