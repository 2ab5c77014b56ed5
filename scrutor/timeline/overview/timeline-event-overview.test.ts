/*
 * Checks bars at two levels: which ones `eventBars` makes of a list of records, and what
 * `TimelineEventOverview` then paints. The first tests read the bars as text; the later ones draw
 * the control from a small model and read back pixels of its canvas. The pixel ratio and the
 * categories outlive a single test, so a test that changes them has the change undone.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { paintedRuns, pixelAt } from '../../ui/view/testing.ts';
import { categories } from '../model/categories.ts';
import { modelWith, record, task } from '../testing.ts';
import { eventBars } from './event-bars.ts';
import { drawControl } from './testing.ts';
import { TimelineEventOverview } from './timeline-event-overview.ts';

afterEach(() => vi.unstubAllGlobals());

/** Times are in seconds here, and a second is a column. */
const work = (type: string, start: number, end: number) => record(type, start * 1000, end * 1000);

test.each([
  [
    'a gap of two columns is bridged',
    [work('ParseHTML', 1, 5), work('ResourceFinish', 7, 9)],
    ['loading 1-9'],
  ],
  ['one of three is not', [work('ParseHTML', 1, 5), work('ParseHTML', 8, 9)], ['loading 1-5', 'loading 8-9']],
  [
    'another category in the strip ends a bar',
    [work('Layout', 1, 5), work('Paint', 4, 6), work('Layout', 7, 9)],
    ['rendering 1-5', 'painting 4-6', 'rendering 7-9'],
  ],
  [
    'one in another strip does not',
    [work('Layout', 1, 5), work('GCEvent', 5, 6), work('Layout', 7, 9)],
    ['rendering 1-9', 'scripting 5-6'],
  ],
  [
    'a child is drawn over its parent',
    [{ ...work('Paint', 1, 9), children: [work('Layout', 1, 3)] }],
    ['painting 1-9', 'rendering 1-3'],
  ],
  [
    'a record that comes late is not lost',
    [work('Paint', 50, 60), work('Rasterize', 1, 5)],
    ['painting 1-5', 'painting 50-60'],
  ],
  ['frame starts and other work leave no mark', [work('BeginFrame', 1, 2), work('Program', 3, 9)], []],
])('%s', (_, records, bars) => {
  // The order counts too: bars are painted one after the other, and a later one covers an earlier
  // one.
  expect(eventBars(records, 0, 100, 100).map(bar => `${bar.category.name} ${bar.start}-${bar.end}`)).toEqual(
    bars,
  );
});

// 200 records fall on each of the 100 columns. Two categories make at most 2 * 100 = 200 bars,
// where a bar for each record would make 20,000.
test('categories that take turns make no more than a bar each for a column', () => {
  const records = Array.from({ length: 20_000 }, (_, i) => work(i % 2 ? 'Layout' : 'Paint', i, i + 0.5));
  expect(eventBars(records, 0, 20_000, 100).length).toBeLessThanOrEqual(200);
});

test.each([1, 2])('bars stand in their strips at a pixel ratio of %d', ratio => {
  vi.stubGlobal('devicePixelRatio', ratio);
  const model = modelWith(
    task(0, 100_000, work('ParseHTML', 10, 20), work('TimeStamp', 30, 30), work('Paint', 50, 90)),
  );
  const canvas = drawControl(new TimelineEventOverview(model), 100);
  const barsAt = (y: number) => paintedRuns(canvas, { y: y * ratio }, 255);

  // Runs name their first and last pixel. At a ratio of 1, the outline of a bar from 10 to 20
  // takes both of these, and an instant, widened to one pixel, takes 30 and 31.
  expect(barsAt(10)).toEqual([[10 * ratio, 20 * ratio]]);
  expect(barsAt(30)).toEqual([[30 * ratio, 30 * ratio + 1]]);
  expect(barsAt(50)).toEqual([[50 * ratio, 90 * ratio]]);
  // A strip is 20 px high with 4 px of padding at either end, hence 4 to 16.
  expect(paintedRuns(canvas, { x: 15 * ratio }, 255)).toEqual([[4 * ratio, 16 * ratio]]);
});

test('a category that is switched off turns grey at once', () => {
  const canvas = drawControl(new TimelineEventOverview(modelWith(work('ParseHTML', 1, 9))), 100);
  expect(pixelAt(canvas, 50, 10)).toEqual([0x70, 0xa2, 0xe3, 255]);
  // No call of `update` follows, as the change itself must redraw the control.
  categories().loading.hidden = true;
  onTestFinished(() => {
    categories().loading.hidden = false;
  });
  expect(pixelAt(canvas, 50, 10)).toEqual([226, 229, 234, 255]);
});

// The span is 0, so `update` stops before the bars, and the upper strip has no shading.
test('one instant has no bar', () => {
  const canvas = drawControl(new TimelineEventOverview(modelWith(record('ParseHTML', 1000))), 100);
  expect(paintedRuns(canvas, { y: 10 })).toEqual([]);
});
