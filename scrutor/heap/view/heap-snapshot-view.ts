/*
 * Switches one snapshot between four grids and keeps the retainers, filters, search and comparison
 * in step with the grid on screen. `_current` decides which grid that is, and events or loaded
 * snapshots meant for another grid are passed over. A switch swaps the views, refills the
 * retainers from the new grid's selection and asks the profile for its snapshot; being shown takes
 * that last step too. `_updateBase` follows, because the comparison takes its base after its own
 * data.
 */
import '../../ui/bar/filters/filters.css';
import './heap-snapshot-view.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ProfileView, SearchCallback } from '../../profiles/profile-view.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { StatusBarComboBox, StatusBarText } from '../../ui/bar/status-bar-item.ts';
import { focusChosen } from '../../ui/input/passing-clicks.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { View } from '../../ui/view/view.ts';
import type { HeapSnapshotProxy } from '../channel/snapshot-proxy.ts';
import type { HeapProfileHeader } from '../heap-profile-header.ts';
import { HeapTrackingOverviewGrid } from '../tracking/tracking-overview-grid.ts';
import { isWholeRecording } from '../tracking/tracking-samples.ts';
import { ClassSearch } from './class-search.ts';
import { HeapSnapshotClassDataGrid } from './grids/class-data-grid.ts';
import { HeapSnapshotConstructorsDataGrid } from './grids/constructors-data-grid.ts';
import { HeapSnapshotContainmentDataGrid } from './grids/containment-data-grid.ts';
import { HeapSnapshotDiffDataGrid } from './grids/diff-data-grid.ts';
import { HeapSnapshotDominatorsDataGrid } from './grids/dominators-data-grid.ts';
import type { HeapSnapshotSortableDataGrid } from './grids/sortable-data-grid.ts';
import { RetainersPane } from './retainers-pane.ts';
import { RowActions } from './row-actions.ts';
import { HeapSnapshotGenericObjectNode } from './rows/generic-object-node.ts';
import { AllocationFilterSelector, BaseSelector } from './snapshot-selectors.ts';

/** One way of looking at the snapshot. */
interface Perspective {
  title: string;
  view: View;
  grid: HeapSnapshotSortableDataGrid;
}

/**
 * One heap snapshot in one of four grids, above the retainers of what is selected there. A grid gets the snapshot
 * when it is first shown; the view of an allocation recording is there before its snapshot is.
 */
export class HeapSnapshotView extends View implements ProfileView {
  readonly constructorsDataGrid = new HeapSnapshotConstructorsDataGrid();
  readonly diffDataGrid = new HeapSnapshotDiffDataGrid();
  readonly containmentDataGrid = new HeapSnapshotContainmentDataGrid();
  readonly dominatorDataGrid = new HeapSnapshotDominatorsDataGrid();
  /**
   * The constructor creates the options of `viewSelect` from this array, so an index means the
   * same in both: 1 is Comparison. The grids must be initialized above, because
   * `createPerspective` puts them into their views at once.
   */
  readonly views = [
    createPerspective('Summary', this.constructorsDataGrid),
    createPerspective('Comparison', this.diffDataGrid),
    createPerspective('Containment', this.containmentDataGrid),
    createPerspective('Dominators', this.dominatorDataGrid),
  ];
  /**
   * Has to come before `_retainers`, whose constructor appends the handle and the pane to the same
   * element; the other way round, the retainers would be on top.
   */
  readonly viewsContainer = createChild(this.element, 'div', 'views-container vbox');
  readonly viewSelect = new StatusBarComboBox(() => {
    this._changeView(this.views[this.viewSelect.selectedIndex()]);
    focusChosen(this.dataGrid);
  }, 'heap-view-select');
  readonly selectedSizeText = new StatusBarText('', 'heap-selected-size');
  currentQuery?: string;

  private _current = this.views[0];
  private readonly _retainers = new RetainersPane(this);
  private readonly _baseSelector: BaseSelector;
  private readonly _filterSelector: AllocationFilterSelector;
  /** The header whose snapshot the comparison has, or waits for. */
  private _comparedWith: HeapProfileHeader | undefined;
  private readonly _trackingOverviewGrid: HeapTrackingOverviewGrid | undefined;
  private readonly _rowActions: RowActions;
  private readonly _search = new ClassSearch();

