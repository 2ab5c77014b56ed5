import './searchable-view.css';
import { createChild, createElementWithClass, enableStyleClass } from '../../foundation/page/elements.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { isMac } from '../../host/platform.ts';
import {
  currentFocusElement,
  restoreFocusFromElement,
  setCurrentFocusElement,
} from '../../ui/input/focus.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import { View } from '../../ui/view/view.ts';

/**
 * What a find bar searches: as a rule the panel or view around it. It tells the bar how many matches there are
 * (`updateSearchMatchesCount`) and which one is current (`updateCurrentMatchIndex`), at once or later.
 */
export interface Searchable {
  /** Written by the bar while it searches. Whoever drops its results may remove it. */
  currentQuery?: string;
  /** The count that was reported last; written by the bar. */
  currentSearchMatches?: number;
  /** The query is gone: so are results and highlights. */
  searchCanceled(): void;
  /** The query is never empty, and as it was typed. `shouldJump` asks to reveal the first match. */
  performSearch(query: string, shouldJump: boolean): void;
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  /** Replaces the current match. */
  replaceSelectionWith?(text: string): void;
  replaceAllWith?(query: string, text: string): void;
}

/** Holds a host's content, and below it a bar to find and replace text, which opens with its keys. */
export class SearchableView extends View {
  private readonly _footerElementContainer = createChild(
    this.element,
    'div',
    'toolbar-search-container hidden',
  );
  private readonly _footerElement = createChild(this._footerElementContainer, 'div', 'toolbar-search');

  private readonly _searchControlElement = createChild(this._footerElement, 'div', 'toolbar-search-control');
  private readonly _searchInputElement = createField(this._searchControlElement, UIString('Find'));
  private readonly _matchesElement = createChild(
    this._searchControlElement,
    'span',
    'search-results-matches',
  );
  private readonly _searchNavigationPrevElement: HTMLElement;
  private readonly _searchNavigationNextElement: HTMLElement;
  private readonly _findButtonElement = createButton(UIString('Find'), () => this._findNext());
  private readonly _prevButtonElement = createButton(UIString('Previous'), () =>
    this._jumpToNextSearchResult(true),
  );
  private readonly _replaceElement = createElementWithClass('label', 'toolbar-replace-toggle hidden');
  private readonly _replaceCheckboxElement = createChild(this._replaceElement, 'input');

  private readonly _secondRowElement = createElementWithClass('div', 'toolbar-replace-row hidden');
  private readonly _replaceInputElement = createField(this._secondRowElement, UIString('Replace with'));
  private readonly _replaceButtonElement = createButton(UIString('Replace'), () => this._replace());

  private readonly _shortcuts = new Map<number, () => boolean>();
  private _minimalSearchQuerySize = 0;
  private _canReplace = false;
  private _searchIsVisible = false;
  /** Set while a search is active. */
  private _currentQuery: string | undefined;

  private static _findShortcuts: ShortcutDescriptor[] | undefined;
  private static _cancelSearchShortcuts: ShortcutDescriptor[] | undefined;
  private static _findNextShortcut: ShortcutDescriptor[] | undefined;
  private static _findPreviousShortcuts: ShortcutDescriptor[] | undefined;

