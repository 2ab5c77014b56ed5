import { type Setting, settings } from '../../foundation/settings/settings.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { isWin } from '../../host/platform.ts';
import { recordsOf, type Unread } from '../../protocol/foreign.ts';
import { projectTypes } from '../project-delegate.ts';

/** URLs that begin with `urlPrefix` are the files below `pathPrefix`, a path from the folder's root with its "/". */
export interface FileMappingEntry {
  fileSystemPath: string;
  urlPrefix: string;
  pathPrefix: string;
}

export interface ExcludedFolderEntry {
  fileSystemPath: string;
  /** "/build/" names a directory, "/build" a file. */
  path: string;
}

export interface FileSystemMappingEvents {
  FileMappingAdded: FileMappingEntry;
  FileMappingRemoved: FileMappingEntry;
  ExcludedFolderAdded: ExcludedFolderEntry;
  ExcludedFolderRemoved: ExcludedFolderEntry;
}

/** Lists by the path of their folder. */
type StoredLists<Entry> = Record<string, Entry[]>;

export function fileSystemProjectId(fileSystemPath: string): string {
  return `${projectTypes.FileSystem}:${fileSystemPath}`;
}

/**
 * For each folder of the user's machine, which URLs its files stand for and what is left out of it. Every change
 * is stored before it is announced. The paths of files have no leading "/".
 */
export class FileSystemMapping extends VelsorObject<FileSystemMappingEvents> {
  static readonly Events = {
    FileMappingAdded: 'FileMappingAdded',
    FileMappingRemoved: 'FileMappingRemoved',
    ExcludedFolderAdded: 'ExcludedFolderAdded',
    ExcludedFolderRemoved: 'ExcludedFolderRemoved',
  } as const;

  private readonly _mappingSetting = settings.createSetting<StoredLists<FileMappingEntry>>(
    'fileSystemMapping',
    {},
    ['urlPrefix', 'pathPrefix'],
  );
  private readonly _excludedSetting = settings.createSetting<StoredLists<ExcludedFolderEntry>>(
    'excludedFolders',
    {},
    ['path'],
  );
  /** Its keys are the known folders. */
  private readonly _entries = readLists(this._mappingSetting, ['fileSystemPath', 'urlPrefix', 'pathPrefix']);
  private readonly _excluded = readLists(this._excludedSetting, ['fileSystemPath', 'path']);
  /** A change of the setting holds from the next start. */
  private readonly _excludePattern = compilePattern(settings.workspaceFolderExcludePattern.get());

  fileSystemPaths(): string[] {
    return [...this._entries.keys()];
  }

  addFileSystem(fileSystemPath: string): void {
    if (this._entries.has(fileSystemPath)) return;
    this._entries.set(fileSystemPath, []);
    this._save();
  }

  removeFileSystem(fileSystemPath: string): void {
    if (!this._entries.delete(fileSystemPath)) return;
    this._excluded.delete(fileSystemPath);
    this._save();
  }

  mappingEntries(fileSystemPath: string): FileMappingEntry[] {
    return [...(this._entries.get(fileSystemPath) ?? [])];
  }

  /** Does nothing for a folder that is not known. */
  addFileMapping(fileSystemPath: string, urlPrefix: string, pathPrefix: string): void {
    const entries = this._entries.get(fileSystemPath);
    if (!entries) return;
    const entry = { fileSystemPath, urlPrefix, pathPrefix };
    entries.push(entry);
    this._save();
    this.dispatchEventToListeners('FileMappingAdded', entry);
  }

  removeFileMapping(fileSystemPath: string, urlPrefix: string, pathPrefix: string): void {
    const entry = this._remove(
      this._entries.get(fileSystemPath),
      entry => entry.urlPrefix === urlPrefix && entry.pathPrefix === pathPrefix,
    );
    if (entry) this.dispatchEventToListeners('FileMappingRemoved', entry);
  }

  /** Maps the folders in which the URL and the file lie, as far up as their names agree. */
  addMappingForResource(url: string, fileSystemPath: string, filePath: string): void {
    const path = `/${filePath}`;
    let sharedLength = 0;
    for (let offset = 0; offset < path.length && path.at(-1 - offset) === url.at(-1 - offset); offset++) {
      if (path.at(-1 - offset) === '/') sharedLength = offset;
    }
    const prefixOf = (text: string) => text.slice(0, text.length - sharedLength);
    this.addFileMapping(fileSystemPath, prefixOf(url), prefixOf(path));
  }

