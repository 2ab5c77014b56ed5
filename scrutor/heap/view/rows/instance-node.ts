/*
 * Makes the row of one object below a class and opens it onto the edges that leave the object. It
 * serves both the summary and the comparison: in the latter, the snapshot that it was given tells
 * whether the object is new or deleted, and this decides which columns it fills. Its children are
 * object rows, which go on along the edges.
 */
import { settings } from '../../../foundation/settings/settings.ts';
import type {
  SerializedHeapSnapshotEdge,
  SerializedHeapSnapshotNode,
  SortFields,
} from '../../channel/records.ts';
import type { EdgesProviderProxy, HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotSortableDataGrid } from '../grids/sortable-data-grid.ts';
import type { ChildKey } from './child-rows.ts';
import { HeapSnapshotGenericObjectNode } from './generic-object-node.ts';
import { amountOf, type CellValue } from './grid-node.ts';
import { HeapSnapshotObjectNode } from './object-node.ts';

/** One object of a class; in a comparison, a new or a deleted one. */
export class HeapSnapshotInstanceNode extends HeapSnapshotGenericObjectNode<SerializedHeapSnapshotEdge> {
  constructor(
    grid: HeapSnapshotSortableDataGrid,
    snapshot: HeapSnapshotProxy,
    node: SerializedHeapSnapshotNode,
  ) {
    super(grid, snapshot, node);
    this.updateHasChildren();
  }

  /** Only the base has the object. */
  get isDeletedNode(): boolean {
    // Compares the proxies themselves, so a row for a new object must carry the grid's own one.
    return this.snapshot !== this._dataGrid.snapshot;
  }

  protected createProvider(): EdgesProviderProxy {
    const showHiddenData = settings.showAdvancedHeapSnapshotProperties.get();
    return this.snapshot.createEdgesProvider(this.snapshotNodeIndex, showHiddenData);
  }

  _createChildNode(edge: SerializedHeapSnapshotEdge): HeapSnapshotObjectNode {
    // No parent row is passed: the search for cycles further down ends at this child.
    return new HeapSnapshotObjectNode(this._dataGrid, this.snapshot, edge);
  }

  _childHashForEntity({ type, name }: SerializedHeapSnapshotEdge): ChildKey {
    // An edge `next` of type `property` gets `property#next`; the type keeps it apart from a
    // context variable of that name.
    return `${type}#${name}`;
  }

  protected _sortFields(column: string | undefined, ascending: boolean): SortFields {
    switch (column) {
      case 'object':
        return ['!edgeName', ascending, 'retainedSize', false];
      case 'distance':
        return ['distance', ascending, 'retainedSize', false];
      case 'addedSize':
      case 'removedSize':
      case 'shallowSize':
        // An edge leads to one object with one size of its own, so all three columns sort by it.
        return ['selfSize', ascending, '!edgeName', true];
      case 'retainedSize':
        return ['retainedSize', ascending, '!edgeName', true];
      default:
        return ['!edgeName', true, 'retainedSize', false];
    }
  }

  protected override _valueOf(column: string): CellValue | undefined {
    const change = this.isDeletedNode ? 'removed' : 'added';
    // A deleted object of 64 bytes has a dot under `removedCount` and 64 under `removedSize`; its
    // added columns come back undefined from `super`.
    if (column === `${change}Count`) return { text: '•' };
    if (column === `${change}Size`) return amountOf(this._node.selfSize);
    return super._valueOf(column);
  }
}