  constructor(
    panel: ProfilesPanel,
    readonly profile: HeapProfileHeader,
  ) {
    super();
    this.element.classList.add('heap-snapshot-view', 'vbox');
    this._baseSelector = new BaseSelector(profile, () => this._updateBase());
    this._filterSelector = new AllocationFilterSelector(
      profile,
      range => this.constructorsDataGrid.setSelectionRange(range),
      () => this._trackingOverviewGrid?.selectAll(),
    );
    this._rowActions = new RowActions(panel, this.element, snapshot => this._headerOf(snapshot));
    if (profile._profileSamples) this._trackingOverviewGrid = this._createTrackingOverview();
    for (const { title, grid } of this.views) {
      this.viewSelect.createOption(UIString(title));
      this._listenTo(grid);
    }
    // Choosing a retainer changes the inspected object but not the pane itself. That is why this
    // grid does not go through `_listenTo`, whose handler would refill the pane.
    const retainers = this.retainmentDataGrid;
    retainers.addEventListener('SelectedNode', () =>
      this._rowActions.reportInspected(retainers.selectedNode),
    );
    profile.profileType().addEventListener('profiles-changed', this._updateOptions, this);
    this._updateOptions();
    this._showCurrentView();
  }

  get dataGrid(): HeapSnapshotSortableDataGrid {
    return this._current.grid;
  }

  /** What the comparison compares with, or will when it is shown. */
  get baseProfile(): HeapProfileHeader | undefined {
    return this._baseSelector.base;
  }

  get retainmentDataGrid(): RetainersPane['grid'] {
    return this._retainers.grid;
  }

  get statusBarItems(): HTMLElement[] {
    const { viewSelect, _baseSelector, _filterSelector, selectedSizeText } = this;
    return [viewSelect, _baseSelector.comboBox, _filterSelector.comboBox, selectedSizeText].map(
      item => item.element,
    );
  }

  private _createTrackingOverview(): HeapTrackingOverviewGrid {
    const overview = new HeapTrackingOverviewGrid(this.profile);
    overview.addEventListener('IdsRangeChanged', ({ data: range }) => {
      this.selectedSizeText.setText(UIString('Selected size: %s', bytesToString(range.size)));
      // A range over the whole recording counts as no window, so the filter is lifted rather than
      // set to the outermost ids. The samples exist, as the constructor makes this overview for no
      // other profile.
      const isWhole = isWholeRecording(this.profile._profileSamples!, range);
      this._filterSelector.setWindow(
        isWhole ? undefined : { minNodeId: range.minId, maxNodeId: range.maxId },
      );
    });
    return overview;
  }

  /**
   * The four grids live on while off screen, so the handlers compare their grid with the current
   * one. Otherwise a hidden grid could replace the retainers or move the search to its own rows.
   */
  private _listenTo(grid: HeapSnapshotSortableDataGrid): void {
    grid.addEventListener('SelectedNode', () => grid === this.dataGrid && this._showSelected());
    const rowsChanged = () => {
      if (grid === this.dataGrid) this._search.repeat(grid);
    };
    grid.contentEvents.addEventListener('sorting complete', rowsChanged);
    grid.contentEvents.addEventListener('NameFilterChanged', rowsChanged);
  }

  /**
   * A grid that has its snapshot is not filled again, but a base chosen while the view was hidden
   * gets its chance to load.
   */
  override wasShown(): void {
    this._updateDataSource();
  }

  override willHide(): void {
    // From -1, `jumpToNextSearchResult` asks for 0 and so starts at the first result. The search
    // is not cancelled here, as it is in `dispose`.
    this._search.currentIndex = -1;
    this._rowActions.hidePopover();
  }

  /**
   * Also serves the drag handle, which stores the wanted height and then calls `doResize` on this
   * view. With an element 600 px high and a least height of 100, a wanted 550 becomes 500.
   */
  override onResize(): void {
    this._retainers.applyHeight();
  }

