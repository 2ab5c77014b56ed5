/*
 * Checks how the samples of a recording become id ranges, bars, a scale line and a window that
 * keeps its times. The first tests give fixed numbers to the helpers; the later ones start a
 * recording, feed intervals straight to its profile type and read the strip's element, canvas and
 * events. The strip redraws and reports ranges from timers, so a step shows its effect only once
 * the fake timers have run.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { showProfiles } from '../../profiles/testing.ts';
import { HeapProfilerDispatcher } from '../model/heap-profiler-dispatcher.ts';
import { columnsOf, SmoothScale, scaleMark } from './allocation-chart.ts';
import { HeapTrackingOverviewGrid } from './tracking-overview-grid.ts';
import { TrackingHeapSnapshotProfileType } from './tracking-profile-type.ts';
import { type HeapTrackingSamples, idsRangeOf } from './tracking-samples.ts';

/**
 * The interval at index 2 has a size but no time, so its 64 may turn up in no result: the whole
 * window holds 1 + 2 + 4 + 8 = 15.
 */
const samples: HeapTrackingSamples = {
  timestamps: [1000, 1100, undefined, 1105, 1500],
  ids: [10, 20, undefined, 30, 40],
  sizes: [1, 2, 64, 4, 8],
  max: [],
  totalTime: 1000,
};

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Edges are fractions of totalTime, counted from 1000: 0.102 to 0.4 means 1102 to 1400, which
// holds only the interval closed at 1105. Its objects have ids above 20, the last id known before
// it.
test.each([
  [0, 1, { minId: 0, maxId: 40, size: 15 }],
  [0, 0.05, { minId: 0, maxId: 10, size: 1 }],
  [0.102, 0.4, { minId: 20, maxId: 30, size: 4 }],
  [0.6, 1, { minId: 40, maxId: 40, size: 0 }],
])('the objects of the window from %d to %d', (left, right, range) => {
  expect(idsRangeOf(samples, left, right)).toEqual(range);
});

// Times 1100 and 1105 both round down to x = 10, so their sizes add up to 6.
test('intervals of one column are one bar, and the first has none', () => {
  expect(columnsOf(samples.sizes, samples, time => (time - 1000) / 10)).toEqual([
    [10, 6],
    [50, 8],
  ]);
});

test('the scale line stands at a round size', () => {
  const megabyte = 2 ** 20;
  expect(scaleMark(60, 60 / (3 * megabyte * 1.1))).toEqual({ bytes: megabyte, y: 41.5 });
  // Above the bar 46 pixels are left beside the label, worth 70,000 bytes or about 68 KB: 10 KB
  // fits, and so does five times that.
  expect(scaleMark(60, 46 / 70_000).bytes).toBe(50 * 1024);
});

test('a scale changes by at most a factor of 20 in a second', () => {
  vi.useFakeTimers();
  const scale = new SmoothScale();
  // The first call does not note the time, so the second is practically unlimited. The target of 0
  // keeps 1000 but notes the time, and a second later the scale may fall to 1000 / 20 = 50.
  expect([scale.nextScale(1), scale.nextScale(1000), scale.nextScale(0)]).toEqual([1, 1000, 1000]);
  vi.advanceTimersByTime(1000);
  expect(scale.nextScale(1)).toBeCloseTo(50);
});

function startRecording() {
  const { panel, types } = showProfiles(() => {
    Velsor.heapProfilerDispatcher = new HeapProfilerDispatcher();
    return [new TrackingHeapSnapshotProfileType()];
  });
  vi.spyOn(panel, '_showProfile').mockReturnValue(null);
  const [type] = types;
  type.buttonClicked();
  // Has to come before the strip is made, whose constructor may already set a timer.
  vi.useFakeTimers();
  const strip = new HeapTrackingOverviewGrid(type.profileBeingRecorded()!);
  const ranges = vi.fn();
  strip.addEventListener('IdsRangeChanged', event => ranges(event.data));
  strip.show(panel.profileViews);
  vi.runAllTimers();
  return { type, strip, ranges };
}

