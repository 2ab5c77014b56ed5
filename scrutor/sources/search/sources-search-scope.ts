import { CallbackBarrier } from '../../foundation/callback-barrier.ts';
import { mergeOrdered } from '../../foundation/lists.ts';
import { CompositeProgress, type Progress } from '../../foundation/progress.ts';
import { postTask } from '../../host/post-task.ts';
import { performSearchInContent, type SearchMatch } from '../../network/content-provider.ts';
import type { Project } from '../../workspace/project.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { FileBasedSearchResultsPane } from './file-based-search-results-pane.ts';
import type { SearchConfig } from './search-config.ts';
import type { FinishedCallback, SearchResult, SearchResultsPane, SearchScope } from './search-scope.ts';

interface Search {
  config: SearchConfig;
  onResult(searchResult: SearchResult): void;
  onFinished: FinishedCallback;
}

/** For each project: enough to overlap the waits, few enough to leave the backend room for other things. */
const maxContentRequests = 20;

/** Searches the files of the workspace, without the debugger's own copies of scripts. */
export class SourcesSearchScope implements SearchScope {
  /** Answers that belong to any other search are dropped. */
  private _search?: Search;

  constructor(private readonly _workspace: Workspace) {}

  performIndexing(progress: Progress, indexingFinishedCallback: FinishedCallback): void {
    this.stopSearch();
    let hasReported = false;
    const report = (finished: boolean) => {
      if (hasReported) return;
      hasReported = true;
      indexingFinishedCallback(finished);
    };
    const shares = this._shares(progress);
    progress.addEventListener('Canceled', () => report(false));
    const barrier = new CallbackBarrier();
    for (const [project, share] of shares) project.indexContent(share, barrier.createCallback());
    barrier.callWhenDone(() => report(true));
  }

  performSearch(
    config: SearchConfig,
    progress: Progress,
    onResult: (searchResult: SearchResult) => void,
    onFinished: FinishedCallback,
  ): void {
    this.stopSearch();
    const search = { config, onResult, onFinished };
    this._search = search;
    progress.addEventListener('Canceled', () => this._end(search, false));
    const barrier = new CallbackBarrier();
    for (const [project, share] of this._shares(progress))
      this._searchProject(search, project, share, barrier.createCallback());
    barrier.callWhenDone(() => this._end(search, true));
  }

  /** The search reports its end at once: the backend may never answer what it has been asked. */
  stopSearch(): void {
    if (this._search) this._end(this._search, false);
  }

  createSearchResultsPane(searchConfig: SearchConfig): SearchResultsPane {
    return new FileBasedSearchResultsPane(searchConfig);
  }

  /** All are made before any work begins: else the first project to finish would finish the whole. */
  private _shares(progress: Progress): [Project, Progress][] {
    const whole = new CompositeProgress(progress);
    const projects = this._workspace.projects().filter(project => !project.isServiceProject());
    return projects.map(project => [project, whole.createSubProgress(project.uiSourceCodes().length)]);
  }

  private _searchProject(search: Search, project: Project, progress: Progress, callback: () => void): void {
    const halves = new CompositeProgress(progress);
    const finding = halves.createSubProgress();
    const reading = halves.createSubProgress();
    const { config } = search;
    project.findFilesMatchingSearchRequest(
      config.queries(),
      config.fileQueries(),
      !config.ignoreCase,
      config.isRegex,
      finding,
      paths => this._searchFiles(search, project, paths, reading, callback),
    );
  }

  private _searchFiles(
    search: Search,
    project: Project,
    paths: string[],
    progress: Progress,
    callback: () => void,
  ): void {
    progress.setTotalWork(paths.length);
    let issued = 0;
    // A text that is there already answers at once, so each next one gets a task of its own.
    const searchOn = (ranOut: () => void) => {
      if (search !== this._search) return;
      if (issued === paths.length) {
        ranOut();
        return;
      }
      this._searchFile(search, project, paths[issued++], () => {
        progress.worked();
        postTask(() => searchOn(ranOut));
      });
    };
    const barrier = new CallbackBarrier();
    for (const _ of paths.slice(0, maxContentRequests)) searchOn(barrier.createCallback());
    barrier.callWhenDone(() => {
      progress.done();
      callback();
    });
  }

  private _searchFile(search: Search, project: Project, path: string, callback: () => void): void {
    const uiSourceCode = project.uiSourceCode(path);
    if (!uiSourceCode) {
      callback();
      return;
    }
    uiSourceCode.requestContent(content => {
      if (search === this._search && project.uiSourceCode(path) === uiSourceCode) {
        // The lines are those that the user sees, saved or not.
        const text = uiSourceCode.isDirty() ? uiSourceCode.workingCopy() : content;
        search.onResult({ uiSourceCode, searchMatches: matchingLines(text, search.config) });
      }
      callback();
    });
  }

  private _end(search: Search, finished: boolean): void {
    if (search !== this._search) return;
    this._search = undefined;
    search.onFinished(finished);
  }
}

/** The lines that hold any of the queries, each once. */
function matchingLines(content: string | null, config: SearchConfig): SearchMatch[] {
  if (content === null) return [];
  return config
    .queries()
    .map(query => performSearchInContent(content, query, !config.ignoreCase, config.isRegex))
    .reduce((all, matches) => mergeOrdered(all, matches, (a, b) => a.lineNumber - b.lineNumber), []);
}
