/*
 * Shows one class of a comparison as a row of counts, sizes and signed deltas, with the changed
 * objects below it. Two snapshots meet here: new objects are asked of the current one and deleted
 * objects of the base, and one provider joins both lists. The mark that this provider puts on a
 * node later picks the snapshot its row belongs to.
 */
import { createChild } from '../../../foundation/page/elements.ts';
import { withThousandsSeparator } from '../../../foundation/text/numbers.ts';
import type { ClassDiff, SortFields } from '../../channel/records.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotClassDataGrid } from '../grids/class-data-grid.ts';
import { HeapSnapshotClassNode } from './class-node.ts';
import { type ChangedNode, HeapSnapshotDiffNodesProvider } from './diff-nodes-provider.ts';
import { amountOf, type CellValue } from './grid-node.ts';
import { HeapSnapshotInstanceNode } from './instance-node.ts';

/** The columns of numbers are named after what they show. */
export type DiffColumn = Exclude<keyof ClassDiff, 'deletedIndexes'>;

/** One class that has gained or lost objects since the base snapshot. */
export class HeapSnapshotDiffNode extends HeapSnapshotClassNode<ChangedNode> {
  constructor(
    grid: HeapSnapshotClassDataGrid,
    private readonly _snapshot: HeapSnapshotProxy,
    private readonly _baseSnapshot: HeapSnapshotProxy,
    className: string,
    readonly diff: ClassDiff,
  ) {
    super(grid, className);
  }

  protected createProvider(): HeapSnapshotDiffNodesProvider {
    return new HeapSnapshotDiffNodesProvider(
      this._snapshot.createAddedNodesProvider(this._baseSnapshot.snapshotId, this._name),
      this._baseSnapshot.createDeletedNodesProvider(this.diff.deletedIndexes),
      this.diff.addedCount,
      this.diff.removedCount,
    );
  }

  _createChildNode(node: ChangedNode): HeapSnapshotInstanceNode {
    // An object must be paired with the snapshot that holds it, since its row looks up edges there
    // by node index.
    const snapshot = node.isAddedNotRemoved ? this._snapshot : this._baseSnapshot;
    return new HeapSnapshotInstanceNode(this._dataGrid, snapshot, node);
  }

  protected _sortFields(column: string | undefined, ascending: boolean): SortFields {
    return column === 'object' ? ['id', ascending, 'selfSize', false] : ['selfSize', ascending, 'id', true];
  }

  protected _valueOf(column: DiffColumn): CellValue {
    const value = this.diff[column];
    if (column !== 'countDelta' && column !== 'sizeDelta') return amountOf(value);
    // A delta of -12 becomes U+2212 and 12; without `Math.abs` a second minus could follow the
    // sign.
    return { text: signForDelta(value) + withThousandsSeparator(Math.abs(value)) };
  }

  /** What was freed is told of an empty snapshot too. */
  protected override _fillValueCell(cell: HTMLElement, { text }: CellValue): void {
    createChild(cell, 'div').textContent = text;
  }
}

function signForDelta(delta: number): string {
  if (delta === 0) return '';
  return delta > 0 ? '+' : '\u2212';
}
