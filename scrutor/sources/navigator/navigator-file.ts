import {
  EditingConfig,
  type EditingSession,
  isBeingEdited,
  markBeingEdited,
  startEditing,
} from '../../ui/input/editing.ts';
import { setCurrentFocusElement } from '../../ui/input/focus.ts';
import { isUserTyping, offerFocus } from '../../ui/input/typing.ts';
import { isUserActing } from '../../ui/input/user-input.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { NavigatorTreeNode } from './navigator-tree-node.ts';
import { BaseNavigatorTreeElement } from './navigator-tree-outline.ts';

/** What a file's row asks of its view. */
export interface FileRowDelegate {
  sourceSelected(uiSourceCode: UISourceCode, focusSource: boolean): void;
  sourceDeleted(uiSourceCode: UISourceCode): void;
  requestRename(uiSourceCode: UISourceCode): void;
  handleFileContextMenu(event: MouseEvent, uiSourceCode: UISourceCode): void;
}

export type RenameCallback = (committed: boolean) => void;

/** A second click on the selected row renames, unless it has become a double click within this time, in ms. */
const renameDelay = 300;

/** After these a file's name or its "*" may have changed. */
const titleEvents = [
  'TitleChanged',
  'WorkingCopyChanged',
  'WorkingCopyCommitted',
  'SavedStateUpdated',
  'FormattedChanged',
] as const;

/** Listens to its file only once it has a row. */
export class NavigatorUISourceCodeTreeNode extends NavigatorTreeNode {
  private _treeElement: NavigatorSourceTreeElement | undefined;

  constructor(
    private readonly _navigatorView: FileRowDelegate,
    readonly uiSourceCode: UISourceCode,
  ) {
    super(uiSourceCode);
  }

  treeElement(): NavigatorSourceTreeElement {
    if (!this._treeElement) {
      const row = new NavigatorSourceTreeElement(this._navigatorView, this.uiSourceCode);
      for (const type of titleEvents) this.uiSourceCode.addEventListener(type, row.updateTitle, row);
      this._treeElement = row;
    }
    return this._treeElement;
  }

  override dispose(): void {
    const row = this._treeElement;
    if (!row) return;
    for (const type of titleEvents) this.uiSourceCode.removeEventListener(type, row.updateTitle, row);
    row.abandonRenaming();
  }

  updateIcon(): void {
    this._treeElement?.updateIcon();
  }

  reveal(select?: boolean): void {
    this.parent!.populate();
    const row = this.treeElement();
    row.reveal();
    if (select) row.select(true);
  }

  /** Without a row nothing happens, and nobody is called back. */
  rename(callback?: RenameCallback): void {
    this._treeElement?.startRenaming(callback);
  }
}

/** From the first key until the project has taken a name, or the user has given up. */
interface Renaming {
  list: HTMLElement;
  callback: RenameCallback | undefined;
  /** None while the project is being asked. */
  session?: EditingSession;
}

export class NavigatorSourceTreeElement extends BaseNavigatorTreeElement {
  declare readonly uiSourceCode: UISourceCode;
  /** A drag must have its text at once, so each press on the row asks for it. */
  private _contentToDrag = '';
  private _renaming: Renaming | undefined;

  constructor(
    private readonly _navigatorView: FileRowDelegate,
    uiSourceCode: UISourceCode,
  ) {
    super('UISourceCode', titleOf(uiSourceCode), iconClassesOf(uiSourceCode), false);
    this.uiSourceCode = uiSourceCode;
    this.tooltip = uiSourceCode.originURL();
  }

  updateTitle(): void {
    if (!this._renaming) this.titleText = titleOf(this.uiSourceCode);
  }

  updateIcon(): void {
    this.updateIconClasses(iconClassesOf(this.uiSourceCode));
  }

  override onattach(): void {
    super.onattach();
    this.listItemElement!.draggable = true;
  }

  handleRowEvent(event: MouseEvent): void {
    switch (event.type) {
      case 'click':
        this._open(false);
        break;
      case 'mousedown':
        this._onmousedown(event);
        break;
      case 'dragstart':
        this._ondragstart(event as DragEvent);
        break;
      case 'contextmenu':
        this.select();
        this._navigatorView.handleFileContextMenu(event, this.uiSourceCode);
    }
  }

