/*
 * Shows one recorded CPU profile in a view that switches between a flame chart and a grid of call
 * tree rows. The record is measured once, and the chart and both trees draw on that one result.
 * The combo box decides what is shown; choosing a tree puts its rows into the single shared grid,
 * so the sort order carries over from one tree to the other. Sorting, focusing, excluding and
 * resetting go through `refresh`, which empties the grid, lets the tree change and fills it again.
 * A search belongs to the rows it ran over, so it is started anew when they are replaced.
 */
import './cpu-profile-view.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid } from '../../grids/table/data-grid.ts';
import type { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { oneOf } from '../../protocol/foreign.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { StatusBarComboBox } from '../../ui/bar/status-bar-item.ts';
import { focusChosen } from '../../ui/input/passing-clicks.ts';
import { View } from '../../ui/view/view.ts';
import { CPUFlameChartDataProvider } from '../flame/cpu-flame-chart-data.ts';
import { FlameChart } from '../flame/flame-chart.ts';
import type { CPUProfile } from '../model/cpu-profile.ts';
import { type MeasuredNode, MeasuredProfile } from '../model/measured-profile.ts';
import type { ProfileHeader } from '../profile-header.ts';
import type { ProfileView, SearchCallback } from '../profile-view.ts';
import { CallTreeSearch } from './call-tree-search.ts';
import { showSource } from './source-places.ts';
import { BottomUpProfileDataGridTree } from './trees/bottom-up-tree.ts';
import type { ProfileDataGridNode } from './trees/profile-data-grid-node.ts';
import { ProfileDataGridTree, type SortProperty } from './trees/profile-data-grid-tree.ts';
import { allRowsBelow } from './trees/row-operations.ts';
import { TopDownProfileDataGridTree } from './trees/top-down-tree.ts';

/**
 * The order matters: options are created in it, and `_presentation` turns the selected index back
 * into a name.
 */
const presentations = ['Flame', 'Heavy', 'Tree'] as const;
type Presentation = (typeof presentations)[number];

const treeClasses = { Heavy: BottomUpProfileDataGridTree, Tree: TopDownProfileDataGridTree };

/**
 * From the grid's column identifiers to the row fields compared. A new sortable column needs an
 * entry here.
 */
const sortProperties: Record<string, SortProperty> = {
  self: 'selfTime',
  total: 'totalTime',
  function: 'functionName',
};

/** One CPU profile as a flame chart, or as one of two call trees. Each is made at its first use and then kept. */
export class CPUProfileView extends View implements ProfileView {
  readonly showSelfTimeAsPercent = settings.createSetting('cpuProfilerShowSelfTimeAsPercent', false);
  readonly showTotalTimeAsPercent = settings.createSetting('cpuProfilerShowTotalTimeAsPercent', false);
  /**
   * Typed as unknown because a stored value may be none of the presentations; it is checked when
   * the combo box is filled.
   */
  private readonly _viewType = settings.createSetting<unknown>('cpuProfilePresentation', 'Heavy');

  readonly viewSelectComboBox = new StatusBarComboBox(() => {
    this._changeView();
    focusChosen(this._presentation === 'Flame' ? this._ensureFlameChartCreated() : this.dataGrid);
  });
  /**
   * The title depends on the state of the button, so `refreshShowAsPercents` sets it.
   */
  readonly percentButton = new StatusBarButton('', 'percent-time-status-bar-item');
  readonly focusButton = new StatusBarButton(
    UIString('Show only this function.'),
    'focus-profile-node-status-bar-item',
  );
  readonly excludeButton = new StatusBarButton(
    UIString('Leave this function out.'),
    'exclude-profile-node-status-bar-item',
  );
  readonly resetButton = new StatusBarButton(
    UIString('Show all functions again.'),
    'reset-profile-status-bar-item',
  );
  private readonly _statusBarButtonsElement = createElementWithClass('span', 'hbox');

  readonly dataGrid = new DataGrid([
    {
      id: 'self',
      title: UIString('Self'),
      width: '15%',
      wholeTexts: ['99999.9 ms'],
      align: 'right',
      sortable: true,
      sort: 'descending',
    },
    {
      id: 'total',
      title: UIString('Total'),
      width: '15%',
      wholeTexts: ['99999.9 ms'],
      align: 'right',
      sortable: true,
    },
    { id: 'function', title: UIString('Function'), disclosure: true, sortable: true },
  ]);
  /** The one in the grid; none until a tree has been chosen. */
  profileDataGridTree: ProfileDataGridTree | undefined;
  /**
   * A tree keeps what was focused or excluded in it while another presentation is shown.
   */
  private readonly _trees = new Map<Presentation, ProfileDataGridTree>();
  private _flameChart: FlameChart<MeasuredNode> | undefined;
  private _flameChartData: CPUFlameChartDataProvider | undefined;
  private readonly _measured: MeasuredProfile;

  currentQuery?: string;
  /**
   * Its `matchCount` stays undefined until the search has finished.
   */
  private _search: CallTreeSearch | undefined;
  /**
   * Outlives the search in the flame chart, so that `_searchAgain` can report to it once a tree is
   * chosen.
   */
  private _searchFinishedCallback: SearchCallback | undefined;

  constructor(
    readonly profile: ProfileHeader,
    record: CPUProfile,
  ) {
    super();
    this.element.classList.add('cpu-profile-view');
    this._measured = new MeasuredProfile(record);
    this._createControls();
    this.dataGrid.addEventListener('SortingChanged', this._sortProfile, this);
    this.dataGrid.addEventListener('SelectedNode', this._updateButtons, this);
    this.dataGrid.addEventListener('DeselectedNode', this._updateButtons, this);
    // Listens in the capture phase, so a double click on a time is handled before listeners
    // further inside the grid see it.
    this.dataGrid.element.addEventListener('mousedown', event => this._mouseDownInDataGrid(event), true);
    // Must come last: it reads the combo box that `_createControls` filled and hands `_measured`
    // to the tree or chart it makes.
    this._changeView();
  }

  get statusBarItems(): HTMLElement[] {
    return [this.viewSelectComboBox.element, this._statusBarButtonsElement];
  }

  /** The choice of percentages is shared by all profiles. */
  override wasShown(): void {
    this.refreshShowAsPercents();
  }

  override willHide(): void {
    if (this._search) this._search.currentIndex = -1;
  }

  dispose(): void {
    this.searchCanceled();
    this._flameChartData?.dispose();
    // Covers the tree that is not in the grid as well, since each has a linkifier of its own.
    for (const tree of this._trees.values()) tree.linkifier.reset();
  }

  /** In ms. Only once the chart has been shown. */
  selectRange(timeLeft: number, timeRight: number): void {
    this._flameChart?.selectRange(timeLeft, timeRight);
  }

  /**
   * Compares nodes by identity, which works because chart and trees share `_measured`. Where a
   * bottom-up row merges several nodes, the first one merged is the one compared. Without a match
   * the selection stays as it is.
   */
  _revealProfilerNode({ data: node }: { data: MeasuredNode }): void {
    if (!this.profileDataGridTree) return;
    for (const row of allRowsBelow(this.profileDataGridTree)) {
      if (row.profileNode !== node) continue;
      row.revealAndSelect();
      return;
    }
  }

  private _createControls(): void {
    const labels = {
      Flame: UIString('Flame Chart'),
      Heavy: UIString('Bottom Up'),
      Tree: UIString('Top Down'),
    };
    for (const value of presentations) this.viewSelectComboBox.createOption(labels[value], '', value);
    // Setting the value from code fires no change event, so the constructor has to call
    // `_changeView` itself.
    this.viewSelectComboBox.selectElement.value = oneOf(this._viewType.get(), presentations) ?? 'Heavy';

    const buttons = [this.percentButton, this.focusButton, this.excludeButton, this.resetButton];
    this._statusBarButtonsElement.append(...buttons.map(button => button.element));
    this.percentButton.addEventListener('click', this._percentClicked, this);
    this.focusButton.addEventListener('click', this._focusClicked, this);
    this.excludeButton.addEventListener('click', this._excludeClicked, this);
    this.resetButton.addEventListener('click', this._resetClicked, this);
  }

  // Presentations

  private get _presentation(): Presentation {
    return presentations[this.viewSelectComboBox.selectedIndex()];
  }

  private _changeView(): void {
    const presentation = this._presentation;
    // Also replaces a stored value that was not a known presentation with the one now in use.
    this._viewType.set(presentation);
    this._statusBarButtonsElement.classList.toggle('hidden', presentation === 'Flame');
    if (presentation === 'Flame') {
      this.dataGrid.detach();
      this._ensureFlameChartCreated().show(this.element);
      return;
    }
    const tree = this._trees.get(presentation) ?? new treeClasses[presentation](this, this._measured);
    this._trees.set(presentation, tree);
    this.profileDataGridTree = tree;
    // Needed for a kept tree too, as the header's order may have changed while the other tree was
    // in the grid.
    this.refresh();
    this._flameChart?.detach();
    this.dataGrid.show(this.element);
    // The matches so far are rows of the tree that was shown before.
    this._searchAgain();
  }

  /**
   * The data provider is made first because the chart takes it as its source. The provider's
   * callback uses the chart, so it must not report the end of its work before the chart has been
   * assigned.
   */
  private _ensureFlameChartCreated(): FlameChart<MeasuredNode> {
    if (!this._flameChart) {
      this._flameChartData = new CPUFlameChartDataProvider(this._measured, isBusy => {
        this.profile.sidebarElement.wait = isBusy;
        if (!isBusy) this._flameChart!.update();
      });
      this._flameChart = new FlameChart(this._flameChartData);
      this._flameChart.addEventListener('EntrySelected', ({ data }) => showSource(data));
    }
    return this._flameChart;
  }

  // The trees

  /** Takes the rows out of the grid, lets the tree be changed, and puts them back in the header's order. */
  refresh(change?: (tree: ProfileDataGridTree) => void): void {
    const { dataGrid, profileDataGridTree: tree } = this;
    if (!tree) return;
    const selected = dataGrid.selectedNode;
    // Deselecting comes before the rows leave the grid, and the row is remembered in `selected` so
    // it can be chosen again below.
    selected?.deselect();
    dataGrid.rootNode.removeChildren();
    change?.(tree);
    const property = sortProperties[dataGrid.sortColumnIdentifier!];
    tree.sort(ProfileDataGridTree.propertyComparator(property, dataGrid.isSortOrderAscending()));
    for (const row of tree.children) dataGrid.rootNode.appendChild(row);
    // Only a row that still leads up to the grid's root is selected again. One that was excluded,
    // or that belongs to the other tree, stays deselected, and the focus and exclude buttons are
    // then disabled.
    if (selected && topOf(selected) === dataGrid.rootNode) selected.select();
    this._updateButtons();
  }

  /** Only rows in the page have cells. */
  refreshVisibleData(): void {
    for (const row of this.dataGrid.displayedNodes()) row.refresh();
  }

  private _sortProfile(): void {
    this.refresh();
    // One that is under way would go on in another order than it began in.
    if (this._search?.matchCount === undefined) this._searchAgain();
  }

  private get _selectedRow(): ProfileDataGridNode | undefined {
    return this.dataGrid.selectedNode as ProfileDataGridNode | undefined;
  }

  private _updateButtons(): void {
    for (const button of [this.focusButton, this.excludeButton])
      button.setEnabled(Boolean(this._selectedRow));
    this.resetButton.visible = this.profileDataGridTree?.isChanged ?? false;
  }

  private _focusClicked(): void {
    // Read before the change starts: `refresh` deselects the row before it calls the function
    // passed to it, so the selection would be empty by then.
    const row = this._selectedRow;
    if (row) this._changeTree(tree => tree.focus(row));
  }

  private _excludeClicked(): void {
    const row = this._selectedRow;
    if (row) this._changeTree(tree => tree.exclude(row));
  }

  private _resetClicked(): void {
    this._changeTree(tree => tree.restore());
  }

  private _changeTree(change: (tree: ProfileDataGridTree) => void): void {
    this.refresh(change);
    // Rows that are still in view have kept their cells.
    this.refreshVisibleData();
    // Comes last, so that the new search runs over the rows as they are after the change.
    this._searchAgain();
  }

  // Times or percentages

  refreshShowAsPercents(): void {
    const isOn = this._showsAllAsPercent();
    this.percentButton.toggled = isOn;
    this.percentButton.title = isOn
      ? UIString('Show absolute total and self times.')
      : UIString('Show total and self times as percentages.');
    this.refreshVisibleData();
  }

  /**
   * True only when both columns show percentages. With just one of them switched by a double
   * click, the button is not toggled.
   */
  private _showsAllAsPercent(): boolean {
    return this.showSelfTimeAsPercent.get() && this.showTotalTimeAsPercent.get();
  }

  private _percentClicked(): void {
    // From a mixed state both columns go to percentages first. With self on and total off, one
    // click gives on and on, the next off and off.
    const isOn = !this._showsAllAsPercent();
    this.showSelfTimeAsPercent.set(isOn);
    this.showTotalTimeAsPercent.set(isOn);
    this.refreshShowAsPercents();
  }

  /** A double click on a time changes its column alone. */
  private _mouseDownInDataGrid(event: MouseEvent): void {
    const column = this.dataGrid.columnIdentifierFromNode(event.target as Node);
    // `detail` is the number of clicks in a row: the first press has 1 and goes on to the grid,
    // the second has 2 and switches the column. Presses on the function column are left to the
    // grid.
    if (event.detail < 2 || (column !== 'self' && column !== 'total')) return;
    const setting = column === 'self' ? this.showSelfTimeAsPercent : this.showTotalTimeAsPercent;
    setting.set(!setting.get());
    this.refreshShowAsPercents();
    consume(event, true);
  }

  // Search

  /** The chart has nothing to find; the query is then kept for the tree that is chosen next. */
  performSearch(query: string, finishedCallback: SearchCallback): void {
    // Runs even for a blank query, which thereby just ends the current search. It also clears the
    // stored callback, so that is set afterwards.
    this.searchCanceled();
    const trimmed = query.trim();
    if (!trimmed) return;
    this._searchFinishedCallback = finishedCallback;
    if (this._presentation === 'Flame') {
      finishedCallback(this, 0);
      return;
    }
    this._search = new CallTreeSearch();
    // Outside the flame chart a tree is present, because `_changeView` sets it whenever one is
    // chosen.
    this._search.start(this.profileDataGridTree!, trimmed, count => finishedCallback(this, count));
  }

  searchCanceled(): void {
    this._search?.cancel();
    this._search = undefined;
    this._searchFinishedCallback = undefined;
  }

  jumpToFirstSearchResult(): void {
    // An index of -1 stands for no current match, so the step of one that follows leads to the
    // first.
    if (this._search) this._search.currentIndex = -1;
    this.jumpToNextSearchResult();
  }

  jumpToNextSearchResult(): void {
    this._search?.jump(1);
  }

  jumpToPreviousSearchResult(): void {
    this._search?.jump(-1);
  }

  currentSearchResultIndex(): number {
    return this._search?.currentIndex ?? -1;
  }

  /**
   * Repeats the query over the present rows. Does nothing without a query or after the search was
   * cancelled, as the callback is gone then.
   */
  private _searchAgain(): void {
    // Kept in a local because `performSearch` clears the field before it stores the callback
    // again.
    const callback = this._searchFinishedCallback;
    if (!this.currentQuery || !callback) return;
    // Takes back the count reported earlier, for a receiver that adds counts up. If 5 matches were
    // reported and the new search finds 3, it gets 5, -5 and 3, which makes 3. An unfinished
    // search has reported nothing, so 0 is taken back.
    callback(this, -(this._search?.matchCount ?? 0));
    this.performSearch(this.currentQuery, callback);
  }
}

/**
 * The outermost ancestor, or the row itself when it has no parent. `refresh` uses it to tell
 * whether a row is still in the grid.
 */
function topOf(row: DataGridNode): DataGridNode {
  let top = row;
  while (top.parent) top = top.parent;
  return top;
}
