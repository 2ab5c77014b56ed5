/*
 * Turns the backend's database announcements into objects that can be asked for table names or
 * handed a statement. An announcement reaches the model through the dispatcher it registers,
 * becomes a `Database` stored by its id, and goes out as `DatabaseAdded`. From then on the
 * `Database` sends its own commands under that id, without the model. Payloads and replies are
 * untyped, so their fields go through the readers of `foreign.ts` before a caller sees them.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { DatabaseAgent, registerDatabaseDispatcher } from '../../protocol/agents.ts';
import { isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    databaseModel: DatabaseModel;
  }
}

/** `values` holds all cells, row after row. A statement that gives no rows has no columns. */
export type SQLResultCallback = (columnNames: string[], values: unknown[]) => void;

const versionErrorCode = 2;

/** The SQL databases that the inspected page has opened. The backend never takes one back. */
export class DatabaseModel extends VelsorObject<{ DatabaseAdded: Database }> {
  static readonly Events = { DatabaseAdded: 'DatabaseAdded' } as const;

  private readonly _databases = new Map<string, Database>();

  constructor() {
    super();
    // Registered before `enable`, so that an announcement which follows the enabling finds a
    // receiver.
    registerDatabaseDispatcher({ addDatabase: (payload: unknown) => this._addDatabase(payload) });
    DatabaseAgent.enable();
  }

  /** In the order of their arrival. */
  databases(): Database[] {
    return [...this._databases.values()];
  }

  databaseForId(databaseId: string): Database | undefined {
    return this._databases.get(databaseId);
  }

  private _addDatabase(payload: unknown): void {
    if (!isRecord(payload)) return;
    const { id, domain, name, version } = payload;
    const database = new Database(textOf(id), textOf(domain), textOf(name), textOf(version));
    // Stored before the event, so that a listener can already find it with `databaseForId`. A
    // repeated id replaces the object but keeps its place in the list.
    this._databases.set(database.id, database);
    this.dispatchEventToListeners('DatabaseAdded', database);
  }
}

export class Database {
  constructor(
    readonly id: string,
    readonly domain: string,
    readonly name: string,
    readonly version: string,
  ) {}

  /** In the order of their character codes. A failure is silent. */
  getTableNames(callback: (names: string[]) => void): void {
    DatabaseAgent.getDatabaseTableNames(this.id, (error, names: unknown) => {
      if (!error && Array.isArray(names)) callback(names.map(textOf).sort());
    });
  }

  executeSql(query: string, onSuccess: SQLResultCallback, onError: (message: string) => void): void {
    DatabaseAgent.executeSQL(this.id, query, (error, names: unknown, values: unknown, sqlError: unknown) => {
      // A failure comes in two ways: as the error of the command itself, or as a record inside a
      // reply that otherwise succeeded.
      if (error) onError(error);
      else if (isRecord(sqlError)) onError(messageOf(sqlError));
      else onSuccess(listOf(names).map(textOf), listOf(values).map(cellOf));
    });
  }
}

function messageOf({ message, code }: Record<string, unknown>): string {
  if (textOf(message)) return textOf(message);
  // Reached only without a message: `{ code: 2 }` gives this text, while `{ message: 'busy', code:
  // 2 }` gives "busy".
  if (numberOf(code, 0) === versionErrorCode) return UIString('Database no longer has expected version.');
  return UIString('An unexpected error %s occurred.', textOf(code));
}

function cellOf(value: unknown): unknown {
  // A record becomes text, while numbers and strings pass unchanged.
  return isRecord(value) ? textOf(value) : value;
}
