import { CallbackBarrier } from '../../foundation/callback-barrier.ts';
import type { Progress } from '../../foundation/progress.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { ContentCallback, ContentProvider, SearchCallback } from '../../network/content-provider.ts';
import { joinPath, pathsMatching, splitPath } from '../paths.ts';
import type {
  MetadataCallback,
  ProjectDelegate,
  ProjectDelegateEvents,
  ProjectType,
  RenameCallback,
  WriteCallback,
} from '../project-delegate.ts';

/**
 * A project whose files are content providers; read-only unless a subclass says otherwise. A view may outlive
 * its file: a path that has gone has no content and no matches.
 */
export class ContentProviderBasedProjectDelegate
  extends VelsorObject<ProjectDelegateEvents>
  implements ProjectDelegate
{
  private readonly _contentProviders = new Map<string, ContentProvider>();
  private readonly _contentScriptPaths = new Set<string>();

  constructor(private readonly _type: ProjectType) {
    super();
  }

  id(): string {
    return '';
  }

  type(): ProjectType {
    return this._type;
  }

  displayName(): string {
    return '';
  }

  /** Answers the path. Under a path that is taken, the file stays and reads from the new provider. */
  addContentProvider(
    parentPath: string,
    name: string,
    url: string,
    contentProvider: ContentProvider,
    isEditable: boolean,
    isContentScript = false,
  ): string {
    const path = joinPath(parentPath, name);
    this._register(path, contentProvider, isContentScript);
    this.dispatchEventToListeners('FileAdded', {
      parentPath,
      name,
      originURL: url,
      url,
      contentType: contentProvider.contentType(),
      isEditable,
      isContentScript,
    });
    return path;
  }

  removeFile(path: string): void {
    this._forget(path);
    this.dispatchEventToListeners('FileRemoved', path);
  }

  contentProviders(): ReadonlyMap<string, ContentProvider> {
    return this._contentProviders;
  }

  reset(): void {
    this._contentProviders.clear();
    this._contentScriptPaths.clear();
    this.dispatchEventToListeners('Reset');
  }

  requestMetadata(_path: string, callback: MetadataCallback): void {
    callback(null, null);
  }

  requestFileContent(path: string, callback: ContentCallback): void {
    const contentProvider = this._contentProviders.get(path);
    if (contentProvider) contentProvider.requestContent(callback);
    else callback(null);
  }

  canSetFileContent(): boolean {
    return false;
  }

  setFileContent(_path: string, _newContent: string, callback: WriteCallback): void {
    callback(null);
  }

  canRename(): boolean {
    return false;
  }

  rename(path: string, newName: string, callback: RenameCallback): void {
    this.performRename(path, newName, (success, name) => {
      const contentProvider = this._contentProviders.get(path);
      if (success && name && contentProvider) {
        const isContentScript = this._contentScriptPaths.has(path);
        this._forget(path);
        this._register(joinPath(splitPath(path)[0], name), contentProvider, isContentScript);
      }
      callback(success, name);
    });
  }

  /** For subclasses that can rename. When the callback returns, the file has its new name and path. */
  performRename(
    _path: string,
    _newName: string,
    callback: (success: boolean, newName?: string) => void,
  ): void {
    callback(false);
  }

  refresh(_folderPath: string): void {}

  excludeFolder(_folderPath: string): void {}

  createFile(
    _folderPath: string,
    _name: string | null,
    _content: string,
    _callback: (path: string | null) => void,
  ): void {}

  deleteFile(_path: string): void {}

  remove(): void {}

  searchInFileContent(
    path: string,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
    callback: SearchCallback,
  ): void {
    const contentProvider = this._contentProviders.get(path);
    if (contentProvider) contentProvider.searchInContent(query, caseSensitive, isRegex, callback);
    else callback([]);
  }

  /** Asks all providers at once; the paths come in the order of their answers. */
  findFilesMatchingSearchRequest(
    queries: readonly string[],
    fileQueries: readonly string[],
    caseSensitive: boolean,
    isRegex: boolean,
    progress: Progress,
    callback: (paths: string[]) => void,
  ): void {
    const found: string[] = [];
    const complete = () => {
      progress.done();
      callback(found);
    };
    if (!this._contentProviders.size) {
      setTimeout(complete);
      return;
    }

    const searchFrom = (index: number, path: string, searched: () => void): void => {
      if (index === queries.length) {
        found.push(path);
        searched();
        return;
      }
      this.searchInFileContent(path, queries[index], caseSensitive, isRegex, matches =>
        matches.length ? searchFrom(index + 1, path, searched) : searched(),
      );
    };
    const candidates = pathsMatching(this._searchablePaths(), fileQueries, caseSensitive);
    progress.setTotalWork(candidates.length);
    const barrier = new CallbackBarrier();
    const advance = () => progress.worked();
    for (const path of candidates) searchFrom(0, path, barrier.createCallback(advance));
    barrier.callWhenDone(complete);
  }

  /** There is nothing to prepare: the providers search on demand. */
  indexContent(progress: Progress, callback: () => void): void {
    progress.done();
    callback();
  }

  private _searchablePaths(): string[] {
    const paths = [...this._contentProviders.keys()];
    if (settings.searchInContentScripts.get()) return paths;
    return paths.filter(path => !this._contentScriptPaths.has(path));
  }

  private _register(path: string, contentProvider: ContentProvider, isContentScript: boolean): void {
    this._contentProviders.set(path, contentProvider);
    if (isContentScript) this._contentScriptPaths.add(path);
    else this._contentScriptPaths.delete(path);
  }

  private _forget(path: string): void {
    this._contentProviders.delete(path);
    this._contentScriptPaths.delete(path);
  }
}
