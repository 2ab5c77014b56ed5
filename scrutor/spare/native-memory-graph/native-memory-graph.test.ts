/*
 * Draws the graph from four records and checks the pixels of its canvases and the texts beside the
 * check boxes. The record at 1100 has no statistics, so three samples remain.
 */
import { expect, test } from 'vitest';
import { showGraph } from '../../timeline/counters/testing.ts';
import { record } from '../../timeline/testing.ts';
import { paintedRuns, pixelAt } from '../../ui/view/testing.ts';
import { NativeMemoryGraph } from './native-memory-graph.ts';

function sample(time: number, megabytes: Record<string, number>) {
  const bytes = Object.entries(megabytes).map(([name, size]) => [name, size * 1024 * 1024]);
  return record('Program', time, undefined, { nativeHeapStatistics: Object.fromEntries(bytes) });
}

const records = [
  sample(1000, { PrivateBytes: 100, JSExternalResources: 20, Rendering: 30 }),
  record('Program', 1100),
  sample(1200, { PrivateBytes: 10, CSS: 12.5 }),
  sample(1400, { PrivateBytes: 50 }),
];

test('stacks the parts under the greatest total, each in the colour of its position', () => {
  const { lines, all } = showGraph(NativeMemoryGraph, records);
  // The greatest total, 100 MB, fills y 10 to 110, so a pixel is 1 MB: 20 MB at position 0 reach
  // up to 90, 30 MB at position 6 up to 60, and the other 50 up to 10.
  expect([100, 75, 30].map(y => pixelAt(lines, 100, y))).toEqual([
    [222, 99, 99, 255],
    [99, 222, 99, 255],
    [99, 99, 222, 255],
  ]);
  expect(paintedRuns(lines, { x: 100 })).toEqual([[10, 110]]);

  all('.swatch-checkbox').at(-1)!.click();
  expect(paintedRuns(lines, { x: 100 })).toEqual([[60, 110]]);
});

test('the pointer shades the interval of a sample and shows its parts, of which the rest is never negative', () => {
  const { marker, mouse, texts } = showGraph(NativeMemoryGraph, records);
  const partsAt = (x: number) => {
    mouse('mousemove', x);
    // Drops the parts that show 0.0; the \D keeps a figure such as 10.0.
    return texts('.swatch-checkbox').filter(text => !/\D0\.0\u2009MB$/.test(text));
  };
  expect(partsAt(150)).toContain('Other50.0\u2009MB');
  // CSS alone exceeds the total of 10 MB, so Other is 0 instead of -2.5 and is filtered out.
  expect(partsAt(250)).toEqual(['Total10.0\u2009MB', 'CSS12.5\u2009MB']);
  expect(paintedRuns(marker, { y: 50 })).toEqual([[200, 399]]);
});
