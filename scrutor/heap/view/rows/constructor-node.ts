/*
 * Turns one class aggregate of a snapshot into a row that opens onto its objects. The numbers in
 * the row come from the aggregate that is already at hand, while the objects are fetched through a
 * provider asked for by class name and aggregates key. Each object becomes an instance row on the
 * same snapshot. The sort fields order those objects, not the classes among themselves.
 */
import type { ClassAggregate, SerializedHeapSnapshotNode, SortFields } from '../../channel/records.ts';
import type { HeapSnapshotProxy, NodesProviderProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotClassDataGrid } from '../grids/class-data-grid.ts';
import { HeapSnapshotClassNode } from './class-node.ts';
import { amountOf, type CellValue } from './grid-node.ts';
import { HeapSnapshotInstanceNode } from './instance-node.ts';

/** One class of the summary. */
export class HeapSnapshotConstructorNode extends HeapSnapshotClassNode {
  constructor(
    grid: HeapSnapshotClassDataGrid,
    private readonly _snapshot: HeapSnapshotProxy,
    className: string,
    readonly aggregate: ClassAggregate,
    private readonly _aggregatesKey: string,
  ) {
    super(grid, className);
  }

  protected createProvider(): NodesProviderProxy {
    return this._snapshot.createNodesProviderForClass(this._name, this._aggregatesKey);
  }

  _createChildNode(node: SerializedHeapSnapshotNode): HeapSnapshotInstanceNode {
    return new HeapSnapshotInstanceNode(this._dataGrid, this._snapshot, node);
  }

  protected _sortFields(column: string | undefined, ascending: boolean): SortFields {
    switch (column) {
      case 'object':
        return ['id', ascending, 'retainedSize', false];
      case 'distance':
        return ['distance', ascending, 'retainedSize', false];
      // Object rows show nothing in this column, so its direction is ignored and they stand by
      // ascending id.
      case 'count':
        return ['id', true, 'retainedSize', false];
      case 'shallowSize':
        return ['selfSize', ascending, 'id', true];
      default:
        return ['retainedSize', ascending, 'id', true];
    }
  }

  protected _valueOf(column: string): CellValue {
    const { aggregate, _snapshot: snapshot } = this;
    switch (column) {
      case 'distance':
        return { text: String(aggregate.distance) };
      case 'count':
        // With 3 objects among 200 nodes the text is 3 and the share 1.5; a whole of 0 gives no
        // share.
        return amountOf(aggregate.count, snapshot.nodeCount);
      case 'shallowSize':
        return amountOf(aggregate.self, snapshot.totalSize);
      default:
        return amountOf(aggregate.maxRet, snapshot.totalSize);
    }
  }
}
