/*
 * Presents one folder of the user's machine as a workspace project. Reads, writes and listings go
 * to the isolated file system, searches and indexing to the folder's index, and what changes in
 * the set of files is announced by events. Both new and renamed files get their URLs and type from
 * the same description. After a reset, late answers may still arrive, but they add no files and
 * start no further searches.
 */
import { intersectOrdered, naturalOrderComparator } from '../../foundation/lists.ts';
import type { Progress } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import {
  type ContentCallback,
  performSearchInContent,
  type SearchCallback,
} from '../../network/content-provider.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { extensionOf, joinPath, pathsMatching, splitPath } from '../paths.ts';
import {
  type FileDescriptor,
  type MetadataCallback,
  type ProjectDelegate,
  type ProjectDelegateEvents,
  type ProjectType,
  projectTypes,
  type RenameCallback,
  type WriteCallback,
} from '../project-delegate.ts';
import type { Workspace } from '../workspace.ts';
import { fileSystemProjectId } from './file-system-mapping.ts';
import { FolderIndex, withSlashes } from './folder-index.ts';
import type { IsolatedFileSystem } from './isolated-file-system.ts';

/**
 * The extension alone decides the type; one that is in no list makes the file `Other`.
 */
const extensionsByType: [ResourceType, string[]][] = [
  [resourceTypes.Script, ['js', 'java', 'coffee', 'ts', 'dart']],
  [resourceTypes.Stylesheet, ['css', 'scss', 'sass', 'less']],
  [resourceTypes.Document, ['htm', 'html', 'asp', 'aspx', 'phtml', 'jsp']],
];

