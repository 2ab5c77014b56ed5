import type { MeasuredNode } from '../../model/measured-profile.ts';
import { ProfileDataGridNode } from './profile-data-grid-node.ts';
import { ProfileDataGridTree } from './profile-data-grid-tree.ts';
import { excludeBelow, type RowParent } from './row-operations.ts';

/** Below each row stand the functions that it has called. */
export class TopDownProfileDataGridTree extends ProfileDataGridTree {
  protected _sharedPopulate(): void {
    appendCallees(this, this._profile.head, this);
  }

  protected _focus(row: ProfileDataGridNode): ProfileDataGridNode {
    return row;
  }

  protected _exclude(callUID: number): void {
    excludeBelow(this, callUID);
  }
}

class TopDownProfileDataGridNode extends ProfileDataGridNode {
  /** The time of a function that is left out counts as its caller's own. */
  override absorb(child: ProfileDataGridNode): void {
    this.selfTime += child.selfTime;
  }

  protected _sharedPopulate(): void {
    appendCallees(this, this.profileNode, this.tree);
  }
}

function appendCallees(parent: RowParent, caller: MeasuredNode, tree: ProfileDataGridTree): void {
  for (const node of caller.children)
    parent.appendChild(new TopDownProfileDataGridNode(node, tree, node.children.length > 0));
}
