import type { Progress } from '../../foundation/progress.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isWin } from '../../host/platform.ts';

/** Shared by all folders, so that an id alone tells whom the host's answer is for. */
let lastRequestId = 0;

/** The host's search index of one folder. Answers with an id that is not pending here are ignored. */
export class FolderIndex {
  private readonly _searches = new Map<number, (paths: string[]) => void>();
  private readonly _indexings = new Map<number, { progress: Progress; callback: () => void }>();

  constructor(private readonly _fileSystemPath: string) {}

  /** Answers the project paths of the files that may hold the text; for the empty text, of all. */
  search(query: string, callback: (paths: string[]) => void): void {
    const requestId = ++lastRequestId;
    this._searches.set(requestId, callback);
    ScrutorFrontendHost.searchInPath(requestId, this._fileSystemPath, query);
  }

  /** After a cancel the callback is never called. */
  update(progress: Progress, callback: () => void): void {
    const requestId = ++lastRequestId;
    this._indexings.set(requestId, { progress, callback });
    progress.setTotalWork(1);
    progress.addEventListener('Canceled', () => {
      if (this._indexings.delete(requestId)) ScrutorFrontendHost.stopIndexing(requestId);
    });
    ScrutorFrontendHost.indexPath(requestId, this._fileSystemPath);
  }

  /** For a folder that has gone: whoever waits for the host need wait no longer. */
  abandon(): void {
    for (const requestId of [...this._indexings.keys()]) this.indexingDone(requestId);
    for (const requestId of [...this._searches.keys()]) this.searchCompleted(requestId, []);
  }

  searchCompleted(requestId: number, files: string[]): void {
    const callback = this._searches.get(requestId);
    this._searches.delete(requestId);
    // The path of a whole disk ends with its separator, those of other folders need not.
    callback?.(files.map(file => withSlashes(file.slice(this._fileSystemPath.length)).replace(/^\//, '')));
  }

  indexingTotalWorkCalculated(requestId: number, totalWork: number): void {
    this._indexings.get(requestId)?.progress.setTotalWork(totalWork);
  }

  indexingWorked(requestId: number, worked: number): void {
    this._indexings.get(requestId)?.progress.worked(worked);
  }

  indexingDone(requestId: number): void {
    const indexing = this._indexings.get(requestId);
    this._indexings.delete(requestId);
    indexing?.progress.done();
    indexing?.callback();
  }
}

/** A path of the user's machine, separated by "/". */
export function withSlashes(path: string): string {
  return isWin() ? path.replaceAll('\\', '/') : path;
}
