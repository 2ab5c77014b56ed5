/*
 * Shows one object as the root of a tree whose rows are filled on demand. The retainment grid
 * reuses this with the edges reversed, and then walks down from the root: each row that reports
 * its children is expanded, and its first child is populated in turn, until the walk ends and an
 * event says so.
 */
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import { rootRecord } from '../rows/generic-object-node.ts';
import type { HeapSnapshotGridNode } from '../rows/grid-node.ts';
import { HeapSnapshotObjectNode } from '../rows/object-node.ts';
import { numberColumn, objectColumn, sizeColumns } from './columns.ts';
import { HeapSnapshotTreeDataGrid } from './tree-data-grid.ts';

/** How many retainers open by themselves, each below the one before. */
const retainerLevelsToOpen = 19;

/** What an object holds, edge by edge. */
export class HeapSnapshotContainmentDataGrid extends HeapSnapshotTreeDataGrid {
  constructor() {
    super([
      objectColumn(UIString('Object')),
      numberColumn('distance', UIString('Distance'), 80),
      ...sizeColumns('descending'),
    ]);
  }

  setDataSource(snapshot: HeapSnapshotProxy, nodeIndex = snapshot.rootNodeIndex): void {
    this.snapshot = snapshot;
    this._setRoot(
      new HeapSnapshotObjectNode(this, snapshot, { name: '', type: '', node: rootRecord(nodeIndex) }),
    );
  }
}

/** What holds an object. Sorted by distance, the first rows are the shortest way to a root, and that is opened. */
export class HeapSnapshotRetainmentDataGrid extends HeapSnapshotContainmentDataGrid {
  override readonly showRetainingEdges = true;

  constructor() {
    super();
    // After the base constructor, which has set the retained size as the first sorting.
    this.markColumnAsSortedBy('distance', 'ascending');
  }

  override setDataSource(snapshot: HeapSnapshotProxy, nodeIndex?: number): void {
    super.setDataSource(snapshot, nodeIndex);
    this._expandFirstRetainers(this._root!, retainerLevelsToOpen);
  }

  reset(): void {
    this.snapshot = undefined;
    this._setRoot(undefined);
  }

  /**
   * Starting with 19 levels left, it opens the root and at most 19 retainers below it.
   */
  private _expandFirstRetainers(row: HeapSnapshotGridNode, levelsLeft: number): void {
    const populated = () => {
      // Once only: a later population of the same row must not start the walk again.
      row.removeEventListener('PopulateComplete', populated);
      row.expand();
      const [first] = row.children;
      // The walk ends before a retainer at distance 1. From an object at distance 3, the first
      // retainer at distance 2 is opened, and the one below it stays closed.
      if (levelsLeft && first instanceof HeapSnapshotObjectNode && first._distance > 1 && !first.isCycled) {
        // Listens before populating, or an answer that comes at once would be missed.
        this._expandFirstRetainers(first, levelsLeft - 1);
        first.populate();
      } else {
        this.contentEvents.dispatchEventToListeners('ExpandRetainersComplete');
      }
    };
    row.addEventListener('PopulateComplete', populated);
  }
}