/** The project of one folder of the user's machine. */
export class FileSystemProjectDelegate
  extends VelsorObject<ProjectDelegateEvents>
  implements ProjectDelegate
{
  /**
   * Lets the provider work out the id from a folder's path without having a delegate at hand.
   */
  static readonly projectId = fileSystemProjectId;

  /** Takes the host's answers about searches and indexing. */
  readonly index: FolderIndex;
  private readonly _normalizedPath: string;
  /** Listings that are under way then go on, and must bring no file back. */
  private _isReset = false;

  constructor(
    private readonly _fileSystem: IsolatedFileSystem,
    private readonly _workspace: Workspace,
  ) {
    super();
    // The index needs the path just as the host knows it: it sends it along with requests, and
    // cuts its length off the front of the files that are answered.
    this.index = new FolderIndex(_fileSystem.path());
    // The final slash goes because `_describe` puts its own between folder and file. `/home/work/`
    // becomes `/home/work`, and the root `/` becomes empty.
    this._normalizedPath = withSlashes(_fileSystem.path()).replace(/\/$/, '');
  }

  id(): string {
    return fileSystemProjectId(this.fileSystemPath());
  }

  type(): ProjectType {
    return projectTypes.FileSystem;
  }

  displayName(): string {
    return splitPath(this._normalizedPath)[1];
  }

  fileSystemPath(): string {
    return this._fileSystem.path();
  }

  populate(): void {
    this.refresh('');
  }

  /** Finds new files only: one that was deleted behind our back stays. */
  refresh(folderPath: string): void {
    // Files arrive one at a time through the callback, possibly after a reset, which `_addFile`
    // checks for.
    this._fileSystem.requestFilesRecursive(folderPath, path => this._addFile(path));
  }

  excludeFolder(folderPath: string): void {
    Velsor.isolatedFileSystemManager.mapping().addExcludedFolder(this.fileSystemPath(), folderPath);
  }

  remove(): void {
    // The project is not taken down here: the provider does that when the manager reports the
    // folder as removed.
    Velsor.isolatedFileSystemManager.removeFileSystem(this.fileSystemPath());
  }

  reset(): void {
    // Must come before `abandon`, which answers pending searches at once with empty lists. With
    // the flag still unset, a search with queries left would send the next one to the host for a
    // folder that has gone.
    this._isReset = true;
    this.dispatchEventToListeners('Reset');
    this.index.abandon();
  }

  requestMetadata(path: string, callback: MetadataCallback): void {
    this._fileSystem.requestMetadata(`/${path}`, callback);
  }

  requestFileContent(path: string, callback: ContentCallback): void {
    this._fileSystem.requestFileContent(`/${path}`, callback);
  }

  canSetFileContent(): boolean {
    return true;
  }

  setFileContent(path: string, newContent: string, callback: WriteCallback): void {
    this._fileSystem.setFileContent(`/${path}`, newContent, callback);
  }

  canRename(): boolean {
    return true;
  }

  rename(path: string, newName: string, callback: RenameCallback): void {
    this._fileSystem.renameFile(`/${path}`, newName, (success, name) => {
      // The name that comes back is used from here on, not the one that was asked for. An answer
      // without a name counts as a failure.
      if (!success || !name) {
        callback(false);
        return;
      }
      // A new name can change both the URL and the type: `a.js` renamed to `a.css` turns from a
      // script into a stylesheet.
      const { url, originURL, contentType } = this._describe(joinPath(splitPath(path)[0], name));
      callback(true, name, url, originURL, contentType);
    });
  }

  /** The callback finds the new file in the project. */
  createFile(
    folderPath: string,
    name: string | null,
    content: string,
    callback: (path: string | null) => void,
  ): void {
    this._fileSystem.createFile(folderPath, name, path => {
      if (path === null) {
        Velsor.showErrorMessage(UIString('No file could be created in %s.', this.fileSystemPath()));
        callback(null);
        return;
      }
      // Runs after the content has been written, so that whoever hears of the file can already
      // load it. A failed write is shown, but the file is added all the same, because it has been
      // created by then.
      const add = (writeError: string | null) => {
        if (writeError) Velsor.showErrorMessage(writeError);
        this._addFile(path);
        callback(path);
      };
      if (content) this._fileSystem.setFileContent(path, content, add);
      else add(null);
    });
  }

  deleteFile(path: string): void {
    this._fileSystem.deleteFile(path, isGone => {
      // The file leaves the project only once the deletion is confirmed; after a failure it stays
      // listed.
      if (isGone) this.dispatchEventToListeners('FileRemoved', path);
      else Velsor.showErrorMessage(UIString('%s could not be deleted.', path));
    });
  }

  searchInFileContent(
    path: string,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
    callback: SearchCallback,
  ): void {
    // A file that cannot be read counts as one without matches, so the caller gets an answer in
    // either case.
    this.requestFileContent(path, content =>
      callback(content === null ? [] : performSearchInContent(content, query, caseSensitive, isRegex)),
    );
  }

  /** A first choice, in natural order: the host's index knows no regular expressions, and names all files for them. */
  findFilesMatchingSearchRequest(
    queries: readonly string[],
    fileQueries: readonly string[],
    caseSensitive: boolean,
    isRegex: boolean,
    progress: Progress,
    callback: (paths: string[]) => void,
  ): void {
    // Without queries, a single empty one makes the index name all files, and the file queries
    // alone then narrow them down.
    const remaining = queries.length ? [...queries] : [''];
    progress.setTotalWork(remaining.length);
    // Asks for one query at a time and keeps the files that were named for all so far. If the
    // first query gives `a.js` and `b.js` and the second `b.js` and `c.js`, only `b.js` is left.
    const searchNext = (foundSoFar?: string[]) => {
      const query = remaining.shift()!;
      this.index.search(isRegex ? '' : query, paths => {
        // The intersection takes lists ordered by this same comparator, so sorting has to come
        // first.
        paths.sort(naturalOrderComparator);
        progress.worked();
        // Undefined marks the first round. An empty list is a real result, and stays empty through
        // the later rounds.
        const found = foundSoFar ? intersectOrdered(foundSoFar, paths, naturalOrderComparator) : paths;
        // After a reset the remaining queries are skipped, but the callback below still runs, so
        // the caller is not left waiting.
        if (remaining.length && !this._isReset) {
          searchNext(found);
          return;
        }
        progress.done();
        callback(pathsMatching(found, fileQueries, caseSensitive));
      });
    };
    searchNext();
  }

  indexContent(progress: Progress, callback: () => void): void {
    this.index.update(progress, callback);
  }

  private _addFile(path: string): void {
    // A listing that outlives the reset ends here, so it cannot put files back into a project that
    // was emptied.
    if (!this._isReset) this.dispatchEventToListeners('FileAdded', this._describe(path));
  }

  private _describe(path: string): FileDescriptor {
    const [parentPath, name] = splitPath(path);
    const extension = extensionOf(name);
    // `find` gives a pair of type and extensions, of which only the type is taken; the fallback is
    // a list of one to fit the same pattern.
    const [contentType] = extensionsByType.find(([, list]) => list.includes(extension)) ?? [
      resourceTypes.Other,
    ];
    return {
      parentPath,
      name,
      originURL: `file://${this._normalizedPath}/${path}`,
      url: this._workspace.urlForPath(this.fileSystemPath(), path),
      contentType,
      isEditable: true,
      isContentScript: false,
    };
  }
}
