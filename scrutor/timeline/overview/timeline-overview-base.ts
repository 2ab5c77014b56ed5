import './timeline-overview.css';
import { createChild } from '../../foundation/page/elements.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { View } from '../../ui/view/view.ts';
import type { TimelineModel } from '../model/timeline-model.ts';

/** In seconds, on the model's scale. An infinite end is the end of the recording, however far that grows. */
export interface WindowTimes {
  startTime: number;
  endTime: number;
}

/** Fractions of the overview's width. */
export interface WindowBoundaries {
  left: number;
  right: number;
}

/**
 * One way to draw the whole recording in small, and to tell which time lies where in that picture. Controls draw
 * in the screen's pixels.
 */
export abstract class TimelineOverviewBase extends View {
  /** Whether the picture runs evenly with time. A ruler over any other would not tell the truth. */
  readonly hasTimeAxis: boolean = true;
  protected readonly _canvas = createChild(this.element, 'canvas', 'fill');
  protected readonly _context = this._canvas.getContext('2d')!;

  constructor(protected readonly _model: TimelineModel) {
    super();
    this.element.classList.add('timeline-overview-control', 'fill');
  }

  abstract update(): void;

  /** Forgets what the control has collected. */
  reset(): void {}

  windowTimes(windowLeft: number, windowRight: number): WindowTimes {
    // A wheel turned over an empty strip must not shut out the records to come.
    if (!this._model.records.length) return { startTime: 0, endTime: Infinity };
    const minimum = this._model.minimumRecordTime();
    const span = this._timeSpan();
    return { startTime: minimum + span * windowLeft, endTime: minimum + span * windowRight };
  }

  /** A start of 0 is the start of the recording. */
  windowBoundaries(startTime: number, endTime: number): WindowBoundaries {
    const minimum = this._model.minimumRecordTime();
    const span = this._timeSpan();
    if (span <= 0) return { left: 0, right: 1 };
    return {
      left: startTime ? Math.min((startTime - minimum) / span, 1) : 0,
      right: endTime < Infinity ? (endTime - minimum) / span : 1,
    };
  }

  /** Also clears it. */
  resetCanvas(): void {
    fitCanvas(this._canvas, this.element);
  }

  /** In seconds; 0 without records. */
  protected _timeSpan(): number {
    return this._model.maximumRecordTime() - this._model.minimumRecordTime();
  }
}
