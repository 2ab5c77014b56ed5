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

/**
 * Draws the bars in view, with one fill for each colour. Returns the entries that are wide enough for a label.
 *
 * Of the bars that start at one pixel of one level, only those are drawn that are wider than all before: thousands
 * of tiny entries cost one bar a pixel.
 */
export function drawBars(
  context: CanvasRenderingContext2D,
  { entryOffsets, entryTotalTimes, entryLevels, colorEntryIndexes, maxStackDepth }: FlameChartTimelineData,
  { width, height, origin, timeToPixel, timeRight }: ChartScale,
  highlightedEntry: number,
): number[] {
  const labelThreshold = context.measureText('…').width + textPadding;
  const levelsInView = Math.min(maxStackDepth, Math.ceil(height / barHeight));
  const widest = new Float32Array(levelsInView * width);
  const labelled: number[] = [];

  colorEntryIndexes.forEach((entries = [], colorIndex) => {
    const colors = colorGenerator._colorPairForIndex(colorIndex)!;
    context.beginPath();
    for (const entry of entries) {
      const offset = entryOffsets[entry];
      if (offset > timeRight) break;
      const right = Math.floor((offset + entryTotalTimes[entry]) * timeToPixel) + origin;
      if (right < 0) continue;
      const level = entryLevels[entry];
      const x = Math.ceil(offset * timeToPixel) + origin;
      if (x >= width || level >= levelsInView) continue;
      const barWidth = right - x || 1;
      if (x >= 0) {
        if (barWidth <= widest[level * width + x]) continue;
        widest[level * width + x] = barWidth;
      }
      // At a deep zoom the ends lie further off than a canvas can count.
      const left = Math.max(x, 0);
      const drawnWidth = Math.min(x + barWidth, width) - left;
      const top = height - (level + 1) * barHeight;
      if (entry === highlightedEntry) {
        context.fillStyle = colors.highlighted;
        context.fillRect(left, top, drawnWidth, barHeight);
      } else {
        context.rect(left, top, drawnWidth, barHeight);
      }
      if (barWidth > labelThreshold) labelled.push(entry);
    }
    context.fillStyle = colors.normal;
    context.fill();
  });
  return labelled;
}

export function drawLabels(
  context: CanvasRenderingContext2D,
  { entryOffsets, entryTotalTimes, entryLevels, entryTitles, entryDeoptFlags }: FlameChartTimelineData,
  { width, height, origin, timeToPixel }: ChartScale,
  entries: number[],
  fontFamily: string,
): void {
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
    const text = fitLabel(entryTitles[entry], Math.min(right - left, width), dotsWidth, measure);
    if (text) context.fillText(text, left, height - textBaseline - entryLevels[entry] * barHeight);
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
