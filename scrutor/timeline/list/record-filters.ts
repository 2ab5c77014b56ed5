import { RecordType } from '../model/timeline-event.ts';
import type { RecordFilter } from '../presentation/presentation-model.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import { TimelineRecordListRow } from './record-rows.ts';

/** Accepts what overlaps or touches the window, itself or through a descendant. Times are seconds. */
export class TimelineWindowFilter implements RecordFilter {
  private _windowStartTime = 0;
  private _windowEndTime = Number.POSITIVE_INFINITY;

  setWindowTimes(windowStartTime: number, windowEndTime: number): void {
    this._windowStartTime = windowStartTime;
    this._windowEndTime = windowEndTime;
  }

  accept(record: TimelineRecord): boolean {
    return record.lastChildEndTime >= this._windowStartTime && record.startTime <= this._windowEndTime;
  }
}

/** The start of a frame is never a row. */
export class TimelineCategoryFilter implements RecordFilter {
  accept(record: TimelineRecord): boolean {
    return !record.category.hidden && record.type !== RecordType.BeginFrame;
  }
}

/** A record lasts until its last descendant ends. */
export class TimelineIsLongFilter implements RecordFilter {
  private _minimumRecordDuration = 0;

  /** In seconds; 0 for no minimum. */
  setMinimumRecordDuration(value: number): void {
    this._minimumRecordDuration = value;
  }

  accept(record: TimelineRecord): boolean {
    const minimum = this._minimumRecordDuration;
    return !minimum || record.lastChildEndTime - record.startTime >= minimum;
  }
}

export class TimelineSearchFilter implements RecordFilter {
  constructor(private readonly _regExp: RegExp) {}

  accept(record: TimelineRecord): boolean {
    return TimelineRecordListRow.testContentMatching(record, this._regExp);
  }
}
