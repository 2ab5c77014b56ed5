import { secondsToString, secondsToStringByStep } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { Calculator } from '../../../grids/time/timeline-grid.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';

/** Places on a bar in percent of the waterfall's width: sent, answered, ended. */
export interface BarPercentages {
  start: number;
  middle: number;
  end: number;
}

export interface BarLabels {
  left: string;
  right: string;
  tooltip?: string;
}

/**
 * A scale whose boundaries widen with the requests that it is shown; -1 stands for a value that is not known.
 * Unless a subclass knows better, each bar runs from zero to its request's `_value`.
 */
export class NetworkBaseCalculator implements Calculator {
  /** Pixels; tells the ruler to leave room for the column's title. */
  readonly paddingLeft = 0;
  private _minimum = Number.NaN;
  private _maximum = Number.NaN;
  private _workingArea = 0;

  setDisplayWindow(width: number): void {
    this._workingArea = width;
  }

  computePosition(time: number): number {
    return (this._percentageOf(time) / 100) * this._workingArea;
  }

  minimumBoundary(): number {
    return this._minimum;
  }

  maximumBoundary(): number {
    return this._maximum;
  }

  zeroTime(): number {
    return this._minimum;
  }

  boundarySpan(): number {
    return this._maximum - this._minimum;
  }

  reset(): void {
    this._minimum = Number.NaN;
    this._maximum = Number.NaN;
  }

  /** Makes room for the request. True when that has changed the scale, so that all bars have to be drawn again. */
  updateBoundaries(request: NetworkRequest): boolean {
    this._minimum = 0;
    return this._widenMaximum(this._value(request));
  }

  computeBarGraphPercentages(request: NetworkRequest): BarPercentages {
    return { start: 0, middle: 0, end: this._percentageOf(this._value(request)) };
  }

  computeBarGraphLabels(request: NetworkRequest): BarLabels {
    const label = this.formatTime(this._value(request));
    return { left: label, right: label, tooltip: label };
  }

  formatTime(value: number): string {
    return String(value);
  }

  protected _value(_request: NetworkRequest): number {
    return 0;
  }

  protected _widenMinimum(time: number): boolean {
    // Also true while there is no minimum.
    if (time === -1 || this._minimum <= time) return false;
    this._minimum = time;
    return true;
  }

  protected _widenMaximum(time: number): boolean {
    if (time === -1 || this._maximum >= time) return false;
    this._maximum = time;
    return true;
  }

  /** 0 as long as all that is known happened at one moment. */
  protected _percentageOf(time: number): number {
    const span = this.boundarySpan();
    return span > 0 ? ((time - this._minimum) / span) * 100 : 0;
  }
}

/** The scale of the waterfall; times are seconds. */
export abstract class NetworkTimeCalculator extends NetworkBaseCalculator {
  /** Whether every bar starts at the left edge, so that lengths compare and points in time mean nothing. */
  constructor(readonly startAtZero: boolean) {
    super();
  }

  protected abstract _lowerBound(request: NetworkRequest): number;
  protected abstract _upperBound(request: NetworkRequest): number;

  override updateBoundaries(request: NetworkRequest): boolean {
    const hasLower = this._widenMinimum(this._lowerBound(request));
    return this._widenMaximum(this._upperBound(request)) || hasLower;
  }

  /** For events of the page, such as its load. */
  updateBoundariesForEventTime(eventTime: number): boolean {
    return !this.startAtZero && this._widenMaximum(eventTime);
  }

  computePercentageFromEventTime(eventTime: number): number {
    return eventTime === -1 || this.startAtZero ? 0 : this._percentageOf(eventTime);
  }

  /** A bar that has not ended runs to the right edge. */
  override computeBarGraphPercentages(request: NetworkRequest): BarPercentages {
    const { startTime, responseReceivedTime, endTime } = request;
    return {
      start: startTime === -1 ? 0 : this._percentageOf(startTime),
      middle: responseReceivedTime === -1 ? 100 : this._percentageOf(responseReceivedTime),
      end: endTime === -1 ? 100 : this._percentageOf(endTime),
    };
  }

  /** No tooltip for requests with detailed timing: they have a popover. */
  override computeBarGraphLabels(request: NetworkRequest): BarLabels {
    const { responseReceivedTime, endTime, latency, duration } = request;
    const hasEnd = responseReceivedTime !== -1 && endTime !== -1;
    const right = hasEnd ? this.formatTime(endTime - responseReceivedTime) : '';
    const left = latency > 0 ? this.formatTime(latency) : right;
    if (request.timing) return { left, right };

    let tooltip: string | undefined;
    if (latency > 0 && right) {
      const total = this.formatTime(duration);
      tooltip = UIString('%s latency, %s download (%s total)', left, right, total);
    } else if (latency > 0) {
      tooltip = UIString('%s latency', left);
    } else if (right) {
      tooltip = UIString('%s download', right);
    }
    if (!request.finished) tooltip = tooltip ? UIString('Pending, %s', tooltip) : UIString('Pending');
    if (request.cached) tooltip = tooltip ? UIString('%s (from cache)', tooltip) : UIString('(from cache)');
    return { left, right, tooltip };
  }

  override formatTime(seconds: number, step?: number): string {
    return step === undefined ? secondsToString(seconds) : secondsToStringByStep(seconds, step);
  }
}

/** One time axis, from the earliest start to the latest end. */
export class NetworkTransferTimeCalculator extends NetworkTimeCalculator {
  constructor() {
    super(false);
  }

  protected override _lowerBound(request: NetworkRequest): number {
    return request.startTime;
  }

  protected override _upperBound(request: NetworkRequest): number {
    return request.endTime;
  }
}

/** Bars as long as the requests took, side by side at the left edge. */
export class NetworkTransferDurationCalculator extends NetworkTimeCalculator {
  constructor() {
    super(true);
  }

  protected override _lowerBound(): number {
    return 0;
  }

  /** What has not ended would stretch the scale further and further. */
  protected override _upperBound({ finished, duration }: NetworkRequest): number {
    return finished ? duration : -1;
  }

  /** Until it has ended, a bar is as long as the exchange has lasted, or as the scale is. */
  override computeBarGraphPercentages({ finished, latency, duration }: NetworkRequest): BarPercentages {
    const hasScale = this.boundarySpan() > 0;
    const length = this._percentageOf(Math.max(duration, latency, 0));
    const end = finished ? length : hasScale ? Math.min(length, 100) : 100;
    return { start: 0, middle: latency < 0 ? end : this._percentageOf(latency), end };
  }
}
