import './phone-list.css';
import { NewestOnly } from '../foundation/newest-only.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import {
  announceSort,
  createLogGrid,
  createSummaryBar,
  setLargeRows,
  writeSummary,
} from '../grids/log/log-grid.ts';
import type { ColumnDescriptor } from '../grids/table/columns/columns.ts';
import type { DataGrid } from '../grids/table/data-grid.ts';
import type { RowComparator } from '../grids/table/rows/row-order.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { textOf } from '../protocol/foreign.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { awaitedText, closedText, nothingFoundText, recordText } from '../ui/view/empty-view.ts';
import { View } from '../ui/view/view.ts';
import { compareValues } from './compare-values.ts';
import type { PhoneListRow } from './phone-list-row.ts';
import type { ScopeBar } from './scope-bar.ts';

export interface PhoneListEvents<Entry> {
  RowSizeChanged: { largeRows: boolean };
  SearchCountUpdated: number;
  /** Each list fires its own of these two when the user picks a row, also one that is selected already. */
  ConnectionSelected: Entry;
  LogSelected: Entry;
}

export interface PhoneListColumn<Entry> extends ColumnDescriptor {
  id: string;
  /** What the column shows, and is sorted by. */
  field: keyof Entry;
}

type OnReply = (error: string | null) => void;

/** What makes one of the lists. */
export interface PhoneListOptions<Entry> {
  /** The columns keep their weights under it. */
  name: string;
  columns: PhoneListColumn<Entry>[];
  scopeBar: ScopeBar;
  /** The chip that the record belongs to, if there is one. */
  scopeOf: (entry: Entry) => string | undefined;
  /** Title of the button with which the user asks the phone for records. */
  toggleTitle: string;
  start: (interval: string, onReply: OnReply) => void;
  stop: (onReply: OnReply) => void;
  countText: (count: number) => string;
  emptyText: string;
}

/** The pause between two pushes that the phone is asked for, in milliseconds. */
const pushInterval = '1000';

/**
 * A list of records that the phone pushes while the user wants them. They are foreign: a cell shows whatever a
 * field holds as text, and nothing when it is absent.
 */
export abstract class PhoneListView<Entry extends object> extends View<PhoneListEvents<Entry>> {
  protected readonly _dataGrid: DataGrid;
  private readonly _fields = new Map<string, keyof Entry>();
  private readonly _sortingFunctions = new Map<string, RowComparator<PhoneListRow<Entry>>>();
  private readonly _autorefreshToggle: StatusBarButton;
  private readonly _summaryBarElement = createSummaryBar();
  private readonly _replies = new NewestOnly();
  /** Why the phone does not do what it was last asked for. */
  private _refusal: string | null = null;
  private _isConnectionClosed = false;

  constructor(private readonly _options: PhoneListOptions<Entry>) {
    super();
    const { name, columns, scopeBar, toggleTitle } = _options;
    this.element.classList.add('phone-list');
    this.element.id = 'network-container';
    for (const { id, field } of columns) {
      this._fields.set(id, field);
      this._sortingFunctions.set(id, (a, b) => compareValues(a.entry[field], b.entry[field]));
    }

    this._autorefreshToggle = new StatusBarButton(toggleTitle, 'record-profile-status-bar-item');
    this._autorefreshToggle.addEventListener('click', this._onAutorefreshClicked, this);
    scopeBar.addEventListener('Changed', this._scopesChanged, this);

    this._dataGrid = createLogGrid(name, columns);
    this._dataGrid.emptyText = () => this._emptyText();
    this._dataGrid.show(this.element);
    this._dataGrid.addEventListener('SortingChanged', () => {
      this._sortItems();
      announceSort(this._dataGrid);
    });
    this.element.append(this._summaryBarElement);

    this._setLargerRows(this.useLargeRows);
    settings.resourcesLargeRows.addChangeListener(({ data }) => this._setLargerRows(data));
    ScrutorBackend.whenClosed(() => this._connectionClosed());
  }

  private _connectionClosed(): void {
    this._autorefreshToggle.toggled = false;
    this._autorefreshToggle.setEnabled(false);
    this._isConnectionClosed = true;
    this._updateSummaryBar();
  }

  get statusBarItems(): HTMLElement[] {
    return [this._autorefreshToggle.element, this._options.scopeBar.element];
  }

  override defaultFocusedElement(): HTMLElement {
    return this._dataGrid.element;
  }

  get useLargeRows(): boolean {
    return settings.resourcesLargeRows.get();
  }

  private _setLargerRows(enabled: boolean): void {
    setLargeRows(this._dataGrid, enabled);
    this.dispatchEventToListeners('RowSizeChanged', { largeRows: enabled });
  }

  private _onAutorefreshClicked(): void {
    const { start, stop } = this._options;
    const onReply = this._replies.callback((error: string | null) => {
      if (error === this._refusal) return;
      this._refusal = error;
      this._updateSummaryBar();
    });
    this._autorefreshToggle.toggled = !this._autorefreshToggle.toggled;
    this._dataGrid.updateEmptyText();
    if (this._autorefreshToggle.toggled) start(pushInterval, onReply);
    else stop(onReply);
  }

  protected _scopesChanged(): void {
    this.searchCanceled();
    this._dataGrid.updateFilter();
    this._updateSummaryBar();
  }

  searchCanceled(): void {
    this.dispatchEventToListeners('SearchCountUpdated', 0);
  }

  /** To be called when a push has changed the rows. */
  protected _pushArrived(): void {
    this._refusal = null;
    this._updateSummaryBar();
  }

  /** The order that the user has chosen, if any. */
  protected _comparator(): RowComparator<PhoneListRow<Entry>> | undefined {
    return this._sortingFunctions.get(this._dataGrid.sortColumnIdentifier ?? '');
  }

  /** Puts the new rows into their places, or all rows into a new order. */
  protected _sortItems(newRows?: PhoneListRow<Entry>[]): void {
    const comparator = this._comparator();
    if (comparator) this._dataGrid.sortNodes(comparator, !this._dataGrid.isSortOrderAscending(), newRows);
  }

  private _emptyText(): string {
    const count = this._dataGrid.rootNode.children.length;
    if (count) return nothingFoundText(count);
    return awaitedText(this._autorefreshToggle.toggled ? '' : recordText);
  }

  /** Counts all records, whatever the chips hide. */
  protected _updateSummaryBar(): void {
    this._dataGrid.updateEmptyText();
    const { countText, emptyText } = this._options;
    const count = this._dataGrid.rootNode.children.length;
    if (this._isConnectionClosed) {
      const parts = count ? [closedText, countText(count)] : [closedText];
      writeSummary(this._summaryBarElement, parts.join(' \u2758 '), 'error-icon-small');
    } else if (this._refusal) {
      writeSummary(this._summaryBarElement, this._refusal, 'error-icon-small');
    } else if (count) {
      const parts = [countText(count), UIString('Last update:%s', String(new Date()))];
      writeSummary(this._summaryBarElement, parts.join(' \u2758 '));
    } else {
      writeSummary(this._summaryBarElement, emptyText, 'warning-icon-small');
    }
  }

  // For the rows

  abstract entrySelected(entry: Entry): void;

  accepts(entry: Entry): boolean {
    const { scopeBar, scopeOf } = this._options;
    return scopeBar.accepts(scopeOf(entry));
  }

  writeCell(cell: HTMLElement, columnId: string, entry: Entry): void {
    cell.textContent = textOf(entry[this._fields.get(columnId)!]);
  }
}