  override ondblclick(event: MouseEvent): boolean {
    return this._open(event.button !== 1);
  }

  override onenter(): boolean {
    return this._open(true);
  }

  override onspace(): boolean {
    return this._open(true);
  }

  override ondelete(): boolean {
    this._navigatorView.sourceDeleted(this.uiSourceCode);
    return true;
  }

  override selectOnMouseDown(event: MouseEvent): void {
    if (event.button !== 0 || !this._shouldRenameOnMouseDown()) {
      super.selectOnMouseDown(event);
      return;
    }
    setTimeout(() => {
      if (this._shouldRenameOnMouseDown()) this._navigatorView.requestRename(this.uiSourceCode);
    }, renameDelay);
  }

  /** A name that the project refuses brings the field back. */
  startRenaming(callback?: RenameCallback): void {
    if (this._renaming) return;
    const renaming = { list: this.treeOutline!.element, callback };
    this._renaming = renaming;
    // Typing would start a search, and dragging over the text would drag the file.
    markBeingEdited(renaming.list, true);
    this.listItemElement!.draggable = false;
    this._editName(renaming);
  }

  /** For a row that goes: nobody is called back. */
  abandonRenaming(): void {
    const renaming = this._renaming;
    if (!renaming) return;
    this._renaming = undefined;
    markBeingEdited(renaming.list, false);
    renaming.session?.cancel();
  }

  private _editName(renaming: Renaming): void {
    this.titleText = this.uiSourceCode.displayName(true);
    const config = new EditingConfig(
      (_element, newName, oldName) => this._commitName(renaming, newName, oldName),
      // When only the field has gone, nobody has given up the file that is being named.
      () => this._endRenaming(renaming, !isUserActing()),
    );
    renaming.session = startEditing(this._titleElement!, config);
    getSelection()!.selectAllChildren(this._titleElement!);
  }

  private _commitName(renaming: Renaming, newName: string, oldName: string): void {
    renaming.session = undefined;
    if (newName === oldName) {
      this._endRenaming(renaming, true);
      return;
    }
    this.titleText = newName;
    this.uiSourceCode.rename(newName, success => {
      // Whoever has gone elsewhere before the refusal came keeps the focus, and the file its former name.
      const isUserHere = isUserActing() || renaming.list.contains(document.activeElement) || !isUserTyping();
      if (success || !isUserHere) this._endRenaming(renaming, true);
      else if (renaming === this._renaming) this._editName(renaming);
    });
  }

  private _endRenaming(renaming: Renaming, committed: boolean): void {
    if (renaming !== this._renaming) return;
    this._renaming = undefined;
    markBeingEdited(renaming.list, false);
    this.listItemElement!.draggable = true;
    this.updateTitle();
    offerFocus({ focus: () => setCurrentFocusElement(renaming.list) });
    renaming.callback?.(committed);
  }

  /** Clicks into the name's field only move its caret. */
  private _open(focusSource: boolean): true {
    if (!this._renaming) this._navigatorView.sourceSelected(this.uiSourceCode, focusSource);
    return true;
  }

  private _shouldRenameOnMouseDown(): boolean {
    const list = this.treeOutline?.element;
    if (!list || !this.selected || !this.uiSourceCode.canRename()) return false;
    return list.contains(document.activeElement) && !isBeingEdited(list);
  }

  private _onmousedown(event: MouseEvent): void {
    if (event.button !== 0) return;
    this.uiSourceCode.requestContent(content => {
      this._contentToDrag = content ?? '';
    });
  }

  private _ondragstart({ dataTransfer }: DragEvent): void {
    dataTransfer!.setData('text/plain', this._contentToDrag);
    dataTransfer!.effectAllowed = 'copy';
  }
}

function titleOf(uiSourceCode: UISourceCode): string {
  const isUnsaved = uiSourceCode.isDirty() || uiSourceCode.hasUnsavedCommittedChanges();
  return `${isUnsaved ? '*' : ''}${uiSourceCode.displayName()}`;
}

function iconClassesOf(uiSourceCode: UISourceCode): string[] {
  return [`navigator-${uiSourceCode.contentType().name()}-tree-item`];
}
