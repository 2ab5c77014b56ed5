import './tracking-overview-grid.css';
import { createChild } from '../../foundation/page/elements.ts';
import { OverviewGrid, wholeTimeCalculator } from '../../grids/time/overview-grid.ts';
import { View } from '../../ui/view/view.ts';
import type { HeapProfileHeader, HeapProfileType } from '../heap-profile-header.ts';
import { AllocationChart } from './allocation-chart.ts';
import { durationOf, type HeapTrackingSamples, type IdsRange, idsRangeOf } from './tracking-samples.ts';

interface Events {
  /** The window has moved, or the recording has gone on. Not before that has its first id. */
  IdsRangeChanged: IdsRange;
}

/** Requests for a redraw, or for a new range, that come within this time, in ms, share one. */
const updateDelay = 10;

/** The strip above the summary of a recording: what was allocated when, under a window that selects objects. */
export class HeapTrackingOverviewGrid extends View<Events> {
  static readonly IdsRangeChanged = 'IdsRangeChanged';

  private readonly _overviewContainer = createChild(this.element, 'div', 'overview-container');
  private readonly _overviewGrid = new OverviewGrid('heap-recording');
  private readonly _chart: AllocationChart;
  private readonly _profileSamples: HeapTrackingSamples;
  private readonly _profileType: HeapProfileType;
  /** The length of the time axis that the window's edges are fractions of. */
  private _windowTime: number;
  private _updateTimer: number | undefined;
  private _rangeTimer: number | undefined;

  /** The header has to have samples. The strip follows them while it is being recorded. */
  constructor(header: HeapProfileHeader) {
    super();
    this.element.id = 'heap-recording-view';
    const box = createChild(this._overviewContainer, 'div', 'heap-recording-overview-box');
    this._chart = new AllocationChart(createChild(box, 'canvas', 'heap-recording-overview-canvas'));
    this._overviewGrid.element.classList.add('fill');
    this._overviewContainer.append(this._overviewGrid.element);
    this._overviewGrid.addEventListener('WindowChanged', this._scheduleRange, this);

    this._profileSamples = header._profileSamples!;
    this._profileType = header.profileType();
    if (header === this._profileType.profileBeingRecorded()) {
      this._profileType.addEventListener('HeapStatsUpdate', this._samplesChanged, this);
      this._profileType.addEventListener('TrackingStopped', this._stopFollowing, this);
    }
    const { totalTime } = this._profileSamples;
    this._windowTime = totalTime;
    this._overviewGrid.setWindow(0, (durationOf(this._profileSamples) ?? totalTime) / totalTime);
  }

  override onResize(): void {
    this._scheduleUpdate();
  }

  /** A strip that is hidden has no size: whoever shows it calls this. */
  update(): void {
    clearTimeout(this._updateTimer);
    this._updateTimer = undefined;
    if (!this.isShowing()) return;
    const { clientWidth } = this._overviewContainer;
    this._overviewGrid.updateDividers(wholeTimeCalculator(this._profileSamples.totalTime, clientWidth));
    if (!this._chart.draw(this._profileSamples)) this._scheduleUpdate();
  }

  /** The window goes over the whole recording again. */
  selectAll(): void {
    this._overviewGrid.setWindow(0, 1);
  }

  dispose(): void {
    this._stopFollowing();
    clearTimeout(this._rangeTimer);
  }

  private _stopFollowing(): void {
    this._profileType.removeEventListener('HeapStatsUpdate', this._samplesChanged, this);
    this._profileType.removeEventListener('TrackingStopped', this._stopFollowing, this);
  }

  private _samplesChanged(): void {
    const { totalTime } = this._profileSamples;
    if (totalTime !== this._windowTime) this._keepWindowTimes(this._windowTime / totalTime);
    this._windowTime = totalTime;
    this._scheduleUpdate();
    this._scheduleRange();
  }

  /** An edge at the end of the strip stays there: it leaves the end open. */
  private _keepWindowTimes(scale: number): void {
    const { windowLeft, windowRight } = this._overviewGrid;
    this._overviewGrid.setWindow(windowLeft * scale, windowRight === 1 ? 1 : windowRight * scale);
  }

  private _scheduleUpdate(): void {
    this._updateTimer ??= window.setTimeout(() => this.update(), updateDelay);
  }

  private _scheduleRange(): void {
    this._rangeTimer ??= window.setTimeout(() => this._updateGrid(), updateDelay);
  }

  private _updateGrid(): void {
    this._rangeTimer = undefined;
    const { windowLeft, windowRight } = this._overviewGrid;
    const range = idsRangeOf(this._profileSamples, windowLeft, windowRight);
    if (range) this.dispatchEventToListeners(HeapTrackingOverviewGrid.IdsRangeChanged, range);
  }
}
