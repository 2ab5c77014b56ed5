/*
 * Turns times in seconds into fractions of the recorded span, and those into pixels or percentages
 * for the grid. Both windows come first: the time window feeds `_fractionOf`, on which positions
 * and percentages rest, and the display window gives the pixels that `computePosition` spreads
 * them over.
 */
import { secondsToStringByStep } from '../../foundation/text/numbers.ts';
import type { Calculator } from '../../grids/time/timeline-grid.ts';
import { endTimeInSeconds, startTimeInSeconds, type TimelineEvent } from '../model/timeline-event.ts';

/** Spreads the whole recording over the overview. Times are seconds; a boundary that is not set is not a number. */
export class TimelineOverviewCalculator implements Calculator {
  paddingLeft = 0;
  private _minimumBoundary = Number.NaN;
  private _maximumBoundary = Number.NaN;
  private _workingArea = 0;

  /** The negative times of an empty model set no boundary. */
  setWindow(minimum = -1, maximum = -1): void {
    // Zero is a valid boundary. A negative time becomes NaN, which then runs through the span and
    // whatever is computed from it.
    this._minimumBoundary = minimum >= 0 ? minimum : Number.NaN;
    this._maximumBoundary = maximum >= 0 ? maximum : Number.NaN;
  }

  setDisplayWindow(paddingLeft: number, clientWidth: number): void {
    this.paddingLeft = paddingLeft;
    this._workingArea = clientWidth - paddingLeft;
  }

  reset(): void {
    this.setWindow();
  }

  computePosition(time: number): number {
    return this._fractionOf(time) * this._workingArea + this.paddingLeft;
  }

  computeBarGraphPercentages(record: TimelineEvent): { start: number; end: number } {
    return {
      start: this._fractionOf(startTimeInSeconds(record)) * 100,
      end: this._fractionOf(endTimeInSeconds(record)) * 100,
    };
  }

  formatTime(value: number, step: number): string {
    return secondsToStringByStep(value, step);
  }

  minimumBoundary(): number {
    return this._minimumBoundary;
  }

  zeroTime(): number {
    return this._minimumBoundary;
  }

  maximumBoundary(): number {
    return this._maximumBoundary;
  }

  boundarySpan(): number {
    return this._maximumBoundary - this._minimumBoundary;
  }

  private _fractionOf(time: number): number {
    // Between boundaries 1 and 3, a time of 1.5 gives 0.25. Times outside are not clamped, and
    // equal boundaries divide by zero, which gives NaN or an infinity.
    return (time - this._minimumBoundary) / this.boundarySpan();
  }
}
