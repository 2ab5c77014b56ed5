/*
 * Nests objects by dominance: opening a row lists the objects that the snapshot gives for its node
 * as dominator, and each of these is again a row of the same kind. At first only the presence of
 * children is asked for; the children themselves come when the row opens.
 */
import type { SerializedHeapSnapshotNode, SortFields } from '../../channel/records.ts';
import type { HeapSnapshotProxy, NodesProviderProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotSortableDataGrid } from '../grids/sortable-data-grid.ts';
import type { ChildKey } from './child-rows.ts';
import { HeapSnapshotGenericObjectNode } from './generic-object-node.ts';

/** An object, with those below it that can be reached only through it. */
export class HeapSnapshotDominatorObjectNode extends HeapSnapshotGenericObjectNode<SerializedHeapSnapshotNode> {
  constructor(
    grid: HeapSnapshotSortableDataGrid,
    snapshot: HeapSnapshotProxy,
    node: SerializedHeapSnapshotNode,
  ) {
    super(grid, snapshot, node);
    // Rows start as having no children, so the worker must be asked; the provider needs the
    // snapshot and the node that `super` has stored.
    this.updateHasChildren();
  }

  protected createProvider(): NodesProviderProxy {
    return this.snapshot.createNodesProviderForDominator(this.snapshotNodeIndex);
  }

  _createChildNode(node: SerializedHeapSnapshotNode): HeapSnapshotDominatorObjectNode {
    return new HeapSnapshotDominatorObjectNode(this._dataGrid, this.snapshot, node);
  }

  _childHashForEntity({ id }: SerializedHeapSnapshotNode): ChildKey {
    return id;
  }

  protected _sortFields(column: string | undefined, ascending: boolean): SortFields {
    switch (column) {
      case 'object':
        return ['id', ascending, 'retainedSize', false];
      case 'shallowSize':
        return ['selfSize', ascending, 'id', true];
      default:
        return ['retainedSize', ascending, 'id', true];
    }
  }
}
