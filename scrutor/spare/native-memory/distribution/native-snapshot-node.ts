import { createChild } from '../../../foundation/page/elements.ts';
import { withThousandsSeparator } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { ImageRecord } from '../engine/native-heap-snapshot.ts';
import { type MemoryBlock, remainderName } from './memory-block.ts';
import { MemoryBlockViewProperties } from './memory-block-view-properties.ts';

/** What the rows of one grid share. */
export interface BlockTree {
  /** What a full bar stands for, in bytes. */
  totalSize: number;
  /** Those of the siblings that get a row, in the grid's order. */
  blocksToShow(blocks: MemoryBlock[]): MemoryBlock[];
  requestImages(callback: (images: ImageRecord[]) => void): void;
}

/** The row of one block. The rows below it are made when it is first opened. */
export class NativeSnapshotNode extends DataGridNode {
  declare children: NativeSnapshotNode[];
  private _populated = false;
  private _uid: string | undefined;

  constructor(
    private readonly _nodeData: MemoryBlock,
    private readonly _tree: BlockTree,
  ) {
    const { _description } = MemoryBlockViewProperties._forMemoryBlock(_nodeData);
    super({ name: _description, size: _nodeData.size }, Boolean(_nodeData.children?.length));
    if (!_nodeData.children && _nodeData.name === 'Image') this._addImageDetails();
  }

  /** The names from the top down, each after a slash. Siblings of one name share it. */
  uid(): string {
    this._uid ??= `${this._parentBlock?.uid() ?? ''}/${this._nodeData.name}`;
    return this._uid;
  }

  override createCell(column: string): HTMLTableCellElement {
    return column === 'size' ? this._createSizeCell(column) : super.createCell(column);
  }

  override populate(): void {
    if (this._populated) return;
    this._populated = true;
    for (const block of this._tree.blocksToShow(this._nodeData.children ?? []))
      this.appendChild(new NativeSnapshotNode(block, this._tree));
  }

  /** Open or closed, the row gets new rows for what its block holds now. */
  renewChildren(): void {
    this.removeChildren();
    this._populated = false;
    this.populate();
    this.shouldRefreshChildren = true;
  }

  _storeState(expandedPaths: Set<string>): void {
    if (!this.expanded) return;
    expandedPaths.add(this.uid());
    for (const child of this.children) child._storeState(expandedPaths);
  }

  _restoreState(expandedPaths: ReadonlySet<string>): void {
    if (!expandedPaths.has(this.uid())) return;
    this.expand();
    for (const child of this.children) child._restoreState(expandedPaths);
  }

  private get _parentBlock(): NativeSnapshotNode | undefined {
    return this.parent instanceof NativeSnapshotNode ? this.parent : undefined;
  }

  /** The row can be opened before its list is there. */
  private _addImageDetails(): void {
    this.hasChildren = true;
    this._tree.requestImages(images => {
      // With a list of its own, a picture that is called "Image" asks for no further one.
      this._nodeData.children = images.map(image => ({ ...image, children: [] }));
      this.renewChildren();
    });
  }

  private _createSizeCell(column: string): HTMLTableCellElement {
    const { size } = this._nodeData;
    const { totalSize } = this._tree;
    const share = totalSize ? (size / totalSize) * 100 : 0;
    const cell = this.createTD(column);
    const kilobytes = withThousandsSeparator(Math.round(size / 1024));
    createChild(cell, 'div', 'size-text').textContent = UIString('%s\u2009KB', kilobytes);

    const holder = createChild(cell, 'div');
    holder.classList.toggle('dimmed', fillOf(this._nodeData) === 'inherit');
    const bar = createChild(holder, 'div', 'size-bar');
    bar.style.width = `${Math.max(share, 0)}%`;
    bar.style.backgroundColor = this._barColor();
    // A percentage that does not fit beside this one wraps, out of sight.
    createChild(bar, 'div', 'percent-text');
    createChild(bar, 'div', 'percent-text').textContent = UIString('%.1f%', share);
    return cell;
  }

  private _barColor(): string {
    const fill = fillOf(this._nodeData);
    if (fill !== 'inherit') return fill;
    return this._parentBlock?._barColor() ?? fillOf({ name: remainderName });
  }
}

function fillOf(block: Pick<MemoryBlock, 'name'>): string {
  return MemoryBlockViewProperties._forMemoryBlock(block)._fillStyle;
}
