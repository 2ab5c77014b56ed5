import './find-bar.css';
import { createChild, createElementWithClass, enableStyleClass } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import {
  currentFocusElement,
  restoreFocusFromElement,
  setCurrentFocusElement,
} from '../../ui/input/focus.ts';
import type { Searchable } from './searchable-view.ts';

/** Knows what is searched and where the bar lies. Asked anew at each use. */
export interface FindBarOwner {
  provider(): Searchable | undefined;
  /** Shorter queries wait for Enter, as long as no search is active. */
  minimalSearchQuerySize(): number;
  canReplace(): boolean;
  /** The bar is to be laid out: it has come, has gone, or has another height. */
  layOut(isShown: boolean): void;
  /** No search is active any more: see `cancelQuery`. */
  searchCleared(): void;
}

/** The controls with which text is found and replaced, and the counter. Its owner places it and gives it its keys. */
export class FindBar {
  readonly element = createElementWithClass('div', 'toolbar-search-container hidden');
  private readonly _footerElement = createChild(this.element, 'div', 'toolbar-search');

  private readonly _searchControlElement = createChild(this._footerElement, 'div', 'toolbar-search-control');
  readonly searchField = createField(this._searchControlElement, UIString('Find'));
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

  private _searchIsVisible = false;
  /** Set while a search is active. */
  private _currentQuery: string | undefined;

  constructor(private readonly _owner: FindBarOwner) {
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
    this.enableNavigation(false);

    this._listen();
  }

  isSearchVisible(): boolean {
    return this._searchIsVisible;
  }

  /** Opens the bar and searches for the selected text, or else for what the field held before. */
  showSearchField(): void {
    if (this._searchIsVisible) this.cancelSearch();
    if (currentFocusElement() !== this.searchField) {
      const selectedLine = /^.*/.exec(window.getSelection()?.toString() ?? '')![0];
      if (selectedLine) this.searchField.value = selectedLine;
    }
    this.element.classList.remove('hidden');
    this._owner.layOut(true);
    this._updateReplaceVisibility();
    this._performSearch(false, false);
    setCurrentFocusElement(this.searchField);
    this.searchField.select();
    this._searchIsVisible = true;
  }

