import { UIString } from '../../foundation/text/ui-string.ts';
import type { FolderEntry, FolderError, FolderFile, FolderHandle } from '../../host/folder-handle.ts';
import type { ContentCallback } from '../../network/content-provider.ts';
import { isWholeText, mayHaveLostCharacters, notSavedMessage } from '../lost-characters.ts';
import { joinPath, splitPath } from '../paths.ts';
import type { MetadataCallback, WriteCallback } from '../project-delegate.ts';
import type { IsolatedFileSystemManager } from './isolated-file-system-manager.ts';

const errorNames = new Map<FolderError['kind'] | undefined, string>([
  ['quota-exceeded', 'QUOTA_EXCEEDED_ERR'],
  ['not-found', 'NOT_FOUND_ERR'],
  ['security', 'SECURITY_ERR'],
  ['invalid-modification', 'INVALID_MODIFICATION_ERR'],
  ['invalid-state', 'INVALID_STATE_ERR'],
]);

/**
 * The file operations of one granted folder. Paths may come with or without a leading "/", and are answered
 * without. A failure goes to the diagnostic log and shows in the result; operations on one file run in the order
 * of their calls.
 */
export class IsolatedFileSystem {
  /** By path, the end of the last operation that has been asked for. */
  private readonly _lastOperations = new Map<string, Promise<unknown>>();

  constructor(
    private readonly _manager: IsolatedFileSystemManager,
    private readonly _path: string,
    private readonly _name: string,
    private readonly _rootURL: string,
  ) {}

  static errorMessage(error: unknown): string {
    return `File system error: ${errorNames.get(kindOf(error)) ?? 'Unknown Error'}`;
  }

  path(): string {
    return this._path;
  }

  name(): string {
    return this._name;
  }

  rootURL(): string {
    return this._rootURL;
  }

  /** Calls back once for each file that is not excluded. Nothing tells the end. */
  requestFilesRecursive(path: string, callback: (filePath: string) => void): void {
    this._list(path).then(entries => {
      for (const { isDirectory, fullPath } of entries) {
        if (this._manager.mapping().isFileExcluded(this._path, isDirectory ? `${fullPath}/` : fullPath))
          continue;
        if (isDirectory) this.requestFilesRecursive(fullPath, callback);
        else callback(withoutRoot(fullPath));
      }
    });
  }

  /** A name that is taken gets the first number that makes it free. */
  createFile(path: string, name: string | null, callback: (filePath: string | null) => void): void {
    this._create(path, name || 'NewFile').then(callback);
  }

  /** Tells whether the file is gone, which one that was not there is too. */
  deleteFile(path: string, callback: (isGone: boolean) => void): void {
    const remove = async () => {
      try {
        await (await this._file(path)).remove();
        return true;
      } catch (error) {
        logFailure(error, `when deleting file '${this._path}/${path}'`);
        return kindOf(error) === 'not-found';
      }
    };
    this._inOrder([path], remove, callback);
  }

  requestMetadata(path: string, callback: MetadataCallback): void {
    const read = () =>
      this._file(path)
        .then(file => file.getMetadata())
        .catch(() => undefined);
    this._inOrder([path], read, metadata =>
      callback(metadata?.modificationTime ?? null, metadata?.size ?? null),
    );
  }

  requestFileContent(path: string, callback: ContentCallback): void {
    const read = async () => {
      try {
        const file = await this._file(path);
        return await file.readText().catch(() => null);
      } catch (error) {
        if (kindOf(error) !== 'not-found')
          logFailure(error, `when getting content for file '${this._path}/${path}'`);
        return null;
      }
    };
    this._inOrder([path], read, text => {
      if (text === null) callback(null, UIString('The file could not be read.'));
      else callback(text);
    });
  }

  /** Creates a file that is missing. */
  setFileContent(path: string, content: string, callback: WriteCallback): void {
    const write = async () => {
      try {
        const file = await this._file(path, { create: true });
        if (mayHaveLostCharacters(content) && !(await isUTF8(file)))
          return UIString(notSavedMessage, file.name);
        const writer = await file.createWriter();
        // In this order a write that is refused leaves the old text.
        await writer.write(content);
        await writer.truncate(new Blob([content]).size);
        return null;
      } catch (error) {
        return logFailure(error, `when setting content for file '${this._path}/${path}'`);
      }
    };
    this._inOrder([path], write, callback);
  }

