import type { Searchable, SearchableView } from '../../grids/find/searchable-view.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { previousFocusElement } from '../../ui/input/focus.ts';

/** What is told about the progress of a search. */
export type SearchReports = Pick<
  SearchableView,
  'updateSearchMatchesCount' | 'updateCurrentMatchIndex' | 'searchedTextChanged'
>;

/** Finds and replaces in whichever frame is visible. */
export class EditorSearch implements Searchable {
  private _search: { frame: SourceFrame; query: string } | undefined;

  constructor(
    private readonly _visibleFrame: () => SourceFrame | undefined,
    private readonly _reports: () => SearchReports,
  ) {}

  performSearch(query: string, shouldJump: boolean): void {
    const [frame, reports] = [this._visibleFrame(), this._reports()];
    if (!frame) {
      reports.updateSearchMatchesCount(0);
      return;
    }
    this._search = { frame, query };
    frame.performSearch(
      query,
      shouldJump,
      (_frame, matches) => {
        reports.updateSearchMatchesCount(matches, frame.isSearchComplete());
        reports.updateCurrentMatchIndex(frame.currentSearchResultIndex);
      },
      index => reports.updateCurrentMatchIndex(index),
      () => reports.searchedTextChanged(),
    );
  }

  searchCanceled(): void {
    this._search?.frame.searchCanceled();
    this._search = undefined;
  }

  jumpToNextSearchResult(): void {
    if (!this._search) return;
    const { frame, query } = this._search;
    if (frame === this._visibleFrame()) frame.jumpToNextSearchResult();
    else this.performSearch(query, true);
  }

  jumpToPreviousSearchResult(): void {
    if (!this._search) return;
    const { frame, query } = this._search;
    if (frame === this._visibleFrame()) {
      frame.jumpToPreviousSearchResult();
      return;
    }
    this.performSearch(query, true);
    this._search.frame.jumpToLastSearchResult();
  }

  /**
   * A pause may have brought another file in place of the one that the user came from; the keys go on in that. Not those
   * of somebody who came from a field beside the files.
   */
  selectCurrentMatch(): void {
    const origin = previousFocusElement();
    const isFromFile = !origin || origin.matches('.cm-content');
    if (isFromFile && !origin?.checkVisibility()) this._visibleFrame()?.focus();
  }

  replaceSelectionWith(text: string): void {
    this._writableFrame()?.replaceSearchMatchWith(text);
  }

  replaceAllWith(query: string, text: string): void {
    this._writableFrame()?.replaceAllWith(query, text);
  }

  /** A formatted text could be neither saved nor turned back once it was edited. */
  private _writableFrame(): SourceFrame | undefined {
    const frame = this._visibleFrame();
    return frame?.textEditor.readOnly() ? undefined : frame;
  }
}
