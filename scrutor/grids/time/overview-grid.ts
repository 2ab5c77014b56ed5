import { createElementWithClass } from '../../foundation/page/elements.ts';
import { secondsToStringByStep } from '../../foundation/text/numbers.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { type OverviewGridEvents, OverviewWindow, WindowSelector } from './overview-window.ts';
import { type Calculator, TimelineGrid } from './timeline-grid.ts';

/**
 * The strip above a chart that shows the whole range at once, with a window over the part that the chart
 * shows. The owner places `element` and may put a drawing of its own inside.
 */
export class OverviewGrid {
  static Events = { WindowChanged: 'WindowChanged' } as const;
  static Window = OverviewWindow;
  static WindowSelector = WindowSelector;

  readonly element = createElementWithClass('div', 'overview-grid');
  private readonly _grid = new TimelineGrid();
  private readonly _window: OverviewWindow;

  /** The prefix goes into the ids of the elements, by which style sheets address them. */
  constructor(prefix: string) {
    this.element.id = `${prefix}-overview-container`;
    this._grid.element.id = `${prefix}-overview-grid`;
    this._grid.element.classList.add('fill');
    this.element.append(this._grid.element);
    this._window = new OverviewWindow(this.element, this._grid.dividersLabelBarElement);
  }

  get clientWidth(): number {
    return this.element.clientWidth;
  }

  get windowLeft(): number {
    return this._window.windowLeft;
  }

  get windowRight(): number {
    return this._window.windowRight;
  }

  updateDividers(calculator: Calculator): void {
    this._grid.updateDividers(calculator);
  }

  addEventDividers(dividers: (Element | undefined)[]): void {
    this._grid.addEventDividers(dividers);
  }

  removeEventDividers(): void {
    this._grid.removeEventDividers();
  }

  setWindow(left: number, right: number): void {
    this._window.setWindow(left, right);
  }

  setWindowPosition(start?: number | null, end?: number | null): void {
    this._window.setWindowPosition(start, end);
  }

  zoom(factor: number, referencePoint: number): void {
    this._window.zoom(factor, referencePoint);
  }

  reset(): void {
    this._window.reset();
  }

  setResizeEnabled(enabled: boolean): void {
    this._window.setEnabled(enabled);
  }

  addEventListener(
    eventType: keyof OverviewGridEvents,
    listener: (event: VelsorEvent<undefined>) => void,
    thisObject?: object,
  ): void {
    this._window.addEventListener(eventType, listener, thisObject);
  }
}

/** For a strip of that width, in px, which shows the times from 0 to `totalTime`, in ms. */
export function wholeTimeCalculator(totalTime: number, width: number): Calculator {
  return {
    computePosition: time => (time * width) / totalTime,
    formatTime: (time, step) => secondsToStringByStep(time / 1000, step / 1000),
    minimumBoundary: () => 0,
    zeroTime: () => 0,
    maximumBoundary: () => totalTime,
    boundarySpan: () => totalTime,
  };
}
