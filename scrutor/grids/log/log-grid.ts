import './log-grid.css';
import {
  createElementWithClass,
  enableStyleClass,
  isScrolledToBottom,
} from '../../foundation/page/elements.ts';
import { UserActionNames } from '../../foundation/user-metrics.ts';
import { notifications } from '../../foundation/velsor-object.ts';
import type { ColumnDescriptor } from '../table/columns/columns.ts';
import { DataGrid } from '../table/data-grid.ts';

/** Row heights in pixels; the style sheet's lines and icons are made for them. */
const largeRowHeight = 41;
const smallRowHeight = 21;

/** A grid with the looks of the proxy's lists. Its column weights are stored under the name. */
export function createLogGrid(name: string, columns: ColumnDescriptor[]): DataGrid {
  const grid = new DataGrid(columns);
  grid.resizeMethod = DataGrid.ResizeMethod.Last;
  grid.setName(name);
  grid.element.classList.add('network-log-grid');
  return grid;
}

/** Large rows have room for two lines, small ones for one. */
export function setLargeRows(grid: DataGrid, large: boolean): void {
  enableStyleClass(grid.element, 'small', !large);
  grid.rowHeight = large ? largeRowHeight : smallRowHeight;
}

/**
 * Knows whether the user follows the newest rows. While a filter leaves so few that all are in view, the earlier
 * answer still holds.
 */
export class EndWatch {
  private _isFollowed = true;

  private _scrollTop = 0;
  /** How high the list was when the scroll began that is under way. */
  private _heightAtStart: number | undefined;

  constructor(private readonly _grid: DataGrid) {
    const { scrollContainer } = _grid;
    scrollContainer.addEventListener('scroll', () => this._onScroll());
    scrollContainer.addEventListener('scrollend', () => {
      this._heightAtStart = undefined;
    });
  }

  private _onScroll(): void {
    const { scrollContainer: scroller } = this._grid;
    const { scrollHeight, clientHeight, scrollTop } = scroller;
    const isDownwards = scrollTop > this._scrollTop;
    this._scrollTop = scrollTop;
    // A browser that never tells of a scroll's end, as Safari before 26.2, would keep the first height for good.
    if (!('onscrollend' in window)) this._heightAtStart = undefined;
    this._heightAtStart ??= scrollHeight;
    // Page Down and the wheel glide to where the end was when they were used. By now there may be more rows.
    if (isDownwards && scrollTop + clientHeight >= this._heightAtStart - 2) this._grid.scrollToLastRow();
    if (scrollHeight > clientHeight) this._isFollowed = isScrolledToBottom(scroller);
  }

  get isFollowed(): boolean {
    return this._isFollowed;
  }

  /** The list is empty and begins anew. */
  reset(): void {
    this._isFollowed = true;
  }
}

/** To be called when the user has chosen another order. */
export function announceSort({ sortColumnIdentifier, sortOrder }: DataGrid): void {
  notifications.dispatchEventToListeners('UserAction', {
    action: UserActionNames.NetworkSort,
    column: sortColumnIdentifier!,
    sortOrder: sortOrder!,
  });
}

/** The line under a list. */
export function createSummaryBar(): HTMLElement {
  return createElementWithClass('div', 'network-summary-bar');
}

/** Writes the line, unless it reads so already; the class names an icon for the start of it. */
export function writeSummary(bar: HTMLElement, text: string, iconClass?: string): void {
  if (bar.title === text) return;
  bar.title = text;
  bar.textContent = text;
  if (iconClass) bar.prepend(createElementWithClass('div', iconClass));
}
