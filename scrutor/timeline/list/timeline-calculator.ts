import { secondsToStringByStep } from '../../foundation/text/numbers.ts';
import { type Calculator, sliceTime } from '../../grids/time/timeline-grid.ts';
import type { TimelineModel } from '../model/timeline-model.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';

/** In percent of the window. */
export interface BarPercentages {
  start: number;
  /** Of the record's own time, as if that came first. */
  end: number;
  endWithChildren: number;
  cpuWidth: number;
}

/** In px. A record's three bars begin at the same place. */
export interface BarPosition {
  left: number;
  width: number;
  widthWithChildren: number;
  cpuWidth: number;
}

/**
 * Spreads the time window, in seconds, over the width of the bars' column. Without a span or a width
 * everything lies at the left edge.
 */
export class TimelineCalculator implements Calculator {
  /** The least width of a bar, in px. The axis ends that far from the right edge, so that the last one shows. */
  static readonly _minWidth = 5;

  paddingLeft = 0;
  private _minimumBoundary = -1;
  private _maximumBoundary = -1;
  private _clientWidth = 0;
  private _workingArea = 0;

  constructor(private readonly _model: Pick<TimelineModel, 'minimumRecordTime'>) {}

  setWindow(minimumBoundary: number, maximumBoundary: number): void {
    this._minimumBoundary = minimumBoundary;
    this._maximumBoundary = maximumBoundary;
  }

  setDisplayWindow(paddingLeft: number, clientWidth: number): void {
    this.paddingLeft = paddingLeft;
    this._clientWidth = clientWidth;
    this._workingArea = Math.max(0, clientWidth - TimelineCalculator._minWidth - paddingLeft);
  }

  /** Whether different times have different places. */
  hasScale(): boolean {
    return this.boundarySpan() > 0 && this._workingArea > 0;
  }

  computePosition(time: number): number {
    return this._share(time - this._minimumBoundary) * this._workingArea + this.paddingLeft;
  }

  /** The inverse of `computePosition`, where there is a scale. */
  timeAt(position: number): number {
    return ((position - this.paddingLeft) / this._workingArea) * this.boundarySpan() + this._minimumBoundary;
  }

  computeBarGraphPercentages(record: TimelineRecord): BarPercentages {
    const percentAt = (time: number) => this._share(time - this._minimumBoundary) * 100;
    const start = percentAt(record.startTime);
    const endWithChildren = percentAt(record.lastChildEndTime);
    return {
      start,
      end: record.coalesced ? endWithChildren : percentAt(record.startTime + record.selfTime),
      endWithChildren,
      cpuWidth: record.coalesced ? endWithChildren - start : this._share(record.cpuTime) * 100,
    };
  }

  computeBarGraphWindowPosition(record: TimelineRecord): BarPosition {
    const { start, end, endWithChildren, cpuWidth } = this.computeBarGraphPercentages(record);
    const pixels = (percent: number) => (percent / 100) * this._workingArea;
    const width = pixels(end - start);
    // The bars behind one that was widened grow with it, or it would cover them.
    const widening = Math.max(0, TimelineCalculator._minWidth - width);
    return {
      left: this.computePosition(record.startTime),
      width: width + widening,
      widthWithChildren: pixels(endWithChildren - start) + (endWithChildren > end ? 2 : 1) * widening,
      cpuWidth: pixels(cpuWidth) + widening,
    };
  }

  /** Takes a time since the start of the window, and tells it as one since the first record. */
  formatTime(value: number, step: number): string {
    return secondsToStringByStep(value + this._minimumBoundary - this.zeroTime(), step);
  }

  /** A time since the first record, in at least as many digits as the ruler has, also while frames take its place. */
  formatOffset(offset: number): string {
    return secondsToStringByStep(offset, sliceTime(this._clientWidth / this.boundarySpan()), true);
  }

  minimumBoundary(): number {
    return this._minimumBoundary;
  }

  maximumBoundary(): number {
    return this._maximumBoundary;
  }

  zeroTime(): number {
    return this._model.minimumRecordTime();
  }

  boundarySpan(): number {
    return this._maximumBoundary - this._minimumBoundary;
  }

  private _share(duration: number): number {
    const span = this.boundarySpan();
    return span > 0 ? duration / span : 0;
  }
}
