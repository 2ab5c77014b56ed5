import './timeline-panel.css';
import { createChild } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { SearchableView } from '../grids/find/searchable-view.ts';
import { oneOf } from '../protocol/foreign.ts';
import { TimelinePanelDescriptor } from '../shell/descriptors/timeline-panel-descriptor.ts';
import { Panel } from '../shell/panel.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { StatusBarText } from '../ui/bar/status-bar-item.ts';
import type { ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import {
  awaitedText,
  createEmptyNote,
  keepEmptyText,
  noPageText,
  nothingFoundText,
  recordText,
} from '../ui/view/empty-view.ts';
import { DOMCountersGraph } from './counters/dom-counters-graph.ts';
import { TimelineDetailsView } from './details/timeline-details-view.ts';
import { windowSummary } from './details/window-summary.ts';
import { FilterControls } from './list/filter-controls.ts';
import { expandOffset } from './list/metrics.ts';
import { QuadHighlight } from './list/quad-highlight.ts';
import { RecordList } from './list/record-list.ts';
import { RecordSearch } from './list/record-search.ts';
import { RecordSelection } from './list/record-selection.ts';
import { TimelineCalculator } from './list/timeline-calculator.ts';
import { ModeSelector, modes, type TimelineMode } from './mode-selector.ts';
import { categories, createStyleRuleForCategory } from './model/categories.ts';
import { forAllRecords, RecordType, startTimeInSeconds, type TimelineEvent } from './model/timeline-event.ts';
import { FrameStatistics, type TimelineFrame } from './model/timeline-frame.ts';
import { TimelineFrameController } from './model/timeline-frame-controller.ts';
import { TimelineModel } from './model/timeline-model.ts';
import { TimelineEventOverview } from './overview/timeline-event-overview.ts';
import { TimelineFrameOverview } from './overview/timeline-frame-overview.ts';
import { TimelineMemoryOverview } from './overview/timeline-memory-overview.ts';
import { TimelineOverviewPane } from './overview/timeline-overview-pane.ts';
import { TimelinePresentationModel } from './presentation/presentation-model.ts';
import type { TimelineRecord } from './presentation/timeline-record.ts';
import { RecordingControls } from './recording-controls.ts';
import { TimeAxis } from './strips/time-axis.ts';
import { TimeWindow } from './time-window.ts';
import { TimelineLayout } from './timeline-layout.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    timeline: TimelinePanel;
  }
}

/** Records that stream in are shown at most this often, in ms. What the user does is shown at once. */
const refreshDelay = 300;

/**
 * Records what the inspected page does, and shows it as rows with bars under an overview. The panel feeds its
 * parts with the model's records and decides when they draw; while it is hidden they only collect.
 */
export class TimelinePanel extends Panel {
  private readonly _model = new TimelineModel();
  private readonly _presentationModel = new TimelinePresentationModel();
  /** Holds the window of the last refresh. */
  readonly calculator = new TimelineCalculator(this._model);

  private readonly _modeSetting = settings.createSetting<unknown>('timelineOverviewMode', 'Events');
  private _mode: TimelineMode = 'Events';
  private _lastFrameStatistics?: FrameStatistics;

  private readonly _controls = new RecordingControls(this._model, () => this.isShowing());
  private readonly _glueSetting = settings.createSetting('timelineGlueRecords', false);
  private readonly _glueParentButton = new StatusBarButton(
    UIString('Glue asynchronous events to causes'),
    'glue-async-status-bar-item',
  );
  private readonly _recordsCounter = new StatusBarText('', 'timeline-records-counter');

  private readonly _overviewPane = new TimelineOverviewPane(this._model);
  private readonly _overviewControls = {
    Events: new TimelineEventOverview(this._model),
    Frames: new TimelineFrameOverview(this._model),
    Memory: new TimelineMemoryOverview(this._model),
  };
  private readonly _window = new TimeWindow(
    this._model,
    this._overviewPane,
    () => this._overviewControls[this._mode],
  );

