/** Of one level, in px. */
export const barHeight = 15;
/** Between the canvas's left edge and the window's, in px. */
export const paddingLeft = 15;

/** Where times lie on the main pane's canvas, for one window and one size. */
export class ChartScale {
  /** The width that the whole profile would take at this zoom. */
  readonly totalPixels: number;
  readonly timeToPixel: number;
  /** Where the profile starts; far to the left of the canvas, as a rule. */
  readonly origin: number;
  readonly timeLeft: number;
  readonly timeRight: number;

  /**
   * The window's edges are fractions of the total time. `bottom` is where level 0 ends: below the canvas when the
   * chart was moved down.
   */
  constructor(
    totalTime: number,
    windowLeft: number,
    windowRight: number,
    readonly width: number,
    readonly height: number,
    readonly bottom: number,
  ) {
    this.totalPixels = Math.floor((width - paddingLeft) / (windowRight - windowLeft));
    this.timeToPixel = this.totalPixels / totalTime;
    this.origin = paddingLeft - Math.floor(this.totalPixels * windowLeft);
    this.timeLeft = windowLeft * totalTime;
    this.timeRight = windowRight * totalTime;
  }

  timeAt(x: number): number {
    return (x - this.origin) / this.timeToPixel;
  }

  levelAt(y: number): number {
    return Math.floor((this.bottom - y) / barHeight);
  }

  topOf(level: number): number {
    return this.bottom - (level + 1) * barHeight;
  }
}
