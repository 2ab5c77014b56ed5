import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { recordsOf, type Unread } from '../../protocol/foreign.ts';
import { projectTypes } from '../project-delegate.ts';
import type { UISourceCode } from '../ui-source-code.ts';
import { Revision } from './revision.ts';

/** One stored revision; its text stands under `key`. */
interface HistoryItem {
  url: string;
  /** Of the main frame: names the page load to which the revision belongs. */
  loaderId: string;
  timestamp: number;
  key: string;
}

type PageFile = Pick<HistoryItem, 'url' | 'loaderId'>;

/** By URL, in the order of the commits. */
type Registry = Map<string, HistoryItem[]>;

const registryKey = 'revision-history';

/** Of all texts together. Browsers give a page some 5,000,000, and settings and breakpoints need their share. */
const maxStoredCharacters = 2_000_000;

/**
 * Keeps the revisions of the inspected page's files in local storage for as long as that page stays loaded, so
 * that a front-end that is opened again shows the texts that the page runs. Other windows keep the revisions of
 * their pages in the same place.
 */
export class StoredRevisions {
  private readonly _storage = settings.storage;
  private readonly _setting = settings.createSetting<Record<string, HistoryItem[]>>(registryKey, {}, ['key']);
  private _registry?: Registry;
  /** The page load that this window shows, as far as it has been told. */
  private _loaderId: string | undefined;
  private _unwritten: { item: Omit<HistoryItem, 'key'>; text: string }[] = [];

  /**
   * The write follows in a task of its own. A file that has stayed open after its page has gone keeps its texts to
   * itself: they would pass for what the new page has.
   */
  persist({ uiSourceCode, timestamp, _text: text }: Revision): void {
    const loaderId = currentLoaderId();
    if (!this._storage || loaderId === undefined || !isStored(uiSourceCode)) return;
    if (uiSourceCode.project().uiSourceCode(uiSourceCode.path()) !== uiSourceCode) return;
    const item = { url: uiSourceCode.contentURL(), loaderId, timestamp: timestamp.getTime() };
    this._unwritten.push({ item, text });
    setTimeout(() => {
      for (const { item, text } of this._unwritten.splice(0)) this._write(item, text);
    });
  }

  /** Those of this page load whose text is still there, oldest first. */
  restore(uiSourceCode: UISourceCode): Revision[] {
    this._registry ??= this._storedRegistry();
    const items = this._registry.get(uiSourceCode.contentURL());
    if (!items || !isStored(uiSourceCode)) return [];
    return items.flatMap(({ loaderId, key, timestamp }) => {
      const text = loaderId === currentLoaderId() ? this._text(key) : null;
      return text === null ? [] : [new Revision(uiSourceCode, text, new Date(timestamp))];
    });
  }

  clear(uiSourceCode: UISourceCode): void {
    if (!isStored(uiSourceCode)) return;
    const [url, current] = [uiSourceCode.contentURL(), currentLoaderId()];
    this._forget(item => item.url === url && item.loaderId === current);
  }

  /** Drops what belongs to the page that this window has left. */
  filterOutStaleRevisions(): void {
    const [former, current] = [this._loaderId, currentLoaderId()];
    if (current === undefined || current === former) return;
    this._loaderId = current;
    if (former !== undefined) this._forget(item => item.loaderId === former);
  }

  private _forget(isForgotten: (item: PageFile) => boolean): void {
    this._unwritten = this._unwritten.filter(({ item }) => !isForgotten(item));
    const registry = this._storedRegistry();
    if (this._drop(registry, isForgotten)) this._store(registry);
  }

  private _write({ url, loaderId, timestamp: time }: Omit<HistoryItem, 'key'>, text: string): void {
    const registry = this._storedRegistry();
    // Two commits within a millisecond must not share a key.
    const timestamp = Math.max(time, (registry.get(url)?.at(-1)?.timestamp ?? 0) + 1);
    const key = `${registryKey}|${url}|${loaderId}|${timestamp}`;
    if (this._makeRoom(registry, text.length) && this._set(key, text)) {
      registry.set(url, [...(registry.get(url) ?? []), { url, loaderId, timestamp, key }]);
      if (this._store(registry)) return;
    }
    // Else an older text would be restored as if it were the last.
    this._drop(registry, item => item.url === url && item.loaderId === loaderId);
    this._store(registry);
  }

  /** Drops the oldest texts until one of that length fits. False, and nothing dropped, when it never would. */
  private _makeRoom(registry: Registry, length: number): boolean {
    let room = maxStoredCharacters - length;
    if (room < 0) return false;
    const items = [...registry.values()].flat();
    const kept = new Set<HistoryItem>();
    for (const item of items.sort((a, b) => b.timestamp - a.timestamp)) {
      room -= this._text(item.key)?.length ?? 0;
      if (room < 0) break;
      kept.add(item);
    }
    this._drop(registry, item => !kept.has(item));
    return true;
  }

  /** From this registry, and their texts from the storage. Tells whether there were any. */
  private _drop(registry: Registry, isDropped: (item: HistoryItem) => boolean): boolean {
    let hasDropped = false;
    for (const [url, items] of registry) {
      for (const { key } of items.filter(isDropped)) {
        this._storage?.removeItem(key);
        hasDropped = true;
      }
      const kept = items.filter(item => !isDropped(item));
      if (kept.length) registry.set(url, kept);
      else registry.delete(url);
    }
    return hasDropped;
  }

  /** With what other windows have stored by now. */
  private _storedRegistry(): Registry {
    this._registry = parseRegistry(this._setting.refresh());
    return this._registry;
  }

  private _store(registry: Registry): boolean {
    return this._setting.set(Object.fromEntries(registry));
  }

  private _text(key: string): string | null {
    return this._storage?.getItem(key) ?? null;
  }

  /** False when the storage is full. */
  private _set(key: string, text: string): boolean {
    try {
      this._storage?.setItem(key, text);
      return true;
    } catch {
      return false;
    }
  }
}

/**
 * The debugger's copy of a script has the URL of its network file, and a folder keeps its texts itself.
 * "scrutor://" is the scheme of style sheets that the front-end has made.
 */
function isStored(uiSourceCode: UISourceCode): boolean {
  const project = uiSourceCode.project();
  if (project.isServiceProject() || project.type() === projectTypes.FileSystem) return false;
  const url = uiSourceCode.contentURL();
  return url !== '' && !url.startsWith('scrutor://');
}

function currentLoaderId(): string | undefined {
  return Velsor.resourceTreeModel?.mainFrame?.loaderId;
}

function parseRegistry(stored: Record<string, HistoryItem[]>): Registry {
  const registry: Registry = new Map();
  for (const [url, list] of Object.entries(stored)) {
    const items = recordsOf<HistoryItem>(list)?.filter((item): item is HistoryItem =>
      isHistoryItem(item, url),
    );
    if (items?.length) registry.set(url, items);
  }
  return registry;
}

function isHistoryItem({ url, loaderId, timestamp, key }: Unread<HistoryItem>, listURL: string): boolean {
  return (
    url === listURL &&
    typeof loaderId === 'string' &&
    typeof timestamp === 'number' &&
    typeof key === 'string' &&
    key.startsWith(`${registryKey}|`)
  );
}
