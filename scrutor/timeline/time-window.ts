import { VelsorObject } from '../foundation/velsor-object.ts';
import { TimelineWindowFilter } from './list/record-filters.ts';
import type { TimelineModel } from './model/timeline-model.ts';
import type { TimelineOverviewBase } from './overview/timeline-overview-base.ts';
import type { TimelineOverviewPane } from './overview/timeline-overview-pane.ts';

/**
 * The stretch of the recording that is looked at, in seconds. Keeps the filter of the list and the window on
 * the overview in step. Until a stretch is chosen it is the whole recording, however that grows.
 */
export class TimeWindow extends VelsorObject<{ MovedByUser: undefined }> {
  readonly filter = new TimelineWindowFilter();
  /** 0 for "from the first record". */
  private _start = 0;
  private _end = Number.POSITIVE_INFINITY;
  private _isChosen = false;

  /** The overview's control, which is that of the mode, converts between times and places on it. */
  constructor(
    private readonly _model: TimelineModel,
    private readonly _overviewPane: TimelineOverviewPane,
    private readonly _overviewControl: () => TimelineOverviewBase,
  ) {
    super();
    _overviewPane.addEventListener('Updated', this.updateOverview, this);
    _overviewPane.addEventListener('WindowChanged', () => {
      const times = _overviewControl().windowTimes(_overviewPane.windowLeft(), _overviewPane.windowRight());
      this.choose(times.startTime, times.endTime);
      this.dispatchEventToListeners('MovedByUser');
    });
  }

  /** -1 without records. */
  get startTime(): number {
    return this._start || this._model.minimumRecordTime();
  }

  /** -1 without records. */
  get endTime(): number {
    return Number.isFinite(this._end) ? this._end : this._model.maximumRecordTime();
  }

  endsAfter(time: number): boolean {
    return time < this._end;
  }

  /** For the user: such a window stays until the user chooses another, or the records go. */
  choose(start: number, end: number): void {
    this.setTimes(start, end);
    this._isChosen = true;
  }

  /** Opens any other window to the whole recording. True when that has made a difference. */
  openUnlessChosen(): boolean {
    if (this._isChosen || this._end === Number.POSITIVE_INFINITY) return false;
    this.reset();
    return true;
  }

  setTimes(start: number, end: number): void {
    this._isChosen = false;
    this._start = start;
    this._end = end;
    this.filter.setWindowTimes(start, end);
  }

  reset(): void {
    this.setTimes(0, Number.POSITIVE_INFINITY);
  }

  /** The same times lie elsewhere on the overview when the recording has grown, and in another mode. */
  updateOverview(): void {
    const { left, right } = this._overviewControl().windowBoundaries(this._start, this._end);
    this._overviewPane.setWindow(left, right);
  }
}
