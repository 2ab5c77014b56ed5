import type { DataGrid } from '../../../grids/table/data-grid.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import {
  type NetworkTimeCalculator,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from './calculators.ts';
import { type PageEventTimes, TimeRuler } from './time-ruler.ts';

/**
 * The least change for which bars are drawn again, as a share of the whole scale: a pixel or less. In a long
 * capture every new request stretches the scale by less than that.
 */
const leastChange = 0.002;

const noEvents: PageEventTimes = { loadTime: -1, domContentLoadedTime: -1 };

/** The scale that the bars of the waterfall stand on, and the ruler that shows it. */
export class WaterfallScale {
  private _eventTimes = noEvents;
  private _isRulerStale = false;
  private readonly _transferTimes = new NetworkTransferTimeCalculator();
  private readonly _durations = new NetworkTransferDurationCalculator();
  private _calculator: NetworkTimeCalculator = this._transferTimes;
  private readonly _ruler: TimeRuler;
  /** The boundaries with which the bars were last drawn. */
  private _drawnStart = Number.NaN;
  private _drawnEnd = Number.NaN;

  constructor(dataGrid: DataGrid) {
    this._ruler = new TimeRuler(dataGrid);
  }

  get calculator(): NetworkTimeCalculator {
    return this._calculator;
  }

  /** Of the latest load. */
  get eventTimes(): PageEventTimes {
    return this._eventTimes;
  }

  /** The line of an event is drawn with the next changes, also where nothing else has changed. */
  addEvent(time: Partial<PageEventTimes>): void {
    this._eventTimes = { ...this._eventTimes, ...time };
    this._isRulerStale = true;
  }

  get isRulerStale(): boolean {
    return this._isRulerStale;
  }

  /** Makes room for the requests and the page's events. True when all bars have to be drawn again. */
  widen(requests: Iterable<NetworkRequest>): boolean {
    const calculator = this._calculator;
    let isWidened = false;
    for (const time of Object.values(this._eventTimes))
      if (calculator.updateBoundariesForEventTime(time)) isWidened = true;
    for (const request of requests) if (calculator.updateBoundaries(request)) isWidened = true;
    return isWidened && this._isVisiblyWidened();
  }

  private _isVisiblyWidened(): boolean {
    const start = this._calculator.minimumBoundary();
    const end = this._calculator.maximumBoundary();
    const change = Math.max(this._drawnStart - start, end - this._drawnEnd);
    // Nothing has been drawn yet when this is not a number.
    if (change / (end - start) < leastChange) return false;
    this._drawnStart = start;
    this._drawnEnd = end;
    return true;
  }

  /**
   * Chooses between bars that show only how long requests took, and bars that also show when. Returns whether that
   * is a change; the new scale is then made from all requests.
   */
  showDurations(areShown: boolean, requests: Iterable<NetworkRequest>): boolean {
    const calculator = areShown ? this._durations : this._transferTimes;
    if (calculator === this._calculator) return false;
    this._calculator = calculator;
    calculator.reset();
    this._drawnStart = this._drawnEnd = Number.NaN;
    this.widen(requests);
    return true;
  }

  reset(): void {
    this._calculator.reset();
    this._drawnStart = this._drawnEnd = Number.NaN;
    this._eventTimes = noEvents;
  }

  setSmall(isSmall: boolean): void {
    this._ruler.setSmall(isSmall);
  }

  /** To be called when the grid's columns have changed. */
  placeRuler(): void {
    this._ruler.place();
  }

  updateRuler(): void {
    this._isRulerStale = false;
    this._ruler.update(this._calculator, this._eventTimes);
  }
}
