/*
 * Shows the selectors of one profile in a sortable grid, with times as shares of the total or as
 * absolute values. The view makes its rows once and keeps them in an array: sorting reorders that
 * array and refills the grid from it, while a change of mode just refreshes the rows in place.
 * Rows read the mode from the view whenever their data is asked for, so the mode has to be set
 * before they are refreshed.
 */
import './css-selector-profile-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { secondsToString } from '../../foundation/text/numbers.ts';
import { compareTo } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid } from '../../grids/table/data-grid.ts';
import { DataGridNode, type GridData } from '../../grids/table/data-grid-node.ts';
import type { ProfileHeader } from '../../profiles/profile-header.ts';
import type { ProfileView } from '../../profiles/profile-view.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { linkifyResourceAsNode } from '../../ui/link/links.ts';
import { View } from '../../ui/view/view.ts';
import type { SelectorProfile, SelectorProfileEntry } from './selector-profile.ts';

/** By column, for the ascending order. */
const comparators: Record<string, (a: SelectorProfileEntry, b: SelectorProfileEntry) => number> = {
  selector: (a, b) => compareTo(a.selector, b.selector),
  source: (a, b) => compareTo(a.url, b.url) || a.lineNumber - b.lineNumber,
  time: (a, b) => a.time - b.time,
  matches: (a, b) => a.matchCount - b.matchCount,
};

/** One row for each selector of a profile. */
export class CSSSelectorProfileView extends View implements ProfileView {
  readonly showTimeAsPercent = settings.createSetting('selectorProfilerShowTimeAsPercent', true);
  /** The setting is what a view starts with: one that is open keeps its mode when another changes it. */
  isPercentMode = this.showTimeAsPercent.get();
  /**
   * Made without a title; `_updatePercentButton` supplies one that fits the mode.
   */
  readonly percentButton = new StatusBarButton('', 'percent-time-status-bar-item');
  readonly dataGrid = new DataGrid([
    { id: 'selector', title: UIString('Selector'), width: '550px', sortable: true, longText: true },
    { id: 'source', title: UIString('Source'), width: '100px', sortable: true },
    {
      id: 'time',
      title: UIString('Total'),
      width: '72px',
      align: 'right',
      sortable: true,
      sort: 'descending',
    },
    { id: 'matches', title: UIString('Matches'), width: '72px', align: 'right', sortable: true },
  ]);
  /** In display order. */
  private readonly _rows: CSSSelectorDataGridNode[];

  constructor(
    readonly profile: ProfileHeader,
    readonly record: SelectorProfile,
  ) {
    super();
    this.element.classList.add('profile-view', 'vbox');
    this.dataGrid.element.classList.add('selector-profile-view');
    this.dataGrid.addEventListener('SortingChanged', this._sortProfile, this);
    // Listens in the capture phase, so a double click on a time is handled before elements inside
    // the grid get the press.
    this.dataGrid.element.addEventListener('mousedown', event => this._mouseDownInDataGrid(event), true);
    this.dataGrid.show(this.element);
    this.percentButton.addEventListener('click', this._percentClicked, this);
    this._rows = this._createProfileNodes();
    this._updatePercentButton();
    // Also fills the grid for the first time, so the rows must exist by now. The time column is
    // marked as descending, which puts the slowest selector on top.
    this._sortProfile();
  }

  get statusBarItems(): HTMLElement[] {
    return [this.percentButton.element];
  }

  rebuildGridItems(): void {
    const { rootNode } = this.dataGrid;
    // The same nodes go back in after the grid is emptied, now in the order of `_rows`.
    rootNode.removeChildren();
    for (const row of this._rows) rootNode.appendChild(row);
  }

  refreshData(): void {
    for (const row of this._rows) row.refresh();
  }

  refreshShowAsPercents(): void {
    this.isPercentMode = this.showTimeAsPercent.get();
    this._updatePercentButton();
    this.refreshData();
  }

  private _createProfileNodes(): CSSSelectorDataGridNode[] {
    return this.record.data.map(entry => new CSSSelectorDataGridNode(this, entry));
  }

  private _sortProfile(): void {
    // The assertion holds from the start because the time column is given a sort order above. A
    // new sortable column needs a comparator under its id as well, or the sort would call
    // undefined.
    const compare = comparators[this.dataGrid.sortColumnIdentifier!];
    const sign = this.dataGrid.isSortOrderAscending() ? 1 : -1;
    // For a descending order the sign is -1: times of 10 and 25.5 give 15.5, so the larger goes
    // first. The sort is stable, so equal rows keep the order of the previous sort.
    this._rows.sort((a, b) => sign * compare(a.rawData, b.rawData));
    this.rebuildGridItems();
  }

  private _percentClicked(): void {
    // Flips the mode of this view, not the stored value, which another view may have changed
    // since. If the setting is already false while this view shows percentages, a click still
    // switches it to times.
    this.showTimeAsPercent.set(!this.isPercentMode);
    this.refreshShowAsPercents();
  }

  private _updatePercentButton(): void {
    this.percentButton.toggled = this.isPercentMode;
    // The title names what the next click will do, not the present state.
    this.percentButton.title = this.isPercentMode
      ? UIString('Show absolute times.')
      : UIString('Show times as percentages.');
  }

  /** A double click on a time does what the button does. */
  private _mouseDownInDataGrid(event: MouseEvent): void {
    // `detail` counts the presses in quick succession, so the second press of a double click
    // arrives with 2 and a single one is left to the grid.
    if (event.detail < 2 || this.dataGrid.columnIdentifierFromNode(event.target as Node) !== 'time') return;
    this._percentClicked();
    consume(event, true);
  }
}

export class CSSSelectorDataGridNode extends DataGridNode {
  constructor(
    private readonly _profileView: CSSSelectorProfileView,
    readonly rawData: SelectorProfileEntry,
  ) {
    super();
  }

  override get data(): GridData {
    // Worked out anew at each read, which is why a refresh is enough to change the mode. With a
    // total of 40, a time of 25.5 reads "63.8%" or "25.500 ms". The source is left out, since
    // `createCell` builds that cell itself.
    const { selector, matchCount, time, timePercent } = this.rawData;
    return {
      selector,
      matches: matchCount,
      time: this._profileView.isPercentMode
        ? UIString('%.1f%', timePercent)
        : secondsToString(time / 1000, true),
    };
  }

  override createCell(column: string): HTMLTableCellElement {
    if (column !== 'source') return super.createCell(column);
    const cell = this.createTD(column);
    const { url, lineNumber } = this.rawData;
    // Without a URL the cell stays empty. The line is passed on counted from 0, and the link shows
    // it counted from 1.
    if (url) createChild(cell, 'div').append(linkifyResourceAsNode(url, lineNumber));
    return cell;
  }
}
