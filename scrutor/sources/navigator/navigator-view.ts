/*
 * Keeps a tree of files in step with the calls that add and remove them, and turns what the user
 * does in it into events. Each file has an entry in a map and a node under the folders of its
 * path, and the two must change together. Nodes report back through the delegate methods, which
 * fire an event or open a menu. Opening, renaming and creating files are left to whoever listens.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { isComposing, typedText } from '../../foundation/page/keys.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isBeingEdited } from '../../ui/input/editing.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { View } from '../../ui/view/view.ts';
import type { Project } from '../../workspace/project.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import {
  type FileRowDelegate,
  NavigatorUISourceCodeTreeNode,
  type RenameCallback,
} from './navigator-file.ts';
import {
  type FolderRowDelegate,
  NavigatorFolderTreeNode,
  type NavigatorFolderType,
} from './navigator-folder.ts';
import {
  appendAddFolderItem,
  appendFileItems,
  appendFolderItems,
  type CreationRequest,
} from './navigator-menus.ts';
import {
  type NavigatorParentTreeNode,
  NavigatorRootTreeNode,
  type NavigatorTreeNode,
} from './navigator-tree-node.ts';
import { NavigatorTreeOutline } from './navigator-tree-outline.ts';
import './navigator-view.css';

export interface SourceSelection {
  uiSourceCode: UISourceCode;
  /** Whether the editor is to take the focus from the tree. */
  focusSource: boolean;
}

export interface NavigatorViewEvents {
  ItemSelected: SourceSelection;
  /** The character that was typed. */
  ItemSearchStarted: string;
  /**
   * Only a request: the name becomes editable when rename() is called.
   */
  ItemRenamingRequested: UISourceCode;
  ItemCreationRequested: CreationRequest;
}

/** The files that it is handed as a tree: by project, then by folder. It ignores those that it does not hold. */
export class NavigatorView extends View<NavigatorViewEvents> implements FileRowDelegate, FolderRowDelegate {
  static readonly Events = {
    ItemSelected: 'ItemSelected',
    ItemSearchStarted: 'ItemSearchStarted',
    ItemRenamingRequested: 'ItemRenamingRequested',
    ItemCreationRequested: 'ItemCreationRequested',
  } as const;

  /**
   * Initialised after super() has made the element and before the constructor's body. The root
   * node takes this tree as its row, so it must come second.
   */
  readonly _scriptsTree = new NavigatorTreeOutline(createChild(this.element, 'ol', 'navigator fill'));
  private readonly _rootNode = new NavigatorRootTreeNode(this._scriptsTree);
  /**
   * Keyed by the file object rather than its path, so a file is still found after it was renamed.
   */
  private readonly _uiSourceCodeNodes = new Map<UISourceCode, NavigatorUISourceCodeTreeNode>();

  constructor() {
    super();
    this.element.className = 'navigator-container fill';
    this.element.addEventListener('contextmenu', event => this.handleContextMenu(event));
    this._scriptsTree.element.addEventListener('keydown', event => this._treeKeyDown(event));
    this.setDefaultFocusedElement(this._scriptsTree.element);
    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', this._inspectedURLChanged, this);
  }