  private readonly _filters = new FilterControls(this._presentationModel, this._window.filter);
  private readonly _list: RecordList = new RecordList(this._presentationModel, this.calculator, {
    select: record => this._selection.select(record),
    setCollapsed: (record, collapsed) => this._setCollapsed(record, collapsed),
    rowsInViewChanged: () => this._refresh(),
    resized: () => this._onViewportResize(),
  });
  private readonly _selection = new RecordSelection(this._presentationModel, this._list, {
    setCollapsed: (record, collapsed) => this._setCollapsed(record, collapsed),
    selected: record => (record ? this._showDetailsOf(record) : this._showWindowSummary()),
  });
  private readonly _search = new RecordSearch(
    this._presentationModel,
    this._filters,
    this._list,
    this._selection,
    () => this._openWindow(),
  );
  private readonly _highlight = new QuadHighlight();
  private readonly _axis = new TimeAxis(
    this.element,
    this._list.grid,
    this._presentationModel,
    this.calculator,
    frame => this._fillViewWith(frame.startTime, frame.endTime),
  );
  private readonly _memoryStatistics: DOMCountersGraph = new DOMCountersGraph(this, this._model);
  private readonly _detailsView = new TimelineDetailsView();
  private readonly _layout: TimelineLayout;
  /** In place of the bars until there are records. */
  private readonly _hintElement = createEmptyNote(this._list.view.mainElement);

  /** Of the top level. */
  private _allRecordsCount = 0;
  /** As last drawn. */
  private _shownCount = 0;
  /** False when more than the rows has to be drawn: the axis and the counters too. */
  private _boundariesAreValid = false;
  private _refreshTimeout?: number;
  /** The window of a new recording follows it until the rows fill the list, and stays on these. */
  private _automaticallySizeWindow = false;
  /** Whether the details are to tell about the window that is drawn next, unless a record is selected. */
  private _summaryIsDue = false;

  constructor() {
    super('timeline');
    injectCategoryStyles();
    // In every mode: to cut a long recording into frames takes a second.
    new TimelineFrameController(this._model, this._overviewControls.Frames, this._presentationModel);
    this._createStatusBar();
    const modeSelector = new ModeSelector(mode => this._onModeChanged(mode));
    this._memoryStatistics.setMainTimelineGrid(this._list.grid);
    this._layout = new TimelineLayout(this.element, {
      modes: modeSelector.element,
      overview: this._overviewPane,
      findBar: this._search.view,
      records: this._list.view,
      axis: this._axis.element,
      counters: this._memoryStatistics,
      details: this._detailsView,
    });
    this._listenToParts();
    this._listenToUser();
    keepEmptyText(() => this._updateHint());
    modeSelector.select(oneOf(this._modeSetting.get(), modes) ?? 'Events');
  }

  /** In seconds: the first record's start until a window is chosen, -1 without records. */
  windowStartTime(): number {
    return this._window.startTime;
  }

  /** In seconds: the last record's end while the window has no end of its own, -1 without records. */
  windowEndTime(): number {
    return this._window.endTime;
  }

  /** Selects the record that ran at the time, in seconds. */
  revealRecordAt(time: number): void {
    this._selection.selectRecordAt(time);
  }

  setSidebarWidth(width: number): void {
    this._layout.setSidebarWidth(width);
  }

  loadFromURL(url: string): void {
    this._controls.loadFromURL(url);
  }

  override searchableView(): SearchableView {
    return this._search.view;
  }

  override elementsToRestoreScrollPositionsFor(): HTMLElement[] {
    return [this._list.view.element];
  }

  override onResize(): void {
    this._layout.fitHeight();
  }

  override willHide(): void {
    // What goes from under a resting pointer is never told that it has left.
    this._list.endHover();
    this._axis.endHover();
    this._highlight.set(undefined);
  }

  private _createStatusBar(): void {
    const controls = this._controls;
    const items = [
      controls.toggleTimelineButton,
      controls.clearButton,
      this._filters.button,
      controls.garbageCollectButton,
      this._glueParentButton,
      controls.captureStacksCheckbox,
      this._recordsCounter,
    ];
    const bar = createChild(this.element, 'div', 'panel-status-bar');
    bar.append(...items.map(item => item.element), controls.progressElement);
    this.element.append(this._filters.element, controls.fileSelectorElement);
    this._glueParentButton.toggled = this._glueSetting.get();
    this._glueParentButton.addEventListener('click', this._toggleGlue, this);
  }

  private _listenToParts(): void {
    this._model.addEventListener('RecordAdded', ({ data: record }) => this._onRecordAdded(record));
    this._model.addEventListener('RecordsCleared', this._onRecordsCleared, this);
    // Records beyond the window have asked for no refresh, here and at the end of a load.
    this._model.addEventListener('RecordingStopped', this._refreshAll, this);
    this._controls.addEventListener('LoadingChanged', ({ data: isLoading }) => {
      this._updateGlue();
      this._recordsCounter.element.classList.toggle('hidden', isLoading);
      if (!isLoading) this._refreshAll();
    });
    this._window.addEventListener('MovedByUser', () => {
      this._automaticallySizeWindow = false;
      this._list.selectedRecord = undefined;
      this._refreshAll();
    });
    this._filters.addEventListener('TextChanged', () => this._search.reset());
    this._filters.addEventListener('Changed', () => {
      this._openWindow();
      this._refreshRows();
    });
    this._filters.addEventListener('Toggled', () => this.doResize());
  }

