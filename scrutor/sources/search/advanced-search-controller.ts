import { consume } from '../../foundation/page/events.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import type { SearchConfig } from './search-config.ts';
import type { SearchFinishedCallback, SearchResult, SearchResultsPane, SearchScope } from './search-scope.ts';
import { SearchView } from './search-view.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Made with the Sources panel. */
    advancedSearchController: AdvancedSearchController;
  }
}

/** Runs the search across all sources: every search follows a pass in which its scope brings its index up to date. */
export class AdvancedSearchController {
  private _searchView?: SearchView;
  private _searchScope?: SearchScope;
  /** Raised at every new search, so that what an earlier one reports is not heard. */
  private _searchId = 0;
  private _isIndexing = false;
  private _pendingSearchConfig?: SearchConfig;
  /** Of the pass or the search that was started last. */
  private _progressIndicator?: ProgressIndicator;
  /** Made for the first file with matches. */
  private _searchResultsPane?: SearchResultsPane;

  constructor() {
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', this.resetSearch, this);
  }

  static createShortcut() {
    return SourcesPanelDescriptor.ShortcutKeys.SearchAllSources[0];
  }

  /** Comes before any search. */
  registerSearchScope(searchScope: SearchScope): void {
    this._searchScope = searchScope;
  }

  /** The same view at every call. */
  createView(): SearchView {
    this._searchView ??= new SearchView(this);
    return this._searchView;
  }

  /** The key opens the search, or closes the drawer on somebody who is typing a query. */
  handleShortcut(event: KeyboardEvent): boolean {
    if (KeyboardShortcut.makeKeyFromEvent(event) !== AdvancedSearchController.createShortcut().key)
      return false;
    if (this._searchView?.isQueryFocused()) {
      Velsor.scrutorView.closeDrawer();
    } else {
      Velsor.scrutorView.showPanelBelow('sources', () => this.show());
    }
    consume(event, true);
    return true;
  }

  /** The first line of the page's selection becomes the query. */
  show(): void {
    const [selectedLine] = String(getSelection() ?? '').split(/\r?\n/, 1);
    const view = this.createView();
    if (!view.isShowing()) Velsor.scrutorView.showViewInDrawer('search');
    if (selectedLine) view.query = selectedLine;
    view.focus();
    this.startIndexing();
  }

  startIndexing(): void {
    const scope = this._searchScope!;
    // Here, so that its end is told before the beginning of the pass.
    scope.stopSearch();
    this._isIndexing = true;
    const indicator = this._replaceProgressIndicator();
    this.createView().indexingStarted(indicator);
    scope.performIndexing(indicator, finished => {
      if (indicator === this._progressIndicator) this._onIndexingFinished(finished);
    });
  }

  startSearch(searchConfig: SearchConfig): void {
    this._searchId++;
    this.resetSearch();
    // First: a pass may be over before `startIndexing` returns.
    this._pendingSearchConfig = searchConfig;
    if (!this._isIndexing) this.startIndexing();
  }

  resetSearch(): void {
    this.stopSearch();
    if (!this._searchResultsPane) return;
    this._searchResultsPane = undefined;
    this.createView().resetResults();
  }

  stopSearch(): void {
    this._progressIndicator?.cancel();
    this._progressIndicator?.done();
    this._searchScope?.stopSearch();
  }

  private _onIndexingFinished(finished: boolean): void {
    const searchConfig = this._pendingSearchConfig;
    this._pendingSearchConfig = undefined;
    this._isIndexing = false;
    this._progressIndicator?.done();
    this.createView().indexingFinished(finished);
    if (finished && searchConfig) this._innerStartSearch(searchConfig);
  }

  private _innerStartSearch(searchConfig: SearchConfig): void {
    const searchId = this._searchId;
    const indicator = this._replaceProgressIndicator();
    this.createView().searchStarted(indicator);
    this._searchScope!.performSearch(
      searchConfig,
      indicator,
      searchResult => {
        if (searchId === this._searchId) this._onSearchResult(searchConfig, searchResult);
      },
      (finished, ...missingFileCounts) => {
        if (searchId === this._searchId) this._onSearchFinished(finished, ...missingFileCounts);
      },
    );
  }

  private _onSearchResult(searchConfig: SearchConfig, searchResult: SearchResult): void {
    const view = this.createView();
    view.addSearchResult(searchResult);
    if (!searchResult.searchMatches.length) return;
    if (!this._searchResultsPane) {
      this._searchResultsPane = this._searchScope!.createSearchResultsPane(searchConfig);
      view.resultsPane = this._searchResultsPane;
    }
    this._searchResultsPane.addSearchResult(searchResult);
  }

  private _onSearchFinished(...[finished, ...missingFileCounts]: Parameters<SearchFinishedCallback>): void {
    const view = this.createView();
    this._progressIndicator?.done();
    if (finished && !this._searchResultsPane) view.nothingFound();
    view.searchFinished(finished, ...missingFileCounts);
  }

  private _replaceProgressIndicator(): ProgressIndicator {
    this._progressIndicator?.done();
    this._progressIndicator = new ProgressIndicator();
    return this._progressIndicator;
  }
}