  /**
   * The list scrolls, not the container around it.
   */
  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._scriptsTree.element];
  }

  holds(uiSourceCode: UISourceCode): boolean {
    return this._uiSourceCodeNodes.has(uiSourceCode);
  }

  /**
   * The file must not be held already: a second node would replace the first in the map, and the
   * first one's row could no longer be reached through it.
   */
  addUISourceCode(uiSourceCode: UISourceCode): void {
    const node = new NavigatorUISourceCodeTreeNode(this, uiSourceCode);
    this._uiSourceCodeNodes.set(uiSourceCode, node);
    this._folderNode(uiSourceCode.project(), uiSourceCode.parentPath()).appendChild(node);
    // Last, because revealing looks the file up in the map and needs its node to be in the tree.
    this._revealIfInspected(uiSourceCode);
  }

  /** The folders that it leaves empty go with it. */
  removeUISourceCode(uiSourceCode: UISourceCode): void {
    let node: NavigatorTreeNode | undefined = this._uiSourceCodeNodes.get(uiSourceCode);
    this._uiSourceCodeNodes.delete(uiSourceCode);
    // Climbs while folders become empty: if lib/a/b/c was the only file in lib, then b, a and lib
    // go too. The row of a project is a folder node and can go as well; the root is not, and ends
    // the climb. For a file that is not held the loop does not run.
    while (node) {
      // Read first, since removeChild() clears it.
      const parent: NavigatorParentTreeNode = node.parent!;
      parent.removeChild(node);
      node = parent instanceof NavigatorFolderTreeNode && parent.isEmpty() ? parent : undefined;
    }
  }

  /** The row that was selected is so no longer, whether or not this one is to be. */
  revealUISourceCode(uiSourceCode: UISourceCode, select?: boolean): void {
    const node = this._uiSourceCodeNodes.get(uiSourceCode);
    if (!node) return;
    this._scriptsTree.selectedTreeElement?.deselect();
    node.reveal(select);
  }

  /** For a file that may have changed its type with its name. */
  updateIcon(uiSourceCode: UISourceCode): void {
    this._uiSourceCodeNodes.get(uiSourceCode)?.updateIcon();
  }

  /** Has the user edit the name in the file's row, which must have been revealed. */
  rename(uiSourceCode: UISourceCode, callback?: RenameCallback): void {
    // For a file that is not held nothing happens, and the callback is not called.
    this._uiSourceCodeNodes.get(uiSourceCode)?.rename(callback);
  }

  reset(): void {
    // Before the rows go: a name being edited would otherwise be committed when its field leaves
    // the page.
    for (const node of this._uiSourceCodeNodes.values()) node.dispose();
    this._uiSourceCodeNodes.clear();
    this._scriptsTree.removeChildren();
    // Clearing the top level is enough, as the deeper nodes hang from it. The root stays
    // populated, so files added later get their rows as before.
    this._rootNode.reset();
  }

  sourceSelected(uiSourceCode: UISourceCode, focusSource: boolean): void {
    this.dispatchEventToListeners('ItemSelected', { uiSourceCode, focusSource });
  }

  /** Delete or Backspace was pressed on the file's row. */
  sourceDeleted(_uiSourceCode: UISourceCode): void {}

  requestRename(uiSourceCode: UISourceCode): void {
    this.dispatchEventToListeners('ItemRenamingRequested', uiSourceCode);
  }

  requestCreation(request: CreationRequest): void {
    this.dispatchEventToListeners('ItemCreationRequested', request);
  }

  /** The menu where there is no row. */
  handleContextMenu(event: MouseEvent): void {
    const contextMenu = new ContextMenu(event);
    appendAddFolderItem(contextMenu);
    contextMenu.show();
  }

  handleFileContextMenu(event: MouseEvent, uiSourceCode: UISourceCode): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(uiSourceCode);
    appendFileItems(contextMenu, uiSourceCode, request => this.requestCreation(request));
    contextMenu.show();
  }

  handleFolderContextMenu(event: MouseEvent, node: NavigatorFolderTreeNode): void {
    const contextMenu = new ContextMenu(event);
    appendFolderItems(contextMenu, node.project, node.folderPath(), request => this.requestCreation(request));
    contextMenu.show();
  }

  /** Makes the nodes that are missing on the way. */
  private _folderNode(project: Project, folderPath: string): NavigatorParentTreeNode {
    let node = this._projectNode(project);
    // Splitting an empty path would yield one empty name, and with it a folder without a title.
    if (!folderPath) return node;
    // A name is unique only within its parent, so "lib/a" and "app/a" lead to two different nodes
    // for "a".
    for (const name of folderPath.split('/')) node = this._childFolder(node, project, name, 'Folder', name);
    return node;
  }

  /** The files of a project without a name stand at the top. */
  private _projectNode(project: Project): NavigatorParentTreeNode {
    if (!project.displayName()) return this._rootNode;
    const type = project.type() === projectTypes.FileSystem ? 'FileSystem' : 'Domain';
    // Found by id and not by title, so two projects that are displayed alike have a row each.
    return this._childFolder(this._rootNode, project, project.id(), type, project.displayName());
  }

  private _childFolder(
    parent: NavigatorParentTreeNode,
    project: Project,
    id: string,
    type: NavigatorFolderType,
    title: string,
  ): NavigatorFolderTreeNode {
    const known = parent.child(id);
    if (known instanceof NavigatorFolderTreeNode) return known;
    const node = new NavigatorFolderTreeNode(this, project, id, type, title);
    // The folder is still empty here, and only a removal from below takes folders away, so the
    // caller has to put something into it.
    parent.appendChild(node);
    return node;
  }

  private _inspectedURLChanged(): void {
    // The page's file may be listed before the URL changes or after it. This covers the first
    // order, and addUISourceCode() the second.
    for (const uiSourceCode of this._uiSourceCodeNodes.keys()) this._revealIfInspected(uiSourceCode);
  }

  private _revealIfInspected(uiSourceCode: UISourceCode): void {
    const { url } = uiSourceCode;
    if (url && url === Velsor.inspectedPageURL) this.revealUISourceCode(uiSourceCode);
  }

  private _treeKeyDown(event: KeyboardEvent): void {
    // Trimming turns a space into an empty string, which leaves that key to the selected row.
    const character = typedText(event)?.trim();
    // Letters typed into a name that is being edited, or still being composed by an input method,
    // must not start a search.
    if (!character || isComposing(event) || isBeingEdited(this._scriptsTree.element)) return;
    this.dispatchEventToListeners('ItemSearchStarted', character);
    consume(event, true);
  }
}
