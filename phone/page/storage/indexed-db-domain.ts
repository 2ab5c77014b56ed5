/*
 * Serves the shop's database: its name, its structure and pages of its records, which can also be
 * cleared. Commands find their store through #storeOf and #storesOf, which refuse unknown names.
 * Records are kept as plain values; a request for data sorts a copy by primary key or index, cuts
 * out a page and wraps that as remote objects.
 */
import { products } from '../../recording/catalogue.ts';
import { type Commands, type Domain, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { shopOrigin } from './origins.ts';

type Key = number | string | Date | Key[];

/**
 * One member is expected to be set, according to the kind of key.
 */
interface KeyPayload {
  number?: number;
  string?: string;
  date?: number;
  array?: KeyPayload[];
}

interface Store {
  /**
   * Undefined if the keys are kept apart from the values, as in "stock".
   */
  keyPath?: string;
  /** Each is named after the member that it sorts by. */
  indexes: string[];
  records: { primaryKey: Key; value: Record<string, unknown> }[];
}

const databaseName = 'shop';
const customers = ['Ada', 'Bram', 'Chiara', 'Deniz', 'Emeka', 'Freya', 'Goran'];

/** The shop's one indexed database. */
export class IndexedDBDomain implements Domain {
  readonly #stores = new Map<string, Store>([
    ['orders', { keyPath: 'id', indexes: ['customer'], records: orders() }],
    ['stock', { indexes: [], records: stock() }],
  ]);

  readonly commands: Commands = {
    'IndexedDB.requestDatabaseNames': ({ securityOrigin }) => ({
      databaseNames: securityOrigin === shopOrigin ? [databaseName] : [],
    }),
    'IndexedDB.requestDatabase': database => {
      const objectStores = [...this.#storesOf(database)].map(([name, { keyPath, indexes }]) => ({
        name,
        keyPath: keyPathPayload(keyPath),
        autoIncrement: keyPath !== undefined,
        indexes: indexes.map(name => ({
          name,
          keyPath: keyPathPayload(name),
          unique: false,
          multiEntry: false,
        })),
      }));
      return { databaseWithObjectStores: { name: databaseName, version: '3', intVersion: 3, objectStores } };
    },
    'IndexedDB.requestData': ({ indexName, skipCount, pageSize, keyRange, ...store }) => {
      // What remains of the parameters names the store.
      const { indexes, records } = this.#storeOf(store);
      if (indexName && !indexes.includes(indexName)) refuse('No index with this name');
      const { lower }: { lower?: KeyPayload } = keyRange ?? {};
      // The map makes a new array, so sorting leaves the store's own order alone. A key equal to
      // the lower bound stays in. Records with the same index key, such as one customer's orders,
      // follow by primary key.
      const entries = records
        .map(record => ({ key: indexName ? (record.value[indexName] as Key) : record.primaryKey, ...record }))
        .filter(({ key }) => !lower || compareKeys(key, keyOf(lower)) >= 0)
        .sort((a, b) => compareKeys(a.key, b.key) || compareKeys(a.primaryKey, b.primaryKey));
      // Called after the slice, so that only the entries of the requested page become remote
      // objects. With 120 orders and pages of 50, skipping 50 leaves more (100 < 120), and
      // skipping 100 does not.
      const wrap = (value: unknown) => this.page.objects.wrap(value);
      return {
        objectStoreDataEntries: entries
          .slice(skipCount, skipCount + pageSize)
          .map(({ key, primaryKey, value }) => ({
            key: wrap(key),
            primaryKey: wrap(primaryKey),
            value: wrap(value),
          })),
        hasMore: skipCount + pageSize < entries.length,
      };
    },
    'IndexedDB.clearObjectStore': store => {
      // The store itself stays, without records. A reload does not refill it, as this domain does
      // not listen for one.
      this.#storeOf(store).records = [];
    },
  };

  constructor(private readonly page: ShopPage) {}

  #storesOf(database: { securityOrigin: string; databaseName: string }): Map<string, Store> {
    const isKnown = database.securityOrigin === shopOrigin && database.databaseName === databaseName;
    return isKnown ? this.#stores : refuse('No database with this name');
  }

  #storeOf(store: { securityOrigin: string; databaseName: string; objectStoreName: string }): Store {
    return this.#storesOf(store).get(store.objectStoreName) ?? refuse('No object store with this name');
  }
}

function orders(): Store['records'] {
  // Index 9 gives order 10: one piece (1 + 9 % 3), for Goran (27 % 7 = 6), and unpaid. Days past
  // the end of January run on into the next months.
  return Array.from({ length: 120 }, (_, index) => {
    const { name, price } = products[index % products.length];
    const count = 1 + (index % 3);
    const value = {
      id: index + 1,
      customer: customers[(index * 3) % customers.length],
      placed: new Date(Date.UTC(2026, 0, 1 + index, 10)),
      lines: [{ name, count }],
      total: Math.round(count * price.amount * 100) / 100,
      paid: index % 9 !== 0,
    };
    return { primaryKey: value.id, value };
  });
}

/**
 * One record for each product and place, under a key that is a list of the two.
 */
function stock(): Store['records'] {
  return products
    .slice(0, 6)
    .flatMap(({ id, stock }) =>
      Object.entries(stock).map(([place, count]) => ({ primaryKey: [id, place], value: { count } })),
    );
}

function keyPathPayload(path: string | undefined): object {
  return path === undefined ? { type: 'null' } : { type: 'string', string: path };
}

function keyOf({ number, string, date, array }: KeyPayload): Key {
  // Tested for null and undefined only, so that 0 and an empty text count as keys.
  return number ?? string ?? array?.map(keyOf) ?? new Date(date ?? 0);
}

/** Numbers come before dates, those before texts, and lists last. */
function compareKeys(a: Key, b: Key): number {
  // Of different kinds, the rank decides. Within one kind the comparison does, and dates compare
  // by their time.
  if (!Array.isArray(a) || !Array.isArray(b)) return rankOf(a) - rankOf(b) || Number(a > b) - Number(a < b);
  // The first difference decides; if there is none, the shorter list comes first: [1] against [1,
  // "a"] gives 1 - 2 = -1.
  const differences = a.slice(0, b.length).map((key, index) => compareKeys(key, b[index]));
  return differences.find(Boolean) ?? a.length - b.length;
}

function rankOf(key: Key): number {
  // The position of the first true is the rank: 0 for numbers, 1 for dates, 2 for texts, 3 for
  // lists.
  return [typeof key === 'number', key instanceof Date, typeof key === 'string', true].indexOf(true);
}
