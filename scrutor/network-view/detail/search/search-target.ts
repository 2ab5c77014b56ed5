/** What the find bar works on: the list, or the shown tab of an exchange. */
export interface SearchTarget {
  performSearch(query: string, shouldJump: boolean): void;
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  searchCanceled(): void;
  /** Whether it is not known yet what there is to be searched. */
  isAwaited?(): boolean;
  /** What is searched has changed: the current match stays the current one, as far as it is still there. */
  searchedTextChanged?(): void;
}