test('the window stays over its times while the axis grows, and tells what is alive in them', () => {
  const { type, strip, ranges } = startRecording();
  const addInterval = (index: number, seconds: number) => {
    type.heapStatsUpdate([{ index, size: 100 * index }]);
    type.lastSeenObjectId(10 * (index + 1), 1000 * (1 + seconds));
    vi.runAllTimers();
  };
  const place = () => strip.element.querySelector<HTMLElement>('.overview-grid-window')!.style.cssText;
  for (const [index, seconds] of [0, 5, 10].entries()) addInterval(index, seconds);
  expect([place(), ranges.mock.lastCall]).toEqual([
    'left: 0%; width: 100%;',
    [{ minId: 0, maxId: 30, size: 300 }],
  ]);

  const grid = strip.element.querySelector('.overview-grid')!;
  const { left, width } = grid.getBoundingClientRect();
  const drag = (name: string, share: number) =>
    grid.dispatchEvent(new PointerEvent(name, { clientX: left + share * width, clientY: 60, bubbles: true }));
  drag('pointerdown', 0.25);
  for (const name of ['pointermove', 'pointerup']) drag(name, 0.5);
  vi.runAllTimers();
  expect([place(), ranges.mock.lastCall]).toEqual([
    'left: 25%; width: 25%;',
    [{ minId: 20, maxId: 30, size: 200 }],
  ]);
  addInterval(3, 14);
  expect(ranges.mock.lastCall).toEqual([{ minId: 20, maxId: 40, size: 500 }]);
  // The axis doubles from 30 to 60 seconds, so the fractions halve and the window still covers 7.5
  // to 15 seconds.
  addInterval(4, 31);
  expect([place(), ranges.mock.lastCall]).toEqual([
    'left: 12.5%; width: 12.5%;',
    [{ minId: 20, maxId: 40, size: 500 }],
  ]);
});

test('the strip follows a recording until it stops, and has no range before the first id', () => {
  const { type, strip, ranges } = startRecording();
  expect(ranges).not.toHaveBeenCalled();

  const canvas = strip.element.querySelector('canvas')!;
  const bluePixelsAfter = (index: number) => {
    type.heapStatsUpdate([{ index, size: 100 }]);
    type.lastSeenObjectId(10 + index, 1000 + index * 1000);
    vi.runAllTimers();
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    // Counts pixels with strong blue and little red, which leaves out the grey bars.
    return data.filter((blue, at) => at % 4 === 2 && blue > 150 && data[at - 2] < 80).length;
  };
  const [none, one, two] = [0, 1, 2].map(bluePixelsAfter);
  expect([none, one > 80, two > one * 1.8]).toEqual([0, true, true]);
  const recording = type.profileBeingRecorded()!;
  type.buttonClicked();
  expect(bluePixelsAfter(3)).toBe(two);
  ranges.mockClear();

  // The samples still took the interval that came after the stop, so a new strip reports all four.
  new HeapTrackingOverviewGrid(recording).addEventListener('IdsRangeChanged', event => ranges(event.data));
  vi.runAllTimers();
  expect(ranges.mock.calls).toEqual([[{ minId: 0, maxId: 13, size: 400 }]]);
});

test('a bar reaches its place on the axis also when the recording stops right after that has grown', () => {
  const { type, strip } = startRecording();
  for (const [index, seconds] of [0, 15, 29, 100].entries()) {
    type.heapStatsUpdate([{ index, size: index === 1 ? 100 : 0 }]);
    type.lastSeenObjectId(10 + index, 1000 * (1 + seconds));
    // The last growth is left undrawn, so the scale still has to shrink over many redraws after
    // the stop.
    if (seconds < 30) vi.runAllTimers();
  }
  type.buttonClicked();
  vi.runAllTimers();
  const canvas = strip.element.querySelector('canvas')!;
  const { data } = canvas.getContext('2d')!.getImageData(0, canvas.height - 5, canvas.width, 1);
  const bar = data.findIndex((blue, at) => at % 4 === 2 && blue > 150 && data[at - 2] < 80) / 4;
  expect(bar / canvas.width).toBeCloseTo(15 / 120, 2);
});
