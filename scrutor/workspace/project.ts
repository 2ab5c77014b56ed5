/*
 * Turns the events of a delegate into the list of files of one project, and passes requests about
 * a file on to the delegate by its path. `_positions` maps each path to an index in
 * `_uiSourceCodes`, so the two have to change together. The workspace hears of an added or removed
 * file after the list has changed, but of a reset before it, while the files can still be listed.
 * A rename moves only the index entry; the `UISourceCode` stays the same object.
 */
import type { Progress } from '../foundation/progress.ts';
import type { ContentCallback, SearchCallback } from '../network/content-provider.ts';
import { joinPath } from './paths.ts';
import {
  type FileDescriptor,
  type MetadataCallback,
  type ProjectDelegate,
  type ProjectType,
  projectTypes,
  type RenameCallback,
  type WriteCallback,
} from './project-delegate.ts';
import { UISourceCode } from './ui-source-code.ts';
import type { Workspace } from './workspace.ts';

/** Makes a `UISourceCode` of each file that its delegate announces, and finds it by its path. */
export class Project {
  private readonly _displayName: string;
  private _uiSourceCodes: UISourceCode[] = [];
  /** By path, where the file stands in the list. */
  private readonly _positions = new Map<string, number>();

  constructor(
    readonly workspace: Workspace,
    private readonly _delegate: ProjectDelegate,
  ) {
    // Asked once and kept, unlike id and type.
    this._displayName = _delegate.displayName();
    _delegate.addEventListener('FileAdded', ({ data }) => this._addFile(data));
    _delegate.addEventListener('FileRemoved', ({ data }) => this._removeFile(data));
    _delegate.addEventListener('Reset', () => this._reset());
  }

  id(): string {
    return this._delegate.id();
  }

  type(): ProjectType {
    return this._delegate.type();
  }

  displayName(): string {
    return this._displayName;
  }

  /** Its files are the debugger's own copies of scripts: searches and lists of files leave them out. */
  isServiceProject(): boolean {
    return this.type() === projectTypes.Debugger || this.type() === projectTypes.LiveEdit;
  }

  uiSourceCode(path: string): UISourceCode | null {
    const position = this._positions.get(path);
    // Compared with undefined, since 0 is a valid position.
    return position === undefined ? null : this._uiSourceCodes[position];
  }

  uiSourceCodeForOriginURL(originURL: string): UISourceCode | null {
    return this._uiSourceCodes.find(uiSourceCode => uiSourceCode.originURL() === originURL) ?? null;
  }

  /** The list itself, no copy. A removal changes its order. */
  uiSourceCodes(): readonly UISourceCode[] {
    return this._uiSourceCodes;
  }

  requestMetadata(uiSourceCode: UISourceCode, callback: MetadataCallback): void {
    this._delegate.requestMetadata(uiSourceCode.path(), callback);
  }

  requestFileContent(uiSourceCode: UISourceCode, callback: ContentCallback): void {
    this._delegate.requestFileContent(uiSourceCode.path(), callback);
  }

  canSetFileContent(): boolean {
    return this._delegate.canSetFileContent();
  }

  /** The workspace announces a write that has not failed before the callback hears of it. */
  setFileContent(uiSourceCode: UISourceCode, content: string, callback: WriteCallback): void {
    this._delegate.setFileContent(uiSourceCode.path(), content, error => {
      if (!error)
        this.workspace.dispatchEventToListeners('UISourceCodeContentCommitted', { uiSourceCode, content });
      callback(error);
    });
  }

  canRename(): boolean {
    return this._delegate.canRename();
  }

  /** The file takes its new name from the answer. */
  rename(uiSourceCode: UISourceCode, newName: string, callback: RenameCallback): void {
    // An unchanged name succeeds without the delegate, with the file's present data as the answer.
    if (newName === uiSourceCode.name()) {
      callback(true, newName, uiSourceCode.url, uiSourceCode.originURL(), uiSourceCode.contentType());
      return;
    }
    this._delegate.rename(uiSourceCode.path(), newName, (success, name, ...rest) => {
      // A success without a name counts as a failure, because no new path can be built from it.
      if (!success || !name) {
        callback(false);
        return;
      }
      // Has to run before the callback, while `path()` still gives the old path under which the
      // file is indexed. With the name 'b.js', 'src/a.js' moves to 'src/b.js'.
      this._moveFile(uiSourceCode.path(), joinPath(uiSourceCode.parentPath(), name));
      callback(true, name, ...rest);
    });
  }

