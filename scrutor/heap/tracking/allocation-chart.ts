import { bytesToString, constrain } from '../../foundation/text/numbers.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { type HeapTrackingSamples, startTimeOf } from './tracking-samples.ts';

/** A column of pixels, and the bytes of the intervals that were closed in it. */
export type Column = [x: number, size: number];

const peakColor = 'rgba(192, 192, 192, 0.6)';
const aliveColor = 'rgba(0, 0, 192, 0.8)';
const labelHeight = 14;
const labelPadding = 4;
/** A scale changes at most by this factor in a second, so that the bars do not jump. */
const maxChangePerSecond = 20;

/** For each moment of a recording, a grey bar for the most that its objects held, and a blue one for what is left. */
export class AllocationChart {
  private readonly _xScale = new SmoothScale();
  private readonly _yScale = new SmoothScale();

  /** The canvas fills its parent. */
  constructor(private readonly _canvas: HTMLCanvasElement) {}

  /** Returns false while its scales are on their way: the bars stand beside their times until it is drawn again. */
  draw(samples: HeapTrackingSamples): boolean {
    const box = this._canvas.parentElement!;
    const { clientWidth: width, clientHeight: height } = box;
    fitCanvas(this._canvas, box);
    const start = startTimeOf(samples);
    if (start === undefined) return true;

    const pixelsPerMs = this._xScale.nextScale(width / samples.totalTime);
    const xOf = (time: number) => (time - start) * pixelsPerMs;
    const alive = columnsOf(samples.sizes, samples, xOf);
    const maxSize = alive.reduce((max, [, size]) => Math.max(max, size), 0);
    const pixelsPerByte = this._yScale.nextScale(maxSize ? height / (maxSize * 1.1) : 0);
    const barOf = ([x, size]: Column): Line => [
      x,
      height - 1,
      x,
      Math.round(height - size * pixelsPerByte - 1),
    ];

    const context = this._canvas.getContext('2d')!;
    context.scale(devicePixelRatio, devicePixelRatio);
    const now = xOf(samples.timestamps.at(-1)!);
    stroke(context, 2, peakColor, [[now, height - 1, now, 0]]);
    const mark = pixelsPerByte ? scaleMark(height, pixelsPerByte) : undefined;
    if (mark) stroke(context, 1, 'rgba(0, 0, 0, 0.2)', [[0, mark.y, width, mark.y]]);
    stroke(context, 2, peakColor, columnsOf(samples.max, samples, xOf).map(barOf));
    stroke(context, 2, aliveColor, alive.map(barOf));
    if (mark) drawLabel(context, bytesToString(mark.bytes), mark.y - 0.5, getComputedStyle(box).fontFamily);
    return this._xScale.hasArrived && this._yScale.hasArrived;
  }
}

/** The first interval is left out: what was there before the recording would dwarf the rest. */
export function columnsOf(
  sizes: HeapTrackingSamples['sizes'],
  { timestamps }: HeapTrackingSamples,
  xOf: (time: number) => number,
): Column[] {
  const columns: Column[] = [];
  for (const [index, time] of timestamps.entries()) {
    const size = sizes[index];
    if (!index || time === undefined || !size) continue;
    const x = Math.floor(xOf(time));
    const last = columns.at(-1);
    if (last?.[0] === x) last[1] += size;
    else columns.push([x, size]);
  }
  return columns;
}

/** The highest round size that leaves room for its label: 1 or 5 times a power of ten of bytes, KB, MB and so on. */
export function scaleMark(height: number, pixelsPerByte: number): { bytes: number; y: number } {
  const room = (height - labelHeight) / pixelsPerByte;
  let bytes = 1024 ** Math.floor(Math.log2(room) / 10);
  bytes *= 10 ** Math.floor(Math.log10(room / bytes));
  if (5 * bytes <= room) bytes *= 5;
  return { bytes, y: Math.floor(height - bytes * pixelsPerByte) + 0.5 };
}

type Line = [fromX: number, fromY: number, toX: number, toY: number];

function stroke(context: CanvasRenderingContext2D, width: number, color: string, lines: Line[]): void {
  context.beginPath();
  for (const [fromX, fromY, toX, toY] of lines) {
    context.moveTo(fromX, fromY);
    context.lineTo(toX, toY);
  }
  context.lineWidth = width;
  context.strokeStyle = color;
  context.stroke();
}

function drawLabel(
  context: CanvasRenderingContext2D,
  text: string,
  bottom: number,
  fontFamily: string,
): void {
  context.font = `10px ${fontFamily}`;
  context.textBaseline = 'bottom';
  context.fillStyle = 'rgba(255, 255, 255, 0.75)';
  context.fillRect(0, bottom - labelHeight, context.measureText(text).width + 2 * labelPadding, labelHeight);
  context.fillStyle = 'rgb(64, 64, 64)';
  context.fillText(text, labelPadding, bottom);
}

/** A scale that follows its target over successive redraws. */
export class SmoothScale {
  private _currentScale = 0;
  private _lastUpdate = 0;
  private _hasArrived = true;

  /** Whether the last redraw had the scale that it asked for. */
  get hasArrived(): boolean {
    return this._hasArrived;
  }

  /** A target of 0 keeps the scale. */
  nextScale(target: number): number {
    if (!this._currentScale) {
      this._currentScale = target;
      return target;
    }
    const now = Date.now();
    const limit = maxChangePerSecond ** ((now - this._lastUpdate) / 1000);
    this._lastUpdate = now;
    this._hasArrived = true;
    if (target) {
      const change = target / this._currentScale;
      const possible = constrain(change, 1 / limit, limit);
      this._hasArrived = possible === change;
      this._currentScale *= possible;
    }
    return this._currentScale;
  }
}
