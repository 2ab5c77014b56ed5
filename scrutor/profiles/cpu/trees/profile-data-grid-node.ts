import { createChild } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGridNode, type GridData } from '../../../grids/table/data-grid-node.ts';
import type { MeasuredNode } from '../../model/measured-profile.ts';
import { linkToSource } from '../source-places.ts';
import type { ProfileDataGridTree } from './profile-data-grid-tree.ts';
import { type RowComparator, type RowParent, sortBelow } from './row-operations.ts';

/** Which cells of a row a search has found. */
export interface SearchMarks {
  self: boolean;
  total: boolean;
  function: boolean;
}

/** One function in a call tree. Its times start as those of its node, and follow what is merged into the row. */
export abstract class ProfileDataGridNode extends DataGridNode implements RowParent {
  declare children: ProfileDataGridNode[];
  selfTime: number;
  totalTime: number;
  lastComparator: RowComparator | undefined = undefined;
  searchMarks: SearchMarks | undefined = undefined;
  protected _populated = false;
  /** Cells are made whenever the row comes into view; each new link would stay with the linkifier. */
  private _link: HTMLElement | null | undefined = undefined;

  constructor(
    readonly profileNode: MeasuredNode,
    readonly tree: ProfileDataGridTree,
    hasChildren: boolean,
  ) {
    super(null, hasChildren);
    this.selfTime = profileNode.selfTime;
    this.totalTime = profileNode.totalTime;
  }

  get callUID(): number {
    return this.profileNode.callUID;
  }

  get functionName(): string {
    return this.profileNode.functionName;
  }

  get url(): string {
    return this.profileNode.url;
  }

  get selfPercent(): number {
    return this.tree.percentOf(this.selfTime);
  }

  get totalPercent(): number {
    return this.tree.percentOf(this.totalTime);
  }

  override get data(): GridData {
    const { showSelfTimeAsPercent, showTotalTimeAsPercent } = this.tree.profileView;
    return {
      self: this._format(this.selfTime, showSelfTimeAsPercent.get()),
      total: this._format(this.totalTime, showTotalTimeAsPercent.get()),
      function: this.profileNode.deoptReason ? this._createNameWithWarning() : this.functionName,
    };
  }

  override createCell(column: keyof SearchMarks): HTMLTableCellElement {
    const cell = super.createCell(column);
    if (this.searchMarks?.[column]) cell.classList.add('highlight');
    if (column !== 'function') return cell;
    if (this.profileNode.deoptReason) cell.classList.add('not-optimized');
    this._link ??= linkToSource(this.profileNode, this.tree.linkifier);
    if (this._link) cell.prepend(this._link, ' ');
    return cell;
  }

  /** Makes the rows below at the first call; puts them in the tree's order at every one. */
  override populate(): void {
    if (!this._populated) {
      this._populated = true;
      this._sharedPopulate();
    }
    if (this.tree.lastComparator) sortBelow(this, this.tree.lastComparator);
  }

  /** True when the row will leave the function out by itself, once it makes the rows below it. */
  defersExclusion(_callUID: number): boolean {
    return false;
  }

  absorb(_child: ProfileDataGridNode): void {}

  protected abstract _sharedPopulate(): void;

  private _format(time: number, asPercent: boolean): string {
    return asPercent ? UIString('%.2f%', this.tree.percentOf(time)) : UIString('%.1f\u2009ms', time);
  }

  private _createNameWithWarning(): HTMLElement {
    const content = document.createElement('span');
    const marker = createChild(content, 'span', 'profile-warn-marker');
    marker.title = UIString('Not optimized: %s', this.profileNode.deoptReason);
    createChild(content, 'span').textContent = this.functionName;
    return content;
  }
}
