/*
 * Draws the query field with its two options, the results area and the summary line, and passes a
 * search to its controller when the user presses Enter. The controller reports back through the
 * public methods: it puts in a pane, announces indexing and searching, hands over results and
 * tells of the end. The counts of matches and files link these steps: a reset zeroes them, each
 * result with matches raises them, and the end of a search reads the file count to see whether a
 * placeholder still fills the results area. Hiding the view stops the search.
 */
import '../../ui/bar/filters/filters.css';
import './search-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { textOf } from '../../protocol/foreign.ts';
import type { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import { setCurrentFocusElement } from '../../ui/input/focus.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { SearchConfig } from './search-config.ts';
import type { SearchResult, SearchResultsPane } from './search-scope.ts';

/** What the view asks of its controller. */
export interface SearchViewController {
  /**
   * The view calls this only with a query that is not empty, after it has stored the query and its
   * options.
   */
  startSearch(searchConfig: SearchConfig): void;
  stopSearch(): void;
}

/** The drawer's tab for searching all sources: the query with its options, the results, and a line of summary. */
export class SearchView extends View {
  /** The search that was started last. */
  private readonly _configSetting = settings.createSetting('advancedSearchConfig', {
    query: '',
    ignoreCase: true,
    isRegex: false,
  });
  private readonly _header = createChild(this.element, 'div', 'search-drawer-header');
  private readonly _field = createChild(this._header, 'div', 'filter-text-filter');
  private readonly _search = createChild(this._field, 'input', 'search-config-search');
  private readonly _ignoreCaseCheckbox = createCheckbox(this._header, UIString('Ignore case'));
  private readonly _regexCheckbox = createCheckbox(this._header, UIString('Regular expression'));
  private readonly _searchResultsElement = createChild(this.element, 'div', 'search-results');
  private readonly _summaryElement = createChild(this.element, 'div', 'search-status-bar-summary');
  private readonly _stateMessageElement = createChild(this._summaryElement, 'span');
  private readonly _resultsMessageElement = createChild(this._summaryElement, 'span');
  private readonly _emptyView = new EmptyView('');
  private _matchCount = 0;
  private _fileCount = 0;

  constructor(private readonly _controller: SearchViewController) {
    super();
    this.element.classList.add('search-view', 'vbox', 'fill');
    const { query, ignoreCase, isRegex } = this._configSetting.get();
    Object.assign(this._search, { type: 'text', size: 30, value: textOf(query) });
    this._search.placeholder = UIString('Search sources');
    this._ignoreCaseCheckbox.checked = ignoreCase;
    this._regexCheckbox.checked = isRegex;
    // The listener sits on the header, since key events bubble: Enter starts the search from the
    // checkboxes as well as from the field.
    this._header.addEventListener('keydown', event => {
      if (isEnterKey(event)) this._startSearch();
    });
    this.setDefaultFocusedElement(this._search);
  }

  /**
   * Built anew from the controls at each access, so a search that is under way keeps the config it
   * was given while the user goes on typing.
   */
  get searchConfig(): SearchConfig {
    return new SearchConfig(
      this._search.value,
      this._ignoreCaseCheckbox.checked,
      this._regexCheckbox.checked,
    );
  }

  /**
   * Only fills in the field: no search starts, and the stored setting stays as it is until one
   * does.
   */
  set query(query: string) {
    this._search.value = query;
  }

  /** Takes the place of whatever the results area shows. */
  set resultsPane(pane: SearchResultsPane) {
    // Detached as a view first: replaceChildren alone would take its element out of the page
    // without the view being told.
    this._emptyView.detach();
    this._searchResultsElement.replaceChildren(pane.element);
  }

  isQueryFocused(): boolean {
    return this.isShowing() && document.activeElement === this._search;
  }

  /**
   * Touches only the summary line, so results that are on show stay there during indexing.
   */
  indexingStarted(progressIndicator: ProgressIndicator): void {
    this._stateMessageElement.textContent = UIString('Indexing...');
    progressIndicator.show(this._summaryElement);
  }

  indexingFinished(finished: boolean): void {
    this._stateMessageElement.textContent = finished ? '' : UIString('Indexing interrupted.');
  }

  /**
   * Showing the placeholder also zeroes the counts, so a second search does not add its matches to
   * those of the first.
   */
  searchStarted(progressIndicator: ProgressIndicator): void {
    this._showInsteadOfResults(UIString('Searching...'));
    this._stateMessageElement.textContent = UIString('Searching...');
    progressIndicator.show(this._summaryElement);
  }

  /** Counts it; the pane shows it. */
  addSearchResult({ searchMatches }: SearchResult): void {
    // Files without a match do not count. Three files with 3, 0 and 2 matches give "Found 5
    // matches in 2 files."
    if (!searchMatches.length) return;
    this._matchCount += searchMatches.length;
    this._fileCount++;
    this._resultsMessageElement.textContent = UIString(
      'Found %d matches in %d files.',
      this._matchCount,
      this._fileCount,
    );
  }

  /**
   * The message is set after the placeholder is shown, because showing it resets the results and
   * would empty the message again.
   */
  nothingFound(): void {
    this._showInsteadOfResults(UIString('No matches found.'));
    this._resultsMessageElement.textContent = UIString('No matches found.');
  }

  /**
   * An interrupted search that has found something keeps its results and their count; only the
   * state text tells that there may be more.
   */
  searchFinished(finished: boolean, unreadFileCount: number, unfinishedFileCount: number): void {
    // Else "Searching..." would stay there.
    if (!finished && !this._fileCount) this.resetResults();
    this._stateMessageElement.textContent = finished
      ? endText(unreadFileCount, unfinishedFileCount)
      : UIString('Search interrupted.');
  }

  /** Their count goes with them. */
  resetResults(): void {
    this._emptyView.detach();
    this._searchResultsElement.replaceChildren();
    this._matchCount = 0;
    this._fileCount = 0;
    this._resultsMessageElement.textContent = '';
  }

  /**
   * Selects the old query as well, so that typing replaces it.
   */
  override focus(): void {
    setCurrentFocusElement(this._search);
    this._search.select();
  }

  afterShow(): void {
    this.focus();
  }

  override willHide(): void {
    this._controller.stopSearch();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._searchResultsElement];
  }

  /**
   * The reset comes first: it detaches the empty view from an earlier use and clears the area that
   * the view is then shown in.
   */
  private _showInsteadOfResults(text: string): void {
    this.resetResults();
    this._emptyView.text = text;
    this._emptyView.show(this._searchResultsElement);
  }

  private _startSearch(): void {
    const { searchConfig } = this;
    const { query, ignoreCase, isRegex } = searchConfig;
    // An empty query changes nothing: the stored search and the results on show both stay.
    if (!query) return;
    this._configSetting.set({ query, ignoreCase, isRegex });
    this._controller.startSearch(searchConfig);
  }
}

