import { consume } from '../../foundation/page/events.ts';
import { cancelQuery, FindBar } from '../../grids/find/find-bar.ts';
import { SearchableView } from '../../grids/find/searchable-view.ts';
import { SuggestBox, type SuggestBoxDelegate } from '../../grids/prompt/suggest-box.ts';
import { isMac } from '../../host/platform.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import type { SearchHost, SearchProvider } from './search-host.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Set by whoever gives the window its find bar; providers report to it. */
    searchController: SearchController | undefined;
  }
}

/** One find bar for the whole window. It opens in the drawer while the focus is there, else in the main window. */
export class SearchController implements SuggestBoxDelegate {
  private readonly _bar = new FindBar({
    provider: () => this._searchProvider,
    minimalSearchQuerySize: () => this._searchProvider?.minimalSearchQuerySize() ?? 0,
    canReplace: () => this._searchProvider?.canSearchAndReplace() ?? false,
    layOut: isShown => this._layOut(isShown),
    searchCleared: () => cancelQuery(this._searchHost?.getSearchProvider()),
  });
  private readonly _suggestBox = new SuggestBox(this, this._bar.searchField);
  /** These two are kept only while the bar is open. */
  private _searchHost: SearchHost | undefined;
  private _searchProvider: SearchProvider | undefined;

  constructor(
    private readonly _windowHost: SearchHost,
    private readonly _drawerHost: SearchHost & { element: Element },
  ) {
    const { element, searchField } = this._bar;
    // Capturing, these two come before the bar's own.
    searchField.addEventListener('input', () => this._updateSuggestions(), true);
    searchField.addEventListener('keydown', event => this._passKeyToSuggestions(event), true);
    element.addEventListener('keydown', event => {
      if (!isOneOf(SearchableView.cancelSearchShortcuts(), event)) return;
      this.closeSearch();
      consume(event, true);
    });
  }

  /** For every key of the window. Answers whether it was the bar's, and then consumes it. */
  handleShortcut(event: KeyboardEvent): boolean {
    const jumpsFrom = isMac() ? this._searchProvider : undefined;
    if (isOneOf(SearchableView.findShortcuts(), event) || (event.key === 'F3' && !isMac()))
      this.showSearchField();
    else if (jumpsFrom && isOneOf(SearchableView.findNextShortcut(), event))
      jumpsFrom.jumpToNextSearchResult();
    else if (jumpsFrom && isOneOf(SearchableView.findPreviousShortcuts(), event))
      jumpsFrom.jumpToPreviousSearchResult();
    else return false;
    consume(event, true);
    return true;
  }

  isSearchVisible(): boolean {
    return this._bar.isSearchVisible();
  }

  /** The bar stays closed where there is nothing to search. */
  showSearchField(): void {
    // Asked first: the focus may be in the bar itself, which now leaves the page.
    const isInDrawer = this._drawerHost.element.contains(document.activeElement);
    this.cancelSearch();
    const host = isInDrawer && this._drawerHost.getSearchProvider() ? this._drawerHost : this._windowHost;
    this._searchProvider = host.getSearchProvider();
    if (!this._searchProvider) return;
    this._searchHost = host;
    this._bar.showSearchField();
  }

  /** Closes the bar and leaves the focus where it is. */
  cancelSearch(): void {
    this._bar.cancelSearch();
  }

  /** Closes the bar; when it has the focus, that goes back to where it came from. */
  closeSearch(): void {
    this._bar.closeSearch();
  }

  /** Ends the search; the bar stays open. */
  resetSearch(): void {
    this._suggestBox.hide();
    if (this._searchHost) this._bar.resetSearch();
  }

  updateSearchMatchesCount(
    matches: number | undefined,
    provider: SearchProvider,
    isComplete?: boolean,
  ): void {
    this._bar.updateSearchMatchesCount(matches, provider, isComplete);
  }

  /** Counts from zero; -1 when no match is current. */
  updateCurrentMatchIndex(currentMatchIndex: number, provider: SearchProvider): void {
    this._bar.updateCurrentMatchIndex(currentMatchIndex, provider);
  }

  /** It takes the place of the last word. */
  applySuggestion(suggestion: string, isIntermediateSuggestion?: boolean): void {
    if (isIntermediateSuggestion) return;
    const { searchField } = this._bar;
    searchField.value = searchField.value.slice(0, searchField.value.lastIndexOf(' ') + 1) + suggestion;
  }

  acceptSuggestion(): void {
    const { searchField } = this._bar;
    searchField.scrollLeft = searchField.scrollWidth;
    this._updateSuggestions();
    this._bar.queryChanged();
  }

  private _layOut(isShown: boolean): void {
    this._searchHost?.setFooterElement(isShown ? this._bar.element : undefined);
    if (isShown) return;
    this._suggestBox.hide();
    this._searchHost = undefined;
    this._searchProvider = undefined;
  }

  private _updateSuggestions(): void {
    const suggestions = this._searchProvider?.buildSuggestions?.(this._bar.searchField) ?? [];
    this._suggestBox.updateSuggestions(undefined, suggestions, 0, true, '');
  }

  private _passKeyToSuggestions(event: KeyboardEvent): void {
    if (!this._suggestBox.visible()) return;
    event.stopImmediatePropagation();
    if (event.key === 'Escape') this._suggestBox.hide();
    else if (this._suggestBox.keyPressed(event)) event.preventDefault();
  }
}

function isOneOf(shortcuts: ShortcutDescriptor[], event: KeyboardEvent): boolean {
  const pressed = KeyboardShortcut.makeKeyFromEvent(event);
  return shortcuts.some(({ key }) => key === pressed);
}
