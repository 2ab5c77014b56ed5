/*
 * Gives class rows their filtering and the keys of their children: a row hides when its name fails
 * the grid's filter, and objects below it are known by id.
 */
import type { SerializedHeapSnapshotNode } from '../../channel/records.ts';
import type { HeapSnapshotClassDataGrid } from '../grids/class-data-grid.ts';
import type { ChildKey } from './child-rows.ts';
import { HeapSnapshotGridNode } from './grid-node.ts';

/** A row of a class grid's top level, with objects of the class below it. */
export abstract class HeapSnapshotClassNode<
  Item extends SerializedHeapSnapshotNode = SerializedHeapSnapshotNode,
> extends HeapSnapshotGridNode<Item> {
  /**
   * Only narrows the type: an emitted field could overwrite what the base constructor stored.
   */
  declare readonly _dataGrid: HeapSnapshotClassDataGrid;

  constructor(
    grid: HeapSnapshotClassDataGrid,
    readonly _name: string,
  ) {
    super(grid, true);
  }

  _childHashForEntity({ id }: Item): ChildKey {
    return id;
  }

  override isFilteredOut(): boolean {
    return !this._dataGrid.passesNameFilter(this._name);
  }
}
