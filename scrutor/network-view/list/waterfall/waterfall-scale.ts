import type { DataGrid } from '../../../grids/table/data-grid.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import {
  type NetworkTimeCalculator,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from './calculators.ts';
import { type PageEventTimes, TimeRuler } from './time-ruler.ts';

/** The scale that the bars of the waterfall stand on, and the ruler that shows it. */
export class WaterfallScale implements PageEventTimes {
  loadTime = -1;
  domContentLoadedTime = -1;
  private readonly _transferTimes = new NetworkTransferTimeCalculator();
  private readonly _durations = new NetworkTransferDurationCalculator();
  private _calculator: NetworkTimeCalculator = this._transferTimes;
  private readonly _ruler: TimeRuler;

  constructor(dataGrid: DataGrid) {
    this._ruler = new TimeRuler(dataGrid);
  }

  get calculator(): NetworkTimeCalculator {
    return this._calculator;
  }

  /** Makes room for the requests and the page's events. Whether the scale has changed: then all bars stand wrong. */
  widen(requests: Iterable<NetworkRequest>): boolean {
    const calculator = this._calculator;
    let isWidened = calculator.updateBoundariesForEventTime(this.loadTime);
    if (calculator.updateBoundariesForEventTime(this.domContentLoadedTime)) isWidened = true;
    for (const request of requests) if (calculator.updateBoundaries(request)) isWidened = true;
    return isWidened;
  }

  /**
   * Lets bars show how long their requests took, or also when. Another scale starts anew from all requests;
   * returns whether it is another.
   */
  showDurations(areShown: boolean, requests: Iterable<NetworkRequest>): boolean {
    const calculator = areShown ? this._durations : this._transferTimes;
    if (calculator === this._calculator) return false;
    this._calculator = calculator;
    calculator.reset();
    this.widen(requests);
    return true;
  }

  reset(): void {
    this._calculator.reset();
    this.loadTime = this.domContentLoadedTime = -1;
  }

  setSmall(isSmall: boolean): void {
    this._ruler.setSmall(isSmall);
  }

  /** To be called when the grid's columns have changed. */
  placeRuler(): void {
    this._ruler.place();
  }

  updateRuler(): void {
    this._ruler.update(this._calculator, this);
  }
}
