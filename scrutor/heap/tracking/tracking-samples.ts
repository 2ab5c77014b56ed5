import type { IntervalSize } from '../model/heap-profiler-dispatcher.ts';

/**
 * What is known of a recording of allocations, by the index of its intervals. The first holds the objects that were
 * there before. The lists may have gaps: an interval can have a size before it has an id and a time, or never get
 * them.
 */
export interface HeapTrackingSamples {
  /** Of the interval's objects that are still alive, in bytes. */
  sizes: (number | undefined)[];
  /** The most that this ever was. */
  max: (number | undefined)[];
  /** The last object id that had been given when the interval was closed. */
  ids: (number | undefined)[];
  /** When that was, in ms on the backend's clock. */
  timestamps: (number | undefined)[];
  /** The length of the time axis, in ms. It doubles until the recording fits, which may have slept for hours. */
  totalTime: number;
}

/** The objects with minId < id ≤ maxId, and what is alive of them. */
export interface IdsRange {
  minId: number;
  maxId: number;
  size: number;
}

/** An index further ahead than this is malformed: every redraw would have to walk the gap. */
const maxGap = 10_000;

export function createSamples(): HeapTrackingSamples {
  return { sizes: [], max: [], ids: [], timestamps: [], totalTime: 30_000 };
}

export function updateSizes(samples: HeapTrackingSamples, sizes: IntervalSize[]): void {
  for (const { index, size } of sizes) {
    if (index > samples.max.length + maxGap) continue;
    samples.sizes[index] = size;
    samples.max[index] = Math.max(samples.max[index] ?? 0, size);
  }
}

export function closeInterval(
  samples: HeapTrackingSamples,
  lastSeenObjectId: number,
  timestamp: number,
): void {
  const index = Math.max(samples.ids.length, samples.max.length - 1);
  samples.ids[index] = lastSeenObjectId;
  samples.timestamps[index] = timestamp;
  samples.sizes[index] ??= 0;
  samples.max[index] ??= 0;
  while (samples.totalTime < durationOf(samples)!) samples.totalTime *= 2;
}

/** None until an interval has been closed. */
export function startTimeOf({ timestamps }: HeapTrackingSamples): number | undefined {
  return timestamps.find(time => time !== undefined);
}

export function durationOf(samples: HeapTrackingSamples): number | undefined {
  const start = startTimeOf(samples);
  return start === undefined ? undefined : samples.timestamps.at(-1)! - start;
}

/** Whether nothing of the recording lies outside the range. */
export function isWholeRecording({ ids }: HeapTrackingSamples, { minId, maxId }: IdsRange): boolean {
  return minId === 0 && maxId >= ids.at(-1)!;
}

/** The intervals that were closed within a window, whose edges are fractions of the time axis. */
export function idsRangeOf(samples: HeapTrackingSamples, left: number, right: number): IdsRange | undefined {
  const start = startTimeOf(samples);
  if (start === undefined) return undefined;
  const { timestamps, ids, sizes, totalTime } = samples;
  const range = { minId: 0, maxId: ids.at(-1)! + 1, size: 0 };
  for (const [index, time] of timestamps.entries()) {
    if (!time) continue;
    if (time > start + totalTime * right) break;
    range.maxId = ids[index]!;
    if (time < start + totalTime * left) range.minId = range.maxId;
    else range.size += sizes[index]!;
  }
  return range;
}
