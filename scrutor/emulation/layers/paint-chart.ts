import { constrain } from '../../foundation/text/numbers.ts';
import type { PaintProfile } from './model/layer-snapshot.ts';

/** Lengths in the page's px. */
const barPaddingWidth = 4;
const leastOuterBarWidth = 4;
const barGap = 1;
const minBarHeight = 1;
const headroom = 4;

const barColor = 'rgba(110, 180, 110, 0.7)';

/** The times of a snapshot's paint commands as bars that fill a width. Where they are too many, several share a bar. */
export class PaintChart {
  /** For each bar, the mean time of its commands over all profiles. None when not even one fits. */
  readonly barTimes: number[] = [];
  private readonly _commandCount: number;
  private readonly _samplesPerBar: number;
  /** From one bar's left edge to the next. This and all below are pixels of the canvas. */
  private readonly _outerBarWidth: number;
  private readonly _innerBarWidth: number;
  private readonly _barPaddingWidth = Math.round(barPaddingWidth * devicePixelRatio);

  constructor(
    profiles: PaintProfile[],
    private readonly _canvasWidth: number,
  ) {
    const room = _canvasWidth - 2 * this._barPaddingWidth;
    const barsThatFit = Math.floor(room / Math.round(leastOuterBarWidth * devicePixelRatio));
    this._commandCount = barsThatFit > 0 ? (profiles[0]?.length ?? 0) : 0;
    this._samplesPerBar = Math.ceil(this._commandCount / barsThatFit);
    for (let first = 0; first < this._commandCount; first += this._samplesPerBar) {
      const end = Math.min(first + this._samplesPerBar, this._commandCount);
      const sum = profiles.flatMap(times => times.slice(first, end)).reduce((sum, time) => sum + time, 0);
      this.barTimes.push(sum / (profiles.length * (end - first)));
    }
    this._outerBarWidth = room / this.barTimes.length;
    this._innerBarWidth = this._outerBarWidth - Math.round(barGap * devicePixelRatio);
  }

  draw(context: CanvasRenderingContext2D): void {
    const longest = Math.max(0, ...this.barTimes);
    if (!longest) return;
    const { height } = context.canvas;
    const least = minBarHeight * devicePixelRatio;
    const scale = (height - headroom * devicePixelRatio - least) / longest;
    context.fillStyle = barColor;
    for (const [index, time] of this.barTimes.entries()) {
      const left = this._barPaddingWidth + index * this._outerBarWidth;
      const [x, right] = [Math.round(left), Math.round(left + this._innerBarWidth)];
      const barHeight = time * scale + least;
      context.fillRect(x, height - barHeight, right - x, barHeight);
    }
  }

  /** The commands whose bars lie between two shares of the width: one at least, where there are bars. */
  stepsBetween(left: number, right: number): [firstStep: number, lastStep: number] | undefined {
    if (!this.barTimes.length) return undefined;
    const stepAt = (x: number) =>
      Math.floor((x - this._barPaddingWidth) / this._outerBarWidth) * this._samplesPerBar;
    const first = constrain(stepAt(left * this._canvasWidth), 0, this._commandCount - 1);
    return [
      first,
      constrain(stepAt(right * this._canvasWidth + this._innerBarWidth), first + 1, this._commandCount),
    ];
  }
}
