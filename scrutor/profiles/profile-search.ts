import { type Searchable, SearchableView } from '../grids/find/searchable-view.ts';
import type { ProfileView, ProfileViewSearch } from './profile-view.ts';

type SearchedView = ProfileView & ProfileViewSearch;

/** The panel's find bar, which leaves the searching to the view that is shown. */
export class ProfileSearch implements Searchable {
  readonly view: SearchableView = new SearchableView(this);
  currentQuery?: string;
  /** Has the query, whether or not it has answered yet. */
  private _searchedView: SearchedView | undefined;

  constructor(private readonly _shownView: () => ProfileView | undefined) {}

  performSearch(query: string, shouldJump: boolean): void {
    this.searchCanceled();
    const view = this._shownView();
    if (!canSearch(view)) {
      this.view.updateSearchMatchesCount(0);
      return;
    }
    this._searchedView = view;
    view.currentQuery = query;
    view.performSearch(query, (_view, count) => {
      if (view !== this._searchedView) return;
      // Another number is to follow a negated one, also after 0.
      const isSearchedAgain = count < 0 || Object.is(count, -0);
      this.view.updateSearchMatchesCount(isSearchedAgain ? undefined : count);
      if (count > 0 && shouldJump) this._jump('jumpToFirstSearchResult');
    });
  }

  searchCanceled(): void {
    const view = this._searchedView;
    this._searchedView = undefined;
    if (view) {
      view.searchCanceled();
      view.currentQuery = undefined;
    }
    this.view.updateSearchMatchesCount(undefined);
  }

  jumpToNextSearchResult(): void {
    this._jump('jumpToNextSearchResult');
  }

  jumpToPreviousSearchResult(): void {
    this._jump('jumpToPreviousSearchResult');
  }

  /** The view is about to be disposed of. */
  forget(view: ProfileView | undefined): void {
    if (view && view === this._searchedView) this.view.resetSearch();
  }

  private _jump(step: `jumpTo${'First' | 'Next' | 'Previous'}SearchResult`): void {
    const view = this._searchedView;
    if (!view || view !== this._shownView()) return;
    view[step]();
    this.view.updateCurrentMatchIndex(view.currentSearchResultIndex());
  }
}

function canSearch(view: ProfileView | undefined): view is SearchedView {
  return Boolean(view?.performSearch);
}