  refresh(folderPath: string): void {
    this._delegate.refresh(folderPath);
  }

  /** Drops the files whose path begins like the folder's. */
  excludeFolder(folderPath: string): void {
    this._delegate.excludeFolder(folderPath);
    // File paths have no leading "/": '/lib/' becomes 'lib/'.
    const prefix = folderPath.slice(1);
    // The paths are copied first, as each removal pops and reorders the list.
    for (const path of this._uiSourceCodes.map(uiSourceCode => uiSourceCode.path())) {
      if (path.startsWith(prefix)) this._removeFile(path);
    }
  }

  createFile(
    folderPath: string,
    name: string | null,
    content: string,
    callback: (path: string | null) => void,
  ): void {
    this._delegate.createFile(folderPath, name, content, callback);
  }

  deleteFile(path: string): void {
    const remove = () => this._delegate.deleteFile(path);
    const file = this.uiSourceCode(path);
    // A listed file passes the removal through its `whenWritten`; it leaves the list when the
    // delegate fires `FileRemoved`.
    if (file) file.whenWritten(remove);
    else remove();
  }

  remove(): void {
    this._delegate.remove();
  }

  searchInFileContent(
    uiSourceCode: UISourceCode,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
    callback: SearchCallback,
  ): void {
    this._delegate.searchInFileContent(uiSourceCode.path(), query, caseSensitive, isRegex, callback);
  }

  findFilesMatchingSearchRequest(
    ...request: Parameters<ProjectDelegate['findFilesMatchingSearchRequest']>
  ): void {
    this._delegate.findFilesMatchingSearchRequest(...request);
  }

  indexContent(progress: Progress, callback: () => void): void {
    this._delegate.indexContent(progress, callback);
  }

  dispose(): void {
    // The list is emptied through the delegate's `Reset`, which leads back to `_reset`.
    this._delegate.reset();
  }

  private _addFile(descriptor: FileDescriptor): void {
    const { parentPath, name, originURL, url, contentType, isEditable } = descriptor;
    const path = joinPath(parentPath, name);
    // A path announced again keeps its `UISourceCode` and causes no event, which lets a delegate
    // swap the source behind a file.
    if (this._positions.has(path)) return;
    const uiSourceCode = new UISourceCode(this, parentPath, name, originURL, url, contentType, isEditable);
    uiSourceCode.isContentScript = descriptor.isContentScript;
    // The length before the push is the index that the new file gets.
    this._positions.set(path, this._uiSourceCodes.length);
    this._uiSourceCodes.push(uiSourceCode);
    this.workspace.dispatchEventToListeners('UISourceCodeAdded', uiSourceCode);
  }

  /** The last file fills the hole, so that no other has to move. */
  private _removeFile(path: string): void {
    const position = this._positions.get(path);
    if (position === undefined) return;
    const removed = this._uiSourceCodes[position];
    const last = this._uiSourceCodes.pop()!;
    // In [a, b, c], removing a pops c and puts it at 0, giving [c, b]; removing c needs no more
    // than the pop.
    if (last !== removed) {
      this._uiSourceCodes[position] = last;
      this._positions.set(last.path(), position);
    }
    this._positions.delete(path);
    this.workspace.dispatchEventToListeners('UISourceCodeRemoved', removed);
  }

  private _moveFile(oldPath: string, newPath: string): void {
    // The file may have been removed while the delegate was renaming it.
    if (oldPath === newPath || !this._positions.has(oldPath)) return;
    // A file that has vanished from the disk is still listed, and its name is free.
    this._removeFile(newPath);
    // Read after the removal, which may have shifted this very file into the hole under its old
    // path.
    this._positions.set(newPath, this._positions.get(oldPath)!);
    this._positions.delete(oldPath);
  }

  private _reset(): void {
    this.workspace.dispatchEventToListeners('ProjectWillReset', this);
    this._positions.clear();
    // A new array, so whoever holds the old one from `uiSourceCodes` keeps the files that were
    // there.
    this._uiSourceCodes = [];
  }
}