  /** Closes the bar and leaves the focus where it is. */
  cancelSearch(): void {
    if (!this._searchIsVisible) return;
    this.resetSearch();
    this._searchIsVisible = false;
    this.element.classList.add('hidden');
    this._owner.layOut(false);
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

  /** The matches are no longer where they were found. The bar closes, unless the user is busy with it. */
  searchedTextChanged(): void {
    if (this.element.contains(document.activeElement)) this._performSearch(true, false);
    else this.cancelSearch();
  }

  /** The same query is looked for in something else. */
  searchAgain(): void {
    if (!this._currentQuery) return;
    this.enableNavigation(false);
    this._performSearch(true, false);
  }

  /** As when the user has typed. */
  queryChanged(): void {
    this._performSearch(false, true);
  }

  /** Each provider keeps its count; the counter shows that of the one that is searched. */
  updateSearchMatchesCount(matches: number | undefined, provider: Searchable, isComplete = true): void {
    provider.currentSearchMatches = matches;
    provider.isSearchUnfinished = !isComplete;
    if (provider !== this._owner.provider()) return;
    this._updateSearchMatchesCountAndCurrentMatchIndex(provider.currentQuery ? matches : 0, -1);
  }

  /** Counts from zero; -1 when no match is current. */
  updateCurrentMatchIndex(currentMatchIndex: number, provider: Searchable): void {
    if (provider !== this._owner.provider()) return;
    this._updateSearchMatchesCountAndCurrentMatchIndex(provider.currentSearchMatches, currentMatchIndex);
  }

  private _listen(): void {
    // A press beside the fields leaves the keyboard where it is: Esc then leads back to the text.
    this.element.addEventListener('mousedown', event => {
      if (event.target instanceof Element && !event.target.closest('input')) event.preventDefault();
    });
    this.searchField.addEventListener('input', () => this.queryChanged());
    this.searchField.addEventListener('keydown', event => {
      if (!isEnterKey(event)) return;
      if (event.shiftKey && this._currentQuery) this._jumpToNextSearchResult(true);
      else this._findNext();
    });
    this._replaceInputElement.addEventListener('keydown', event => {
      if (isEnterKey(event)) this._replace();
    });
    this._replaceCheckboxElement.addEventListener('change', () => {
      this._updateSecondRowVisibility();
      (this._replaceCheckboxElement.checked ? this._replaceInputElement : this.searchField).focus();
    });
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
      setCurrentFocusElement(this.searchField);
    });
    return arrow;
  }

  private _findNext(): void {
    if (this._currentQuery) this._jumpToNextSearchResult(false);
    else this._performSearch(true, true);
  }

  private _performSearch(forceSearch: boolean, shouldJump: boolean): void {
    const provider = this._owner.provider();
    if (!provider) return;
    const query = this.searchField.value;
    const isTooShort = query.length < this._owner.minimalSearchQuerySize();
    if (!query || (isTooShort && !forceSearch && !this._currentQuery)) {
      this._clearSearch();
      return;
    }
    this._currentQuery = query;
    provider.currentQuery = query;
    // How many there are is not known until the provider answers.
    this._matchesElement.textContent = '';
    provider.performSearch(query, shouldJump);
  }

  private _clearSearch(): void {
    this._currentQuery = undefined;
    this._owner.searchCleared();
    this._updateSearchMatchesCountAndCurrentMatchIndex(0, -1);
  }

  private _jumpToNextSearchResult(isBackwardSearch: boolean): void {
    if (!this._currentQuery || !this._searchNavigationPrevElement.classList.contains('enabled')) return;
    if (isBackwardSearch) this._owner.provider()?.jumpToPreviousSearchResult();
    else this._owner.provider()?.jumpToNextSearchResult();
  }

  private _updateSearchMatchesCountAndCurrentMatchIndex(
    matches: number | undefined,
    currentMatchIndex: number,
  ): void {
    const count = this._currentQuery && matches !== undefined ? countText(matches, currentMatchIndex) : '';
    const isUnfinished = Boolean(count && this._owner.provider()?.isSearchUnfinished);
    this._matchesElement.textContent = isUnfinished ? UIString('%s (unfinished)', count) : count;
    this._matchesElement.title = isUnfinished
      ? UIString('The search took too long and was given up: there may be more matches.')
      : '';
    this.enableNavigation(Boolean(matches));
  }

  /** Holds until the next count. */
  enableNavigation(enable: boolean): void {
    enableStyleClass(this._searchNavigationPrevElement, 'enabled', enable);
    enableStyleClass(this._searchNavigationNextElement, 'enabled', enable);
    this._prevButtonElement.disabled = !enable;
    this._replaceButtonElement.disabled = !enable;
  }

  private _replace(): void {
    this._owner.provider()?.replaceSelectionWith?.(this._replaceInputElement.value);
    this._performSearch(true, true);
  }

  private _replaceAll(): void {
    this._owner.provider()?.replaceAllWith?.(this.searchField.value, this._replaceInputElement.value);
    this._performSearch(true, false);
  }

  private _updateReplaceVisibility(): void {
    const canReplace = this._owner.canReplace();
    enableStyleClass(this._replaceElement, 'hidden', !canReplace);
    if (canReplace || !this._replaceCheckboxElement.checked) return;
    this._replaceCheckboxElement.checked = false;
    this._updateSecondRowVisibility();
  }

  private _updateSecondRowVisibility(): void {
    const isShown = this._replaceCheckboxElement.checked;
    const hadFocus = this._secondRowElement.contains(document.activeElement);
    enableStyleClass(this._footerElement, 'toolbar-search-replace', isShown);
    for (const element of [this._secondRowElement, this._findButtonElement, this._prevButtonElement])
      enableStyleClass(element, 'hidden', !isShown);
    this._replaceCheckboxElement.tabIndex = isShown ? -1 : 0;
    if (this.element.classList.contains('hidden')) return;
    this._owner.layOut(true);
    if (hadFocus) this.searchField.focus();
  }
}

/** Tells a provider that has a query that it is gone. */
export function cancelQuery(provider: Searchable | undefined): void {
  if (!provider?.currentQuery) return;
  delete provider.currentQuery;
  provider.searchCanceled();
}

function countText(matches: number, currentMatchIndex: number): string {
  if (matches === 0 || currentMatchIndex >= 0) return UIString('%d of %d', currentMatchIndex + 1, matches);
  return matches === 1 ? UIString('1 match') : UIString('%d matches', matches);
}

function createField(parent: Element, placeholder: string): HTMLInputElement {
  const field = createChild(parent, 'input', 'search-replace');
  field.type = 'text';
  field.placeholder = placeholder;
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
