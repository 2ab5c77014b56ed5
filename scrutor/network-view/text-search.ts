import type { SearchableView } from '../grids/find/searchable-view.ts';
import type { SourceFrame } from '../source-view/frame/source-frame.ts';
import { currentFocusElement, previousFocusElement } from '../ui/input/focus.ts';

/** What the find bar works on: the list, or the text of a response. */
export interface SearchTarget {
  performSearch(query: string, shouldJump: boolean): void;
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  searchCanceled(): void;
}

/** Searches a text and reports to the find bar. */
export class TextSearch implements SearchTarget {
  constructor(
    readonly frame: SourceFrame,
    private readonly _findBar: SearchableView,
  ) {}

  performSearch(query: string, shouldJump: boolean): void {
    const reportIndex = (index: number) => this._findBar.updateCurrentMatchIndex(index);
    const reportCount = (frame: SourceFrame, count: number) => {
      this._findBar.updateSearchMatchesCount(count);
      if (frame.currentSearchResultIndex >= 0) reportIndex(frame.currentSearchResultIndex);
    };
    this.frame.performSearch(query, shouldJump, reportCount, reportIndex);
  }

  jumpToNextSearchResult(): void {
    this.frame.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this.frame.jumpToPreviousSearchResult();
  }

  searchCanceled(): void {
    this.frame.searchCanceled();
  }
}

/** Whether the user is in the element, or was before turning to the find bar. */
export function isWorkingIn(element: Element): boolean {
  const focused = [currentFocusElement(), previousFocusElement()].find(
    candidate => candidate && !isInFindBar(candidate),
  );
  return Boolean(focused && element.contains(focused));
}

export function isInFindBar(element: Element | null): boolean {
  return Boolean(element?.closest('.toolbar-search'));
}
