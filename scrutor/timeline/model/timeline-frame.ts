import { aggregateTimeByCategory, type TimeByCategory } from './categories.ts';

/** From one start of a frame to the next on the same thread. Times are in seconds. */
export class TimelineFrame {
  /** Set when the frame is closed; nobody sees it before. */
  endTime: number;
  duration = 0;
  /** How long the main thread was busy. */
  cpuTime = 0;
  /** "other" is the time of tasks that no record inside them accounts for. */
  readonly timeByCategory: TimeByCategory = {};
  /** Of a background frame: the `id` of the main thread's frame that it has shown. */
  mainThreadFrameId: string | undefined;

  constructor(
    readonly startTime: number,
    /** From the start of the recording. */
    readonly startTimeOffset: number,
    readonly isBackground: boolean,
    readonly id?: string,
  ) {
    this.endTime = startTime;
  }
}

/** Sums up one frame or more. Times are in seconds, offsets from the start of the recording. */
export class FrameStatistics {
  readonly frameCount: number;
  readonly minDuration: number = Infinity;
  readonly maxDuration: number = 0;
  readonly average: number;
  readonly stddev: number;
  readonly timeByCategory: TimeByCategory = {};
  readonly startOffset: number;
  readonly endOffset: number;

  constructor(frames: readonly TimelineFrame[]) {
    let sum = 0;
    let sumOfSquares = 0;
    for (const { duration, timeByCategory } of frames) {
      sum += duration;
      sumOfSquares += duration * duration;
      this.minDuration = Math.min(this.minDuration, duration);
      this.maxDuration = Math.max(this.maxDuration, duration);
      aggregateTimeByCategory(this.timeByCategory, timeByCategory);
    }
    const last = frames[frames.length - 1];
    this.frameCount = frames.length;
    this.average = sum / frames.length;
    // For equal frames rounding may leave the difference just below 0.
    this.stddev = Math.sqrt(Math.max(0, sumOfSquares / frames.length - this.average * this.average));
    this.startOffset = frames[0].startTimeOffset;
    this.endOffset = last.startTimeOffset + last.duration;
  }
}
