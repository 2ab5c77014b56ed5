/*
 * Tracks which indexed databases the page's origins have, and fetches their structure and their
 * entries on demand. A list of names from the backend is compared with the names known so far, and
 * the difference goes out as events, while databases that remain have their structure requested
 * again. Structure comes back through `DatabaseLoaded`, entries through the callback of
 * `loadData`. The map of names also serves as the record of which origins are present, and replies
 * for an origin that has left it are dropped. The functions at the end turn untyped payloads into
 * the exported shapes.
 */
import { NewestOnly } from '../../foundation/newest-only.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { IndexedDBAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { idbKeyPathFromKeyPath, type KeyPath, keyRangeFromIDBKeyRange } from './indexed-db-keys.ts';

export class DatabaseId {
  constructor(
    readonly securityOrigin: string,
    readonly name: string,
  ) {}

  equals(other: DatabaseId): boolean {
    // Ids are made anew for the events, so two that mean the same database are often different
    // objects and `===` would not do.
    return this.securityOrigin === other.securityOrigin && this.name === other.name;
  }
}

export interface IndexedDatabase {
  databaseId: DatabaseId;
  version: string;
  /**
   * Undefined when the backend has sent no number.
   */
  intVersion: number | undefined;
  objectStores: Map<string, ObjectStore>;
}

export interface ObjectStore {
  name: string;
  keyPath: KeyPath;
  autoIncrement: boolean;
  indexes: Map<string, Index>;
}

export interface Index {
  name: string;
  keyPath: KeyPath;
  unique: boolean;
  multiEntry: boolean;
}

export interface Entry {
  /**
   * The three are remote objects that `releaseEntries` has to give back once the page of entries
   * is no longer shown.
   */
  key: RemoteObject;
  primaryKey: RemoteObject;
  value: RemoteObject;
}

export interface PageRequest {
  databaseId: DatabaseId;
  objectStoreName: string;
  /** Without it, the entries of the store itself. */
  indexName?: string;
  range?: IDBKeyRange;
  skipCount: number;
  pageSize: number;
}

/** Whoever gets a page releases its entries. */
export interface EntryPage {
  entries: Entry[];
  hasMore: boolean;
}

export interface IndexedDBModelEvents {
  DatabaseAdded: DatabaseId;
  DatabaseRemoved: DatabaseId;
  DatabaseLoaded: IndexedDatabase;
}

/**
 * The indexed databases of the inspected page's origins. It keeps their names and nothing else. The backend
 * reports no changes: what is not asked for again stays as it was.
 */
export class IndexedDBModel extends VelsorObject<IndexedDBModelEvents> {
  static readonly EventTypes = {
    DatabaseAdded: 'DatabaseAdded',
    DatabaseRemoved: 'DatabaseRemoved',
    DatabaseLoaded: 'DatabaseLoaded',
  } as const;

  /**
   * An origin has a set here for as long as it is present, even an empty one. `has(origin)` is
   * therefore the test for whether a late reply still matters.
   */
  private readonly _databaseNamesBySecurityOrigin = new Map<string, Set<string>>();
  /** By what is asked for. */
  private readonly _replies = new Map<string, NewestOnly>();

  constructor() {
    super();
    IndexedDBAgent.enable();
    const { resourceTreeModel } = Velsor;
    resourceTreeModel.addEventListener('SecurityOriginAdded', ({ data }) => this._addOrigin(data));
    resourceTreeModel.addEventListener('SecurityOriginRemoved', ({ data }) => this._removeOrigin(data));
    // The events tell of later origins only, so those that the resource tree has already are taken
    // in here.
    for (const origin of resourceTreeModel.securityOrigins) this._addOrigin(origin);
  }

  /** Of the databases that are still there, the structure is read again. */
  refreshDatabaseNames(): void {
    for (const origin of this._databaseNamesBySecurityOrigin.keys()) this._loadDatabaseNames(origin);
  }

  /** Answers with `DatabaseLoaded`. */
  refreshDatabase(databaseId: DatabaseId): void {
    const { securityOrigin, name } = databaseId;
    const answered = (error: string | null, payload: unknown) => {
      // A failure is logged and fires no event, so whoever waits for `DatabaseLoaded` may wait in
      // vain.
      if (error || !isRecord(payload)) logFailure(error);
      else if (this._databaseNamesBySecurityOrigin.has(securityOrigin))
        this.dispatchEventToListeners('DatabaseLoaded', databaseOf(databaseId, payload));
    };
    // The pair is written as JSON so that origin and name stay apart. 'o' and 'd' give ["o","d"],
    // which also differs from the bare origin under which `_loadDatabaseNames` asks.
    const replies = this._repliesFor(JSON.stringify([securityOrigin, name]));
    IndexedDBAgent.requestDatabase(securityOrigin, name, replies.callback(answered));
  }

  /** Calls back after a refusal too, which the user is told of. */
  clearObjectStore(
    { securityOrigin, name }: DatabaseId,
    objectStoreName: string,
    callback: () => void,
  ): void {
    IndexedDBAgent.clearObjectStore(securityOrigin, name, objectStoreName, error => {
      if (error) Velsor.showErrorMessage(error);
      callback();
    });
  }

