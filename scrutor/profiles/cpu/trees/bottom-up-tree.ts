import type { MeasuredNode, MeasuredProfile } from '../../model/measured-profile.ts';
import { ProfileDataGridNode } from './profile-data-grid-node.ts';
import { ProfileDataGridTree } from './profile-data-grid-tree.ts';
import { excludeBelow, type RowParent } from './row-operations.ts';

/** One node of the profile on its way through the rows of its callers. It belongs to one row at a time. */
interface NodeInfo {
  /** The node whose times are carried. */
  readonly focusNode: MeasuredNode;
  /** The node whose function the next row down shows. */
  ancestor: MeasuredNode;
  /** The function was running already further out, where this node's total time is counted. */
  readonly totalTimeAccountedFor: boolean;
}

/** The top level has every function once; below each row stand the callers through which its time was spent. */
export class BottomUpProfileDataGridTree extends ProfileDataGridTree {
  protected _sharedPopulate(): void {
    const isRecursive = findRecursiveCalls(this._profile);
    const infos = this._profile.nodes.slice(1).map(node => ({
      focusNode: node,
      ancestor: node,
      totalTimeAccountedFor: isRecursive[node.UID] === 1,
    }));
    appendRows(this, infos, this);
  }

  /** The path from the top level down to the row stays, with the row's times. */
  protected _focus(row: ProfileDataGridNode): ProfileDataGridNode {
    let top = row;
    for (let parent = top.parent; parent instanceof ProfileDataGridNode; parent = top.parent) {
      for (const sibling of parent.children.toReversed()) if (sibling !== top) parent.removeChild(sibling);
      parent.selfTime = row.selfTime;
      parent.totalTime = row.totalTime;
      top = parent;
    }
    return top;
  }

  protected _exclude(callUID: number): void {
    this.children = this.children.filter(row => row.callUID !== callUID);
    excludeBelow(this, callUID);
  }
}

class BottomUpProfileDataGridNode extends ProfileDataGridNode {
  private _remainingNodeInfos: NodeInfo[] = [];
  /** The functions that were left out before the row had made its callers, in order. */
  private _exclusions: number[] | undefined = undefined;

  addNodeInfo(info: NodeInfo): void {
    this._remainingNodeInfos.push(info);
    this.hasChildren = true;
  }

  /** The whole tree has a row for each frame of each stack: far too many to make for one click. */
  override defersExclusion(callUID: number): boolean {
    if (this._populated) return false;
    const exclusions = [...(this._exclusions ?? []), callUID];
    this._exclusions = exclusions;
    this.hasChildren = this._remainingNodeInfos.some(({ ancestor }) => hasFrameBesides(exclusions, ancestor));
    return true;
  }

  protected _sharedPopulate(): void {
    appendRows(this, this._remainingNodeInfos, this.tree);
    this._remainingNodeInfos = [];
    for (const callUID of this._exclusions ?? []) excludeBelow(this, callUID);
  }
}

/** One row for each function that the infos have reached, and each info one frame further out. */
function appendRows(parent: RowParent, infos: NodeInfo[], tree: ProfileDataGridTree): void {
  const childrenByCallUID = new Map<number, BottomUpProfileDataGridNode>();
  for (const info of infos) {
    const { ancestor, focusNode } = info;
    let row = childrenByCallUID.get(ancestor.callUID);
    if (row) {
      row.selfTime += focusNode.selfTime;
      if (!info.totalTimeAccountedFor) row.totalTime += focusNode.totalTime;
    } else {
      row = new BottomUpProfileDataGridNode(ancestor, tree, false);
      row.selfTime = focusNode.selfTime;
      row.totalTime = focusNode.totalTime;
      childrenByCallUID.set(ancestor.callUID, row);
      parent.appendChild(row);
    }
    // The root is nobody's caller.
    if (ancestor.depth === 0) continue;
    info.ancestor = ancestor.parent!;
    row.addNodeInfo(info);
  }
}

/** By `UID`: 1 for a node with an ancestor of its own function. */
function findRecursiveCalls({ head, nodes }: MeasuredProfile): Uint8Array {
  const isRecursive = new Uint8Array(nodes.length);
  const stack: MeasuredNode[] = [];
  const openCounts = new Map<number, number>();
  const ahead = [...head.children];
  for (let node = ahead.pop(); node; node = ahead.pop()) {
    while (stack.length > node.depth) {
      const { callUID } = stack.pop()!;
      openCounts.set(callUID, openCounts.get(callUID)! - 1);
    }
    const openCount = openCounts.get(node.callUID) ?? 0;
    if (openCount) isRecursive[node.UID] = 1;
    openCounts.set(node.callUID, openCount + 1);
    stack.push(node);
    for (const child of node.children) ahead.push(child);
  }
  return isRecursive;
}

function hasFrameBesides(callUIDs: number[], innermost: MeasuredNode): boolean {
  for (let node = innermost; node.parent; node = node.parent)
    if (!callUIDs.includes(node.callUID)) return true;
  return false;
}
