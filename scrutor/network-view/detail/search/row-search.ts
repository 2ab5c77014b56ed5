import { createPlainTextSearchRegex } from '../../../foundation/text/search-expression.ts';
import { SourceRange } from '../../../foundation/text/text-range.ts';
import type { SearchableView } from '../../../grids/find/searchable-view.ts';
import {
  type DomChangeRecord,
  highlightSearchResults,
  revertDomChanges,
} from '../../../ui/text/highlighting.ts';
import { drawnRanges, wholeTextOf } from '../../../ui/text/whole-text.ts';
import type { SearchTarget } from './search-target.ts';
import type { SearchedRow } from './searched-rows.ts';

/** With its place among all matches, and among those of its row. */
interface Match {
  index: number;
  indexInRow: number;
  row: SearchedRow;
}

/** The matches beside the current one, and those at both ends. */
interface Surroundings {
  first?: Match;
  previous?: Match;
  next?: Match;
  last?: Match;
}

/**
 * Searches a tab that is made of rows, whether they are in the page or not. They may change at any time, and be very
 * many, so that they are read anew for each step and none is kept but the current one.
 */
export class RowSearch implements SearchTarget {
  private _pattern: RegExp | undefined;
  private _current: Match | undefined;
  private _marks: DomChangeRecord[] = [];

  constructor(
    /** None as long as it is not known what the tab will show. */
    private readonly _listRows: () => Iterable<SearchedRow> | undefined,
    private readonly _findBar: SearchableView,
  ) {}

  performSearch(query: string, shouldJump: boolean): void {
    this.searchCanceled();
    this._pattern = patternFor(query);
    if (shouldJump) this._jump(1);
    else this._look();
  }

  isAwaited(): boolean {
    return !this._listRows();
  }

  searchedTextChanged(): void {
    this._look();
  }

  jumpToNextSearchResult(): void {
    this._jump(1);
  }

  jumpToPreviousSearchResult(): void {
    this._jump(-1);
  }

  searchCanceled(): void {
    this._removeMark();
    this._pattern = undefined;
    this._current = undefined;
  }

  /** Reports the matches, and finds the current one among them with those around it. */
  private _look(): Surroundings {
    const rows = this._listRows();
    const around: Surroundings = {};
    if (!this._pattern) return around;
    if (!rows) {
      this._findBar.updateSearchMatchesCount(undefined);
      return around;
    }
    let count = 0;
    let current: Match | undefined;
    for (const row of rows) {
      const countInRow = row.text.match(this._pattern)?.length ?? 0;
      for (let indexInRow = 0; indexInRow < countInRow; indexInRow++) {
        const match = { index: count++, indexInRow, row };
        around.first ??= match;
        if (this._isCurrent(match)) {
          current = match;
          around.previous = around.last;
        } else if (current) around.next ??= match;
        around.last = match;
      }
    }
    this._current = current;
    this._findBar.updateSearchMatchesCount(count);
    if (current) this._findBar.updateCurrentMatchIndex(current.index);
    return around;
  }

  private _isCurrent({ index, indexInRow, row }: Match): boolean {
    const current = this._current;
    if (!current || !row.identity) return index === current?.index;
    return row.identity === current.row.identity && indexInRow === current.indexInRow;
  }

  /** Goes on at the other end. */
  private _jump(step: 1 | -1): void {
    // First, since it may have taken the place of the text that is looked for.
    this._removeMark();
    const { first, previous, next, last } = this._look();
    const match = step > 0 ? (next ?? first) : (previous ?? last);
    if (!match) return;
    this._current = match;
    this._findBar.updateCurrentMatchIndex(match.index);
    match.row.show(element => {
      if (this._isCurrent(match)) this._mark(element, match);
    });
  }

  private _mark(element: Element, { indexInRow }: Match): void {
    const found = [...wholeTextOf(element).matchAll(this._pattern!)][indexInRow];
    const range = found && new SourceRange(found.index, found[0].length);
    const [mark] = range ? highlightSearchResults(element, drawnRanges(element, [range]), this._marks) : [];
    (mark ?? element).scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  private _removeMark(): void {
    revertDomChanges(this._marks);
    this._marks = [];
  }
}

/** Where a name stands beside its value, the blank after the colon is only seen. */
function patternFor(query: string): RegExp {
  const { source } = createPlainTextSearchRegex(query);
  return new RegExp(source.replaceAll(': ', ':\\s?'), 'gi');
}
