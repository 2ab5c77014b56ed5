/*
 * Keeps the category row for IndexedDB in step with the model: a database that is added, loaded or
 * removed adds, updates or removes its row. The model is made only when the section is
 * initialized, and its events drive everything after that. Rows are found by database id, and an
 * event whose row has gone is ignored.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { type DatabaseId, IndexedDBModel } from '../model/indexed-db-model.ts';
import type { StorageSection } from '../storage-section.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { IDBDatabaseTreeElement } from './idb-tree-elements.ts';

/** The indexed databases. They come and go with their origins, so a new page needs no reset. */
export class IndexedDBTreeElement extends StorageCategoryTreeElement implements StorageSection {
  readonly categories = [this];
  declare readonly children: IDBDatabaseTreeElement[];
  private _model: IndexedDBModel | undefined;

  constructor(viewArea: ViewArea) {
    super(viewArea, UIString('IndexedDB'), 'IndexedDB', ['indexed-db-storage-tree-item']);
  }

  initialize(): void {
    // A second model would add each database's row twice.
    if (this._model) return;
    const model = new IndexedDBModel();
    this._model = model;
    model.addEventListener('DatabaseAdded', ({ data: databaseId }) => {
      this.appendChild(new IDBDatabaseTreeElement({ viewArea: this.viewArea, model, databaseId }));
      // Asked for after the row is in place, since the answer looks for that row.
      model.refreshDatabase(databaseId);
    });
    model.addEventListener('DatabaseRemoved', ({ data: databaseId }) => {
      const element = this._elementFor(databaseId);
      // Clearing comes before removal, so that the views below release their entries.
      element?.clear();
      if (element) this.removeFormerRow(element);
    });
    model.addEventListener('DatabaseLoaded', ({ data }) => {
      const element = this._elementFor(data.databaseId);
      element?.update(data);
      // Reported after the update, when the rows for stores and indexes exist and can be chosen
      // again.
      if (element) this.rowHasCome(element);
    });
  }

  protected override populateContextMenu(menu: ContextMenu): void {
    menu.appendItem(UIString('Refresh IndexedDB'), () => {
      // Before initialization there is no model to refresh, and making it is what lists the
      // databases.
      if (this._model) this._model.refreshDatabaseNames();
      else this.initialize();
    });
  }

  private _elementFor(databaseId: DatabaseId): IDBDatabaseTreeElement | undefined {
    return this.children.find(element => element.databaseId.equals(databaseId));
  }
}
