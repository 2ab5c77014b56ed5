/*
 * Shows a file system as a tree whose selected row decides what stands beside it: a table for a
 * directory, a text for a file. Selecting, expanding and refreshing all lead to `refresh` of a
 * row. For a directory this requests a listing, which goes to the table if there is one and is
 * then merged into the child rows. For a file it reaches the content view. Deleting changes no row
 * directly but has the parent listed again.
 */
import '../tree/storage-tree.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { SidebarPosition, SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import type { View } from '../../ui/view/view.ts';
import { DirectoryEntry, Entry, FileEntry, FileErrorCode } from '../model/file-system-entries.ts';
import type { FileSystem } from '../model/file-system-model.ts';
import { createStorageButton } from '../storage-view.ts';
import { DirectoryContentView } from './directory-content-view.ts';
import { FileContentView } from './file-content-view.ts';

/** The tree of one file system, and beside it the selected directory or file. */
export class FileSystemView extends SidebarView {
  /**
   * `_root` is assigned only later, in the constructor. That is fine for these callbacks, as they
   * read it when a button is pressed.
   */
  private readonly _refreshButton = createStorageButton('refresh', () => this._root.refresh());
  private readonly _deleteButton = createStorageButton('delete', () => this._confirmDelete());
  readonly statusBarItems = [this._refreshButton.element, this._deleteButton.element];

  private readonly _directoryTree = new TreeOutline(createChild(this.sidebarElement, 'ol', 'storage-tree'));
  private readonly _root: EntryTreeElement;
  private _visibleView: View | undefined;

  /** One row is selected at all times: when it goes, the tree chooses its neighbour or its parent. */
  constructor(fileSystem: FileSystem) {
    super(SidebarPosition.Start, 'FileSystemViewSidebarWidth');
    this.element.classList.add('file-system-view', 'fill');
    this.mainElement.classList.add('storage-view');
    this._root = new EntryTreeElement(this, fileSystem.root);
    // The root joins the tree before it is expanded and selected. Selecting calls back into
    // `showView`, so the fields and elements of this view must be ready by then.
    this._directoryTree.appendChild(this._root);
    this._root.expand();
    this._root.select(true);
  }

  get visibleView(): View | undefined {
    return this._visibleView;
  }

  showView(view: View): void {
    // A row that is selected again keeps its view attached, and only its content is refreshed.
    if (this._visibleView === view) return;
    this._visibleView?.detach();
    this._visibleView = view;
    view.show(this.mainElement);
  }

  private _confirmDelete(): void {
    const selected = this._directoryTree.selectedTreeElement;
    if (!(selected instanceof EntryTreeElement)) return;
    if (confirm(UIString('Are you sure you want to delete the selected entry?'))) selected.deleteEntry();
  }
}

class EntryTreeElement extends TreeElement {
  declare readonly children: EntryTreeElement[];
  private _view: DirectoryContentView | FileContentView | undefined;

  constructor(
    private readonly _fileSystemView: FileSystemView,
    private readonly _entry: Entry,
  ) {
    // The title is empty because `onattach` builds the icon and the name itself.
    super('', null, _entry.isDirectory);
  }

  override onattach(): void {
    const entry = this._entry;
    const row = this.listItemElement!;
    row.classList.add(
      entry instanceof FileEntry
        ? `resources-type-${entry.resourceType.name()}`
        : 'directory-storage-tree-item',
    );
    createChild(row, 'div', 'icon');
    createChild(row, 'div', 'base-storage-tree-element-title').textContent = entry.name;
  }

  override onselect(): boolean {
    // Made at the first selection and then kept with the row, so a file's view still knows which
    // text it has read.
    this._view ??=
      this._entry instanceof FileEntry ? new FileContentView(this._entry) : new DirectoryContentView();
    this._fileSystemView.showView(this._view);
    // Has to follow `showView`: a file is refreshed only while its view is the visible one.
    this.refresh();
    return false;
  }

  override onpopulate(): void {
    this.refresh();
  }

  refresh(): void {
    if (this._entry instanceof DirectoryEntry) {
      this._entry.requestDirectoryContent((errorCode, entries) => this._listed(errorCode, entries));
    } else if (this._view instanceof FileContentView && this._view === this._fileSystemView.visibleView) {
      this._view.refresh();
    }
  }

  /** Whether it has worked shows in the parent's next listing. A root takes its file system with it. */
  deleteEntry(): void {
    this._entry.deleteEntry(() => this._refreshParent());
  }

  private _refreshParent(): void {
    // The root has no entry above it, so nothing is listed again after its deletion.
    if (this.parent instanceof EntryTreeElement) this.parent.refresh();
  }

  private _listed(errorCode: number, entries: Entry[] | undefined): void {
    if (errorCode === FileErrorCode.NotFound) {
      // The directory itself is gone, and the parent's new listing will drop this row.
      this._refreshParent();
    } else if (!entries) {
      console.error(`Failed to read directory: ${errorCode}`);
    } else if (this.treeOutline) {
      // Sorted in place, once for both uses: the table shows this order, and `_merge` depends on
      // it.
      entries.sort(Entry.compare);
      if (this._view instanceof DirectoryContentView) this._view.showEntries(entries);
      this._merge(entries);
    }
  }

  /** Both lists are sorted. Rows whose entries are still there stay as they are: open, selected, with their views. */
  private _merge(entries: Entry[]): void {
    const { children } = this;
    // With rows x/, Z, b, gone and new entries y/, b, x: x/ sorts before y/ and is removed, then
    // y/ is inserted ahead of Z. Z goes next and b stays. Then gone is removed and the file x is
    // inserted. `children` changes with each step, so the same index meets the next row after a
    // removal.
    entries.forEach((entry, index) => {
      while (children[index] && Entry.compare(children[index]._entry, entry) < 0)
        this.removeChildAtIndex(index);
      const child = children[index];
      if (!child || Entry.compare(child._entry, entry))
        this.insertChild(new EntryTreeElement(this._fileSystemView, entry), index);
      else if (entry.isDirectory) child.shouldRefreshChildren = true;
      else child.refresh();
    });
    // Rows that sort after the last entry were never met in the loop. An empty listing removes all
    // of them here.
    while (children.length > entries.length) this.removeChildAtIndex(entries.length);
  }
}
