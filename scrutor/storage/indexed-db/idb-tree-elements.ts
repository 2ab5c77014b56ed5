/*
 * Makes the tree rows for a database, its object stores and their indexes, and opens the view that
 * belongs to each. New structure comes in at the database's row and is handed down: a row updates
 * the rows below it by name and then any view it has. Clearing goes the same way down, so that the
 * entries held by the views are released before rows are dropped. The rows of one database share a
 * single context with the model, the view area and the database's id.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import { keyPathStringFromIDBKeyPath } from '../model/indexed-db-keys.ts';
import type {
  DatabaseId,
  Index,
  IndexedDatabase,
  IndexedDBModel,
  ObjectStore,
} from '../model/indexed-db-model.ts';
import { BaseStorageTreeElement } from '../tree/base-storage-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { IDBDataView } from './idb-data-view.ts';
import { IDBDatabaseView } from './idb-database-view.ts';

/** What the rows of one database share. */
interface DatabaseContext {
  viewArea: ViewArea;
  model: IndexedDBModel;
  databaseId: DatabaseId;
}

/** The row of a store or an index, which has that name as its title. */
interface NamedElement<Structure> extends BaseStorageTreeElement {
  update(structure: Structure): void;
  /** Releases what its views hold: the row is about to go. */
  clear(): void;
}

export class IDBDatabaseTreeElement extends BaseStorageTreeElement {
  declare readonly children: IDBObjectStoreTreeElement[];
  readonly databaseId: DatabaseId;
  readonly itemURL: string;
  /**
   * Made at once, unlike the views of stores and indexes, since it asks the backend for nothing.
   */
  private readonly _view = new IDBDatabaseView();

  constructor(private readonly _context: DatabaseContext) {
    const { name, securityOrigin } = _context.databaseId;
    super(`${name} - ${securityOrigin}`, ['indexed-db-storage-tree-item']);
    this.databaseId = _context.databaseId;
    // Identifies the row, also from one window to the next. Stores and indexes append their names
    // to it, so index i of store s in database d ends in /d/s/i.
    this.itemURL = `indexedDB://${securityOrigin}/${name}`;
  }

  update(database: IndexedDatabase): void {
    const create = (store: ObjectStore) => new IDBObjectStoreTreeElement(this._context, this.itemURL, store);
    updateChildren(this, database.objectStores, create);
    this._view.update(database);
    this.tooltip = `${UIString('Version')}: ${database.version}`;
  }

  clear(): void {
    for (const child of this.children) child.clear();
  }

  protected showView(): void {
    this._context.viewArea.showView(this._view);
  }

  protected override populateContextMenu(menu: ContextMenu): void {
    menu.appendItem(UIString('Refresh IndexedDB'), () => this._context.model.refreshDatabaseNames());
  }
}

class IDBObjectStoreTreeElement extends BaseStorageTreeElement implements NamedElement<ObjectStore> {
  declare readonly children: IDBIndexTreeElement[];
  readonly itemURL: string;
  private _view: IDBDataView | undefined;

  constructor(
    private readonly _context: DatabaseContext,
    databaseURL: string,
    public objectStore: ObjectStore,
  ) {
    super(objectStore.name, ['indexed-db-object-store-storage-tree-item']);
    this.itemURL = `${databaseURL}/${objectStore.name}`;
  }

  update(objectStore: ObjectStore): void {
    // Set before the indexes are updated, because their rows read the store from this element when
    // they update a view.
    this.objectStore = objectStore;
    this._updateIndexes();
    // A row that has never been opened needs nothing here: its view will start from the structure
    // stored above.
    this._view?.update(objectStore);
    const keyPath = keyPathStringFromIDBKeyPath(objectStore.keyPath);
    // Without a key path the first line stays empty, so a store that only has autoIncrement gets a
    // line break followed by that word.
    const lines = [keyPath === null ? '' : UIString('Key path: ') + keyPath];
    if (objectStore.autoIncrement) lines.push(UIString('autoIncrement'));
    this.tooltip = lines.join('\n');
  }

  clear(): void {
    for (const child of this.children) child.clear();
    this._view?.clear();
  }

