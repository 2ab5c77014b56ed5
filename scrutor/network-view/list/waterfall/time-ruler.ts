import { createChild, createElementWithClass, enableStyleClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { textWidth } from '../../../grids/table/columns/text-width.ts';
import type { DataGrid } from '../../../grids/table/data-grid.ts';
import { TimelineGrid } from '../../../grids/time/timeline-grid.ts';
import type { NetworkTimeCalculator } from './calculators.ts';

/** When the events of the inspected page's load happened, in seconds; -1 while that is not known. */
export interface PageEventTimes {
  loadTime: number;
  domContentLoadedTime: number;
}

/** Pixels at the left of the header that the selector of the order takes, with its longest title. */
const selectorWidth = 110;

/** The scale over the waterfall column, with a line for each event of the page. */
export class TimeRuler {
  private readonly _timelineGrid = new TimelineGrid();

  constructor(private readonly _dataGrid: DataGrid) {
    this._timelineGrid.element.classList.add('network-timeline-grid');
    _dataGrid.element.append(this._timelineGrid.element);
  }

  setSmall(isSmall: boolean): void {
    enableStyleClass(this._timelineGrid.element, 'small', isSmall);
  }

  /** Follows the column after the grid's columns have changed. */
  place(): void {
    const columns = this._dataGrid.visibleColumns();
    const left = columns.slice(0, -1).reduce((sum, { pixels }) => sum + pixels, 0);
    const { style } = this._timelineGrid.element;
    style.left = `${left}px`;
    style.width = `${columns.at(-1)!.pixels}px`;
  }

  update(calculator: NetworkTimeCalculator, { loadTime, domContentLoadedTime }: PageEventTimes): void {
    const grid = this._timelineGrid;
    const width = grid.dividersElement.clientWidth;
    calculator.setDisplayWindow(width);
    grid.updateDividers(calculator);
    for (const label of grid.dividersLabelBarElement.children as HTMLCollectionOf<HTMLElement>) {
      const start = (Number.parseFloat(label.style.left) * width) / 100 - textWidth(label.textContent);
      enableStyleClass(label, 'under-selector', start < selectorWidth);
    }
    grid.removeEventDividers();
    if (calculator.startAtZero) return;
    const addEvent = (time: number, title: string, className: string) => {
      if (time === -1) return;
      const padding = createElementWithClass('div', 'network-event-divider-padding');
      padding.title = title;
      padding.style.left = `${calculator.computePercentageFromEventTime(time)}%`;
      createChild(padding, 'div', `network-event-divider ${className}`);
      grid.addEventDivider(padding);
    };
    addEvent(loadTime, UIString('Load event fired'), 'network-red-divider');
    addEvent(domContentLoadedTime, UIString('DOMContentLoaded event fired'), 'network-blue-divider');
  }
}