  constructor(private readonly _searchProvider: Searchable) {
    super();
    this.element.classList.add('searchable-view');

    const arrows = createChild(this._searchControlElement, 'div', 'toolbar-search-navigation-controls');
    this._searchNavigationPrevElement = this._createArrow(arrows, 'prev', UIString('Search previous'), true);
    this._searchNavigationNextElement = this._createArrow(arrows, 'next', UIString('Search next'), false);
    this._replaceCheckboxElement.type = 'checkbox';
    this._replaceElement.append(UIString('Replace'));
    this._footerElement.append(this._findButtonElement, this._prevButtonElement, this._replaceElement);

    this._replaceInputElement.classList.add('toolbar-replace-control');
    const replaceAllButton = createButton(UIString('Replace All'), () => this._replaceAll());
    this._secondRowElement.append(this._replaceButtonElement, replaceAllButton);
    this._footerElement.append(this._secondRowElement);
    for (const button of [this._findButtonElement, this._prevButtonElement]) button.classList.add('hidden');
    this._enableNavigation(false);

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

  isSearchVisible(): boolean {
    return this._searchIsVisible;
  }

  /** Opens the bar and searches for the selected text, or else for what the field held before. */
  showSearchField(): void {
    if (this._searchIsVisible) this.cancelSearch();
    if (currentFocusElement() !== this._searchInputElement) {
      const selectedLine = /^.*/.exec(window.getSelection()?.toString() ?? '')![0];
      if (selectedLine) this._searchInputElement.value = selectedLine;
    }
    this._footerElementContainer.classList.remove('hidden');
    this.doResize();
    this._updateReplaceVisibility();
    this._performSearch(false, false);
    setCurrentFocusElement(this._searchInputElement);
    this._searchInputElement.select();
    this._searchIsVisible = true;
  }

  /** Closes the bar and leaves the focus where it is. */
  cancelSearch(): void {
    if (!this._searchIsVisible) return;
    this.resetSearch();
    this._searchIsVisible = false;
    this._footerElementContainer.classList.add('hidden');
    this.doResize();
  }

  /** Closes the bar; when it has the focus, that goes back to where it came from. */
  closeSearch(): void {
    this.cancelSearch();
    restoreFocusFromElement(this._footerElement);
  }

  /** Ends the search; the bar stays open. */
  resetSearch(): void {
    this._clearSearch();
    this._updateReplaceVisibility();
  }

  handleFindShortcut(): boolean {
    this.showSearchField();
    return true;
  }

  /** Leaves the key to others while the bar is closed. */
  handleCancelSearchShortcut(): boolean {
    if (!this._searchIsVisible) return false;
    this.closeSearch();
    return true;
  }

  handleFindNextShortcut(): boolean {
    if (this._searchIsVisible) this._searchProvider.jumpToNextSearchResult();
    return true;
  }

  handleFindPreviousShortcut(): boolean {
    if (this._searchIsVisible) this._searchProvider.jumpToPreviousSearchResult();
    return true;
  }

  updateSearchMatchesCount(matches: number): void {
    const provider = this._searchProvider;
    provider.currentSearchMatches = matches;
    this._updateSearchMatchesCountAndCurrentMatchIndex(provider.currentQuery ? matches : 0, -1);
  }

  /** In place of a count, for a provider that does not know it: Enter and the arrows work until the next count. */
  assumeMatches(): void {
    this._enableNavigation(true);
  }

  /** Counts from zero; -1 when no match is current. */
  updateCurrentMatchIndex(currentMatchIndex: number): void {
    const matches = this._searchProvider.currentSearchMatches ?? 0;
    this._updateSearchMatchesCountAndCurrentMatchIndex(matches, currentMatchIndex);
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
      if (this._shortcuts.get(KeyboardShortcut.makeKeyFromEvent(event))?.()) consume(event, true);
    });
    this._searchInputElement.addEventListener('input', () => this._performSearch(false, true));
    this._searchInputElement.addEventListener('keydown', event => {
      if (!isEnterKey(event)) return;
      if (event.shiftKey && this._currentQuery) this._jumpToNextSearchResult(true);
      else this._findNext();
    });
    this._replaceInputElement.addEventListener('keydown', event => {
      if (isEnterKey(event)) this._replace();
    });
    this._replaceCheckboxElement.addEventListener('change', () => this._updateSecondRowVisibility());
  }

  private _createArrow(
    parent: Element,
    direction: 'prev' | 'next',
    title: string,
    isBackwardSearch: boolean,
  ): HTMLElement {
    const className = `toolbar-search-navigation toolbar-search-navigation-${direction}`;
    const arrow = createChild(parent, 'div', className);
    arrow.title = title;
    arrow.addEventListener('click', () => {
      if (!arrow.classList.contains('enabled')) return;
      this._jumpToNextSearchResult(isBackwardSearch);
      setCurrentFocusElement(this._searchInputElement);
    });
    return arrow;
  }

  private _findNext(): void {
    if (this._currentQuery) this._jumpToNextSearchResult(false);
    else this._performSearch(true, true);
  }

  private _performSearch(forceSearch: boolean, shouldJump: boolean): void {
    const query = this._searchInputElement.value;
    const isTooShort = query.length < this._minimalSearchQuerySize;
    if (!query || (isTooShort && !forceSearch && !this._currentQuery)) {
      this._clearSearch();
      return;
    }
    this._currentQuery = query;
    this._searchProvider.currentQuery = query;
    this._searchProvider.performSearch(query, shouldJump);
  }

  private _clearSearch(): void {
    const provider = this._searchProvider;
    this._currentQuery = undefined;
    if (provider.currentQuery) {
      delete provider.currentQuery;
      provider.searchCanceled();
    }
    this._updateSearchMatchesCountAndCurrentMatchIndex(0, -1);
  }

  private _jumpToNextSearchResult(isBackwardSearch: boolean): void {
    if (!this._currentQuery || !this._searchNavigationPrevElement.classList.contains('enabled')) return;
    if (isBackwardSearch) this._searchProvider.jumpToPreviousSearchResult();
    else this._searchProvider.jumpToNextSearchResult();
  }

  private _updateSearchMatchesCountAndCurrentMatchIndex(matches: number, currentMatchIndex: number): void {
    this._matchesElement.textContent = this._currentQuery ? countText(matches, currentMatchIndex) : '';
    this._enableNavigation(matches > 0);
  }

  private _enableNavigation(enable: boolean): void {
    enableStyleClass(this._searchNavigationPrevElement, 'enabled', enable);
    enableStyleClass(this._searchNavigationNextElement, 'enabled', enable);
    this._prevButtonElement.disabled = !enable;
    this._replaceButtonElement.disabled = !enable;
  }

  private _replace(): void {
    this._searchProvider.replaceSelectionWith?.(this._replaceInputElement.value);
    this._currentQuery = undefined;
    this._performSearch(true, true);
  }

  private _replaceAll(): void {
    this._searchProvider.replaceAllWith?.(this._searchInputElement.value, this._replaceInputElement.value);
  }

  private _updateReplaceVisibility(): void {
    enableStyleClass(this._replaceElement, 'hidden', !this._canReplace);
    if (this._canReplace || !this._replaceCheckboxElement.checked) return;
    this._replaceCheckboxElement.checked = false;
    this._updateSecondRowVisibility();
  }

  private _updateSecondRowVisibility(): void {
    const isShown = this._replaceCheckboxElement.checked;
    enableStyleClass(this._footerElement, 'toolbar-search-replace', isShown);
    for (const element of [this._secondRowElement, this._findButtonElement, this._prevButtonElement])
      enableStyleClass(element, 'hidden', !isShown);
    this._replaceCheckboxElement.tabIndex = isShown ? -1 : 0;
    (isShown ? this._replaceInputElement : this._searchInputElement).focus();
    this.doResize();
  }
}

function countText(matches: number, currentMatchIndex: number): string {
  if (matches === 0 || currentMatchIndex >= 0) return UIString('%d of %d', currentMatchIndex + 1, matches);
  return matches === 1 ? UIString('1 match') : UIString('%d matches', matches);
}

function createField(parent: Element, placeholder: string): HTMLInputElement {
  const field = createChild(parent, 'input', 'search-replace');
  field.type = 'text';
  field.placeholder = placeholder;
  field.spellcheck = false;
  field.autocomplete = 'off';
  return field;
}

function createButton(caption: string, onClick: () => void): HTMLButtonElement {
  const button = createElementWithClass('button', 'toolbar-search-button');
  button.type = 'button';
  button.textContent = caption;
  button.addEventListener('click', onClick);
  return button;
}
