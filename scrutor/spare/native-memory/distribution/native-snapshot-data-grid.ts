import { compareTo } from '../../../foundation/text/text.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGrid } from '../../../grids/table/data-grid.ts';
import type { NativeMemoryProfileHeader } from '../native-memory-profile-header.ts';
import { type MemoryBlock, remainderName } from './memory-block.ts';
import { type BlockTree, NativeSnapshotNode } from './native-snapshot-node.ts';

/** A memory distribution as a tree of blocks, each with a bar for its share of the total. */
export class NativeSnapshotDataGrid extends DataGrid {
  private readonly _totalNode: NativeSnapshotNode;

  /** With `_showsRemainders` the total has a row too; without, its parts are the top rows. */
  constructor(
    profile: NativeMemoryProfileHeader,
    total: MemoryBlock,
    private readonly _showsRemainders: boolean,
  ) {
    super([
      { id: 'name', title: UIString('Object'), width: '200px', disclosure: true, sortable: true },
      { id: 'size', title: UIString('Size'), sortable: true, sort: 'descending' },
    ]);
    const tree: BlockTree = {
      totalSize: total.size,
      blocksToShow: blocks => this._blocksToShow(blocks),
      requestImages: callback => profile.requestImages(callback),
    };
    this._totalNode = new NativeSnapshotNode(total, tree);
    if (_showsRemainders) {
      this.rootNode.appendChild(this._totalNode);
      this._totalNode.expand();
    } else {
      this.setRootNode(this._totalNode);
      this._totalNode.populate();
    }
    this.addEventListener('SortingChanged', this.sortingChanged, this);
  }

  /** Makes all rows anew, and opens those that were open. */
  sortingChanged(): void {
    const expandedPaths = new Set<string>();
    this._totalNode._storeState(expandedPaths);
    this._totalNode.renewChildren();
    this._totalNode._restoreState(expandedPaths);
  }

  private _blocksToShow(blocks: MemoryBlock[]): MemoryBlock[] {
    blocks.sort((a, b) => this._sortingFunction(a, b));
    return blocks.filter(block => this._showsRemainders || block.name !== remainderName);
  }

  /** Names are compared as the backend has them, not as they are shown. */
  private _sortingFunction(a: MemoryBlock, b: MemoryBlock): number {
    const order = this.sortColumnIdentifier === 'name' ? compareTo(a.name, b.name) : a.size - b.size;
    return this.isSortOrderAscending() ? order : -order;
  }
}
