/*
 * Holds `drawBars` to a plain reference that walks through all entries once per colour. One
 * made-up profile is turned into bars, then each pairing of a window with a vertical shift gives a
 * scale with which both paint a fresh canvas. The two pictures must agree in every byte.
 */
import { expect, test } from 'vitest';
import { stopClock } from '../../foundation/testing.ts';
import { profileOf } from '../cpu/testing.ts';
import { MeasuredProfile } from '../model/measured-profile.ts';
import { drawBars } from './bars.ts';
import { barHeight, ChartScale } from './chart-scale.ts';
import { colorGenerator } from './color-generator.ts';
import { CPUFlameChartDataProvider } from './cpu-flame-chart-data.ts';
import type { FlameChartTimelineData } from './flame-chart-data.ts';

const [width, height] = [815, 6 * barHeight];
const highlighted = 4000;

/**
 * Bar by bar, colour after colour. Of the bars that start at one pixel of a level, only those show that are wider
 * than all before.
 */
function drawAllBars(
  context: CanvasRenderingContext2D,
  data: FlameChartTimelineData,
  { origin, timeToPixel, timeRight, bottom }: ChartScale,
): void {
  const widest = new Map<string, number>();
  for (let color = 0; color <= Math.max(...data.entryColors); color++) {
    const path = new Path2D();
    // Indexes are given out without gaps, so a pair exists even for a colour that no entry has.
    const colors = colorGenerator._colorPairForIndex(color)!;
    data.entryColors.forEach((colorOfEntry, entry) => {
      const offset = data.entryOffsets[entry];
      if (colorOfEntry !== color || offset > timeRight) return;
      const x = Math.ceil(offset * timeToPixel) + origin;
      const right = Math.floor((offset + data.entryTotalTimes[entry]) * timeToPixel) + origin;
      const level = data.entryLevels[entry];
      // From 10.2 to 11.5 px gives 0, so 1; from 10.2 to 10.9 gives -1, which the check below
      // drops.
      const barWidth = right - x || 1;
      const place = `${level} ${x}`;
      if (x >= 0 && barWidth <= (widest.get(place) ?? 0)) return;
      widest.set(place, barWidth);
      const bar = [x, bottom - (level + 1) * barHeight, barWidth, barHeight] as const;
      context.fillStyle = colors.highlighted;
      // Painted before the path of its own colour is filled, in the same order as in `drawBars`,
      // since the colours are translucent.
      if (entry === highlighted) context.fillRect(...bar);
      else path.rect(...bar);
    });
    context.fillStyle = colors.normal;
    context.fill(path);
  }
}

test('drawn from pixel to pixel, the bars give the same picture as drawn one by one', () => {
  stopClock();
  // Runs of one to seven samples: some end right where a pixel begins.
  const stacks = Array.from({ length: 20_000 }, (_, at) => {
    const run = Math.floor(at / (1 + ((at >> 6) % 7)));
    // Six or seven letters stay, none if `run` is a multiple of 11; run 1 keeps a, b and g to j.
    return [...'abcdefghij'].filter((_letter, place) => (run * run * 31 + run * place) % 11 > 3).join(' ');
  });
  // Null until the calculation has ended, so it must finish within this call.
  const data = new CPUFlameChartDataProvider(new MeasuredProfile(profileOf(stacks))).timelineData(
    colorGenerator,
  )!;
  const pictureOf = (draw: (context: CanvasRenderingContext2D) => void) => {
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
    draw(context);
    return context.getImageData(0, 0, width, height).data;
  };
  for (const [left, right] of [
    [0, 1],
    [0.1, 0.9],
    [0.15, 0.35],
    [0.5, 0.52],
    [0.999, 1],
  ])
    for (const hiddenHeight of [0, 20]) {
      // With 20 px hidden, level 0 lies wholly below the canvas and level 1 is cut.
      const scale = new ChartScale(data.totalTime, left, right, width, height, height + hiddenHeight);
      const expected = pictureOf(context => drawAllBars(context, data, scale));
      const picture = pictureOf(context => drawBars(context, data, scale, highlighted));
      // Two blank pictures would agree as well.
      expect(expected.some(Boolean)).toBe(true);
      expect(picture.findIndex((value, at) => value !== expected[at])).toBe(-1);
    }
});
