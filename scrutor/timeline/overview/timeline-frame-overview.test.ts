/*
 * Checks how frames become bars, how high these are drawn, and how window edges and times turn
 * into each other. `framesOf` makes frames that follow each other without a gap, and `draw` hands
 * them to a control and paints it. The tests then read pixels, or ask `windowTimes` and
 * `windowBoundaries`, which answer from the bars as last drawn. Figures in the tests assume a
 * strip 200 px wide and 60 px high unless a test says otherwise.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { paintedRuns, pixelAt } from '../../ui/view/testing.ts';
import { TimelineFrame } from '../model/timeline-frame.ts';
import { modelWith, task } from '../testing.ts';
import { drawControl } from './testing.ts';
import { computeTargetFrameLength, TimelineFrameOverview } from './timeline-frame-overview.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** One after the other from the first second on, busy with scripts throughout. Their ids count from 0. */
function framesOf(durations: number[], isBackground = false): TimelineFrame[] {
  let time = 1;
  return durations.map((duration, index) => {
    const frame = new TimelineFrame(time, time - 1, isBackground, String(index));
    time += duration;
    frame.timeByCategory.scripting = duration;
    return Object.assign(frame, { duration, endTime: time });
  });
}

function draw(frames: TimelineFrame[], width = 200) {
  // The model's span, from 1 to 3 s, matters only once there are no bars and the base class gives
  // the times.
  const control = new TimelineFrameOverview(modelWith(task(1000, 3000)));
  for (const frame of frames) control.addFrame(frame);
  return { control, canvas: drawControl(control, width) };
}

// The median decides. In the third row it is 0.04, the upper of the two in the middle, and twice
// that is less than the longest, 0.1. In the second, twice 0.04 is more than 0.07, so the longest
// counts.
test.each([
  [[0.01, 1 / 30, 0.5], 1 / 30],
  [[0.01, 0.04, 0.07], 0.07],
  [[0.01, 0.02, 0.04, 0.1], 0.08],
  [[], undefined],
])('frames of %j s are scaled to %s s', (durations, target) => {
  expect(computeTargetFrameLength([undefined, ...framesOf(durations)])).toBe(target);
});

test.each([1, 2])('a slow frame reaches above the line of 30 fps at a pixel ratio of %d', ratio => {
  vi.stubGlobal('devicePixelRatio', ratio);
  const { canvas } = draw(framesOf([0.01, 0.05, 0.01]));
  // This column lies right of the three bars and left of the labels, so it meets only the
  // separator and the two lines.
  const [separator, line30, line60] = paintedRuns(canvas, { x: 100 * ratio }, 90).map(([y]) => y);
  const topOfBar = (index: number) => {
    const x = 2 + (15 * index + 5) * ratio;
    return paintedRuns(canvas, { x }, 255).at(-1)![0];
  };
  // The band above the separator is 15 of the screen's pixels at either ratio. At a ratio of 1, 39
  // px stand for 1/30 s, so the frame of 0.05 s would be 58 px high and is cut off at the 45 px of
  // the main area.
  expect(separator).toBe(15);
  expect(topOfBar(1)).toBeLessThan(line30);
  expect(topOfBar(0)).toBeGreaterThan(line60);
  expect(pixelAt(canvas, 2 + 5 * ratio, canvas.height - 2)).toEqual([0xf1, 0xc4, 0x53, 255]);
});

// With 0.06 s the scale is 39 / 0.06 = 650 px a second. The label of 30 fps then ends at 23.5 and
// that of 60 would begin at 22.5, so it is left out.
test.each([
  [0.01, ['30\u2009fps', '60\u2009fps']],
  [0.06, ['30\u2009fps']],
])('with frames of %d s there is room for the labels %j', (duration, labels) => {
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  draw(framesOf([duration]));
  expect(fillText.mock.calls.map(([text]) => text)).toEqual(labels);
});

