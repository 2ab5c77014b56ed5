/*
 * Sorts entry numbers into one list per level when built, then answers each query with a binary
 * search in a single list.
 */
import { bisect } from '../../foundation/lists.ts';
import type { FlameChartTimelineData } from './flame-chart-data.ts';

/** Finds the bar at a point by halving the entries of its level. */
export class EntryFinder {
  private readonly _entriesByLevel: number[][];

  constructor(readonly data: FlameChartTimelineData) {
    this._entriesByLevel = Array.from({ length: data.maxStackDepth }, () => []);
    const { entryLevels } = data;
    // Ascending order keeps each list sorted by start, as the halving needs.
    for (let entry = 0; entry < entryLevels.length; entry++)
      this._entriesByLevel[entryLevels[entry]].push(entry);
  }

  /** -1 where there is none. */
  entryAt(time: number, level: number): number {
    const { entryOffsets, entryTotalTimes } = this.data;
    const entries = this._entriesByLevel[level] ?? [];
    const startedCount = bisect(entries, entry => entryOffsets[entry] <= time);
    if (!startedCount) return -1;
    const entry = entries[startedCount - 1];
    // The end is exclusive, so a gap after the last started bar gives -1.
    return time < entryOffsets[entry] + entryTotalTimes[entry] ? entry : -1;
  }
}