  /** The base is another item's, and stays as it is. */
  dispose(): void {
    this.profile.profileType().removeEventListener('profiles-changed', this._updateOptions, this);
    this._comparedWith = undefined;
    this._search.cancel();
    this._trackingOverviewGrid?.dispose();
    for (const { grid } of this.views) grid.dispose();
    this.retainmentDataGrid.dispose();
  }

  // The four views

  /** Calls back when that view has its rows, unless another one is current by then. */
  changeView(title: string, callback: () => void): void {
    const perspective = this.views.find(view => view.title === title);
    if (!perspective || perspective === this._current) {
      setTimeout(callback);
      return;
    }
    const { contentEvents } = perspective.grid;
    // Removes itself at the first event, whether or not the callback runs, so a later refill of
    // the grid does not call back again.
    const contentShown = () => {
      contentEvents.removeEventListener('ContentShown', contentShown);
      if (perspective === this._current) callback();
    };
    // Listens before the switch, so that no event raised during it is missed.
    contentEvents.addEventListener('ContentShown', contentShown);
    // Brings the select into line when the switch comes from code. Should this run the select's
    // own handler too, the second `_changeView` finds the perspective current and returns.
    this.viewSelect.setSelectedIndex(this.views.indexOf(perspective));
    this._changeView(perspective);
  }

  private _changeView(perspective: Perspective): void {
    if (perspective === this._current) return;
    // Must happen while `_current` is still the old perspective; the steps below read the new one.
    this._current.view.detach();
    this._current = perspective;
    this._showCurrentView();
    this._showSelected();
    this._updateDataSource();
    this._search.repeat(this.dataGrid);
  }

  /** With the selectors and the strip that go with it. */
  private _showCurrentView(): void {
    const isSummary = this.dataGrid === this.constructorsDataGrid;
    this._baseSelector.comboBox.element.classList.toggle('hidden', this.dataGrid !== this.diffDataGrid);
    this._filterSelector.comboBox.element.classList.toggle('hidden', !isSummary);
    if (isSummary) {
      this._trackingOverviewGrid?.show(this.element, this.viewsContainer);
      this._trackingOverviewGrid?.update();
    } else {
      this._trackingOverviewGrid?.detach();
    }
    this._current.view.show(this.viewsContainer);
  }

  /** In the current grid; the summary shows all objects again when the chosen ones leave this one out. */
  revealObject(id: number, callback: (found: boolean) => void): void {
    // The filter has to give way first, as the highlight looks for the object among the rows of
    // the grid.
    if (this.dataGrid === this.constructorsDataGrid) this._filterSelector.include(id);
    this.dataGrid.highlightObjectByHeapSnapshotId(id, callback);
  }

  // Snapshots

  /** For the type, when the snapshot that was being taken is complete. */
  _refreshView(): void {
    this._updateDataSource();
  }

  private _updateDataSource(): void {
    // Kept for the callback, which may come after a switch and then does nothing. The switch has
    // asked for the new grid by itself, and this one asks again when it is current.
    const grid = this.dataGrid;
    this.profile.load(snapshot => {
      if (grid !== this.dataGrid) return;
      if (!grid.snapshot) grid.setDataSource(snapshot);
      this._updateBase();
    });
  }

  private _updateOptions(): void {
    const headers = this.profile.profileType().getProfiles();
    this._filterSelector.setHeaders(headers);
    this._baseSelector.setHeaders(headers);
    this._updateBase();
  }

  /** Lets go of a former base at once, and compares with the new one when the comparison is on screen. */
  private _updateBase(): void {
    const base = this.baseProfile;
    const grid = this.diffDataGrid;
    if (base === this._comparedWith) return;
    // With A compared and B chosen while the summary is up, A is released here and the next line
    // returns. `_comparedWith` is now undefined, so opening the comparison leads here again, finds
    // B different and loads it.
    if (this._comparedWith) this._releaseBase();
    if (!base || !grid.snapshot || grid !== this.dataGrid || !this.isShowing()) return;
    this._comparedWith = base;
    base.load(snapshot => {
      // If B replaces A before A has loaded, A's snapshot finds B in `_comparedWith` and is
      // dropped. Going from A to B and back leaves two loads of A, and the second is skipped
      // because the grid has that snapshot.
      if (base === this._comparedWith && snapshot !== grid.baseSnapshot) grid.setBaseDataSource(snapshot);
    });
  }

