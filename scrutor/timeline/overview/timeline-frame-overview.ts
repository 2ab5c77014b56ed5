import { bisect, qselect } from '../../foundation/lists.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { categories } from '../model/categories.ts';
import type { TimelineFrame } from '../model/timeline-frame.ts';
import { createCategoryFills } from './fill-styles.ts';
import { drawFPSMarks } from './frame-rate-marks.ts';
import { TimelineOverviewBase, type WindowBoundaries, type WindowTimes } from './timeline-overview-base.ts';

/** Stands for the frames from `first` up to, but not including, `end`. */
interface FrameBar {
  first: number;
  end: number;
  longest: TimelineFrame;
}

// In the screen's pixels:
/** Left of the first bar and right of the last. Less than `openEndMargin`, so that the whole strip has an open end. */
const outerPadding = 2;
/** A window that ends this close to the right edge takes in the frames to come. */
const openEndMargin = 3;
const backgroundBandHeight = 15;

// In the page's pixels:
/** With its gap. Beyond that, frames share a bar. */
const minBarWidth = 4;
const maxInnerBarWidth = 10;
const maxPadding = 5;

/** In seconds: a frame of 30 a second. */
const slowFrameLength = 1 / 30;

/**
 * Draws frames side by side, each as high as it is long, and those of other threads in a band above them. There is
 * no time axis: a window begins and ends with a frame, also inside a bar that stands for many.
 */
export class TimelineFrameOverview extends TimelineOverviewBase {
  override readonly hasTimeAxis = false;
  private readonly _fillStyles = createCategoryFills(this._context, maxInnerBarWidth, 0);
  private _mainThreadFrames: TimelineFrame[] = [];
  private _backgroundFrames: TimelineFrame[] = [];
  private readonly _framesById = new Map<string, TimelineFrame>();

  // As drawn last.
  private _frames: readonly TimelineFrame[] = [];
  private _bars: FrameBar[] = [];
  private _actualOuterBarWidth = 0;
  private _actualPadding = 0;

  override reset(): void {
    this._bars = [];
    this._mainThreadFrames = [];
    this._backgroundFrames = [];
    this._framesById.clear();
  }

  /** Each frame once, in the order in which they end. It shows with the next update. */
  addFrame(frame: TimelineFrame): void {
    if (frame.isBackground) {
      this._backgroundFrames.push(frame);
      return;
    }
    this._mainThreadFrames.push(frame);
    if (frame.id !== undefined) this._framesById.set(frame.id, frame);
  }

  override update(): void {
    this.resetCanvas();
    const hasBackground = this._backgroundFrames.length > 0;
    this._layOutBars(hasBackground ? this._backgroundFrames : this._mainThreadFrames);
    const frames = this._bars.map(bar => bar.longest);
    // What is too slow reaches into this band. It must leave room for bars in the band of the other threads.
    const topPadding = Math.min(Math.round(6 * devicePixelRatio), 9);

    this._drawMainArea(
      hasBackground ? frames.map(frame => this._mainThreadFrameOf(frame)) : frames,
      topPadding,
    );
    this._context.fillStyle = 'rgba(120, 120, 120, 0.8)';
    this._context.fillRect(0, backgroundBandHeight, this._canvas.width, 1);
    if (hasBackground)
      this._renderBars(frames, (backgroundBandHeight - topPadding) / slowFrameLength, backgroundBandHeight);
  }

  /** Right of the last bar, both times are infinite. */
  override windowTimes(windowLeft: number, windowRight: number): WindowTimes {
    const frames = this._frames;
    if (!this._bars.length) return super.windowTimes(windowLeft, windowRight);
    const { width } = this._canvas;
    const first = Math.floor(this._frameNumberAt(windowLeft * width) + this._gap);
    if (first >= frames.length) return { startTime: Infinity, endTime: Infinity };
    const last = constrain(Math.floor(this._frameNumberAt(windowRight * width)), first, frames.length - 1);
    const isOpen = windowRight * width - outerPadding + openEndMargin > width;
    return { startTime: frames[first].startTime, endTime: isOpen ? Infinity : frames[last].endTime };
  }

  /** Each boundary lies in the middle of the gap between two frames. */
  override windowBoundaries(startTime: number, endTime: number): WindowBoundaries {
    const frames = this._frames;
    if (!this._bars.length) return { left: 0, right: 1 };
    const boundaryBefore = (frame: number) =>
      frame && this._screenPositionOf(frame - this._gap / 2) / this._canvas.width;
    return {
      left: startTime === Infinity ? 1 : boundaryBefore(bisect(frames, frame => frame.endTime <= startTime)),
      right: endTime === Infinity ? 1 : boundaryBefore(bisect(frames, frame => frame.startTime < endTime)),
    };
  }

  /** Between two frames, as a share of the place that one has. */
  private get _gap(): number {
    return this._actualPadding / this._actualOuterBarWidth;
  }

  /** With the share of the frame that lies left of `x`. The outer padding belongs to the frame beside it. */
  private _frameNumberAt(x: number): number {
    const place = Math.max(0, x - outerPadding) / this._actualOuterBarWidth;
    const bar = this._bars[Math.floor(place)];
    if (bar) return bar.first + (place % 1) * (bar.end - bar.first);
    const isBeside = x <= this._barNumberToScreenPosition(this._bars.length) + outerPadding;
    return isBeside ? this._frames.length - 0.5 : Infinity;
  }

