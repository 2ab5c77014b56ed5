import './indexed-db-views.css';
import { longestWait } from '../../foundation/edit-queue.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { DataGrid } from '../../grids/table/data-grid.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { nothingFoundText } from '../../ui/view/empty-view.ts';
import {
  type DatabaseId,
  type Entry,
  type EntryPage,
  type Index,
  type IndexedDBModel,
  type ObjectStore,
  releaseEntries,
} from '../model/indexed-db-model.ts';
import { createStorageButton, StorageView } from '../storage-view.ts';
import { createEntriesGrid, IDBDataGridNode } from './idb-data-grid.ts';

/** Where a page begins. */
interface Position {
  /** None for the first entry. */
  startKey: IDBValidKey | undefined;
  skipCount: number;
}

const pageSize = 50;

/** The entries of an object store or of one of its indexes, a page at a time. */
export class IDBDataView extends StorageView<{ ObjectStoreCleared: undefined }> {
  private readonly _refreshButton = createStorageButton('refresh', () => this._load(this._position(0)));
  private readonly _clearButton = createStorageButton(
    'clear',
    () => this._clearObjectStore(),
    UIString('Clear object store'),
  );
  readonly statusBarItems = [this._refreshButton.element, this._clearButton.element];

  private readonly _toolbar = createChild(this.element, 'div', 'status-bar data-view-toolbar');
  private readonly _backButton = this._addPageButton(UIString('Show previous page.'), 'back-button', -1);
  private readonly _forwardButton = this._addPageButton(UIString('Show next page.'), 'forward-button', 1);
  private readonly _keyInput = createChild(this._toolbar, 'input', 'key-input');
  private readonly _gridContainer = createChild(this.element, 'div', 'data-grid-container');
  private _grid: DataGrid | undefined;

  private _hasPage = false;
  private _entries: Entry[] = [];
  private _shown: Position = { startKey: undefined, skipCount: 0 };
  /** Ahead of `_shown` while a page is on its way. */
  private _wanted = this._shown;
  private readonly _loading = new NewestOnly();

  constructor(
    private readonly _model: IndexedDBModel,
    private readonly _databaseId: DatabaseId,
    private _objectStore: ObjectStore,
    private _index?: Index,
  ) {
    super();
    this.element.classList.add('indexed-db-data-view');
    this._keyInput.placeholder = UIString('Start from key');
    this._keyInput.addEventListener('input', () => this._move(0));
    this._clearButton.setEnabled(!_index);
    this.update(_objectStore, _index);
  }

  /** A first page that was refused, or never came, is asked for again. */
  override wasShown(): void {
    if (!this._hasPage && this._refreshButton.enabled) this._load(this._position(0));
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._gridContainer];
  }

  /** The page that is shown stays until it has been read again. */
  update(objectStore: ObjectStore, index?: Index): void {
    this._objectStore = objectStore;
    this._index = index;
    this._grid?.detach();
    this._grid = createEntriesGrid(objectStore, index);
    this._grid.emptyText = () => (this._hasPage ? nothingFoundText() : '');
    this._appendRows(this._grid);
    this._grid.show(this._gridContainer);
    this._load(this._position(0));
  }

  /** Releases the page that is shown, and one that may be on its way. */
  clear(): void {
    this._loading.forget();
    this._grid?.rootNode.removeChildren();
    releaseEntries(this._entries);
    this._entries = [];
    this._backButton.setEnabled(false);
    this._forwardButton.setEnabled(false);
  }

  private _addPageButton(title: string, className: string, pages: number): StatusBarButton {
    const button = new StatusBarButton(title, className);
    button.addEventListener('click', () => this._move(pages));
    this._toolbar.append(button.element);
    return button;
  }

  /** The position that many pages after the one asked for last; with another start key, that key's first page. */
  private _position(pages: number): Position {
    const startKey = parseKey(this._keyInput.value);
    if (!isSameKey(startKey, this._wanted.startKey)) return { startKey, skipCount: 0 };
    return { startKey, skipCount: Math.max(0, this._wanted.skipCount + pages * pageSize) };
  }

  private _move(pages: number): void {
    const position = this._position(pages);
    const { startKey, skipCount } = this._wanted;
    if (position.skipCount !== skipCount || !isSameKey(position.startKey, startKey)) this._load(position);
  }

  private _load(position: Position): void {
    const { startKey, skipCount } = position;
    this._wanted = position;
    this._refreshButton.setEnabled(false);
    const request = {
      databaseId: this._databaseId,
      objectStoreName: this._objectStore.name,
      indexName: this._index?.name,
      range: startKey === undefined ? undefined : IDBKeyRange.lowerBound(startKey),
      skipCount,
      pageSize,
    };
    const arrived = (page?: EntryPage) => {
      this._refreshButton.setEnabled(true);
      if (page) this._showPage(page, position);
      else this._wanted = this._shown;
    };
    const answered = this._loading.callback(arrived, page => releaseEntries(page?.entries ?? []));
    this._model.loadData(request, answered);
    // A page may never come, and one that comes late is still welcome.
    setTimeout(answered, longestWait);
  }

  private _showPage({ entries, hasMore }: EntryPage, position: Position): void {
    const { startKey, skipCount } = position;
    if (!entries.length && skipCount) {
      // Behind the last entry: two quick clicks lead there, and so do deletions by the page.
      this._load({ startKey, skipCount: skipCount - pageSize });
      return;
    }
    this.clear();
    // Whoever asks for a key or another page begins at its first entry; a refresh leaves the place.
    const isRefresh = skipCount === this._shown.skipCount && isSameKey(startKey, this._shown.startKey);
    if (!isRefresh) this._gridContainer.scrollTop = 0;
    this._hasPage = true;
    this._entries = entries;
    this._shown = position;
    if (this._grid) this._appendRows(this._grid);
    this._grid?.updateEmptyText();
    this._backButton.setEnabled(skipCount > 0);
    this._forwardButton.setEnabled(hasMore);
  }

  private _appendRows(grid: DataGrid): void {
    this._entries.forEach((entry, offset) => {
      grid.rootNode.appendChild(new IDBDataGridNode(this._shown.skipCount + offset, entry));
    });
  }

  /** Whether it has worked shows in the page that is read afterwards. */
  private _clearObjectStore(): void {
    this._model.clearObjectStore(this._databaseId, this._objectStore.name, () => {
      this._load(this._position(0));
      this.dispatchEventToListeners('ObjectStoreCleared');
    });
  }
}

/** The text as JSON where that gives a key, else the text itself. */
function parseKey(text: string): IDBValidKey | undefined {
  try {
    const key = JSON.parse(text);
    if (key === null || key === '') return undefined;
    // Throws for what is no key.
    indexedDB.cmp(key, key);
    return key;
  } catch {
    return text || undefined;
  }
}

function isSameKey(a: IDBValidKey | undefined, b: IDBValidKey | undefined): boolean {
  return a === undefined || b === undefined ? a === b : indexedDB.cmp(a, b) === 0;
}
