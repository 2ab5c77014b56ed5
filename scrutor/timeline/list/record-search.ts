import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { type Searchable, SearchableView } from '../../grids/find/searchable-view.ts';
import { type DomChangeRecord, revertDomChanges } from '../../ui/text/highlighting.ts';
import { forAllRecords } from '../model/timeline-event.ts';
import type { TimelinePresentationModel } from '../presentation/presentation-model.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import type { FilterControls } from './filter-controls.ts';
import type { RecordList } from './record-list.ts';
import { TimelineRecordListRow } from './record-rows.ts';
import type { RecordSelection } from './record-selection.ts';

/**
 * Steps through the records that pass the filters and hold a text, also through those inside closed ones.
 * It stands aside while the filter has a text.
 */
export class RecordSearch implements Searchable {
  readonly view = new SearchableView(this);
  private _searchRegExp?: RegExp;
  /** In the order of the tree; none while they have to be looked for. */
  private _searchResults?: TimelineRecord[];
  private _selectedSearchResult?: TimelineRecord;
  private _highlightDomChanges: DomChangeRecord[] = [];

  constructor(
    private readonly _presentationModel: TimelinePresentationModel,
    private readonly _filters: Pick<FilterControls, 'hasText'>,
    private readonly _list: Pick<RecordList, 'rowOf'>,
    private readonly _selection: Pick<RecordSelection, 'select'>,
    /** Before another query is searched. */
    private readonly _willSearch: () => void,
  ) {}

  get hasQuery(): boolean {
    return this._searchRegExp !== undefined;
  }

  performSearch(query: string, shouldJump: boolean): void {
    this._willSearch();
    this._searchRegExp = createPlainTextSearchRegex(query, 'i');
    this._searchResults = undefined;
    this._updateSearchHighlight(true, shouldJump);
  }

  searchCanceled(): void {
    this.reset();
    this._searchRegExp = undefined;
  }

  jumpToNextSearchResult(): void {
    this._jumpToSearchResult(1);
  }

  jumpToPreviousSearchResult(): void {
    this._jumpToSearchResult(-1);
  }

  /** Other records may pass the filters now. The current result stays so, if it is still one. */
  invalidateResults(): void {
    this._searchResults = undefined;
  }

  /** The results have gone; the query stays for the records to come. */
  reset(): void {
    this._clearHighlight();
    this._searchResults = undefined;
    this._selectedSearchResult = undefined;
  }

  /** The list has drawn its rows anew. Moves neither the selection nor the view. */
  followRows(): void {
    this._updateSearchHighlight(false, true);
  }

  private _updateSearchHighlight(select: boolean, shouldJump: boolean): void {
    if (!this._searchRegExp) return;
    if (this._filters.hasText) {
      this.view.updateSearchMatchesCount(0);
      return;
    }
    if (!this._searchResults) this._updateSearchResults(this._searchRegExp, shouldJump);
    this._highlightSelectedSearchResult(select);
  }

  private _updateSearchResults(regExp: RegExp, shouldJump: boolean): void {
    const model = this._presentationModel;
    const results: TimelineRecord[] = [];
    forAllRecords(model.rootRecord().children, record => {
      if (model.isVisible(record) && TimelineRecordListRow.testContentMatching(record, regExp))
        results.push(record);
    });
    this._searchResults = results;
    this.view.updateSearchMatchesCount(results.length);
    const index = this._selectedIndex();
    this._selectSearchResult(index < 0 && shouldJump && results.length ? 0 : index);
  }

  private _selectedIndex(): number {
    return (this._selectedSearchResult && this._searchResults?.indexOf(this._selectedSearchResult)) ?? -1;
  }

  private _jumpToSearchResult(step: 1 | -1): void {
    // While records arrive, the results are out of date most of the time.
    this._updateSearchHighlight(false, false);
    const count = this._searchResults?.length;
    if (!count) return;
    const current = this._selectedIndex();
    const next = current < 0 && step < 0 ? -1 : current + step;
    this._selectSearchResult((next + count) % count);
    this._highlightSelectedSearchResult(true);
  }

  /** -1 for none. */
  private _selectSearchResult(index: number): void {
    this._selectedSearchResult = this._searchResults?.[index];
    this.view.updateCurrentMatchIndex(index);
  }

  private _highlightSelectedSearchResult(select: boolean): void {
    const record = this._selectedSearchResult;
    // First, since that may draw the rows and so come here again.
    if (record && select) this._selection.select(record);
    this._clearHighlight();
    if (record) this._list.rowOf(record)?.listRow.highlight(this._searchRegExp!, this._highlightDomChanges);
  }

  private _clearHighlight(): void {
    revertDomChanges(this._highlightDomChanges);
    this._highlightDomChanges = [];
  }
}