  private _listenToUser(): void {
    const { element, _controls: controls } = this;
    const keys = TimelinePanelDescriptor.ShortcutKeys;
    const bind = (shortcuts: ShortcutDescriptor[], action: () => void) =>
      this.registerShortcuts(shortcuts, () => {
        action();
        return true;
      });
    bind(keys.StartStopRecording, () => controls.toggleRecording());
    bind(keys.SaveToFile, () => controls.saveToFile());
    bind(keys.LoadFromFile, () => controls.selectFileToLoad());
    element.addEventListener('contextmenu', event => controls.showContextMenu(event));
    element.addEventListener('keydown', event => this._selection.handleKeyDown(event));

    // Not while recording: the outline would be work for the page, and show in the records.
    element.addEventListener('mousemove', ({ target }) => {
      const isPossible = !controls.isRecording && !this._model.isFromFile;
      this._highlight.set(isPossible ? this._list.recordNamedBy(target as Node)?.highlightQuad : undefined);
    });
    element.addEventListener('mouseout', () => this._highlight.set(undefined));
  }

  // Modes

  private _onModeChanged(mode: TimelineMode): void {
    this._mode = mode;
    this._modeSetting.set(mode);
    for (const other of modes)
      this.element.classList.toggle(`timeline-${other.toLowerCase()}-view`, other === mode);
    this._overviewPane.setOverviewControl(this._overviewControls[mode]);
    this._layout.showCounters(mode === 'Memory');
    this._refreshBoundaries();
    this._updateGlue();
  }

  private _toggleGlue(): void {
    this._glueParentButton.toggled = !this._glueParentButton.toggled;
    this._glueSetting.set(this._glueParentButton.toggled);
    this._updateGlue();
  }

  /** Among frames a record has to stay where it ran. */
  private _updateGlue(): void {
    const isPossible = this._mode !== 'Frames';
    this._glueParentButton.setEnabled(isPossible && !this._controls.isLoading);
    this._presentationModel.setGlueRecords(isPossible && this._glueParentButton.toggled, () => {
      this._dropRecords();
      this._refreshAll();
    });
  }

  // Records

  private _onRecordAdded(record: TimelineEvent): void {
    const added = this._addRecord(record);
    const isSeen =
      record.type === RecordType.GPUTask
        ? this._window.endsAfter(startTimeInSeconds(record))
        : added.some(top => !top.parent?.isRoot() || this._holdsVisibleRecord(top));
    if (isSeen) this._scheduleRefresh();
  }

  private _holdsVisibleRecord(top: TimelineRecord): boolean {
    let isFound = false;
    forAllRecords([top], record => {
      isFound = this._presentationModel.isVisible(record);
      return isFound;
    });
    return isFound;
  }

  /** Returns what has been made of the record: one for each piece of a task. */
  private _addRecord(record: TimelineEvent): readonly TimelineRecord[] {
    if (record.type === RecordType.GPUTask) {
      this._axis.gpuStrip?.tasks.push(record);
      return [];
    }
    if (record.type === RecordType.Program) this._axis.cpuStrip.tasks.push(record);
    const added = this._presentationModel.addRecord(record);
    this._allRecordsCount += added.length;
    return added;
  }

  private _onRecordsCleared(): void {
    this._resetPanel();
    this._window.reset();
    this._automaticallySizeWindow = true;
    this._refreshAll();
  }

  private _resetPanel(): void {
    this._presentationModel.reset();
    this._overviewControls.Frames.reset();
    this._dropRecords();
    this._axis.reset();
    this._lastFrameStatistics = undefined;
    this._allRecordsCount = 0;
  }

  /** Whoever held on to one record would keep the whole recording, through its parents. */
  private _dropRecords(): void {
    this._invalidateRows();
    this._list.reset();
    this._search.reset();
    this._detailsView.clear();
  }

  private _setCollapsed(record: TimelineRecord, collapsed: boolean): void {
    record.collapsed = collapsed;
    record.clicked = true;
    this._refreshRows();
  }

  private _fillViewWith(startTime: number, endTime: number): void {
    this._window.choose(startTime, endTime);
    this._refreshAll();
  }

  /** Who looks for something looks in the whole recording, unless the user has chosen a part of it. */
  private _openWindow(): void {
    this._automaticallySizeWindow = false;
    if (this._window.openUnlessChosen()) this._refreshAll();
  }