  private _releaseBase(): void {
    const { diffDataGrid, retainmentDataGrid } = this;
    this._comparedWith = undefined;
    // The retainers of a deleted object come from the base and must go with it; those from the
    // profile's own snapshot stay.
    if (retainmentDataGrid.snapshot !== diffDataGrid.snapshot) retainmentDataGrid.reset();
    diffDataGrid.setBaseDataSource(undefined);
  }

  private _headerOf(snapshot: HeapSnapshotProxy): HeapProfileHeader | undefined {
    // `_releaseBase` clears the header and the grid's base together, so a base snapshot is not
    // paired with the header of a later choice.
    return snapshot === this.diffDataGrid.baseSnapshot ? this._comparedWith : this.profile;
  }

  // Rows

  private _showSelected(): void {
    const row = this.dataGrid.selectedNode;
    if (row instanceof HeapSnapshotGenericObjectNode) {
      // The index counts within the row's own snapshot, which for a deleted object is the base, so
      // the profile's snapshot would give the wrong object.
      this.retainmentDataGrid.setDataSource(row.snapshot, row.snapshotNodeIndex);
    } else {
      this.retainmentDataGrid.reset();
    }
    this._rowActions.reportInspected(row);
  }

  /** Only rows in the page have cells. */
  refreshVisibleData(): void {
    for (const row of this.dataGrid.displayedNodes()) row.refresh();
  }

  populateContextMenu(menu: ContextMenu, event: MouseEvent): void {
    this._rowActions.populateContextMenu(menu, event);
  }

  // Search

  performSearch(query: string, finishedCallback: SearchCallback): void {
    this._search.perform(this.dataGrid, query, count => finishedCallback(this, count));
  }

  searchCanceled(): void {
    this._search.cancel();
  }

  jumpToFirstSearchResult(): void {
    this._search.jumpTo(0);
  }

  jumpToLastSearchResult(): void {
    this._search.jumpTo(this._search.resultCount - 1);
  }

  jumpToNextSearchResult(): void {
    this._search.jumpTo(this._search.currentIndex + 1);
  }

  jumpToPreviousSearchResult(): void {
    this._search.jumpTo(this._search.currentIndex - 1);
  }

  showingFirstSearchResult(): boolean {
    return this._search.currentIndex === 0;
  }

  showingLastSearchResult(): boolean {
    const { currentIndex, resultCount } = this._search;
    // Without the first test an empty search would pass as standing on its last result, since -1
    // equals 0 - 1.
    return resultCount > 0 && currentIndex === resultCount - 1;
  }

  currentSearchResultIndex(): number {
    return this._search.currentIndex;
  }
}

function createPerspective(title: string, grid: HeapSnapshotSortableDataGrid): Perspective {
  const view = new View();
  view.element.classList.add('heap-perspective', 'vbox');
  if (grid instanceof HeapSnapshotClassDataGrid) view.element.append(createToolbarWithClassNameFilter(grid));
  grid.show(view.element);
  return { title, view, grid };
}

function createToolbarWithClassNameFilter(grid: HeapSnapshotClassDataGrid): HTMLElement {
  const toolbar = createElementWithClass('div', 'class-view-toolbar filter-bar');
  const input = createChild(createChild(toolbar, 'div', 'filter-text-filter'), 'input', 'class-name-filter');
  input.type = 'text';
  input.placeholder = UIString('Class filter');
  input.addEventListener('input', () => grid.changeNameFilter(input.value));
  grid.contentEvents.addEventListener('NameFilterChanged', ({ data: text }) => {
    // Typed text comes back from the grid unchanged and leaves the input and its caret alone. A
    // filter set elsewhere is written in, and that raises no `input` event, so the two do not call
    // each other in a circle.
    if (input.value !== text) input.value = text;
  });
  return toolbar;
}
