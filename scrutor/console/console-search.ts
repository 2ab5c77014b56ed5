import { createPlainTextSearchRegex } from '../foundation/text/search-expression.ts';
import { type Searchable, SearchableView } from '../grids/find/searchable-view.ts';
import type { ConsoleRow } from './console-row.ts';

/** What the search needs of the list that it runs over. */
interface SearchedRows {
  /** Those that no filter hides. */
  visibleRows(): readonly ConsoleRow[];
  revealRow(row: ConsoleRow): void;
}

/** Finds texts in the console. Every message that holds the text is one result; the current one is marked. */
export class ConsoleSearch implements Searchable {
  currentQuery?: string;
  currentSearchMatches?: number;
  readonly searchableView = new SearchableView(this);
  private _regex: RegExp | undefined;
  private _results: ConsoleRow[] = [];
  private _current: ConsoleRow | undefined;

  constructor(private readonly _list: SearchedRows) {}

  performSearch(query: string, shouldJump: boolean): void {
    this.searchCanceled();
    this._regex = createPlainTextSearchRegex(query, 'gi');
    this.update();
    if (shouldJump) this._jumpTo(0);
  }

  searchCanceled(): void {
    this._dropHighlight();
    this._results = [];
    this._regex = undefined;
  }

  jumpToNextSearchResult(): void {
    this._jumpTo(this._currentIndex() + 1);
  }

  jumpToPreviousSearchResult(): void {
    this._jumpTo(Math.max(this._currentIndex(), 0) - 1);
  }

  /** Looks through the visible messages again. */
  update(): void {
    const regex = this._regex;
    if (!regex) return;
    this._results = this._list.visibleRows().filter(({ entry }) => entry.matchesRegex(regex));
    if (this._currentIndex() < 0) this._dropHighlight();
    this._report();
  }

  rowAdded(row: ConsoleRow): void {
    if (!this._regex || !row.entry.matchesRegex(this._regex)) return;
    this._results.push(row);
    this._report();
  }

  private _report(): void {
    this.searchableView.updateSearchMatchesCount(this._results.length);
    if (this._current) this.searchableView.updateCurrentMatchIndex(this._currentIndex());
  }

  /** -1 when no result is current. */
  private _currentIndex(): number {
    return this._current ? this._results.indexOf(this._current) : -1;
  }

  /** Goes on at the other end. */
  private _jumpTo(index: number): void {
    const count = this._results.length;
    if (!count || !this._regex) return;
    this._dropHighlight();
    const row = this._results[(index + count) % count];
    this._current = row;
    this.searchableView.updateCurrentMatchIndex(this._currentIndex());
    row.entry.highlightSearchResults(this._regex);
    this._list.revealRow(row);
  }

  private _dropHighlight(): void {
    this._current?.entry.clearHighlight();
    this._current = undefined;
  }
}
