import type { TreeElement } from '../../ui/tree/tree-element.ts';
import type { TreeNode } from '../../ui/tree/tree-node.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { NavigatorTreeOutline } from './navigator-tree-outline.ts';

/**
 * A project's id, a folder's name, or the file itself: one host may serve both /a and /a/b, and a file keeps
 * its place when it takes another name.
 */
export type NavigatorNodeId = string | UISourceCode;

/** Every file and folder of a navigator has a node. Rows exist only for those in folders that were opened. */
export abstract class NavigatorTreeNode<Row extends TreeNode = TreeElement> {
  parent: NavigatorParentTreeNode | undefined;

  constructor(readonly id: NavigatorNodeId) {}

  /** Made when it is first asked for. */
  abstract treeElement(): Row;

  /** The node leaves the tree. */
  dispose(): void {}
}

/** Once it is populated, the rows of its children are in its own row and follow every change. */
export abstract class NavigatorParentTreeNode<
  Row extends TreeNode = TreeNode,
> extends NavigatorTreeNode<Row> {
  private readonly _children = new Map<NavigatorNodeId, NavigatorTreeNode>();
  private _populated = false;

  child(id: NavigatorNodeId): NavigatorTreeNode | undefined {
    return this._children.get(id);
  }

  /** None when there are several. */
  onlyChild(): NavigatorTreeNode | undefined {
    return this._children.size === 1 ? [...this._children.values()][0] : undefined;
  }

  isEmpty(): boolean {
    return !this._children.size;
  }

  isPopulated(): boolean {
    return this._populated;
  }

  /** Populates the nodes above it first. */
  populate(): void {
    if (this._populated) return;
    this.parent?.populate();
    this._populated = true;
    for (const child of this._children.values()) this._appendRowOf(child);
  }

  appendChild(node: NavigatorTreeNode): void {
    this._children.set(node.id, node);
    node.parent = this;
    this.didAddChild(node);
  }

  removeChild(node: NavigatorTreeNode): void {
    // First: a name that is being edited would be committed when its field leaves the page.
    node.dispose();
    if (this._populated) this._removeRowOf(node);
    this._children.delete(node.id);
    node.parent = undefined;
  }

  /** Forgets the children; their rows are the caller's affair. */
  reset(): void {
    this._children.clear();
  }

  protected didAddChild(node: NavigatorTreeNode): void {
    if (this._populated) this._appendRowOf(node);
  }

  private _appendRowOf(node: NavigatorTreeNode): void {
    const ownRow: TreeNode = this.treeElement();
    const row = node.treeElement();
    if (row !== ownRow) ownRow.appendChild(row);
  }

  private _removeRowOf(node: NavigatorTreeNode): void {
    const ownRow: TreeNode = this.treeElement();
    const row = node.treeElement();
    if (row === ownRow) return;
    // A neighbour would be selected in its place, and that takes the focus from wherever the user is typing.
    if (row.treeOutline!.element !== document.activeElement) row.deselect();
    ownRow.removeChild(row);
  }
}

/** Its row is the tree itself, so it is populated from the start. */
export class NavigatorRootTreeNode extends NavigatorParentTreeNode {
  constructor(private readonly _tree: NavigatorTreeOutline) {
    super('');
    this.populate();
  }

  treeElement(): NavigatorTreeOutline {
    return this._tree;
  }
}
