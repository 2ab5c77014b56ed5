/*
 * Follows edges row by row, either to the objects that an object refers to or, in a grid that
 * shows retaining edges, back to those that hold it. The grid's flag picks the provider, the form
 * of the child keys and the word between edge and object. A row made below another of this kind
 * carries a link to it, and along these links the constructor finds objects that are already open
 * above, which stops an endless descent.
 */
import { createChild } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import type { SerializedHeapSnapshotEdge, SortFields } from '../../channel/records.ts';
import type { EdgesProviderProxy, HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotSortableDataGrid } from '../grids/sortable-data-grid.ts';
import type { ChildKey } from './child-rows.ts';
import { HeapSnapshotGenericObjectNode } from './generic-object-node.ts';
import { writeName } from './grid-node.ts';

const nameClassByEdgeType = new Map([
  ['context', 'console-formatted-number'],
  ['internal', 'console-formatted-null'],
  ['hidden', 'console-formatted-null'],
]);

/** An object that an edge leads to, with its own edges below it; in the retainers' grid, a retainer with its own. */
export class HeapSnapshotObjectNode extends HeapSnapshotGenericObjectNode<SerializedHeapSnapshotEdge> {
  /** The object is open further up already, so this row does not open. */
  readonly isCycled: boolean;

  constructor(
    grid: HeapSnapshotSortableDataGrid,
    snapshot: HeapSnapshotProxy,
    private readonly _edge: Pick<SerializedHeapSnapshotEdge, 'name' | 'type' | 'node'>,
    private readonly _parentGridNode?: HeapSnapshotObjectNode,
  ) {
    super(grid, snapshot, _edge.node);
    let ancestor = _parentGridNode;
    // Walks up by object id: on a path 5, 9, 5 the last row meets the first and is cycled. It then
    // does not ask for children, and so offers none to open.
    while (ancestor && ancestor.snapshotNodeId !== this.snapshotNodeId) ancestor = ancestor._parentGridNode;
    this.isCycled = ancestor !== undefined;
    if (!this.isCycled) this.updateHasChildren();
  }

  get showRetainingEdges(): boolean {
    return this._dataGrid.showRetainingEdges;
  }

  protected createProvider(): EdgesProviderProxy {
    // Read when the provider is made; a row that has one keeps the earlier choice.
    const showHiddenData = settings.showAdvancedHeapSnapshotProperties.get();
    return this.showRetainingEdges
      ? this.snapshot.createRetainingEdgesProvider(this.snapshotNodeIndex, showHiddenData)
      : this.snapshot.createEdgesProvider(this.snapshotNodeIndex, showHiddenData);
  }

  _createChildNode(edge: SerializedHeapSnapshotEdge): HeapSnapshotObjectNode {
    return new HeapSnapshotObjectNode(this._dataGrid, this.snapshot, edge, this);
  }

  _childHashForEntity({ type, name, node }: SerializedHeapSnapshotEdge): ChildKey {
    // Retainers 7 and 9 may both hold the object through `property#next`, so their ids belong in
    // the key; without them a saved row could come back for the wrong retainer. Edges that leave
    // one object do without.
    return this.showRetainingEdges ? `${node.id}#${type}#${name}` : `${type}#${name}`;
  }

  protected _sortFields(column: string | undefined, ascending: boolean): SortFields {
    switch (column) {
      case 'object':
        return ['!edgeName', ascending, 'retainedSize', false];
      case 'shallowSize':
        return ['selfSize', ascending, '!edgeName', true];
      case 'retainedSize':
        return ['retainedSize', ascending, '!edgeName', true];
      case 'distance':
        return ['distance', ascending, '_name', true];
      default:
        return ['!edgeName', true, 'retainedSize', false];
    }
  }

  protected override _fillObjectCell(content: HTMLElement): void {
    const { type, name } = this._edge;
    if (this.isCycled) content.classList.add('cycled-ancessor-node');
    // A name may be the number 0, which the strict test lets through; for an element it becomes
    // `[0]`.
    const text = name === '' ? '(empty)' : String(name);
    const nameClass = nameClassByEdgeType.get(type) ?? 'name';
    writeName(createChild(content, 'span', nameClass), type === 'element' ? `[${text}]` : text);
    createChild(content, 'span', 'grayed').textContent = this.showRetainingEdges ? ' in ' : ' :: ';
    super._fillObjectCell(content);
  }
}