  /** The inverse of `_frameNumberAt`, for numbers up to that of the last frame's end. */
  private _screenPositionOf(frameNumber: number): number {
    const index = bisect(this._bars, bar => bar.end <= frameNumber);
    const { first, end } = this._bars[index];
    return this._barNumberToScreenPosition(index + (frameNumber - first) / (end - first));
  }

  private _layOutBars(frames: TimelineFrame[]): void {
    const { width } = this._canvas;
    const innerWidth = width - 2 * outerPadding;
    // More frames may come before the next drawing.
    this._frames = [...frames];
    this._bars = [];
    if (!frames.length || innerWidth <= 0) return;
    const framesPerBar = Math.max(1, (frames.length * minBarWidth * devicePixelRatio) / width);
    this._bars = this._aggregateFrames(frames, framesPerBar);
    const widest = (maxInnerBarWidth + maxPadding) * devicePixelRatio;
    this._actualOuterBarWidth = Math.min(innerWidth / this._bars.length, widest);
    this._actualPadding = Math.min(Math.floor(this._actualOuterBarWidth / 3), maxPadding * devicePixelRatio);
  }

  /** `framesPerBar` may be a fraction. */
  private _aggregateFrames(frames: TimelineFrame[], framesPerBar: number): FrameBar[] {
    const bars: FrameBar[] = [];
    for (let first = 0; first < frames.length; ) {
      const end = constrain(Math.floor((bars.length + 1) * framesPerBar), first + 1, frames.length);
      let longest = frames[first];
      for (let i = first + 1; i < end; i++)
        if (this._frameDuration(frames[i]) > this._frameDuration(longest)) longest = frames[i];
      bars.push({ first, end, longest });
      first = end;
    }
    return bars;
  }

  private _frameDuration(frame: TimelineFrame): number {
    return frame.duration + (this._mainThreadFrameOf(frame)?.duration ?? 0);
  }

  private _mainThreadFrameOf({ isBackground, mainThreadFrameId }: TimelineFrame): TimelineFrame | undefined {
    return isBackground && mainThreadFrameId ? this._framesById.get(mainThreadFrameId) : undefined;
  }

  /** A bar without a frame stays empty. */
  private _drawMainArea(frames: (TimelineFrame | undefined)[], topPadding: number): void {
    const context = this._context;
    const { width } = this._canvas;
    const height = this._canvas.height - backgroundBandHeight;
    const targetLength = computeTargetFrameLength(frames);
    const scale = targetLength && (height - topPadding) / targetLength;

    context.save();
    context.translate(0, backgroundBandHeight);
    context.beginPath();
    context.rect(0, 0, width, height);
    context.clip();
    if (scale) this._renderBars(frames, scale, height);
    // Bars that are cut off fade out.
    const shade = context.createLinearGradient(0, 0, 0, topPadding);
    shade.addColorStop(0, 'rgba(255, 255, 255, 0.6)');
    shade.addColorStop(1, 'rgba(255, 255, 255, 0)');
    context.fillStyle = shade;
    context.fillRect(0, 0, width, topPadding);
    if (scale) drawFPSMarks(context, scale, height);
    context.restore();
  }

  /** `scale` is in the screen's pixels a second. */
  private _renderBars(frames: (TimelineFrame | undefined)[], scale: number, areaHeight: number): void {
    const width = Math.floor(this._actualOuterBarWidth - this._actualPadding);
    for (const [index, frame] of frames.entries()) {
      const left = Math.floor(this._barNumberToScreenPosition(index)) + 0.5;
      if (frame) this._renderBar(left, width, areaHeight, frame, scale);
    }
  }

  private _barNumberToScreenPosition(index: number): number {
    return outerPadding + index * this._actualOuterBarWidth;
  }

  /** The time of each category from the bottom up, inside an outline for the whole frame. */
  private _renderBar(
    left: number,
    width: number,
    areaHeight: number,
    frame: TimelineFrame,
    scale: number,
  ): void {
    const context = this._context;
    let bottom = areaHeight;
    for (const { name, borderColor } of Object.values(categories())) {
      const time = frame.timeByCategory[name];
      if (!time) continue;
      const height = Math.round(time * scale);
      const top = Math.floor(bottom - height) + 0.5;
      context.save();
      context.transform(width / maxInnerBarWidth, 0, 0, 1, left, 0);
      context.fillStyle = this._fillStyles.get(name)!;
      context.fillRect(0, top, maxInnerBarWidth, height);
      context.restore();
      context.fillStyle = borderColor;
      context.fillRect(left, top - 0.5, width, 1);
      bottom -= height;
    }

    const top = Math.floor(areaHeight - frame.duration * scale) + 0.5;
    context.beginPath();
    context.moveTo(left, areaHeight + 0.5);
    context.lineTo(left, top);
    context.lineTo(left + width, top);
    context.lineTo(left + width, areaHeight + 0.5);
    context.strokeStyle = 'rgba(90, 90, 90, 0.3)';
    context.stroke();
  }
}

/** The length, in seconds, that fills the main area: one outlier must not flatten all others. None without frames. */
export function computeTargetFrameLength(frames: (TimelineFrame | undefined)[]): number | undefined {
  const durations = frames.flatMap(frame => (frame ? [frame.duration] : []));
  const median = qselect(durations, Math.floor(durations.length / 2));
  if (median === undefined) return undefined;
  return median <= slowFrameLength ? slowFrameLength : Math.min(2 * median, Math.max(...durations));
}