  /** Fires no event. */
  removeMappingForURL(url: string): void {
    const found = this._entryForURL(url);
    if (found) this._remove(this._entries.get(found.fileSystemPath), entry => entry === found);
  }

  hasMappingForURL(url: string): boolean {
    return this._entryForURL(url) !== undefined;
  }

  fileForURL(url: string): { fileSystemPath: string; filePath: string } | null {
    const entry = this._entryForURL(url);
    if (!entry) return null;
    const filePath = entry.pathPrefix.slice(1) + url.slice(entry.urlPrefix.length);
    return { fileSystemPath: entry.fileSystemPath, filePath };
  }

  /** Empty for a file that no mapping covers. */
  urlForPath(fileSystemPath: string, filePath: string): string {
    const entries = this._entries.get(fileSystemPath) ?? [];
    const entry = longestMatch(entries, filePath, ({ pathPrefix }) => pathPrefix.slice(1));
    return entry ? entry.urlPrefix + filePath.slice(entry.pathPrefix.slice(1).length) : '';
  }

  excludedFolders(fileSystemPath: string): ExcludedFolderEntry[] {
    return [...(this._excluded.get(fileSystemPath) ?? [])];
  }

  addExcludedFolder(fileSystemPath: string, path: string): void {
    const entry = { fileSystemPath, path };
    this._excluded.set(fileSystemPath, [...this.excludedFolders(fileSystemPath), entry]);
    this._save();
    this.dispatchEventToListeners('ExcludedFolderAdded', entry);
  }

  removeExcludedFolder(fileSystemPath: string, path: string): void {
    const entry = this._remove(this._excluded.get(fileSystemPath), entry => entry.path === path);
    if (entry) this.dispatchEventToListeners('ExcludedFolderRemoved', entry);
  }

  /** The path begins with "/", and that of a directory also ends with one. */
  isFileExcluded(fileSystemPath: string, path: string): boolean {
    if (this._excluded.get(fileSystemPath)?.some(entry => entry.path === path)) return true;
    return this._excludePattern?.test(path) ?? false;
  }

  private _entryForURL(url: string): FileMappingEntry | undefined {
    return longestMatch([...this._entries.values()].flat(), url, ({ urlPrefix }) => urlPrefix);
  }

  /** Takes the first that fits out of the list. */
  private _remove<Entry>(list: Entry[] | undefined, fits: (entry: Entry) => boolean): Entry | undefined {
    const index = list?.findIndex(fits) ?? -1;
    if (index < 0) return undefined;
    const [entry] = list!.splice(index, 1);
    this._save();
    return entry;
  }

  private _save(): void {
    this._mappingSetting.set(Object.fromEntries(this._entries));
    this._excludedSetting.set(Object.fromEntries(this._excluded));
  }
}

/** The entry with the longest prefix that begins the text; of equals, the last. */
function longestMatch(
  entries: readonly FileMappingEntry[],
  text: string,
  prefixOf: (entry: FileMappingEntry) => string,
): FileMappingEntry | undefined {
  let best: FileMappingEntry | undefined;
  for (const entry of entries) {
    const prefix = prefixOf(entry);
    if (text.startsWith(prefix) && (!best || prefix.length >= prefixOf(best).length)) best = entry;
  }
  return best;
}

/** Skips what is no list, and records in which one of the fields is no text. */
function readLists<Field extends string>(
  setting: Setting<StoredLists<Record<Field, string>>>,
  fields: Field[],
): Map<string, Record<Field, string>[]> {
  const isWhole = (record: Unread<Record<Field, string>>): record is Record<Field, string> =>
    fields.every(field => typeof record[field] === 'string');
  const lists = new Map<string, Record<Field, string>[]>();
  for (const [fileSystemPath, stored] of Object.entries(setting.get())) {
    const records = recordsOf<Record<Field, string>>(stored);
    if (records) lists.set(fileSystemPath, records.filter(isWhole));
  }
  return lists;
}

function compilePattern(source: string): RegExp | undefined {
  try {
    return source ? new RegExp(source, isWin() ? 'i' : '') : undefined;
  } catch {
    return undefined;
  }
}
