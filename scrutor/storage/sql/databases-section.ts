import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Database } from '../model/database-model.ts';
import type { StorageSection } from '../storage-section.ts';
import { BaseStorageTreeElement, encodeItemName } from '../tree/base-storage-tree-element.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { DatabaseQueryView } from './database-query-view.ts';
import { DatabaseTableView } from './database-table-view.ts';

/** The SQL databases, each with its tables. */
export class DatabasesSection implements StorageSection {
  private readonly _category: StorageCategoryTreeElement;
  /** By the database's id. */
  private readonly _elements = new Map<string, DatabaseTreeElement>();
  /** Of the page before, by `keyOf` their databases: a statement may have been half typed when the page was loaded. */
  private readonly _formerConsoles = new Map<string, DatabaseQueryView>();

  constructor(private readonly _viewArea: ViewArea) {
    this._category = new StorageCategoryTreeElement(_viewArea, UIString('Web SQL'), 'Databases', [
      'database-storage-tree-item',
    ]);
  }

  get categories(): StorageCategoryTreeElement[] {
    return [this._category];
  }

  /** As soon as the category is in the tree: databases do not wait for the page's frames. */
  listDatabases(): void {
    for (const database of Velsor.databaseModel.databases()) this._add(database);
    Velsor.databaseModel.addEventListener('DatabaseAdded', ({ data }) => this._add(data));
  }

  /** The model keeps them, but only those come back that the next page opens. */
  reset(): void {
    for (const { database, queryView } of this._elements.values())
      if (queryView) this._formerConsoles.set(keyOf(database), queryView);
    this._elements.clear();
    this._category.removeChildren();
  }

  /** For a database that is not listed, only its view is shown. */
  select(database: Database): void {
    const element = this._elements.get(database.id);
    if (element) element.revealAndSelect();
    else this._viewArea.showView(new DatabaseQueryView(database));
  }

  /** A page may open the same one several times. */
  private _add(database: Database): void {
    if (this._elements.has(database.id)) return;
    const element = new DatabaseTreeElement(this._viewArea, database);
    const former = this._formerConsoles.get(keyOf(database));
    this._formerConsoles.delete(keyOf(database));
    if (former) element.takeConsole(former);
    this._elements.set(database.id, element);
    this._category.appendChild(element);
    this._category.rowHasCome(element);
  }
}

/** The next page may give the same database another id. */
function keyOf({ domain, name }: Database): string {
  return JSON.stringify([domain, name]);
}

/** Shows the database's console, and lists its tables anew whenever it is opened. */
class DatabaseTreeElement extends BaseStorageTreeElement {
  /** None before it is first shown. */
  queryView: DatabaseQueryView | undefined;
  /** They outlast the rows of the tables. */
  private readonly _tableViews = new Map<string, DatabaseTableView>();
  private readonly _listing = new NewestOnly();

  constructor(
    private readonly _viewArea: ViewArea,
    readonly database: Database,
  ) {
    super(database.name, ['database-storage-tree-item']);
    this.hasChildren = true;
  }

  get itemURL(): string {
    const { domain, name } = this.database;
    return `database://${encodeItemName(domain)}/${encodeItemName(name)}`;
  }

  protected showView(): void {
    if (!this.queryView) this.takeConsole(new DatabaseQueryView(this.database));
    this._viewArea.showView(this.queryView!);
  }

  takeConsole(view: DatabaseQueryView): void {
    view.database = this.database;
    // Those of the row that the page before had.
    view.removeAllListeners();
    view.addEventListener('SchemaUpdated', () => this._schemaUpdated());
    this.queryView = view;
  }

  showTable(name: string): void {
    const view = this._tableViews.get(name) ?? new DatabaseTableView(this.database, name);
    this._tableViews.set(name, view);
    this._viewArea.showView(view, view.statusBarItems);
  }

  override onexpand(): void {
    this.removeChildren();
    this.database.getTableNames(
      this._listing.callback(names => {
        if (!this.treeOutline) return;
        for (const name of names) this.appendChild(new DatabaseTableTreeElement(this, name));
      }),
    );
  }

  private _schemaUpdated(): void {
    if (!this.treeOutline) return;
    this.shouldRefreshChildren = true;
    if (!this._tableViews.size) return;
    this.database.getTableNames(names => {
      for (const [name, view] of this._tableViews) {
        if (names.includes(name)) continue;
        this._tableViews.delete(name);
        this._viewArea.closeView(view);
      }
    });
  }
}

class DatabaseTableTreeElement extends BaseStorageTreeElement {
  constructor(
    private readonly _databaseElement: DatabaseTreeElement,
    tableName: string,
  ) {
    super(tableName, ['database-table-storage-tree-item']);
  }

  get itemURL(): string {
    return `${this._databaseElement.itemURL}/${encodeItemName(this.titleText)}`;
  }

  protected showView(): void {
    this._databaseElement.showTable(this.titleText);
  }
}