  protected showView(): void {
    const { viewArea, model, databaseId } = this._context;
    // The view is made when the row is first chosen and kept from then on, so its page and start
    // key are still there when the user comes back.
    if (!this._view) {
      this._view = new IDBDataView(model, databaseId, this.objectStore);
      // The view has started its own load by the time it reports this, so only the indexes are
      // updated here. A full update would build the view's grid and ask for its page a second
      // time.
      this._view.addEventListener('ObjectStoreCleared', () => this._cleared(() => this._updateIndexes()));
    }
    viewArea.showView(this._view, this._view.statusBarItems);
  }

  protected override populateContextMenu(menu: ContextMenu): void {
    const { model, databaseId } = this._context;
    // Here no view has asked for its page again yet, so the whole row is updated, which makes its
    // own view and those of its indexes do so.
    menu.appendItem(UIString('Clear'), () =>
      model.clearObjectStore(databaseId, this.objectStore.name, () =>
        this._cleared(() => this.update(this.objectStore)),
      ),
    );
  }

  /** After a load of the page, the store has another row, whose views may have read it before. */
  private _cleared(update: () => void): void {
    const { model, databaseId } = this._context;
    // A row that has left the tree cannot show the result. Loading the database again reaches the
    // row that is listed for it now, since that one is looked up by the database's id.
    if (this.treeOutline && this.parent?.treeOutline) update();
    else model.refreshDatabase(databaseId);
  }

  private _updateIndexes(): void {
    updateChildren(
      this,
      this.objectStore.indexes,
      index => new IDBIndexTreeElement(this._context, this, index),
    );
  }
}

class IDBIndexTreeElement extends BaseStorageTreeElement implements NamedElement<Index> {
  readonly itemURL: string;
  private _view: IDBDataView | undefined;

  constructor(
    private readonly _context: DatabaseContext,
    private readonly _storeElement: IDBObjectStoreTreeElement,
    private _index: Index,
  ) {
    super(_index.name, ['indexed-db-index-storage-tree-item']);
    this.itemURL = `${_storeElement.itemURL}/${_index.name}`;
  }

  update(index: Index): void {
    this._index = index;
    // The store is read from the row above at this moment, not kept from the constructor, so the
    // grid's primary key column follows the newest structure.
    this._view?.update(this._storeElement.objectStore, index);
    const lines = [UIString('Key path: ') + (keyPathStringFromIDBKeyPath(index.keyPath) ?? '')];
    if (index.unique) lines.push(UIString('unique'));
    if (index.multiEntry) lines.push(UIString('multiEntry'));
    this.tooltip = lines.join('\n');
  }

  clear(): void {
    this._view?.clear();
  }

  protected showView(): void {
    const { viewArea, model, databaseId } = this._context;
    this._view ??= new IDBDataView(model, databaseId, this._storeElement.objectStore, this._index);
    viewArea.showView(this._view, this._view.statusBarItems);
  }
}

/** Leaves one row for each name. Rows that are there already stay, with their views; the first ones open the parent. */
function updateChildren<Structure>(
  parent: TreeElement & { children: NamedElement<Structure>[] },
  structures: Map<string, Structure>,
  create: (structure: Structure) => NamedElement<Structure>,
): void {
  const children: NamedElement<Structure>[] = parent.children;
  // Has to be read before the loop adds rows. Later updates find it false, so a parent that the
  // user has collapsed stays collapsed.
  const wasEmpty = !children.length;
  // A copy by title, which stays usable while rows are added to and removed from the parent.
  const former = new Map(children.map(child => [child.titleText, child]));
  for (const [name, structure] of structures) {
    const child = former.get(name) ?? create(structure);
    // The result of delete tells old rows from new ones, and what remains in the map is outdated.
    // With rows a and b and structures b and c, b is updated, c is appended and updated, and a is
    // left over.
    if (!former.delete(name)) parent.appendChild(child);
    child.update(structure);
  }
  for (const child of former.values()) {
    // Cleared while the row is still at hand: once it is removed, a clear from the parent no
    // longer reaches its views, and their entries would not be released.
    child.clear();
    parent.removeChild(child);
  }
  if (wasEmpty && children.length) parent.expand();
}
