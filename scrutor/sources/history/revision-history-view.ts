/*
 * Keeps a tree of changed files in step with the workspace. Files that already have a history are
 * read on construction; later commits, removals and project resets arrive as events. The map from
 * file to item tells whether a commit needs a new file row or only new revision rows, and the note
 * is hidden as soon as the map has an entry. Each file item remembers the newest revision it shows
 * and goes on from there.
 */
import './revision-history-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { createEmptyNote } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { createActionLink, RevisionHistoryTreeElement } from './revision-history-tree-element.ts';

/** The files that have revisions, by name, each with its revisions, the newest first. */
export class RevisionHistoryView extends View {
  /**
   * Made by the first showHistory and reused by later ones; the constructor leaves it alone.
   */
  private static _view: RevisionHistoryView | undefined;

  private readonly _treeOutline = new TreeOutline(createChild(this.element, 'ol'));
  private readonly _emptyNote = createEmptyNote(this.element, UIString('No file has been changed.'));
  private readonly _items = new Map<UISourceCode, FileItem>();

  constructor(workspace: Workspace) {
    super();
    this.element.classList.add('revision-history-drawer', 'fill');
    for (const file of workspace.uiSourceCodes()) this._showRevisions(file);
    workspace.addEventListener('UISourceCodeContentCommitted', ({ data }) =>
      this._showRevisions(data.uiSourceCode),
    );
    workspace.addEventListener('UISourceCodeRemoved', ({ data }) => this._removeUISourceCode(data));
    workspace.addEventListener('ProjectWillReset', ({ data: project }) => {
      // A Map can lose the current key during iteration without skipping others, so files are
      // removed right in the loop.
      for (const file of this._items.keys()) if (file.project() === project) this._removeUISourceCode(file);
    });
  }

  /** Shows the page's one view in the drawer, open at the file. */
  static showHistory(uiSourceCode: UISourceCode): void {
    RevisionHistoryView._view ??= new RevisionHistoryView(Velsor.workspace);
    const view = RevisionHistoryView._view;
    Velsor.scrutorView.showCloseableViewInDrawer('history', UIString('History'), view);
    view._showRevisions(uiSourceCode);
    // A file without revisions has no item, and then the drawer just opens.
    const item = view._items.get(uiSourceCode);
    item?.expand();
    item?.listItemElement?.scrollIntoView({ block: 'nearest' });
  }

  private _showRevisions(file: UISourceCode): void {
    if (file.history.length) (this._items.get(file) ?? this._createItem(file)).addNewRevisions();
  }

  private _createItem(file: UISourceCode): FileItem {
    // The row goes in the callback of revertAndClearHistory, not at the click itself.
    const item = new FileItem(file, () => file.revertAndClearHistory(() => this._removeUISourceCode(file)));
    const { children } = this._treeOutline;
    // Finds the first title that sorts after the new name: between a.js and c.js, b.js gets index
    // 1. A name equal to a listed one goes behind it, and -1 means that the new file comes last.
    const next = children.findIndex(({ title }) => String(title).localeCompare(file.displayName()) > 0);
    this._treeOutline.insertChild(item, next < 0 ? children.length : next);
    this._items.set(file, item);
    this._emptyNote.hidden = true;
    return item;
  }

  private _removeUISourceCode(file: UISourceCode): void {
    const item = this._items.get(file);
    // Removal events also come for files that were never listed.
    if (!item) return;
    this._treeOutline.removeChild(item);
    this._items.delete(file);
    this._emptyNote.hidden = this._items.size > 0;
  }
}

class FileItem extends TreeElement {
  /**
   * Marks where addNewRevisions goes on, and is the row whose link appears once a newer one
   * arrives.
   */
  private _newest: RevisionHistoryTreeElement | undefined;

  constructor(
    private readonly _file: UISourceCode,
    private readonly _revert: () => void,
  ) {
    super(_file.displayName(), undefined, true);
    this.selectable = false;
    this.toggleOnClick = true;
  }

  override onattach(): void {
    this.listItemElement!.classList.add('revision-history-file');
    this.listItemElement!.append(createActionLink(UIString('revert'), this._revert));
    const link = createActionLink(UIString('apply original content'), () => this._file.revertToOriginal());
    link.classList.add('revision-history-link-row');
    const original = new TreeElement(link);
    original.selectable = false;
    this.appendChild(original);
  }

  /** A row for each revision that has none: a commit of the same text brings no new one. */
  addNewRevisions(): void {
    const { history } = this._file;
    // With three revisions and the newest row at index 1, this gives 2, so only the last one gets
    // a row.
    const shown = this._newest ? history.indexOf(this._newest.revision) + 1 : 0;
    for (let index = shown; index < history.length; index++) {
      this._newest?.allowRevert();
      // At index 0 there is no history[-1], so the oldest revision is passed an undefined base.
      this._newest = new RevisionHistoryTreeElement(history[index], history[index - 1]);
      // Inserting at the top keeps the newest first and the link to the original content at the
      // bottom.
      this.insertChild(this._newest, 0);
    }
  }
}
