/*
 * Offers one database whose tables are built from the catalogue when the module loads. The window
 * hears of it on enabling and, once enabled, again whenever a reload reaches "parsed". A query is
 * matched against a single pattern and answered with a whole table or an SQL error.
 */
import { products } from '../../recording/catalogue.ts';
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';

const database = { id: 'catalogue', domain: 'shop.test', name: 'catalogue', version: '1.2' };

const tables = new Map<string, object[]>([
  [
    'products',
    products.map(({ id, name, price }) => ({ id, name, price: price.amount, currency: price.currency })),
  ],
  [
    'stock',
    products.flatMap(({ id, stock }) =>
      Object.entries(stock).map(([place, count]) => ({ product: id, place, count })),
    ),
  ],
  ['wishes', []],
]);

const syntaxErrorCode = 5;

/** One database of fixed tables, without an engine: all it can do is give a whole table. */
export class SQLDomain implements Domain {
  #isEnabled = false;

  readonly commands: Commands = {
    'Database.enable': () => {
      this.#isEnabled = true;
      this.#announce();
    },
    'Database.getDatabaseTableNames': ({ databaseId }) => ({ tableNames: [...tablesOf(databaseId).keys()] }),
    'Database.executeSQL': ({ databaseId, query }) => {
      // SELECT * FROM "Stock"; gives Stock, which is looked up in lower case. A quote that opens
      // must also close.
      const name = /^\s*select\s+\*\s+from\s+("?)(\w+)\1\s*;?\s*$/i.exec(query)?.[2];
      const rows = tablesOf(databaseId).get(name?.toLowerCase() ?? '');
      // Values are one flat list, row after row, to be split by the number of columns. The columns
      // come from the first row, so "wishes" has neither columns nor values, but is no error.
      if (rows) return { columnNames: Object.keys(rows[0] ?? {}), values: rows.flatMap(Object.values) };
      const message = `This page has no SQL engine. It answers SELECT * FROM one of: ${[...tables.keys()].join(', ')}`;
      return { sqlError: { code: syntaxErrorCode, message } };
    },
  };

  constructor(private readonly page: ShopPage) {}

  reloading(stage: LoadStage): void {
    if (stage === 'parsed' && this.#isEnabled) this.#announce();
  }

  #announce(): void {
    this.page.send('Database.addDatabase', { database });
  }
}

function tablesOf(databaseId: string): typeof tables {
  return databaseId === database.id ? tables : refuse('No database with this id');
}
