import type { TimelineCategory } from '../model/categories.ts';
import { categoryForRecord } from '../model/record-styles.ts';
import {
  endTimeInSeconds,
  forAllRecords,
  RecordType,
  startTimeInSeconds,
  type TimelineEvent,
} from '../model/timeline-event.ts';

/** Its ends are columns of the screen's pixels. */
export interface EventBar {
  start: number;
  end: number;
  category: TimelineCategory;
}

/** A record that begins this many columns behind a bar of its category, or fewer, joins it. */
const joiningGap = 2;

/**
 * The bars of the records and all their descendants, in the order of drawing: what lies inside another bar comes
 * after it. No two of one category share a column, so their number is bounded by the width.
 */
export function eventBars(
  records: readonly TimelineEvent[],
  startTime: number,
  span: number,
  width: number,
): EventBar[] {
  const scale = width / span;
  const closed = new ClosedBars(width);
  const openBars: (EventBar | undefined)[] = [];

  forAllRecords(records, record => {
    const category = categoryForRecord(record);
    const strip = category.overviewStripGroupIndex;
    if (strip < 0 || record.type === RecordType.BeginFrame) return;
    const start = Math.floor((startTimeInSeconds(record) - startTime) * scale);
    const end = Math.ceil((endTimeInSeconds(record) - startTime) * scale);
    const open = openBars[strip];
    // Records of other threads come out of order: one that lies before the bar is no part of it.
    if (open?.category === category && start >= open.start && start <= open.end + joiningGap) {
      open.end = Math.max(open.end, end);
      return;
    }
    if (open) closed.add(open);
    openBars[strip] = { start, end, category };
  });
  for (const open of openBars) if (open) closed.add(open);
  return closed.merged().sort((a, b) => a.start - b.start || b.end - a.end);
}

/** Two categories that take turns in one strip close a bar with every record. This keeps one for each column. */
class ClosedBars {
  /** For each column the end of the longest bar that starts there; -1 where none does. */
  private readonly _ends = new Map<TimelineCategory, Int32Array>();

  constructor(private readonly _width: number) {}

  add({ start, end, category }: EventBar): void {
    if (end < 0 || start > this._width) return;
    let ends = this._ends.get(category);
    if (!ends) {
      ends = new Int32Array(this._width + 1).fill(-1);
      this._ends.set(category, ends);
    }
    const column = Math.max(start, 0);
    ends[column] = Math.max(ends[column], column, Math.min(end, this._width));
  }

  /** Bars of one category that touch become one. */
  merged(): EventBar[] {
    const bars: EventBar[] = [];
    for (const [category, ends] of this._ends) {
      let last: EventBar | undefined;
      for (const [start, end] of ends.entries()) {
        if (end < 0) continue;
        if (last && start <= last.end) {
          last.end = Math.max(last.end, end);
          continue;
        }
        last = { start, end, category };
        bars.push(last);
      }
    }
    return bars;
  }
}
