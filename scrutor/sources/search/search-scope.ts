import type { Progress } from '../../foundation/progress.ts';
import type { SearchMatch } from '../../network/content-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { SearchConfig } from './search-config.ts';

/** One file that has been examined. */
export interface SearchResult {
  uiSourceCode: UISourceCode;
  /** In the order of the lines; there may be none. */
  searchMatches: SearchMatch[];
}

/** Is called once: with false when the work was stopped. */
export type FinishedCallback = (finished: boolean) => void;

/** Also told of files that may have more matches: how many could not be read, and for how many the search took too long. */
export type SearchFinishedCallback = (
  finished: boolean,
  unreadFileCount: number,
  unfinishedFileCount: number,
) => void;

/** What can be searched. Indexing and searching each stop a search that is running. */
export interface SearchScope {
  performIndexing(progress: Progress, indexingFinishedCallback: FinishedCallback): void;
  performSearch(
    searchConfig: SearchConfig,
    progress: Progress,
    searchResultCallback: (searchResult: SearchResult) => void,
    searchFinishedCallback: SearchFinishedCallback,
  ): void;
  stopSearch(): void;
  createSearchResultsPane(searchConfig: SearchConfig): SearchResultsPane;
}

/** Shows what one search has found. */
export abstract class SearchResultsPane {
  readonly element = document.createElement('div');

  constructor(readonly searchConfig: SearchConfig) {}

  /** Receives only results with matches. */
  abstract addSearchResult(searchResult: SearchResult): void;
}
