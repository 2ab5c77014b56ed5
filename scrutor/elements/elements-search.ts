import type { DOMDocument, DOMNode } from '../dom/dom-node.ts';
import { Velsor } from '../foundation/velsor.ts';
import { type Searchable, SearchableView } from '../grids/find/searchable-view.ts';
import type { ElementsTreeElement } from '../nodes/tree/elements-tree-element.ts';
import type { ElementsTreeOutline } from '../nodes/tree/elements-tree-outline.ts';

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

  constructor(private readonly _treeOutline: ElementsTreeOutline) {}

  /** The matches have gone with the former document. An open bar searches the new one, and does not jump. */
  documentUpdated(document: DOMDocument | undefined): void {
    if (document && this.currentQuery) this.performSearch(this.currentQuery, false);
    else this.searchCanceled();
  }

  /** Whoever has searched in the middle of "Edit as HTML" goes on with that. */
  selectCurrentMatch(): void {
    const row = this._highlightedRow;
    if (row?.treeOutline && !this._treeOutline._multilineEditing)
      this._treeOutline.selectDOMNode(row.node, true);
  }

  searchCanceled(): void {
    this._hideSearchHighlights();
    this._search = undefined;
    this.view.updateSearchMatchesCount(0);
    Velsor.domAgent.cancelSearch();
  }

  performSearch(query: string, shouldJump: boolean): void {
    this.searchCanceled();
    if (!query.trim()) return;
    // Until a count has come, Enter searches anew: the answer may have been lost.
    this.view.assumeMatches();
    Velsor.domAgent.performSearch(query.trim(), count => {
      if (count === undefined) {
        this.view.resetSearch();
        return;
      }
      this.view.updateSearchMatchesCount(count);
      if (count <= 0) return;
      this._search = { query, count, index: -1, results: new Map() };
      if (shouldJump) this.jumpToNextSearchResult();
    });
  }

  jumpToNextSearchResult(): void {
    const search = this._search;
    if (search) this._jumpTo(search, (search.index + 1) % search.count);
    else if (this.currentQuery) this.performSearch(this.currentQuery, true);
  }

  jumpToPreviousSearchResult(): void {
    const search = this._search;
    if (search) this._jumpTo(search, (search.index > 0 ? search.index : search.count) - 1);
  }

  private _jumpTo(search: Search, index: number): void {
    this._hideSearchHighlights();
    search.index = index;
    if (search.results.has(index)) {
      this._highlightCurrentSearchResult(search);
      return;
    }
    Velsor.domAgent.searchResult(index, node => {
      if (node) search.results.set(index, node);
      if (search === this._search && search.index === index) this._highlightCurrentSearchResult(search);
    });
  }

  private _highlightCurrentSearchResult({ query, index, results }: Search): void {
    this.view.updateCurrentMatchIndex(index);
    const node = results.get(index);
    const row = node && this._treeOutline.createTreeElementFor(node);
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