  /** Calls back without a page when the request has failed, or the origin has gone meanwhile. */
  loadData(request: PageRequest, callback: (page?: EntryPage) => void): void {
    const { databaseId, objectStoreName, indexName = '', range, skipCount, pageSize } = request;
    const { securityOrigin, name } = databaseId;
    const answer = (error: string | null, payloads: unknown, hasMore: unknown) => {
      if (error || !Array.isArray(payloads)) {
        Velsor.showErrorMessage(error ?? incompleteReply);
        callback();
      } else if (this._databaseNamesBySecurityOrigin.has(securityOrigin)) {
        // Payloads that are no records are left out, so a page can hold fewer entries than were
        // asked for. Its length does not tell whether more follow, `hasMore` does.
        callback({ entries: payloads.filter(isRecord).map(entryOf), hasMore: hasMore === true });
      } else {
        // No message here: that an origin has gone is no failure, but the caller must still learn
        // that its request is over.
        callback();
      }
    };
    // The range is turned into plain data for the protocol. Without a range this stays undefined.
    const keyRange = range && keyRangeFromIDBKeyRange(range);
    IndexedDBAgent.requestData(
      securityOrigin,
      name,
      objectStoreName,
      indexName,
      skipCount,
      pageSize,
      keyRange,
      answer,
    );
  }

  private _addOrigin(origin: string): void {
    // The set must be there before the reply, because `_takeNames` ignores an origin without one.
    // Being empty, it makes the names in the first reply count as added.
    this._databaseNamesBySecurityOrigin.set(origin, new Set());
    this._loadDatabaseNames(origin);
  }

  private _removeOrigin(origin: string): void {
    // Before the deletion: an empty list of names makes `_takeNames` fire `DatabaseRemoved` for
    // what is known. In the reverse order it would find no set and return without an event.
    this._takeNames(origin, []);
    this._databaseNamesBySecurityOrigin.delete(origin);
  }

  private _loadDatabaseNames(origin: string): void {
    const answered = (error: string | null, names: unknown) => {
      // After a failure the known names stay, since an unanswered question does not mean that the
      // databases have gone.
      if (error || !Array.isArray(names)) logFailure(error);
      else this._takeNames(origin, names.map(textOf));
    };
    IndexedDBAgent.requestDatabaseNames(origin, this._repliesFor(origin).callback(answered));
  }

  private _repliesFor(question: string): NewestOnly {
    // Requests with the same question share one object, and different questions do not touch each
    // other. The object stays when its origin goes, so an origin that returns meets it again.
    const replies = this._replies.get(question) ?? new NewestOnly();
    this._replies.set(question, replies);
    return replies;
  }

  private _takeNames(origin: string, names: string[]): void {
    // With a and b known, the names b and c remove a, read b again and add c.
    const before = this._databaseNamesBySecurityOrigin.get(origin);
    // The origin has gone while its reply was under way.
    if (!before) return;
    // The set drops duplicates and keeps the sorted order, which is then the order of the events.
    const now = new Set(names.toSorted(compareNames));
    // Put in place before the events, so that a listener which calls back into the model meets the
    // new state. The old set is not changed and can still be walked below.
    this._databaseNamesBySecurityOrigin.set(origin, now);
    for (const name of before)
      if (!now.has(name)) this.dispatchEventToListeners('DatabaseRemoved', new DatabaseId(origin, name));
    for (const name of now) {
      const databaseId = new DatabaseId(origin, name);
      // A new database is only announced. Its structure is not requested until someone calls
      // `refreshDatabase` for it.
      if (before.has(name)) this.refreshDatabase(databaseId);
      else this.dispatchEventToListeners('DatabaseAdded', databaseId);
    }
  }
}

export function releaseEntries(entries: Entry[]): void {
  for (const { key, primaryKey, value } of entries) {
    // An entry holds three separate remote objects, and releasing one does not release the others.
    for (const object of [key, primaryKey, value]) object.release();
  }
}

function logFailure(error: string | null): void {
  console.error(`IndexedDBAgent error: ${error ?? incompleteReply}`);
}

type Payload = Record<string, unknown>;

function databaseOf(databaseId: DatabaseId, { version, intVersion, objectStores }: Payload): IndexedDatabase {
  return {
    databaseId,
    version: textOf(version),
    intVersion: numberOf(intVersion, undefined),
    objectStores: byName(objectStores, objectStoreOf),
  };
}

function objectStoreOf({ name, keyPath, autoIncrement, indexes }: Payload): ObjectStore {
  return {
    name: textOf(name),
    keyPath: idbKeyPathFromKeyPath(keyPath),
    autoIncrement: autoIncrement === true,
    indexes: byName(indexes, indexOf),
  };
}

function indexOf({ name, keyPath, unique, multiEntry }: Payload): Index {
  return {
    name: textOf(name),
    keyPath: idbKeyPathFromKeyPath(keyPath),
    unique: unique === true,
    multiEntry: multiEntry === true,
  };
}

function entryOf({ key, primaryKey, value }: Payload): Entry {
  const objectOf = (payload: unknown) =>
    RemoteObject.fromReply(null, payload) ?? RemoteObject.fromPrimitiveValue(undefined);
  return { key: objectOf(key), primaryKey: objectOf(primaryKey), value: objectOf(value) };
}

function byName<Named extends { name: string }>(
  payloads: unknown,
  read: (payload: Payload) => Named,
): Map<string, Named> {
  const records = listOf(payloads).filter(isRecord).map(read);
  // Sorted before the map is built, because a map is walked in the order of insertion. Of two
  // records with the same name the later one wins, in the place of the first.
  records.sort((a, b) => compareNames(a.name, b.name));
  return new Map(records.map(record => [record.name, record]));
}

/** Whole numbers first, ascending. All other names are equal, so a sort leaves them in their order. */
function compareNames(a: string, b: string): number {
  // Names from 4294967295 upwards rank with the texts, as they do among the keys of a plain
  // object. So 10, b, 2, a becomes 2, 10, b, a, and "07" is a text because of its leading zero.
  const beyondNumbers = 2 ** 32 - 1;
  const rankOf = (name: string) =>
    /^(0|[1-9]\d*)$/.test(name) ? Math.min(Number(name), beyondNumbers) : beyondNumbers;
  return rankOf(a) - rankOf(b);
}
