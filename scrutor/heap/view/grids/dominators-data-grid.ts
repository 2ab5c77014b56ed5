/*
 * Builds the tree of dominators from the snapshot's root node and finds objects in it. A search
 * asks the snapshot for the ids on the way down to the object and then walks them row by row, each
 * step waiting until the child has been fetched. An id that comes before the snapshot is kept, and
 * `setDataSource` searches for it once the root row is in place.
 */
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import { HeapSnapshotDominatorObjectNode } from '../rows/dominator-object-node.ts';
import { rootRecord } from '../rows/generic-object-node.ts';
import type { HeapSnapshotGridNode } from '../rows/grid-node.ts';
import { objectColumn, sizeColumns } from './columns.ts';
import { HeapSnapshotTreeDataGrid } from './tree-data-grid.ts';

/** Every object below the nearest one that all ways to it pass. */
export class HeapSnapshotDominatorsDataGrid extends HeapSnapshotTreeDataGrid {
  private _objectIdToSelect: number | undefined;

  constructor() {
    super([objectColumn(UIString('Object')), ...sizeColumns('descending')]);
  }

  override defaultPopulateCount(): number {
    return 25;
  }

  setDataSource(snapshot: HeapSnapshotProxy): void {
    this.snapshot = snapshot;
    this._setRoot(new HeapSnapshotDominatorObjectNode(this, snapshot, rootRecord(snapshot.rootNodeIndex)));
    const id = this._objectIdToSelect;
    // Cleared before the search, so that the next `setDataSource` does not look for the same id
    // again.
    this._objectIdToSelect = undefined;
    if (id !== undefined) this.highlightObjectByHeapSnapshotId(id, () => {});
  }

  /** Without a snapshot it says no, and marks the object when the snapshot has come. */
  override highlightObjectByHeapSnapshotId(id: number, callback: (found: boolean) => void): void {
    const { snapshot, _root: root } = this;
    if (!snapshot || !root) {
      this._objectIdToSelect = id;
      callback(false);
      return;
    }
    snapshot.dominatorIdsForNode(id, ids => {
      if (ids) {
        this._descend(root, ids, callback);
        return;
      }
      Velsor.log(UIString('Cannot find corresponding heap snapshot node'));
      callback(false);
    });
  }

  /** The last of the ids is that of the row's child. */
  private _descend(row: HeapSnapshotGridNode, ids: number[], callback: (found: boolean) => void): void {
    // This shortens the list that came with the answer. With [7, 1081, 5] the walk opens 5, then
    // 1081, then 7, and the empty list marks the row of 7.
    const id = ids.pop();
    if (id === undefined) {
      this.highlightNode(row);
      callback(true);
      return;
    }
    row.retrieveChildBySnapshotObjectId(id, child => {
      if (child) {
        this._descend(child, ids, callback);
        return;
      }
      console.error('Cannot find dominator node');
      callback(false);
    });
  }
}