  // Details

  /** What the backend adds to them may come when another record has been selected. */
  private _showDetailsOf(record: TimelineRecord): void {
    record.generatePopupContent(!this._model.isFromFile, content => {
      if (record === this._list.selectedRecord) this._detailsView.setContent(record.title, content);
    });
  }

  private _showWindowSummary(): void {
    if (!this.calculator.hasScale()) {
      this._detailsView.clear();
      return;
    }
    const { title, content } = windowSummary(
      this.calculator,
      this._axis.cpuStrip.tasks,
      this._lastFrameStatistics,
    );
    this._detailsView.setContent(title, content);
  }

  // Refreshing

  private _onViewportResize(): void {
    this._boundariesAreValid = false;
    this._refresh();
  }

  private _invalidateRows(): void {
    this._presentationModel.invalidateFilteredRecords();
    this._search.invalidateResults();
  }

  /** Other records pass the filters, or are in the open. */
  private _refreshRows(): void {
    this._invalidateRows();
    this._refresh();
  }

  private _refreshAll(): void {
    this._invalidateRows();
    this._refreshBoundaries();
  }

  /** For when the rows stay the same. */
  private _refreshBoundaries(): void {
    this._boundariesAreValid = false;
    this._summaryIsDue = true;
    this._refresh();
  }

  /** Refreshes all, in a while. */
  private _scheduleRefresh(): void {
    this._boundariesAreValid = false;
    this._invalidateRows();
    this._axis.hidePopover();
    if (this.isShowing()) this._refreshTimeout ??= window.setTimeout(() => this._refresh(), refreshDelay);
  }

  private _refresh(): void {
    clearTimeout(this._refreshTimeout);
    this._refreshTimeout = undefined;
    this._axis.hidePopover();
    // Being shown measures the list, which comes here again.
    if (!this.isShowing()) return;

    if (this._automaticallySizeWindow) this._closeInOnScreenful();
    this._updateCalculator();
    const shownCount = this._list.draw();
    this._shownCount = shownCount;
    this._updateHint();
    this._search.followRows();
    this._recordsCounter.setText(UIString('%d of %d records shown', shownCount, this._allRecordsCount));
    if (!this._boundariesAreValid) this._drawBoundaries();
  }

  private _updateHint(): void {
    this._hintElement.textContent = this._shownCount ? '' : this._emptyText();
  }

  private _emptyText(): string {
    if (this._allRecordsCount) return nothingFoundText();
    return awaitedText(Velsor.resourceTreeModel.mainFrame ? recordText : noPageText);
  }

  private _closeInOnScreenful(): void {
    if (this._filters.hasText || this._search.hasQuery) {
      this._automaticallySizeWindow = false;
      return;
    }
    const screenful = this._list.screenful();
    // Rows that the user opens afterwards must not move the window.
    if (screenful || this._isComplete()) this._automaticallySizeWindow = false;
    if (!screenful) return;
    const { first, last } = screenful;
    this._window.setTimes(first?.startTime ?? this._model.minimumRecordTime(), last.endTime);
    this._invalidateRows();
  }

  private _isComplete(): boolean {
    return this._model.records.length > 0 && this._model.state === 'idle' && !this._controls.isLoading;
  }

  private _updateCalculator(): void {
    const { calculator } = this;
    const { startTime, endTime } = this._window;
    if (startTime !== calculator.minimumBoundary() || endTime !== calculator.maximumBoundary())
      this._boundariesAreValid = false;
    calculator.setWindow(startTime, endTime);
    calculator.setDisplayWindow(expandOffset, this._list.barsWidth);
  }

  private _drawBoundaries(): void {
    this._boundariesAreValid = true;
    this._window.updateOverview();
    const frames = this._framesInWindow();
    this._lastFrameStatistics = frames.length ? new FrameStatistics(frames) : undefined;
    this._axis.draw(this._list.barsWidth, frames);
    if (this._mode === 'Memory') this._memoryStatistics.refresh();
    if (this._summaryIsDue && !this._list.selectedRecord) this._showWindowSummary();
    this._summaryIsDue = false;
  }

  private _framesInWindow(): TimelineFrame[] {
    if (this._mode !== 'Frames') return [];
    return this._presentationModel.filteredFrames(this.windowStartTime(), this.windowEndTime());
  }
}

/** The categories keep their colours in code, since canvases need them too. */
function injectCategoryStyles(): void {
  createChild(document.head, 'style').textContent = Object.values(categories())
    .map(createStyleRuleForCategory)
    .join('\n');
}
