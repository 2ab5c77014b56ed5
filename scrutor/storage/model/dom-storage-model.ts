/*
 * Mirrors the key-value storages of the page's origins as objects, and passes the backend's
 * messages about them to listeners. Origins come and go with the events of the resource tree, and
 * each one brings or takes a pair of `DOMStorage` objects. A backend message goes to the
 * dispatcher, which finds the storage through the model and fires the event on that storage, not
 * on the model. Reads and edits go the other way, straight from a `DOMStorage` to the agent. Both
 * directions name a storage by origin and kind.
 */
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { DOMStorageAgent, registerDOMStorageDispatcher } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, textOf } from '../../protocol/foreign.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    domStorageModel: DOMStorageModel;
  }
}

export interface StorageId {
  securityOrigin: string;
  isLocalStorage: boolean;
}

export type StorageItem = [key: string, value: string];

export interface DOMStorageEvents {
  DOMStorageItemsCleared: undefined;
  DOMStorageItemRemoved: { key: string };
  DOMStorageItemAdded: { key: string; value: string };
  DOMStorageItemUpdated: { key: string; oldValue: string; value: string };
}

export interface DOMStorageModelEvents {
  DOMStorageAdded: DOMStorage;
  DOMStorageRemoved: DOMStorage;
}

/** A local and a session storage for each origin that a frame of the inspected page has. */
export class DOMStorageModel extends VelsorObject<DOMStorageModelEvents> {
  static readonly Events = {
    DOMStorageAdded: 'DOMStorageAdded',
    DOMStorageRemoved: 'DOMStorageRemoved',
  } as const;

  /** Of the user, by cell and by what was stored there when the edit began. */
  readonly unsentTexts = new Map<string, string>();
  /**
   * By the text that `keyOf` makes, since id objects with equal contents would be different keys
   * in a map.
   */
  private readonly _storages = new Map<string, DOMStorage>();

  constructor() {
    super();
    // Registered before `enable`. The dispatcher looks a storage up at the moment a message
    // arrives, so it may be made while the map is still empty.
    registerDOMStorageDispatcher(new DOMStorageDispatcher(this));
    DOMStorageAgent.enable();
    // Storages arise from this event alone: origins that the resource tree knew before are not
    // read here, so the model has to exist before they are reported.
    Velsor.resourceTreeModel.addEventListener('SecurityOriginAdded', ({ data }) => this._addOrigin(data));
    Velsor.resourceTreeModel.addEventListener('SecurityOriginRemoved', ({ data }) =>
      this._removeOrigin(data),
    );
  }

  storages(): DOMStorage[] {
    return [...this._storages.values()];
  }

  /** Takes the id as the backend has sent it. */
  storageForId(storageId: unknown): DOMStorage | undefined {
    if (!isRecord(storageId)) return undefined;
    // Anything but a plain `true` counts as session storage.
    return this._storages.get(keyOf(textOf(storageId.securityOrigin), storageId.isLocalStorage === true));
  }

  private _addOrigin(origin: string): void {
    // Local first: the map keeps this order, and so does `storages()`.
    for (const isLocal of [true, false]) {
      const storage = new DOMStorage(origin, isLocal);
      // Stored before the event, so that a listener which looks the storage up by its id finds it.
      this._storages.set(keyOf(origin, isLocal), storage);
      this.dispatchEventToListeners('DOMStorageAdded', storage);
    }
  }

  private _removeOrigin(origin: string): void {
    for (const key of [keyOf(origin, true), keyOf(origin, false)]) {
      const storage = this._storages.get(key);
      // Taken out before the event, so a listener no longer finds the storage in the model and has
      // to use the object it is given. An origin that is not held causes no event.
      this._storages.delete(key);
      if (storage) this.dispatchEventToListeners('DOMStorageRemoved', storage);
    }
  }
}

function keyOf(securityOrigin: string, isLocalStorage: boolean): string {
  // The property order is fixed here, so equal ids give equal texts: origin "o" with `true` gives
  // {"securityOrigin":"o","isLocalStorage":true}.
  return JSON.stringify({ securityOrigin, isLocalStorage });
}

/** Holds no items: it asks for them, and passes on what the backend says about their changes. */
export class DOMStorage extends VelsorObject<DOMStorageEvents> {
  static readonly Events = {
    DOMStorageItemsCleared: 'DOMStorageItemsCleared',
    DOMStorageItemRemoved: 'DOMStorageItemRemoved',
    DOMStorageItemAdded: 'DOMStorageItemAdded',
    DOMStorageItemUpdated: 'DOMStorageItemUpdated',
  } as const;

  constructor(
    readonly securityOrigin: string,
    readonly isLocalStorage: boolean,
  ) {
    super();
  }

  get id(): StorageId {
    // A new object at each read, so two ids must be compared by their fields and not by identity.
    return { securityOrigin: this.securityOrigin, isLocalStorage: this.isLocalStorage };
  }

  getItems(callback: (error: string | null, items: StorageItem[]) => void): void {
    DOMStorageAgent.getDOMStorageItems(this.id, (error, entries: unknown) => {
      // The callback gets an array in either case. A reply without an error but also without a
      // list counts as incomplete, and entries that are no arrays are left out: [['a', '1'], 5]
      // gives one item.
      if (error || !Array.isArray(entries)) callback(error ?? incompleteReply, []);
      else callback(null, entries.filter(Array.isArray).map(itemOf));
    });
  }

  setItem(key: string, value: string, callback: (error: string | null) => void): void {
    // Fires no event itself. The callback hears of success or failure, and listeners hear of the
    // change when the backend reports it to the dispatcher.
    DOMStorageAgent.setDOMStorageItem(this.id, key, value, callback);
  }

  removeItem(key: string, callback: (error: string | null) => void): void {
    DOMStorageAgent.removeDOMStorageItem(this.id, key, callback);
  }
}

function itemOf([key, value]: unknown[]): StorageItem {
  return [textOf(key), textOf(value)];
}

/** What is said about a storage that the model does not hold is dropped. */
class DOMStorageDispatcher {
  constructor(private readonly _model: DOMStorageModel) {}

  domStorageItemsCleared(storageId: unknown): void {
    this._model.storageForId(storageId)?.dispatchEventToListeners('DOMStorageItemsCleared');
  }

  domStorageItemRemoved(storageId: unknown, key: unknown): void {
    const item = { key: textOf(key) };
    this._model.storageForId(storageId)?.dispatchEventToListeners('DOMStorageItemRemoved', item);
  }

  domStorageItemAdded(storageId: unknown, key: unknown, newValue: unknown): void {
    const item = { key: textOf(key), value: textOf(newValue) };
    this._model.storageForId(storageId)?.dispatchEventToListeners('DOMStorageItemAdded', item);
  }

  domStorageItemUpdated(storageId: unknown, key: unknown, oldValue: unknown, newValue: unknown): void {
    // The new value travels as `value`, as in the event for an added item, so a listener can read
    // both alike. A change of "k" from "1" to "2" gives { key: 'k', oldValue: '1', value: '2' }.
    const item = { key: textOf(key), oldValue: textOf(oldValue), value: textOf(newValue) };
    this._model.storageForId(storageId)?.dispatchEventToListeners('DOMStorageItemUpdated', item);
  }
}
