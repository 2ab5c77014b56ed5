import { bisect } from '../../foundation/lists.ts';
import type { ColorGenerator } from './color-generator.ts';

/**
 * The bars of a chart, by entry number. Entries are numbered by their start, and those of one level do not
 * overlap. Times are in ms from the start of the profile.
 */
export interface FlameChartTimelineData {
  /** Above every entry's level. */
  maxStackDepth: number;
  /** Above 0. */
  totalTime: number;
  entryOffsets: Float32Array;
  entryTotalTimes: Float32Array;
  /** 0 is the outermost. */
  entryLevels: Uint16Array;
  titleOf(entry: number): string;
  /** 1 for a label in bold. */
  entryDeoptFlags: Uint8Array;
  /** The index of the entry's colour pair. */
  entryColors: Uint32Array;
  /** The entries of each level in ascending order. */
  entriesByLevel: Uint32Array[];
}

/** By halving. -1 where there is none. */
export function entryAt(
  { entriesByLevel, entryOffsets, entryTotalTimes }: FlameChartTimelineData,
  time: number,
  level: number,
): number {
  const entries = entriesByLevel[level] ?? new Uint32Array();
  const startedCount = bisect(entries, entry => entryOffsets[entry] <= time);
  if (!startedCount) return -1;
  const entry = entries[startedCount - 1];
  return time < entryOffsets[entry] + entryTotalTimes[entry] ? entry : -1;
}

export interface FlameChartEntryInfoRow {
  title: string;
  text: string;
}

export interface FlameChartDataProvider<Entry> {
  /** Asked at every redraw and every move of the pointer. Null while there is nothing to show. */
  timelineData(colorGenerator: ColorGenerator): FlameChartTimelineData | null;
  /** Null for no box, as for the index -1. */
  prepareHighlightedEntryInfo(entryIndex: number): FlameChartEntryInfoRow[] | null;
  /** Whether a click leads anywhere; it decides the cursor. */
  canJumpToEntry(entryIndex: number): boolean;
  /** What "EntrySelected" carries. */
  entryData(entryIndex: number): Entry;
}