  /** Within the file's directory, and never over another file. */
  renameFile(path: string, newName: string, callback: (success: boolean, name?: string) => void): void {
    const name = newName.trim();
    if (!name || name.includes('/')) {
      callback(false);
      return;
    }
    const rename = () =>
      this._rename(path, name).catch(error => {
        logFailure(error, `when renaming file '${this._path}/${path}' to '${name}'`);
        return undefined;
      });
    const newPath = joinPath(splitPath(path)[0], name);
    this._inOrder([path, newPath], rename, nameNow => (nameNow ? callback(true, nameNow) : callback(false)));
  }

  /** A directory that cannot be read to its end counts as empty. */
  private async _list(path: string): Promise<FolderEntry[]> {
    let activity = `when requesting entry '${path}'`;
    try {
      const directory = await (await this._root()).getDirectory(path);
      activity = `when reading directory '${directory.fullPath}'`;
      const reader = directory.createReader();
      const batches: FolderEntry[][] = [];
      do batches.push(await reader.readEntries());
      while (batches.at(-1)!.length);
      return batches.flat();
    } catch (error) {
      logFailure(error, activity);
      return [];
    }
  }

  private async _create(path: string, name: string): Promise<string | null> {
    let activity = `when getting content for file '${this._path}/${path}'`;
    try {
      const directory = await (await this._root()).getDirectory(path);
      for (let number = 1; ; number++) {
        const candidate = number === 1 ? name : `${name}${number}`;
        activity = `when testing if file exists '${this._path}/${path}/${candidate}'`;
        const file = await directory.getFile(candidate, { create: true, exclusive: true }).catch(error => {
          if (kindOf(error) !== 'invalid-modification') throw error;
        });
        if (file) return withoutRoot(file.fullPath);
      }
    } catch (error) {
      logFailure(error, activity);
      return null;
    }
  }

  /** Answers the new name; none when it is not free. */
  private async _rename(path: string, name: string): Promise<string | undefined> {
    const file = await this._file(path);
    if (file.name === name) return undefined;
    const directory = await file.getParent();
    const isFree = await directory.getFile(name).then(
      () => false,
      error => kindOf(error) === 'not-found',
    );
    return isFree ? (await file.moveTo(directory, name)).name : undefined;
  }

  private async _file(...lookup: Parameters<FolderHandle['getFile']>) {
    return (await this._root()).getFile(...lookup);
  }

  /** Asked for anew by every operation: the host may have taken the folder back. */
  private _root(): Promise<FolderHandle> {
    return new Promise((resolve, reject) =>
      this._manager.requestDOMFileSystem(this._path, handle =>
        handle ? resolve(handle) : reject({ kind: 'invalid-state' } satisfies FolderError),
      ),
    );
  }

  /** Runs the operation, which must not reject, once those before it on the same files have ended. */
  private _inOrder<Result>(
    paths: string[],
    operation: () => Promise<Result>,
    callback: (result: Result) => void,
  ): void {
    const keys = paths.map(withoutRoot);
    const result = Promise.all(keys.map(key => this._lastOperations.get(key))).then(operation);
    for (const key of keys) this._lastOperations.set(key, result);
    result.then(value => {
      for (const key of keys) if (this._lastOperations.get(key) === result) this._lastOperations.delete(key);
      callback(value);
    });
  }
}

async function isUTF8(file: FolderFile): Promise<boolean> {
  const text = await file.readText();
  return isWholeText(text, (await file.getMetadata()).size);
}

function withoutRoot(path: string): string {
  return path.replace(/^\//, '');
}

function kindOf(error: unknown): FolderError['kind'] | undefined {
  return (error as Partial<FolderError> | undefined)?.kind;
}

/** Answers the line that it has logged. */
function logFailure(error: unknown, activity: string): string {
  const line = `${IsolatedFileSystem.errorMessage(error)} ${activity}`;
  console.error(line);
  return line;
}
