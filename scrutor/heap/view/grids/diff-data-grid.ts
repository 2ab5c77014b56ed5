import { UIString } from '../../../foundation/text/ui-string.ts';
import type { SortKey } from '../../../grids/table/rows/key-order.ts';
import type { ClassDiff } from '../../channel/records.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import { type DiffColumn, HeapSnapshotDiffNode } from '../rows/diff-node.ts';
import { HeapSnapshotClassDataGrid } from './class-data-grid.ts';
import { numberColumn, objectColumn } from './columns.ts';

/** The comparison: the classes that have gained or lost objects since a base snapshot. */
export class HeapSnapshotDiffDataGrid extends HeapSnapshotClassDataGrid<HeapSnapshotDiffNode> {
  baseSnapshot: HeapSnapshotProxy | undefined;
  protected override readonly _noClassText = UIString('No differences.');

  constructor() {
    super([
      objectColumn(UIString('Constructor')),
      numberColumn('addedCount', UIString('# New'), 72),
      numberColumn('removedCount', UIString('# Deleted'), 72),
      numberColumn('countDelta', UIString('# Delta'), 64),
      numberColumn('addedSize', UIString('Alloc. Size'), 88, 'descending'),
      numberColumn('removedSize', UIString('Freed Size'), 88),
      numberColumn('sizeDelta', UIString('Size Delta'), 88),
    ]);
  }

  override defaultPopulateCount(): number {
    return 50;
  }

  /** Shows nothing until there is a base. */
  setDataSource(snapshot: HeapSnapshotProxy): void {
    this.snapshot = snapshot;
  }

  /** After `setDataSource`. Without a base, and with the snapshot itself as one, the grid is empty. */
  setBaseDataSource(base: HeapSnapshotProxy | undefined): void {
    const { snapshot } = this;
    this.baseSnapshot = base;
    this._clear();
    if (!snapshot || !base) {
      this.sortingChanged();
      return;
    }
    const show = (diffs: Map<string, ClassDiff>) =>
      this._showClasses(diffs, (name, diff) => new HeapSnapshotDiffNode(this, snapshot, base, name, diff));
    if (base === snapshot) {
      show(new Map());
      return;
    }
    // The two workers share nothing, so the base's objects go through the page.
    base.aggregatesForDiff(aggregates => {
      if (this.baseSnapshot !== base) return;
      snapshot.calculateSnapshotDiff(base.snapshotId, aggregates, diffs => {
        if (this.baseSnapshot !== base) return;
        show(diffs);
      });
    });
  }

  override dispose(): void {
    this.baseSnapshot = undefined;
    super.dispose();
  }

  protected _sortKeyOf(row: HeapSnapshotDiffNode, column: DiffColumn | 'object'): SortKey {
    return column === 'object' ? row._name : row.diff[column];
  }
}
