import { aggregateTimeByCategory, type TimeByCategory } from '../model/categories.ts';
import type { TimelineRecord } from './timeline-record.ts';

/** What a glued record adds to each of its ancestors. Times are in seconds. */
interface Times {
  cpuTime: number;
  lastChildEndTime: number;
  aggregatedStats: TimeByCategory;
}

/**
 * Brings the times of glued records to their ancestors, which were summed up long ago. It does so for many at once:
 * each frame of an animation is glued below the one before, so a walk for each would grow with the square of their
 * number.
 */
export class GluedTimes {
  /** What a record and its ancestors have yet to get. With a record, all its ancestors have an entry. */
  private readonly _owed = new Map<TimelineRecord, Times>();

  /** For a glued record that has its own times. */
  add(glued: TimelineRecord): void {
    for (let ancestor = glued.parent; ancestor && !this._owed.has(ancestor); ancestor = ancestor.parent)
      this._owed.set(ancestor, { cpuTime: 0, lastChildEndTime: -Infinity, aggregatedStats: {} });
    this._oweToParentOf(glued, glued);
  }

  /** Afterwards the record and all below it have their times. The root takes none. */
  settle(top: TimelineRecord): void {
    if (!this._owed.has(top)) return;
    const parentsFirst = [top];
    for (const record of parentsFirst)
      for (const child of record.children) if (this._owed.has(child)) parentsFirst.push(child);

    for (const record of parentsFirst.reverse()) {
      const times = this._owed.get(record)!;
      this._owed.delete(record);
      if (!record.parent) continue;
      grow(record, times);
      this._oweToParentOf(record, times);
    }
  }

  private _oweToParentOf({ parent }: TimelineRecord, times: Times): void {
    const owed = parent && this._owed.get(parent);
    if (owed) grow(owed, times);
  }
}

function grow(total: Times, { cpuTime, lastChildEndTime, aggregatedStats }: Times): void {
  total.cpuTime += cpuTime;
  total.lastChildEndTime = Math.max(total.lastChildEndTime, lastChildEndTime);
  aggregateTimeByCategory(total.aggregatedStats, aggregatedStats);
}
