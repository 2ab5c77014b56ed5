import type { DOMDocument, DOMNode } from '../dom/dom-node.ts';
import { Velsor } from '../foundation/velsor.ts';
import { type Searchable, SearchableView } from '../grids/find/searchable-view.ts';
import type { ElementsTreeElement } from '../nodes/tree/elements-tree-element.ts';
import type { ElementsTreeOutline } from '../nodes/tree/elements-tree-outline.ts';
import { keepKeysForNextRows } from '../ui/input/type-ahead.ts';

interface Search {
  /** As it was typed. */
  query: string;
  count: number;
  /** -1 before the first jump. */
  index: number;
  /** By index; those for which the backend has given a node. */
  results: Map<number, DOMNode>;
}

/** The find bar of the tree. The backend searches, and hands out each match when the user comes to it. */
export class ElementsSearch implements Searchable {
  readonly view: SearchableView = new SearchableView(this);
  currentQuery?: string;
  /** Only one that has found something. */
  private _search: Search | undefined;
  private _highlightedRow: ElementsTreeElement | undefined;
  /** The backend has yet to give the match to which the user has gone. */
  private _isJumping = false;
  /** Where the user was then. */
  private _placeAtJump: object | undefined;
  /** Present when the bar was closed before that: the match is still to be selected, and the next keys are meant for it. */
  private _actByKeptKeys: (() => void) | undefined;

  constructor(private readonly _treeOutline: ElementsTreeOutline) {}

  /** The matches have gone with the former document. An open bar searches the new one, and does not jump. */
  documentUpdated(document: DOMDocument | undefined): void {
    if (document && this.currentQuery) this.performSearch(this.currentQuery, false);
    else this._cancel();
  }

  /** Whoever has been elsewhere since may work on another element, and "Edit as HTML" goes on in any case. */
  selectCurrentMatch(): void {
    const [row, tree] = [this._highlightedRow, this._treeOutline];
    if (tree._multilineEditing || this.view.placeOfUser() !== this._placeAtJump) return;
    if (row?.treeOutline) tree.selectDOMNode(row.node, true);
    else if (this._isJumping) this._actByKeptKeys = keepKeysForNextRows(tree.element, () => this._cancel());
  }

  searchCanceled(): void {
    if (!this._actByKeptKeys) this._cancel();
  }

  private _cancel(): void {
    const actByKeptKeys = this._actByKeptKeys;
    this._actByKeptKeys = undefined;
    this._isJumping = false;
    this._hideSearchHighlights();
    this._search = undefined;
    this.view.updateSearchMatchesCount(0);
    Velsor.domAgent.cancelSearch();
    actByKeptKeys?.();
  }

  performSearch(query: string, shouldJump: boolean): void {
    this._cancel();
    if (!query.trim()) return;
    this._isJumping = shouldJump;
    if (shouldJump) this._placeAtJump = this.view.placeOfUser();
    // Until a count has come, Enter searches anew: the answer may have been lost.
    this.view.updateSearchMatchesCount(undefined);
    this.view.assumeMatches();
    Velsor.domAgent.performSearch(query.trim(), count => {
      if (!count && this._actByKeptKeys) {
        this._cancel();
        return;
      }
      if (count === undefined) {
        this.view.resetSearch();
        return;
      }
      this.view.updateSearchMatchesCount(count);
      if (count <= 0) {
        this._isJumping = false;
        return;
      }
      this._search = { query, count, index: -1, results: new Map() };
      if (shouldJump) this._jumpTo(this._search, 0);
    });
  }

  jumpToNextSearchResult(): void {
    const search = this._search;
    this._placeAtJump = this.view.placeOfUser();
    if (search) this._jumpTo(search, (search.index + 1) % search.count);
    else if (this.currentQuery) this.performSearch(this.currentQuery, true);
  }

  jumpToPreviousSearchResult(): void {
    const search = this._search;
    this._placeAtJump = this.view.placeOfUser();
    if (search) this._jumpTo(search, (search.index > 0 ? search.index : search.count) - 1);
  }

  private _jumpTo(search: Search, index: number): void {
    this._hideSearchHighlights();
    search.index = index;
    if (search.results.has(index)) {
      this._highlightCurrentSearchResult(search);
      return;
    }
    this._isJumping = true;
    Velsor.domAgent.searchResult(index, node => {
      if (node) search.results.set(index, node);
      if (search === this._search && search.index === index) this._highlightCurrentSearchResult(search);
    });
  }

  private _highlightCurrentSearchResult({ query, index, results }: Search): void {
    this._isJumping = false;
    const node = results.get(index);
    const row = node && this._treeOutline.createTreeElementFor(node);
    if (this._actByKeptKeys) {
      row?.reveal();
      if (row) this._treeOutline.selectDOMNode(row.node);
      this._cancel();
      return;
    }
    this.view.updateCurrentMatchIndex(index);
    if (!row) return;
    this._highlightedRow = row;
    row.highlightSearchResults(query);
    row.reveal();
    row.listItemElement
      ?.querySelector('.highlighted-search-result')
      ?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  private _hideSearchHighlights(): void {
    this._highlightedRow?.hideSearchHighlights();
    this._highlightedRow = undefined;
  }
}
