import './searchable-view.css';
import { consume } from '../../foundation/page/events.ts';
import { isMac } from '../../host/platform.ts';
import { placeOutside } from '../../ui/input/focus.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import { View } from '../../ui/view/view.ts';
import { cancelQuery, FindBar } from './find-bar.ts';

/**
 * What a find bar searches: as a rule the panel or view around it. It tells the bar how many matches there are
 * (`updateSearchMatchesCount`) and which one is current (`updateCurrentMatchIndex`), at once or later.
 */
export interface Searchable {
  /** Written by the bar while it searches. Whoever drops its results may remove it. */
  currentQuery?: string;
  /** The count that was reported last; written by the bar. */
  currentSearchMatches?: number;
  /** Whether there may be more matches than that; written by the bar. */
  isSearchUnfinished?: boolean;
  /** The query is gone: so are results and highlights. */
  searchCanceled(): void;
  /** The query is never empty, and as it was typed. `shouldJump` asks to reveal the first match. */
  performSearch(query: string, shouldJump: boolean): void;
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  /** The user closes the bar, and the next keys are to concern the match that it shows. */
  selectCurrentMatch?(): void;
  /** Replaces the current match. */
  replaceSelectionWith?(text: string): void;
  replaceAllWith?(query: string, text: string): void;
}

/** Holds a host's content, and below it a bar to find and replace text, which opens with its keys. */
export class SearchableView extends View {
  private readonly _bar = new FindBar({
    provider: () => this._searchProvider,
    minimalSearchQuerySize: () => this._minimalSearchQuerySize,
    canReplace: () => this._canReplace,
    layOut: () => this.doResize(),
    searchCleared: () => cancelQuery(this._searchProvider),
  });
  private readonly _shortcuts = new Map<number, () => boolean>();
  private _minimalSearchQuerySize = 0;
  private _canReplace = false;

  private static _findShortcuts: ShortcutDescriptor[] | undefined;
  private static _cancelSearchShortcuts: ShortcutDescriptor[] | undefined;
  private static _findNextShortcut: ShortcutDescriptor[] | undefined;
  private static _findPreviousShortcuts: ShortcutDescriptor[] | undefined;

  constructor(private readonly _searchProvider: Searchable) {
    super();
    this.element.classList.add('searchable-view');
    this.element.append(this._bar.element);
    this._listen();
  }

  static findShortcuts(): ShortcutDescriptor[] {
    const { Keys, Modifiers, makeDescriptor } = KeyboardShortcut;
    SearchableView._findShortcuts ??= [
      makeDescriptor('f', Modifiers.CtrlOrMeta),
      ...(isMac() ? [] : [makeDescriptor(Keys.F3)]),
    ];
    return SearchableView._findShortcuts;
  }

  static cancelSearchShortcuts(): ShortcutDescriptor[] {
    SearchableView._cancelSearchShortcuts ??= [KeyboardShortcut.makeDescriptor(KeyboardShortcut.Keys.Esc)];
    return SearchableView._cancelSearchShortcuts;
  }

  static findNextShortcut(): ShortcutDescriptor[] {
    const { Modifiers, makeDescriptor } = KeyboardShortcut;
    SearchableView._findNextShortcut ??= [makeDescriptor('g', Modifiers.CtrlOrMeta)];
    return SearchableView._findNextShortcut;
  }

  static findPreviousShortcuts(): ShortcutDescriptor[] {
    const { Modifiers, makeDescriptor } = KeyboardShortcut;
    SearchableView._findPreviousShortcuts ??= [makeDescriptor('g', Modifiers.CtrlOrMeta | Modifiers.Shift)];
    return SearchableView._findPreviousShortcuts;
  }

  /** Shorter queries wait for Enter, as long as no search is active. */
  setMinimalSearchQuerySize(minimalSearchQuerySize: number): void {
    this._minimalSearchQuerySize = minimalSearchQuerySize;
  }

  /** Shows when the bar opens the next time, or after `resetSearch`. */
  setCanReplace(canReplace: boolean): void {
    this._canReplace = canReplace;
  }

  /** Where the user is beside the bar: see `placeOutside`. */
  placeOfUser(): object | undefined {
    return placeOutside(this._bar.element);
  }

  isSearchVisible(): boolean {
    return this._bar.isSearchVisible();
  }

  /** Opens the bar and searches for the selected text, or else for what the field held before. */
  showSearchField(): void {
    this._bar.showSearchField();
  }

  /** Closes the bar and leaves the focus where it is. */
  cancelSearch(): void {
    this._bar.cancelSearch();
  }

  /** Closes the bar; when it has the focus, that goes back to where it came from. */
  closeSearch(): void {
    this._searchProvider.selectCurrentMatch?.();
    this._bar.closeSearch();
  }

  /** Ends the search; the bar stays open. */
  resetSearch(): void {
    this._bar.resetSearch();
  }

  /** The matches are no longer where they were found. */
  searchedTextChanged(): void {
    this._bar.searchedTextChanged();
  }

  /** Something else is searched from now on, for the same query. */
  searchAgain(): void {
    this._bar.searchAgain();
  }

  /** For a key that was pressed outside this view, but concerns it. Takes the number of `makeKeyFromEvent`. */
  handleKey(key: number): boolean {
    return this._shortcuts.get(key)?.() ?? false;
  }

  handleFindShortcut(): boolean {
    this.showSearchField();
    return true;
  }

  /** Leaves the key to others while the bar is closed. */
  handleCancelSearchShortcut(): boolean {
    if (!this.isSearchVisible()) return false;
    this.closeSearch();
    return true;
  }

  handleFindNextShortcut(): boolean {
    if (this.isSearchVisible()) this._searchProvider.jumpToNextSearchResult();
    return true;
  }

  handleFindPreviousShortcut(): boolean {
    if (this.isSearchVisible()) this._searchProvider.jumpToPreviousSearchResult();
    return true;
  }

  /**
   * Without a number while the matches are still to be found: none would look like an answer. `isComplete` is false when
   * the search was given up, since it took too long.
   */
  updateSearchMatchesCount(matches: number | undefined, isComplete = true): void {
    this._bar.updateSearchMatchesCount(matches, this._searchProvider, isComplete);
  }

  /** In place of a count, for a provider that does not know it: Enter and the arrows work until the next count. */
  assumeMatches(): void {
    this._bar.enableNavigation(true);
  }

  /** Counts from zero; -1 when no match is current. */
  updateCurrentMatchIndex(currentMatchIndex: number): void {
    this._bar.updateCurrentMatchIndex(currentMatchIndex, this._searchProvider);
  }

  private _listen(): void {
    const handlers: [ShortcutDescriptor[], () => boolean][] = [
      [SearchableView.findShortcuts(), () => this.handleFindShortcut()],
      [SearchableView.cancelSearchShortcuts(), () => this.handleCancelSearchShortcut()],
      [SearchableView.findNextShortcut(), () => this.handleFindNextShortcut()],
      [SearchableView.findPreviousShortcuts(), () => this.handleFindPreviousShortcut()],
    ];
    for (const [shortcuts, handler] of handlers)
      for (const { key } of shortcuts) this._shortcuts.set(key, handler);

    this.element.addEventListener('keydown', event => {
      if (this.handleKey(KeyboardShortcut.makeKeyFromEvent(event))) consume(event, true);
    });
  }
}
