import type { Project } from '../../workspace/project.ts';
import { NavigatorParentTreeNode, type NavigatorTreeNode } from './navigator-tree-node.ts';
import { BaseNavigatorTreeElement, type NavigatorRowType } from './navigator-tree-outline.ts';

export type NavigatorFolderType = Exclude<NavigatorRowType, 'UISourceCode'>;

/** What a folder's row asks of its view. */
export interface FolderRowDelegate {
  handleFolderContextMenu(event: MouseEvent, node: NavigatorFolderTreeNode): void;
}

/**
 * A project or a folder in it. Folders that hold nothing but the next one are a chain and share one row,
 * "a/b/c", which represents the last of them. A second child splits the chain; a removal never joins one.
 */
export class NavigatorFolderTreeNode extends NavigatorParentTreeNode<NavigatorFolderTreeElement> {
  private _treeElement: NavigatorFolderTreeElement | undefined;
  /** The only child, while it shares this node's row. */
  private _mergedChild: NavigatorFolderTreeNode | undefined;

  constructor(
    private readonly _navigatorView: FolderRowDelegate,
    readonly project: Project,
    id: string,
    readonly type: NavigatorFolderType,
    readonly title: string,
  ) {
    super(id);
  }

  treeElement(): NavigatorFolderTreeElement {
    if (!this._treeElement) {
      this._treeElement = new NavigatorFolderTreeElement(this._navigatorView, this.type);
      this._extendChain();
    }
    return this._treeElement;
  }

  /** From the project down to this node. */
  lineage(): NavigatorFolderTreeNode[] {
    const nodes: NavigatorFolderTreeNode[] = [this];
    for (let node = this.parent; node instanceof NavigatorFolderTreeNode; node = node.parent)
      nodes.push(node);
    return nodes.reverse();
  }

  /** Inside the project, without a "/" at either end; empty for the project itself. */
  folderPath(): string {
    return titlePath(this.lineage().filter(node => node.type === 'Folder'));
  }

  protected override didAddChild(node: NavigatorTreeNode): void {
    if (!this._treeElement) return;
    if (this._mergedChild) this._split(this._mergedChild);
    else if (this._loneSubfolder()) this._extendChain();
    super.didAddChild(node);
  }

  /** A domain keeps a row of its own. */
  private _loneSubfolder(): NavigatorFolderTreeNode | undefined {
    const child = this.type === 'Domain' ? undefined : this.onlyChild();
    return child instanceof NavigatorFolderTreeNode ? child : undefined;
  }

  /** Takes into this node's row the lone subfolders below it. */
  private _extendChain(): void {
    let last: NavigatorFolderTreeNode = this;
    for (let next = last._loneSubfolder(); next; next = last._loneSubfolder()) {
      last._mergedChild = next;
      next._treeElement = this._treeElement;
      last = next;
    }
    this._treeElement!.setChain(this._chain());
  }

  /** The nodes that share this one's row, from the top down. */
  private _chain(): NavigatorFolderTreeNode[] {
    const chain = this.lineage().filter(node => node._treeElement === this._treeElement);
    for (let node = this._mergedChild; node; node = node._mergedChild) chain.push(node);
    return chain;
  }

  /** Ends the chain at this node; the child begins one of its own. */
  private _split(child: NavigatorFolderTreeNode): void {
    const oldRow = this._treeElement!;
    const lower = this._chain();
    const upper = lower.splice(0, lower.indexOf(child));
    this._mergedChild = undefined;

    if (!this.isPopulated()) {
      oldRow.setChain(upper);
      for (const node of lower) {
        node._treeElement = undefined;
        node._mergedChild = undefined;
      }
      return;
    }

    // The old row holds the rows of the last node's children, so it goes on with the lower part.
    const newRow = new NavigatorFolderTreeElement(this._navigatorView, this.type);
    for (const node of upper) node._treeElement = newRow;
    newRow.setChain(upper);
    oldRow.setChain(lower);
    oldRow.moveInto(newRow);
  }
}

export class NavigatorFolderTreeElement extends BaseNavigatorTreeElement {
  private _node!: NavigatorFolderTreeNode;

  constructor(
    private readonly _navigatorView: FolderRowDelegate,
    type: NavigatorFolderType,
  ) {
    super(type, '', [iconClassForType(type)], true);
  }

  /** The row shows the titles of all the nodes, and represents the last. */
  setChain(chain: NavigatorFolderTreeNode[]): void {
    this._node = chain.at(-1)!;
    this.titleText = titlePath(chain);
    this.tooltip = titlePath(this._node.lineage());
  }

  /** Puts a new row in this one's place and this one into it; what was open or selected stays so. */
  moveInto(newRow: NavigatorFolderTreeElement): void {
    const { expanded } = this;
    const parent = this.parent!;
    const selected = this.treeOutline!.selectedTreeElement;
    selected?.deselect();
    parent.removeChild(this);
    parent.appendChild(newRow);
    newRow.appendChild(this);
    if (expanded) newRow.expand();
    selected?.select(true);
  }

  override onpopulate(): void {
    this._node.populate();
  }

  handleRowEvent(event: MouseEvent): void {
    if (event.type !== 'contextmenu') return;
    this.select();
    this._navigatorView.handleFolderContextMenu(event, this._node);
  }
}

function iconClassForType(type: NavigatorFolderType): string {
  return type === 'Domain' ? 'navigator-domain-tree-item' : 'navigator-folder-tree-item';
}

function titlePath(nodes: NavigatorFolderTreeNode[]): string {
  return nodes.map(node => node.title).join('/');
}
