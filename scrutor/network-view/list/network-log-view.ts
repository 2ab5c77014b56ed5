import './network-log-view.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { announceSort, createLogGrid, EndWatch, setLargeRows } from '../../grids/log/log-grid.ts';
import type { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { sliceDuration } from '../../host/slices.ts';
import { glimpsedBodies } from '../../network/body/glimpsed-bodies.ts';
import { forgetSmallPicture } from '../../network/body/small-picture.ts';
import type { ResourceTreeFrame } from '../../network/page/resource-tree-frame.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import type { FilterBar } from '../../ui/bar/filters/filter-bar.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { StatusBarCheckbox } from '../../ui/bar/status-bar-item.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { awaitedText, noTrafficText, nothingFoundText, recordText } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { appendCopyAndExportItems } from '../export/menu.ts';
import { Backlog } from './backlog.ts';
import { appendColumnItems, type ColumnsVisibility, createColumns } from './columns.ts';
import { RequestFilters } from './filters.ts';
import { OpenRows } from './open-rows.ts';
import { drawingPause, refreshDelay } from './pace.ts';
import { RequestPopovers } from './popovers.ts';
import { requestColumns } from './request-columns.ts';
import { RequestFacts } from './request-facts.ts';
import { listenToNameClicks } from './rows/name-clicks.ts';
import { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import { RequestSearch } from './search.ts';
import type { RequestComparator } from './sorting.ts';
import { type PageTimes, SummaryBar } from './summary-bar.ts';
import type { NetworkTimeCalculator } from './waterfall/calculators.ts';
import type { PageEventTimes } from './waterfall/time-ruler.ts';
import { chosenTimelineOrder, createTimelineSelector } from './waterfall/timeline-orders.ts';
import { WaterfallScale } from './waterfall/waterfall-scale.ts';

export interface NetworkLogViewEvents {
  ViewCleared: undefined;
  RowSizeChanged: { largeRows: boolean };
  /** The user wants to see the request; also fired when it is selected already. */
  RequestSelected: NetworkRequest;
  SearchCountUpdated: number;
  /** Counts from 0. */
  SearchIndexUpdated: number;
}

/**
 * The list of the traffic, newest last. It lives as long as the window.
 *
 * The state of all rows is data. A refresh works on the rows that have changed, and on the bars in view when
 * the time scale has grown, so it costs the same however long the list is.
 */
export class NetworkLogView extends View<NetworkLogViewEvents> {
  static readonly EventTypes = {
    ViewCleared: 'ViewCleared',
    RowSizeChanged: 'RowSizeChanged',
    RequestSelected: 'RequestSelected',
    SearchCountUpdated: 'SearchCountUpdated',
    SearchIndexUpdated: 'SearchIndexUpdated',
  } as const;

  /** Whether keys and pointer select rows: while the details of one are shown beside the list. */
  _allowRequestSelection = false;
  /** Every listed request in the order of its start, those that are filtered out too. */
  _requests: NetworkRequest[] = [];
  private readonly _rowsInPage = new Set<NetworkDataGridNode>();
  /** By the requests' places in `_requests`. */
  private _rows: NetworkDataGridNode[] = [];
  private readonly _staleRows = new Backlog<NetworkDataGridNode>(rows => this._takeIn(rows));
  private readonly _openRows = new OpenRows(() => this._scheduleRefresh());
  /** Taken in, but not yet drawn: more slices are to come. */
  private _undrawnRows: NetworkDataGridNode[] = [];
  private _undrawnSince = 0;
  private _lastDrawing = Number.NEGATIVE_INFINITY;
  private _needsRefresh = false;
  private _refreshTimeout?: number;
  private _highlightedRow?: NetworkDataGridNode;
  private _isDetailed = true;

  private readonly _recordButton = new StatusBarButton(
    UIString('Record Network Log'),
    'record-profile-status-bar-item',
  );
  private readonly _clearButton = new StatusBarButton(UIString('Clear'), 'clear-status-bar-item');
  private readonly _largerRequestsButton = new StatusBarButton(
    UIString('Use small resource rows.'),
    'network-larger-resources-status-bar-item',
  );
  private readonly _preserveLog = new StatusBarCheckbox(UIString('Preserve log'));
  /** Holds the progress of an export while it runs. */
  readonly progressBarContainer = createElementWithClass('div', 'status-bar-item');

  readonly facts = new RequestFacts();
  readonly filters: RequestFilters;
  private readonly _search = new RequestSearch(this);
  private readonly _timelineSelector = createTimelineSelector(() => this._sortByTimeline());
  private readonly _dataGrid = createLogGrid('networkLog', createColumns(this._timelineSelector));
  private readonly _endWatch = new EndWatch(this._dataGrid);
  private readonly _scale = new WaterfallScale(this._dataGrid);
  private readonly _summaryBar: SummaryBar;
  private readonly _popovers = new RequestPopovers(
    this.element,
    element => this._dataGrid.dataGridNodeFromNode(element) as NetworkDataGridNode | undefined,
  );

  constructor(
    private readonly _filterBar: FilterBar,
    private readonly _columnsVisibility: Setting<ColumnsVisibility>,
  ) {
    super();
    this.element.classList.add('vbox', 'fill');
    this.element.id = 'network-container';
    this._recordButton.toggled = true;
    this._recordButton.addEventListener('click', this._onRecordButtonClicked, this);
    this._clearButton.addEventListener('click', this._reset, this);
    this._largerRequestsButton.addEventListener('click', this._toggleLargerRequests, this);
    this.filters = new RequestFilters(this.facts, _filterBar, () => this._filterChanged());
    this._summaryBar = new SummaryBar(this.facts, this.filters);
    this._showGrid();
    this.element.append(this._summaryBar.element);
    this._setLargerRequests(this.useLargeRows);
    this._updateColumns();
    this._listen();
    // The backend sends traffic once it has been asked these two. The answers say nothing that matters here.
    NetworkAgent.canClearBrowserCache();
    NetworkAgent.canClearBrowserCookies();
    for (const request of Velsor.networkLog.requests) this._appendRequest(request);
    this._updateSummaryBar();
  }

  private _showGrid(): void {
    const grid = this._dataGrid;
    grid.emptyText = () => this._emptyText();
    grid.show(this.element);
    grid.addEventListener('SortingChanged', this._sortItems, this);
    grid.addEventListener('ColumnsResized', this._columnsResized, this);
    // Before the grid's own menu.
    grid.element.addEventListener('contextmenu', event => this._contextMenu(event), true);
    grid.dataTable.addEventListener('animationend', () => this._removeRowHighlight());
    listenToNameClicks(grid, row => {
      // Where rows can be selected, the pressed button has done it.
      if (!this._allowRequestSelection) this.openDetails(row.request);
    });
  }

  private _contextMenu(event: MouseEvent): void {
    this.showRefusal(null);
    const menu = new ContextMenu(event);
    const target = event.target as Node;
    if (this._isDetailed && this._dataGrid.headerTableBody.contains(target)) {
      appendColumnItems(menu, this._columnsVisibility, () => this._updateColumns());
    } else {
      const row = this._dataGrid.dataGridNodeFromNode(target) as NetworkDataGridNode | undefined;
      appendCopyAndExportItems(menu, this, row?.request);
    }
    menu.show();
  }

  private _listen(): void {
    const { networkManager, resourceTreeModel } = Velsor;
    networkManager.addEventListener('RequestStarted', ({ data }) => {
      if (this._recordButton.toggled) this._appendRequest(data);
    });
    networkManager.addEventListener('RequestUpdated', ({ data }) => this._refreshRequest(data));
    networkManager.addEventListener('RequestFinished', ({ data }) => this._refreshRequest(data));
    // No more than that: what is listed goes when the new page is there, and perhaps none will come.
    resourceTreeModel.addEventListener('WillReloadPage', () => {
      if (!this._summaryBar.isConnectionClosed) this._recordButton.toggled = true;
    });
    resourceTreeModel.addEventListener('MainFrameNavigated', this._mainFrameNavigated, this);
    resourceTreeModel.addEventListener('MainFrameCreatedOrNavigated', this._updateSummaryBar, this);
    resourceTreeModel.addEventListener('Load', ({ data }) => this._pageEventFired({ loadTime: data || -1 }));
    resourceTreeModel.addEventListener('DOMContentLoaded', ({ data }) =>
      this._pageEventFired({ domContentLoadedTime: data || -1 }),
    );
    ScrutorBackend.whenClosed(() => this._connectionClosed());
  }

  /** What is listed stays; the button would only clear it. */
  private _connectionClosed(): void {
    this._recordButton.toggled = false;
    this._recordButton.setEnabled(false);
    this._summaryBar.isConnectionClosed = true;
    this._updateSummaryBar();
  }

  private _pageEventFired(time: Partial<PageEventTimes>): void {
    if (!this._recordButton.toggled) return;
    this._scale.addEvent(time);
    this._scheduleRefresh();
  }

  get statusBarItems(): HTMLElement[] {
    return [
      this._recordButton.element,
      this._clearButton.element,
      this._filterBar.filterButton().element,
      this._largerRequestsButton.element,
      this._preserveLog.element,
      this.progressBarContainer,
    ];
  }

  get requests(): readonly NetworkRequest[] {
    return this._requests;
  }

  /** The one that was listed last. Walks the list: a map of every request would cost more than the few who ask. */
  requestById(id: string): NetworkRequest | undefined {
    return this._requests.findLast(({ requestId }) => requestId === id);
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._dataGrid.scrollContainer];
  }

  override defaultFocusedElement(): HTMLElement {
    return this._dataGrid.element;
  }

  override wasShown(): void {
    if (this._needsRefresh) this.refresh(sliceDuration);
  }

  override willHide(): void {
    this._popovers.hide();
    // A refresh that is due waits until the list is back: it must see where the list was scrolled to.
    clearTimeout(this._refreshTimeout);
    this._refreshTimeout = undefined;
  }

  set allowPopover(allow: boolean) {
    this._popovers.isAllowed = allow;
  }

  /** For the rows. */
  rowEntered(row: NetworkDataGridNode): void {
    this._rowsInPage.add(row);
  }

  rowLeft(row: NetworkDataGridNode): void {
    this._rowsInPage.delete(row);
    this._popovers.rowLeft(row);
  }

  // Rows

  private _appendRequest(request: NetworkRequest): void {
    request._rowNumber = this._requests.length;
    this._requests.push(request);
    this._rows.push(new NetworkDataGridNode(this, request, request._rowNumber));
    this._refreshRequest(request);
  }

  private _rowOf(request: NetworkRequest): NetworkDataGridNode | undefined {
    const row = this._rows[request._rowNumber];
    // The list may have been cleared since.
    return row?.request === request ? row : undefined;
  }

  private _refreshRequest(request: NetworkRequest): void {
    const row = this._rowOf(request);
    if (!row) return;
    this._staleRows.add(row);
    this._scheduleRefresh();
  }

  /** Called for every change, and most find a refresh due: then it must cost nothing. */
  private _scheduleRefresh(delay = refreshDelay): void {
    if (this._needsRefresh) return;
    this._needsRefresh = true;
    if (!this.isShowing()) return;
    const isAtRest = performance.now() >= this._lastDrawing + refreshDelay;
    this._refreshTimeout ??= window.setTimeout(() => this.refresh(sliceDuration), isAtRest ? 0 : delay);
  }

  /** Shows what has changed since the last refresh. Works for `time` milliseconds; the rest follows in later tasks. */
  refresh(time = Number.POSITIVE_INFINITY): void {
    this._needsRefresh = false;
    clearTimeout(this._refreshTimeout);
    this._refreshTimeout = undefined;

    const followsEnd = this._dataGrid.isScrolledToLastRow();
    const start = performance.now();
    const hasTime = () => performance.now() < start + time;
    if (this._undrawnRows.length && start > this._undrawnSince + drawingPause) this._drawChanges();
    if (!this._undrawnRows.length) this._undrawnSince = start;
    if (hasTime()) this._undrawnRows = this._undrawnRows.concat(this._staleRows.workUntil(start + time));
    if (followsEnd) this._dataGrid.scrollToLastRow();
    // Taking rows in and drawing them would be a long task together.
    if (hasTime()) this._drawChanges();
    else this._dataGrid.postponePage();
    if (!this._staleRows.isEmpty || this._undrawnRows.length) this._scheduleRefresh(0);
  }

  private _drawChanges(): void {
    const rows = this._undrawnRows;
    this._undrawnRows = [];
    this._placeOpenRows();
    const isScaleChanged = this._scale.widen(rows.map(({ request }) => request));
    // The ruler measures the page, which costs nothing before the rows are written.
    if (isScaleChanged || this._scale.isRulerStale) this._updateTimeRuler();
    // Rows that enter the page with this write draw themselves, so only those that are in it now need new texts.
    const shown = rows.filter(row => row._element);
    this._dataGrid.writePage();
    for (const row of shown) row.refreshRequest();
    // Bars that show only durations may grow without an event.
    const areBarsStale = isScaleChanged || this.calculator.startAtZero;
    for (const row of areBarsStale ? this._rowsInPage : shown) row.refreshGraph(this.calculator);
    this._search.rowsChanged(rows);
    this._showPathsOfMatches(rows, this.filters.textPattern);
    this._updateSummaryBar();
    this._lastDrawing = performance.now();
  }

  /** Filters, counts and places the rows. Nothing is drawn. */
  private _takeIn(rows: NetworkDataGridNode[]): void {
    this._summaryBar.subtract(rows);
    this.facts.read(rows);
    this.filters.update(rows);
    this._summaryBar.add(rows);
    this._openRows.update(rows);
    for (const row of rows) if (!row.dataGrid) this._dataGrid.rootNode.appendChild(row);
    this._sort(rows);
  }

  _reset(): void {
    this.dispatchEventToListeners('ViewCleared');
    this._search.cancel();
    this._popovers.hide();
    this._highlightedRow = undefined;
    this._endWatch.reset();
    this._scale.reset();
    // The log keeps the requests, but their bodies can be asked for again.
    for (const request of this._requests) {
      request.dropContent();
      forgetSmallPicture(request);
    }
    // The 3-D view also looks at what is not listed.
    glimpsedBodies.dropAll();
    this._requests = [];
    this._rows = [];
    this.facts.clear();
    this.filters.clear();
    this._staleRows.clear();
    this._openRows.clear();
    this._undrawnRows = [];
    this._dataGrid.rootNode.removeChildren();
    // Their elements leave with the next frame. Until then nothing can be drawn in them.
    this._rowsInPage.clear();
    this._summaryBar.reset();
    this._updateTimeRuler();
    this._updateSummaryBar();
  }

  private _onRecordButtonClicked(): void {
    if (!this._recordButton.toggled && !this._preserveLog.checked) this._reset();
    this._recordButton.toggled = !this._recordButton.toggled;
    this._dataGrid.updateEmptyText();
  }

  /** The new document's own requests may have started before the navigation was reported. */
  private _mainFrameNavigated({ data: frame }: VelsorEvent<ResourceTreeFrame>): void {
    if (!this._recordButton.toggled || this._preserveLog.checked) return;
    const requests = Velsor.networkLog.requests.filter(({ loaderId }) => loaderId === frame.loaderId);
    this._reset();
    for (const request of requests) this._appendRequest(request);
  }

  private get _pageTimes(): PageTimes {
    const { inspectedPageURL } = Velsor;
    const page = inspectedPageURL && this._requests[this.facts.lastWithURL(inspectedPageURL)];
    return { startTime: page ? page.startTime : -1, ...this._scale.eventTimes };
  }

  /** Stays in view until the user opens another menu, or the list begins anew. */
  showRefusal(refusal: string | null): void {
    this._summaryBar.refusal = refusal;
    this._updateSummaryBar();
  }

  private _updateSummaryBar(): void {
    this._summaryBar.update(this._pageTimes);
    this._dataGrid.updateEmptyText();
  }

  /** With a page, the line under the list tells how to fill it. */
  private _emptyText(): string {
    const { hiddenCount } = this._summaryBar;
    if (hiddenCount) return nothingFoundText(hiddenCount);
    if (this._requests.length || Velsor.resourceTreeModel.mainFrame) return awaitedText('');
    return awaitedText(this._recordButton.toggled ? noTrafficText : recordText);
  }

  // Waterfall

  /** For the rows' bars. */
  get calculator(): NetworkTimeCalculator {
    return this._scale.calculator;
  }

  private _scaleChanged(): void {
    this._updateTimeRuler();
    for (const row of this._rowsInPage) row.refreshGraph(this.calculator);
  }

  private _columnsResized(): void {
    const columns = this._dataGrid.visibleColumns();
    const next = columns[columns.findIndex(({ identifier }) => identifier === 'status') + 1];
    const room = next?.identifier === 'type' ? next.pixels : 0;
    this._dataGrid.element.style.setProperty('--room-beside-status', `${room}px`);
    for (const row of this._rowsInPage) row.refreshRequest();
    this._scale.placeRuler();
    this._updateTimeRuler();
  }

  private _updateTimeRuler(): void {
    if (this.isShowing()) this._scale.updateRuler();
  }

  // Order

  private _sortByTimeline(): void {
    this._dataGrid.markColumnAsSortedBy('timeline', 'ascending');
    this._sortItems();
  }

  private _sortItems(): void {
    this._search.cancel();
    this._removeRowHighlight();
    const grid = this._dataGrid;
    const column = grid.sortColumnIdentifier!;
    const isByTimeline = column === 'timeline';
    const selector = this._timelineSelector;
    if (!isByTimeline) selector.selectedIndex = 0;
    // Then the first option only stands for the column. It is selected, so choosing it would do nothing: hide it.
    selector.options[0].hidden = !isByTimeline;
    const { showsDurations = false } = chosenTimelineOrder(selector);
    if (this._scale.showDurations(showsDurations, this._requests)) this._scaleChanged();
    this._sort();
    this._placeOpenRows();
    if (!isByTimeline) announceSort(grid);
  }

  /** Puts the changed rows into their places, or all rows into a new order. */
  private _sort(changedRows?: NetworkDataGridNode[]): void {
    const grid = this._dataGrid;
    const comparator = this._comparator();
    if (comparator) grid.sortNodes(comparator, !grid.isSortOrderAscending(), changedRows);
  }

  private _comparator(): RequestComparator | undefined {
    const column = this._dataGrid.sortColumnIdentifier!;
    const order =
      column === 'timeline' ? chosenTimelineOrder(this._timelineSelector) : requestColumns.get(column);
    return order?.comparator;
  }

  /** In an order by time, exchanges that have not ended move on while nothing else happens. */
  private _placeOpenRows(): void {
    const comparator = this._comparator();
    const rising = this._openRows.rising(comparator);
    if (!comparator || !rising.length) return;
    this._sort(rising);
    this._openRows.awaitOvertaking(rising, comparator, !this._dataGrid.isSortOrderAscending());
  }

  /** The selected row, unless the user has scrolled away from it. */
  private _pickedRow(): DataGridNode | undefined {
    const { selectedNode } = this._dataGrid;
    return selectedNode?._element || selectedNode?.isFilteredOut() ? selectedNode : undefined;
  }

  /**
   * To be called when other rows are shown, or rows of another height: the list goes on following its end if it did so
   * before, unless a picked request would be out of view there.
   */
  private _stayInPlace(picked: DataGridNode | undefined): void {
    if (this._endWatch.isFollowed) this._dataGrid.scrollToLastRow();
    if (picked && !picked.isFilteredOut()) picked.reveal();
  }

  // Filters

  private _filterChanged(): void {
    this._removeRowHighlight();
    this._search.cancel();
    const grid = this._dataGrid;
    const picked = this._pickedRow();
    // The root's `children` stay in the order of arrival, which is that of the rows' numbers.
    const rows = grid.rootNode.children as NetworkDataGridNode[];
    this.filters.updateAll(rows, row => {
      grid.updateHeight(row);
      this._summaryBar.rowToggled(row);
    });
    grid.updateFilter([], true);
    // Rows that enter draw their marks themselves. Writing now, in the task of the typed letter, saves a layout.
    const shown = [...this._rowsInPage];
    this._stayInPlace(picked);
    grid.writePage();
    for (const row of shown) row.refreshMarks();
    if (!this.useLargeRows && this.filters.showsPathMatches()) this._toggleLargerRequests();
    this._updateSummaryBar();
  }

  // Search

  get isSearched(): boolean {
    return this._search.isActive;
  }

  performSearch(query: string, shouldJump: boolean): void {
    this._search.perform(query, shouldJump, this._dataGrid.displayedNodes() as Iterable<NetworkDataGridNode>);
  }

  jumpToNextSearchResult(): void {
    this._search.jump(1);
  }

  jumpToPreviousSearchResult(): void {
    this._search.jump(-1);
  }

  searchCanceled(): void {
    this._search.cancel();
  }

  /** The text to mark in a row. A search puts the filter's marks aside. */
  patternToMark(row: NetworkDataGridNode): RegExp | undefined {
    return this._search.isActive ? this._search.patternToMark(row) : this.filters.textPattern;
  }

  refreshMarks(): void {
    for (const row of this._rowsInPage) row.refreshMarks();
  }

  /** Small rows have no path: a match that shows only there brings the large ones. */
  _showPathsOfMatches(matches: Iterable<NetworkDataGridNode>, pattern: RegExp | undefined): void {
    if (this.useLargeRows || !pattern) return;
    for (const row of matches) {
      const { request } = row;
      if (row.isFilteredOut() || pattern.test(request.name()) || !pattern.test(request.path())) continue;
      this._toggleLargerRequests();
      return;
    }
  }

  /** Scrolls the row into view and highlights it for a moment. */
  revealRow(row: NetworkDataGridNode): void {
    row.reveal();
    this._removeRowHighlight();
    row.setRowClass('highlighted-row', true);
    this._highlightedRow = row;
  }

  private _removeRowHighlight(): void {
    this._highlightedRow?.setRowClass('highlighted-row', false);
    this._highlightedRow = undefined;
  }

  /** False when there is nothing to see: the list was cleared, or a filter hides the row. */
  revealAndHighlightRequest(request: NetworkRequest): boolean {
    const row = this._shownRowOf(request);
    if (!row) return false;
    this._dataGrid.element.focus();
    this.revealRow(row);
    return true;
  }

  /** Has the details of any request shown, and selects its row if there is one to see. */
  openDetails(request: NetworkRequest): void {
    const row = this._shownRowOf(request);
    if (row) {
      // Beside details rows can be selected, and this is the first.
      this._allowRequestSelection = true;
      row.select();
      row.reveal();
    } else {
      this._dataGrid.selectedNode?.deselect();
      this.dispatchEventToListeners('RequestSelected', request);
    }
  }

  private _shownRowOf(request: NetworkRequest): NetworkDataGridNode | undefined {
    const row = this._rowOf(request);
    if (row && !row.dataGrid) this.refresh();
    return row?.isFilteredOut() ? undefined : row;
  }

  // Looks

  get useLargeRows(): boolean {
    return settings.resourcesLargeRows.get();
  }

  private _toggleLargerRequests(): void {
    settings.resourcesLargeRows.set(!this.useLargeRows);
    this._setLargerRequests(this.useLargeRows);
  }

  private _setLargerRequests(enabled: boolean): void {
    this._largerRequestsButton.toggled = enabled;
    this._largerRequestsButton.title = enabled
      ? UIString('Use small resource rows.')
      : UIString('Use large resource rows.');
    const picked = this._pickedRow();
    setLargeRows(this._dataGrid, enabled);
    this._stayInPlace(picked);
    this._scale.setSmall(!enabled);
    this.dispatchEventToListeners('RowSizeChanged', { largeRows: enabled });
  }

  /** All columns that the user wants to see. */
  switchToDetailedView(): void {
    this._dataGrid.selectedNode?.deselect();
    this.element.classList.remove('brief-mode');
    this._isDetailed = true;
    this._updateColumns();
  }

  /** Only the names, beside the details of a request. */
  switchToBriefView(): void {
    this.element.classList.add('brief-mode');
    this._removeRowHighlight();
    this._isDetailed = false;
    this._updateColumns();
    this._popovers.hide();
  }

  private _updateColumns(): void {
    const grid = this._dataGrid;
    for (const [id, isVisible] of Object.entries(this._columnsVisibility.get())) {
      grid.setColumnVisible(id, this._isDetailed && isVisible);
    }
    grid.setColumnVisible('timeline', this._isDetailed);
    grid.applyColumnWeights();
  }
}