test('frames share a bar, which shows the longest', () => {
  // At 4 px a bar there is room for 50 bars of two frames each. Frame 21 shares its bar with frame
  // 20.
  const frames = framesOf(Array.from({ length: 100 }, (_, index) => (index === 21 ? 0.03 : 0.005)));
  const { control, canvas } = draw(frames);
  // Near the foot, at 58, even the bars of 6 px are met; at 30 only the one of 35 px is.
  expect(paintedRuns(canvas, { y: 58 }, 255)).toHaveLength(50);
  const [[x]] = paintedRuns(canvas, { y: 30 }, 255);
  expect(control.windowTimes(x / 200, (x + 3) / 200)).toEqual({
    startTime: frames[20].startTime,
    endTime: frames[21].endTime,
  });
});

test('each frame has a place of its own, however many share a bar', () => {
  // 10,007 frames make 200.14 a bar, so bars differ in how many they hold. Sums of 1/64 are exact
  // in binary, which lets the times be compared for equality.
  const frames = framesOf(Array.from({ length: 10_007 }, () => 1 / 64));
  const { control } = draw(frames);
  for (const { startTime, endTime } of frames) {
    const { left, right } = control.windowBoundaries(startTime, endTime);
    expect(control.windowTimes(left, right)).toEqual({ startTime, endTime });
    const middle = (left + right) / 2;
    expect(control.windowTimes(middle, middle)).toEqual({ startTime, endTime });
  }
  expect(control.windowTimes(1, 1).startTime).toBe(frames.at(-1)!.startTime);
});

test('a window up to the right edge holds while frames come that are not drawn yet', () => {
  const [first, second, next] = framesOf([1, 1, 1]);
  const { control } = draw([first, second]);
  control.addFrame(next);
  // Two slots of 15 px end at x = 32, and the boundary lies in the last gap, at 29.5.
  expect(control.windowBoundaries(second.startTime, next.endTime).right * 200).toBeLessThan(33);
});

test('a window begins and ends with a bar', () => {
  // Slots of 15 px from x = 2 on, the last 5 px of each a gap.
  const { control } = draw(framesOf([1, 1, 1, 1]));
  const times = (left: number, right: number) => Object.values(control.windowTimes(left / 200, right / 200));
  const edges = (start: number, end: number) =>
    Object.values(control.windowBoundaries(start, end)).map(edge => edge * 200);

  expect(times(0, 200)).toEqual([1, Infinity]);
  // 13 lies in the gap after the first bar, so the window begins with the second frame. 40 lies in
  // the third slot.
  expect(times(13, 40)).toEqual([2, 4]);
  // One pixel short of the edge the end is no longer open, and the last frame's end holds.
  expect(times(0, 199)).toEqual([1, 5]);
  expect(times(0, 1)).toEqual([1, 2]);
  expect(times(100, 150)).toEqual([Infinity, Infinity]);

  expect(edges(0, Infinity)).toEqual([0, 200]);
  // The gap is a third of a slot, so the left edge is 2 + (1 - 1/6) * 15 = 14.5.
  expect(edges(2, 4).map(Math.floor)).toEqual([14, 44]);
  expect(edges(2.5, 9).map(Math.floor)).toEqual([14, 59]);
  expect(edges(0, 1)).toEqual([0, 0]);

  control.reset();
  // Without bars, time runs evenly again: half of the width is 1 + 2 * 0.5 = 2 s.
  expect(times(100, 200)).toEqual([2, 3]);
  expect(edges(2, 3)).toEqual([0, 200]);
});

test('with frames of another thread the bars are theirs, over the frames that they have shown', () => {
  const background = framesOf([0.02, 0.02, 0.02], true);
  background[0].mainThreadFrameId = '1';
  background[2].mainThreadFrameId = 'unknown';
  const { control, canvas } = draw([...framesOf([0.001, 0.03]), ...background]);

  expect(paintedRuns(canvas, { y: 13 }, 255)).toHaveLength(3);
  // Only the first frame names a main thread frame that exists; the other two slots stay empty
  // below the band.
  expect(paintedRuns(canvas, { y: 30 }, 255).map(([first]) => Math.floor(first / 15))).toEqual([0]);
  expect(control.windowTimes(0.17, 0.2).startTime).toBe(background[2].startTime);
});

test('without a width there are no bars to snap to', () => {
  const { control } = draw(framesOf([1, 1]), 0);
  expect(control.windowBoundaries(2, 3)).toEqual({ left: 0, right: 1 });
});
