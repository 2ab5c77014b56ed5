/*
 * Hands each step of a search to the source frame, which does the finding and keeps the current
 * match, and passes its reports on to the find bar: the count, along with whether the search is
 * complete, and the index of the current match.
 */
import type { SearchableView } from '../../../grids/find/searchable-view.ts';
import type { SourceFrame } from '../../../source-view/frame/source-frame.ts';
import type { SearchTarget } from './search-target.ts';

/** Searches the text of a response and reports to the find bar. */
export class TextSearch implements SearchTarget {
  constructor(
    private readonly _frame: SourceFrame,
    private readonly _findBar: SearchableView,
  ) {}

  performSearch(query: string, shouldJump: boolean): void {
    const reportIndex = (index: number) => this._findBar.updateCurrentMatchIndex(index);
    const reportCount = (frame: SourceFrame, count: number) => {
      this._findBar.updateSearchMatchesCount(count, frame.isSearchComplete());
      // Below 0 no match is current, and the bar gets the count alone.
      if (frame.currentSearchResultIndex >= 0) reportIndex(frame.currentSearchResultIndex);
    };
    this._frame.performSearch(query, shouldJump, reportCount, reportIndex);
  }

  jumpToNextSearchResult(): void {
    this._frame.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this._frame.jumpToPreviousSearchResult();
  }

  searchCanceled(): void {
    this._frame.searchCanceled();
  }
}
