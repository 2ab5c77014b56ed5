/*
 * Shows the facts about one database as a list of names and values. The list is built anew on each
 * update, and the constructor does so once without a database, so that the names are there from
 * the start.
 */
import './indexed-db-views.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { IndexedDatabase } from '../model/indexed-db-model.ts';
import { StorageView } from '../storage-view.ts';

/** Whose database it is, its name and its version. The values are empty until the first `update`. */
export class IDBDatabaseView extends StorageView {
  private readonly _list = createChild(this.element, 'dl', 'indexed-db-database-facts');

  constructor() {
    super();
    this.update();
  }

  update(database?: IndexedDatabase): void {
    const facts = [
      [UIString('Security origin'), database?.databaseId.securityOrigin],
      [UIString('Name'), database?.databaseId.name],
      [UIString('String Version'), database?.version],
      [UIString('Integer Version'), database?.intVersion],
    ];
    this._list.replaceChildren();
    for (const [name, value] of facts) {
      createChild(this._list, 'dt', 'attribute-name').textContent = `${name}:`;
      // A missing fact becomes empty text instead of the word undefined, while a version of 0 is
      // still shown.
      createChild(this._list, 'dd', 'attribute-value source-code').textContent = String(value ?? '');
    }
  }
}
