import { createChild } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { SidebarView } from '../ui/view/sidebar/sidebar-view.ts';
import { SplitView } from '../ui/view/split-view.ts';
import type { View } from '../ui/view/view.ts';
import type { DOMCountersGraph } from './counters/dom-counters-graph.ts';
import type { TimelineDetailsView } from './details/timeline-details-view.ts';
import { headerHeight, rowHeight } from './list/metrics.ts';

/** What the panel shows below its bars. */
export interface TimelineParts {
  modes: HTMLElement;
  overview: View;
  /** Wraps records and counters. */
  findBar: View;
  records: SidebarView;
  /** Lies over the records' bars. */
  axis: HTMLElement;
  counters: DOMCountersGraph;
  details: TimelineDetailsView;
}

// Sizes in px. The first three hold until the user drags them.
const detailsWidth = 340;
const detailsHeight = 200;
const countersHeight = 150;
const leastRecordsHeight = headerHeight + 3 * rowHeight + 1;
const leastCountersHeight = 70;
const detailsTitleHeight = 21;
/** Beside the counters, where there is no room for both least heights. */
const recordsShare = 2 / 3;

/** Arranges the panel's views, and keeps the three time axes (overview, bars, counters) beginning at one edge. */
export class TimelineLayout {
  private readonly _detailsSplit = new SplitView(false, 'timeline-details', detailsWidth, detailsHeight);
  private readonly _memorySplit = new SplitView(false, 'timeline-memory', undefined, countersHeight);
  private _showsCounters = false;
  private _namesWidth = 0;

  constructor(
    panelElement: HTMLElement,
    private readonly _parts: TimelineParts,
  ) {
    const { modes, overview, findBar, records, axis, counters, details } = _parts;
    panelElement.style.setProperty('--timeline-row-height', `${rowHeight}px`);
    panelElement.style.setProperty('--timeline-header-height', `${headerHeight}px`);

    const overviewRow = createChild(panelElement, 'div', 'timeline-overview hbox');
    overviewRow.append(modes);
    overview.show(overviewRow);

    const [detailsSplit, memorySplit] = [this._detailsSplit, this._memorySplit];
    detailsSplit.element.classList.remove('fill');
    detailsSplit.installResizer(details.titleElement());
    detailsSplit.show(panelElement);
    findBar.show(detailsSplit.mainElement);
    details.show(detailsSplit.sidebarElement);

    memorySplit.showOnlyFirst();
    memorySplit.installResizer(counters.resizeElement());
    memorySplit.show(findBar.element);
    records.show(memorySplit.mainElement);
    memorySplit.mainElement.append(axis);
    counters.show(memorySplit.sidebarElement);

    records.addEventListener('Resized', ({ data: width }) => this._sidebarResized(width));
    Velsor.dockController.addEventListener('DockSideChanged', this._dockSideChanged, this);
    settings.splitVerticallyWhenDockedToRight.addChangeListener(this._dockSideChanged, this);
    this._dockSideChanged();
  }

  showCounters(areShown: boolean): void {
    if (areShown === this._showsCounters) return;
    this._showsCounters = areShown;
    this.fitHeight();
    this._detailsSplit.doResize();
    if (areShown) this._memorySplit.showBoth();
    else this._memorySplit.showOnlyFirst();
  }

  /**
   * Has to run before the views are laid out. Records and counters keep their least heights; in a window that is too
   * low for that they take the room of the details.
   */
  fitHeight(): void {
    const available = Math.max(1, this._detailsSplit.element.offsetHeight - detailsTitleHeight);
    const wanted = leastRecordsHeight + (this._showsCounters ? leastCountersHeight : 0);
    const isLow = available < wanted;
    this._detailsSplit.setMainElementConstraints(undefined, isLow ? available : wanted);
    this._memorySplit.setMainElementConstraints(undefined, isLow ? recordsShare : leastRecordsHeight);
  }

  /** For the counters, whose own side column has been dragged. */
  setSidebarWidth(width: number): void {
    if (this._showsCounters) this._parts.records.setSidebarWidth(width);
  }

  private _sidebarResized(width: number): void {
    const { modes, overview, axis, counters } = this._parts;
    if (this._showsCounters) counters.setSidebarWidth(width);
    if (width === this._namesWidth) return;
    this._namesWidth = width;
    modes.style.width = `${width}px`;
    // Behind the hairline between the columns.
    axis.style.left = `${width + 1}px`;
    overview.onResize();
  }

  private _dockSideChanged(): void {
    const isBeside =
      Velsor.dockController.dockSide() === 'bottom' || !settings.splitVerticallyWhenDockedToRight.get();
    this._detailsSplit.setVertical(isBeside);
    this._parts.details.setVertical(isBeside);
  }
}
