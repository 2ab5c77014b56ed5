import { NewestOnly } from '../../../foundation/newest-only.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { SortKey } from '../../../grids/table/rows/key-order.ts';
import { allObjectsKey, type NodeIdRange } from '../../channel/records.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import { HeapSnapshotConstructorNode } from '../rows/constructor-node.ts';
import { HeapSnapshotClassDataGrid } from './class-data-grid.ts';
import { numberColumn, objectColumn, sizeColumns } from './columns.ts';

/** The summary: the classes of all objects, or of those whose ids lie in a range. */
export class HeapSnapshotConstructorsDataGrid extends HeapSnapshotClassDataGrid<HeapSnapshotConstructorNode> {
  /** What was asked for last; none for all objects. */
  private _range: NodeIdRange | undefined;
  /** The key of the classes that are shown. */
  private _lastKey: string | undefined;
  private _isRequestInProgress = false;
  private _objectIdToSelect: number | undefined;
  private readonly _wantedObject = new NewestOnly();

  constructor() {
    super([
      objectColumn(UIString('Constructor')),
      numberColumn('distance', UIString('Distance'), 90),
      numberColumn('count', UIString('Objects Count'), 110),
      ...sizeColumns('descending'),
    ]);
  }

  setDataSource(snapshot: HeapSnapshotProxy): void {
    this.snapshot = snapshot;
    this._populateChildren();
    const id = this._objectIdToSelect;
    this._objectIdToSelect = undefined;
    if (id !== undefined) this.highlightObjectByHeapSnapshotId(id, () => {});
  }

  /** None for all objects. May come before the snapshot. */
  setSelectionRange(range: NodeIdRange | undefined): void {
    this._range = range;
    this._populateChildren();
  }

  /** One request at a time: of the ranges that are chosen meanwhile, only the last is computed. */
  private _populateChildren(): void {
    const { snapshot, _range: range } = this;
    const key = range ? `${range.minNodeId}..${range.maxNodeId}` : allObjectsKey;
    if (!snapshot || this._isRequestInProgress || key === this._lastKey) return;
    this._isRequestInProgress = true;
    snapshot.aggregates(false, key, range, aggregates => {
      this._isRequestInProgress = false;
      this._lastKey = key;
      this._populateChildren();
      this._showClasses(
        aggregates,
        (name, aggregate) => new HeapSnapshotConstructorNode(this, snapshot, name, aggregate, key),
      );
    });
  }

  /**
   * Without a snapshot it does not call back, and marks the object when the snapshot has come. Nor does it for an
   * object that somebody asks for another one after.
   */
  override highlightObjectByHeapSnapshotId(id: number, callback: (found: boolean) => void): void {
    if (!this.snapshot) {
      this._objectIdToSelect = id;
      return;
    }
    const { _wantedObject: wanted } = this;
    const reveal = (className: string | null) => {
      const classRow = this._classRows.find(({ _name }) => _name === className);
      const found = wanted.callback((row: DataGridNode | undefined) => {
        if (row) this.highlightNode(row);
        callback(row !== undefined);
      });
      if (classRow) classRow.retrieveChildBySnapshotObjectId(id, found);
      else found(undefined);
    };
    this.snapshot.nodeClassName(
      id,
      wanted.callback(className => this._whenRowsAreThere(wanted.callback(() => reveal(className)))),
    );
  }

  override highlightNode(row: DataGridNode): void {
    if (row.isFilteredOut()) this.changeNameFilter('');
    super.highlightNode(row);
  }

  protected _sortKeyOf({ _name, aggregate }: HeapSnapshotConstructorNode, column: string): SortKey {
    switch (column) {
      case 'object':
        return _name;
      case 'distance':
        return aggregate.distance;
      case 'count':
        return aggregate.count;
      case 'shallowSize':
        return aggregate.self;
      default:
        return aggregate.maxRet;
    }
  }

  protected override _breakTie(
    a: HeapSnapshotConstructorNode,
    b: HeapSnapshotConstructorNode,
    column: string,
  ): number {
    return column === 'distance' ? a.aggregate.maxRet - b.aggregate.maxRet : super._breakTie(a, b, column);
  }
}
