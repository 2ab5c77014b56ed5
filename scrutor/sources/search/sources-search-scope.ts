import { CallbackBarrier } from '../../foundation/callback-barrier.ts';
import { CompositeProgress, type Progress } from '../../foundation/progress.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { SilenceTimer } from '../../foundation/silence-timer.ts';
import { ExpressionSearch } from '../../host/expressions/expression-search.ts';
import { postTask } from '../../host/post-task.ts';
import { longestFetch } from '../../network/body/body.ts';
import { isBinaryNotice } from '../../network/body/body-text.ts';
import type { SearchMatch } from '../../network/content-provider.ts';
import { canFormat } from '../../source-view/formatter/formatter.ts';
import { pathsMatching } from '../../workspace/paths.ts';
import type { Project } from '../../workspace/project.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { FileBasedSearchResultsPane } from './file-based-search-results-pane.ts';
import { findLines, findLinesByExpression } from './line-search.ts';
import type { SearchConfig } from './search-config.ts';
import type {
  FinishedCallback,
  SearchFinishedCallback,
  SearchResult,
  SearchResultsPane,
  SearchScope,
} from './search-scope.ts';

interface Search {
  config: SearchConfig;
  /** May match, but their text has not come. */
  unreadFiles: Set<UISourceCode>;
  /** An expression takes too long for their text. */
  unfinishedFiles: Set<UISourceCode>;
  /** What ends the searches in texts that are under way. */
  cancels: Set<() => void>;
  onResult(searchResult: SearchResult): void;
  onFinished: SearchFinishedCallback;
}

/** For each project: enough to overlap the waits, few enough to leave the backend room for other things. */
const maxContentRequests = 20;

/** Searches the files of the workspace, without the debugger's own copies of scripts. */
export class SourcesSearchScope implements SearchScope {
  /** Answers that belong to any other search are dropped. */
  private _search?: Search;
  private readonly _expressions = new ExpressionSearch();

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
    onFinished: SearchFinishedCallback,
  ): void {
    this.stopSearch();
    const search: Search = {
      config,
      unreadFiles: new Set(),
      unfinishedFiles: new Set(),
      cancels: new Set(),
      onResult,
      onFinished,
    };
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
      paths => {
        const candidates = new Set([...paths, ...pathsShownOtherwise(project, config)]);
        this._searchFiles(search, project, [...candidates], reading, callback);
      },
    );
  }

  /** A text that never comes holds up neither the others nor the end. */
  private _searchFiles(
    search: Search,
    project: Project,
    paths: string[],
    progress: Progress,
    callback: () => void,
  ): void {
    const files = paths.flatMap(path => project.uiSourceCode(path) ?? []);
    for (const file of files) search.unreadFiles.add(file);
    progress.setTotalWork(files.length);
    let issued = 0;
    let answered = 0;
    let isOver = false;
    const end = () => {
      isOver = true;
      silence.stop();
      progress.done();
      callback();
    };
    const silence = new SilenceTimer(end);
    // A text that is there already answers at once, so each next one gets a task of its own.
    const searchOn = () => {
      if (search !== this._search || isOver || issued === files.length) return;
      this._searchFile(search, project, files[issued++], () => {
        if (isOver) return;
        silence.restart(longestFetch(0));
        progress.worked();
        if (++answered === files.length) end();
        else postTask(searchOn);
      });
    };
    if (files.length) silence.restart(longestFetch(0));
    else end();
    for (const _ of files.slice(0, maxContentRequests)) searchOn();
  }

  private _searchFile(search: Search, project: Project, file: UISourceCode, callback: () => void): void {
    file.requestShownContent((content, refusal) => {
      const isListed = project.uiSourceCode(file.path()) === file;
      // The backend may find the text in the bytes of what is none.
      const isKnown = content !== null || isBinaryNotice(refusal ?? '');
      if (isKnown || !isListed) search.unreadFiles.delete(file);
      if (search !== this._search || !isListed) {
        callback();
        return;
      }
      // The lines are those that the user sees, saved or not.
      const text = file.isDirty() ? file.workingCopy() : content;
      this._findLines(search, text, (searchMatches, isComplete) => {
        if (!isComplete) search.unfinishedFiles.add(file);
        search.onResult({ uiSourceCode: file, searchMatches });
        callback();
      });
    });
  }

  private _findLines(
    search: Search,
    text: string | null,
    callback: (matches: SearchMatch[], isComplete: boolean) => void,
  ): void {
    const { config, cancels } = search;
    if (text === null) {
      callback([], true);
      return;
    }
    if (!config.isRegex || !config.queries().length) {
      callback(findLines(text, config), true);
      return;
    }
    const cancel = findLinesByExpression(this._expressions, text, config, (...result) => {
      cancels.delete(cancel);
      callback(...result);
    });
    cancels.add(cancel);
  }

  private _end(search: Search, finished: boolean): void {
    if (search !== this._search) return;
    this._search = undefined;
    for (const cancel of search.cancels) cancel();
    search.onFinished(finished, search.unreadFiles.size, search.unfinishedFiles.size);
  }
}

/** A project searches what it has stored, and knows nothing of what was edited here or is pretty-printed. */
function pathsShownOtherwise(project: Project, config: SearchConfig): string[] {
  const paths = project
    .uiSourceCodes()
    .filter(file => !file.isContentScript || settings.searchInContentScripts.get())
    .filter(
      file =>
        file.isDirty() || file.history.length || (file.isToBeFormatted() && canFormat(file.contentType())),
    )
    .map(file => file.path());
  return pathsMatching(paths, config.fileQueries(), !config.ignoreCase);
}
