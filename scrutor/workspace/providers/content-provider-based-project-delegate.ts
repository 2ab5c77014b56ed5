/*
 * Keeps a map from path to content provider and answers a project's requests for content and
 * matches from it. Adding, removing and resetting change the map before they fire their event, so
 * a listener that asks for content at once meets the new state. `_register` and `_forget` keep the
 * set of content script paths in step with the map. For a rename, a subclass supplies
 * `performRename`, and `rename` moves the entries once that has answered.
 */
import { longestWait } from '../../foundation/edit-queue.ts';
import type { Progress } from '../../foundation/progress.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { SilenceTimer } from '../../foundation/silence-timer.ts';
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
    // Fires for a taken path as well, so listeners have to cope with a file they already know.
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
      // Looked up in the answer, not before the call: a file removed in the meantime has no
      // provider and is not put back.
      const contentProvider = this._contentProviders.get(path);
      if (success && name && contentProvider) {
        // Read before `_forget`, which drops the mark.
        const isContentScript = this._contentScriptPaths.has(path);
        this._forget(path);
        // Registering comes after forgetting, so a file whose path stays the same is not lost.
        // From 'src/a.js' and 'b.js' comes 'src/b.js'.
        this._register(joinPath(splitPath(path)[0], name), contentProvider, isContentScript);
      }
      // Runs last, so that whoever it tells can already read the file under its new path.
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

  /**
   * Asks all providers at once; the paths come in the order of their answers. Where one could not search, or has
   * fallen silent, its text has to tell: such a path is among them.
   */
  findFilesMatchingSearchRequest(
    queries: readonly string[],
    fileQueries: readonly string[],
    caseSensitive: boolean,
    isRegex: boolean,
    progress: Progress,
    callback: (paths: string[]) => void,
  ): void {
    const found: string[] = [];
    // The paths still without a verdict. One leaves the set when it is decided, and an empty set
    // means the search is over.
    const asked = new Set(pathsMatching(this._searchablePaths(), fileQueries, caseSensitive));
    // The arrow function puts off reading `complete`, which is declared only below.
    const silence = new SilenceTimer(() => complete());
    const complete = () => {
      silence.stop();
      // On a normal end nothing is left here; after a silence these are the undecided paths, which
      // count as found.
      for (const path of asked) found.push(path);
      // Makes answers that come after the end fail the `asked.has` test, so the callback is not
      // run again.
      asked.clear();
      progress.done();
      callback(found);
    };
    const answered = (path: string, matches: boolean) => {
      asked.delete(path);
      if (matches) found.push(path);
      progress.worked();
      if (!asked.size) complete();
    };
    const searchFrom = (index: number, path: string): void => {
      // Queries are asked one by one, each only after the one before it has not ruled the file
      // out. With two queries, index 2 means that both are through; with none, each path counts at
      // once.
      if (index === queries.length) {
        answered(path, true);
        return;
      }
      this.searchInFileContent(path, queries[index], caseSensitive, isRegex, matches => {
        if (!asked.has(path)) return;
        // Each answer for an undecided path starts the wait anew, so the limit is on silence and
        // not on the whole search.
        silence.restart(longestWait);
        // Only an empty list rules a file out. For null the comparison is undefined === 0, which
        // is false, and the next query follows.
        if (matches?.length === 0) answered(path, false);
        else searchFrom(index + 1, path);
      });
    };
    progress.setTotalWork(asked.size);
    // Set before the loop, because providers may answer within the call: the last answer stops the
    // timer, and starting it afterwards would complete the search twice. With no path to ask, no
    // answer would ever come, so a wait of 0 ends the search.
    silence.restart(asked.size ? longestWait : 0);
    for (const path of [...asked]) searchFrom(0, path);
  }

  /** There is nothing to prepare: the providers search on demand. */
  indexContent(progress: Progress, callback: () => void): void {
    progress.done();
    callback();
  }

  private _searchablePaths(): string[] {
    const paths = [...this._contentProviders.keys()];
    // Read at every search, so a change of the setting counts from the next one.
    if (settings.searchInContentScripts.get()) return paths;
    return paths.filter(path => !this._contentScriptPaths.has(path));
  }

  private _register(path: string, contentProvider: ContentProvider, isContentScript: boolean): void {
    this._contentProviders.set(path, contentProvider);
    // The deletion matters when a path is taken over: a mark left by the former provider would
    // keep the file out of searches.
    if (isContentScript) this._contentScriptPaths.add(path);
    else this._contentScriptPaths.delete(path);
  }

  private _forget(path: string): void {
    this._contentProviders.delete(path);
    this._contentScriptPaths.delete(path);
  }
}
