import { bisect } from '../../foundation/lists.ts';
import { barHeight, type ChartScale } from './chart-scale.ts';
import { colorGenerator } from './color-generator.ts';
import type { FlameChartTimelineData } from './flame-chart-data.ts';

/** Between a bar's left edge and its label, in px. */
const textPadding = 2;
/** From a bar's bottom edge up to its label's baseline, in px. */
const textBaseline = 4;
/** Fewer letters of a name say nothing. */
const shortestPrefix = 4;
/** Names up to this length are measured whole. */
const ordinaryLength = 100;

type Bar = [x: number, y: number, width: number, height: number];

/** Draws the bars in view, with one fill for each colour. Returns the entries that are wide enough for a label. */
export function drawBars(
  context: CanvasRenderingContext2D,
  data: FlameChartTimelineData,
  scale: ChartScale,
  highlightedEntry: number,
): number[] {
  const { entryColors, entryLevels } = data;
  const labelThreshold = context.measureText('…').width + textPadding;
  const labelled: number[] = [];
  const barsByColor = new Map<number, Bar[]>();
  let highlightedBar: Bar | undefined;

  forEachBarInView(data, scale, (entry, x, barWidth) => {
    // At a deep zoom the ends lie further off than a canvas can count.
    const left = Math.max(x, 0);
    const drawnWidth = Math.min(x + barWidth, scale.width) - left;
    const bar: Bar = [left, scale.topOf(entryLevels[entry]), drawnWidth, barHeight];
    const bars = barsByColor.get(entryColors[entry]) ?? [];
    if (!bars.length) barsByColor.set(entryColors[entry], bars);
    if (entry === highlightedEntry) highlightedBar = bar;
    else bars.push(bar);
    if (barWidth > labelThreshold) labelled.push(entry);
  });

  for (const color of [...barsByColor.keys()].sort((a, b) => a - b)) {
    const { normal, highlighted } = colorGenerator._colorPairForIndex(color)!;
    if (highlightedBar && color === entryColors[highlightedEntry]) {
      context.fillStyle = highlighted;
      context.fillRect(...highlightedBar);
    }
    context.fillStyle = normal;
    fillBars(context, barsByColor.get(color)!);
  }
  return labelled;
}

function fillBars(context: CanvasRenderingContext2D, bars: Bar[]): void {
  // Thousands of functions may have one bar each in view. A path takes twice as long.
  if (bars.length === 1) {
    context.fillRect(...bars[0]);
    return;
  }
  context.beginPath();
  for (const bar of bars) context.rect(...bar);
  context.fill();
}

/**
 * Goes from pixel to pixel, not from entry to entry: of the thousands that may start for one pixel, only those
 * count that last until it.
 */
function forEachBarInView(
  { entryOffsets, entryTotalTimes, entryColors, entriesByLevel }: FlameChartTimelineData,
  { width, height, bottom, origin, timeToPixel, timeRight }: ChartScale,
  draw: (entry: number, x: number, barWidth: number) => void,
): void {
  const xOf = (entry: number) => Math.ceil(entryOffsets[entry] * timeToPixel) + origin;
  const rightOf = (entry: number) =>
    Math.floor((entryOffsets[entry] + entryTotalTimes[entry]) * timeToPixel) + origin;

  const lowest = Math.floor((bottom - height) / barHeight);
  for (const entries of entriesByLevel.slice(lowest, Math.ceil(bottom / barHeight))) {
    const end = bisect(entries, entry => entryOffsets[entry] <= timeRight);
    let next = bisect(entries, entry => rightOf(entry) < 0);
    while (next < end) {
      const first = next;
      const x = xOf(entries[first]);
      if (x >= width) break;
      next = bisectNear(entries, first + 1, end, entry => entryOffsets[entry] * timeToPixel <= x - origin);
      let lasting = next;
      while (lasting > first && rightOf(entries[lasting - 1]) >= x) lasting--;
      if (next - lasting === 1) {
        draw(entries[lasting], x, rightOf(entries[lasting]) - x || 1);
        continue;
      }
      // One that ends where the next one starts. The later one in drawing order shows only if it is wider.
      const sharing = entries.slice(lasting, next).sort((a, b) => entryColors[a] - entryColors[b]);
      let widest = 0;
      for (const entry of sharing) {
        const barWidth = rightOf(entry) - x || 1;
        if (barWidth > widest) draw(entry, x, barWidth);
        widest = Math.max(widest, barWidth);
      }
    }
  }
}

/** `bisect` within a range, for a place that is likely to be near its start. */
function bisectNear(
  entries: Uint32Array,
  start: number,
  end: number,
  liesBefore: (entry: number) => boolean,
): number {
  let low = start;
  let step = 1;
  while (low + step <= end && liesBefore(entries[low + step - 1])) {
    low += step;
    step *= 2;
  }
  let high = Math.min(low + step - 1, end);
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (liesBefore(entries[middle])) low = middle + 1;
    else high = middle;
  }
  return low;
}

export function drawLabels(
  context: CanvasRenderingContext2D,
  { entryOffsets, entryTotalTimes, entryLevels, entryDeoptFlags, titleOf }: FlameChartTimelineData,
  scale: ChartScale,
  entries: number[],
  fontFamily: string,
): void {
  const { width, origin, timeToPixel } = scale;
  const font = `${barHeight - 4}px ${fontFamily}`;
  context.font = font;
  context.fillStyle = '#333';
  const measure = (text: string) => context.measureText(text).width;
  const dotsWidth = measure('…');
  let boldFlag = 0;
  for (const entry of entries) {
    if (entryDeoptFlags[entry] !== boldFlag) {
      boldFlag = entryDeoptFlags[entry];
      context.font = boldFlag ? `bold ${font}` : font;
    }
    const offset = entryOffsets[entry];
    const left = Math.max(Math.floor(offset * timeToPixel) + origin, 0) + textPadding;
    const right = Math.ceil((offset + entryTotalTimes[entry]) * timeToPixel) + origin;
    const text = fitLabel(titleOf(entry), Math.min(right - left, width), dotsWidth, measure);
    if (text) context.fillText(text, left, scale.topOf(entryLevels[entry]) + barHeight - textBaseline);
  }
}

/**
 * Shortens a title to the room. A name of several parts keeps its last ones, any other its start; empty when
 * nothing useful fits. A name may be as long as a file, so nothing is measured that cannot fit.
 */
export function fitLabel(
  title: string,
  room: number,
  dotsWidth: number,
  measure: (text: string) => number,
): string {
  if (room < dotsWidth) return '';
  // No letter is narrower than a pixel.
  const start = title.slice(0, Math.max(room, ordinaryLength));
  const startWidth = measure(start);
  if (start === title && room > startWidth) return title;
  const available = room - dotsWidth;

  if (!/[.$]/.test(title)) {
    let length = Math.floor((start.length * available) / startWidth);
    if (!(length + 1 >= shortestPrefix)) return '';
    while (measure(title.slice(0, length)) > available) length--;
    return `${title.slice(0, length)}…`;
  }
  const end = title.slice(-room);
  const suffixes = Array.from(end.matchAll(/[.$]/g), ({ index }) => end.slice(index + 1));
  const longest = bisect(suffixes, suffix => measure(suffix) >= available);
  if (longest < suffixes.length) return `…${suffixes[longest]}`;
  const prefixes = Array.from(title.slice(0, room), (_, at) => title.slice(0, at + 1));
  return `${prefixes[bisect(prefixes, prefix => measure(prefix) < available) - 1] ?? ''}…`;
}