/**
 * Joins up to two sentences. With 2 unread files and 1 unfinished: "Search finished, but 2 files
 * could not be read. The expression takes too long for 1 file, which may have more matches."
 */
function endText(unreadFileCount: number, unfinishedFileCount: number): string {
  const end = readingEndText(unreadFileCount);
  if (!unfinishedFileCount) return end;
  const rest =
    unfinishedFileCount === 1
      ? UIString(
          'The expression takes too long for %d file, which may have more matches.',
          unfinishedFileCount,
        )
      : UIString(
          'The expression takes too long for %d files, which may have more matches.',
          unfinishedFileCount,
        );
  return `${end} ${rest}`;
}

/**
 * One file and several have whole sentences of their own; zero gives the plain ending.
 */
function readingEndText(unreadFileCount: number): string {
  if (!unreadFileCount) return UIString('Search finished.');
  return unreadFileCount === 1
    ? UIString('Search finished, but %d file could not be read.', unreadFileCount)
    : UIString('Search finished, but %d files could not be read.', unreadFileCount);
}

/**
 * The input lies inside its label, so a click on the text toggles it too without an id to link
 * them.
 */
function createCheckbox(parent: HTMLElement, text: string): HTMLInputElement {
  const label = createChild(parent, 'label', 'search-config-label');
  const checkbox = createChild(label, 'input', 'search-config-checkbox');
  checkbox.type = 'checkbox';
  label.append(text);
  return checkbox;
}
