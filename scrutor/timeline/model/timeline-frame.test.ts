/*
 * Checks how records are cut into frames and how frames are summed up. The first tests feed a
 * model to a `TimelineFrameController` and collect what its first receiver gets; the last two
 * build closed frames by hand for `FrameStatistics`. Records are given in ms and frames come out
 * in seconds.
 */
import { expect, test } from 'vitest';
import { modelWith, record, task } from '../testing.ts';
import { FrameStatistics, TimelineFrame } from './timeline-frame.ts';
import { TimelineFrameController } from './timeline-frame-controller.ts';
import type { TimelineModel } from './timeline-model.ts';

const beginFrame = (time: number, members = {}) => record('BeginFrame', time, undefined, members);

/** Every number to the microsecond. */
const rounded = (value: unknown) =>
  JSON.parse(JSON.stringify(value), (_, member) =>
    typeof member === 'number' ? +member.toFixed(6) + 0 : member,
  );

function cutFrames(model: TimelineModel) {
  const frames: TimelineFrame[] = [];
  const controller = new TimelineFrameController(
    model,
    { addFrame: frame => frames.push(frame) },
    { addFrame() {} },
  );
  return { frames, controller };
}

function framesOf(...durations: number[]): TimelineFrame[] {
  // The index serves as start and as offset, so frames begin a second apart however short they
  // are.
  return durations.map((duration, index) =>
    Object.assign(new TimelineFrame(index, index, false), { duration, timeByCategory: { other: 1 } }),
  );
}

test('a frame that begins inside a task takes the rest of it, and the last frame stays open', () => {
  const call = record('FunctionCall', 101, 105, { children: [record('ParseHTML', 102, 103)] });
  const { frames } = cutFrames(
    modelWith(
      beginFrame(90),
      task(100, 120, call, beginFrame(110), record('Layout', 111, 114)),
      beginFrame(130),
    ),
  );
  // The first frame keeps 10 ms of the task, up to the start at 110: 3 scripting, 1 loading and 6
  // other. The second gets the remaining 10, of which Layout takes 3. The start at 130 closes it
  // and opens a third, which is not reported.
  expect(rounded(frames)).toMatchObject([
    {
      startTime: 0.09,
      duration: 0.02,
      cpuTime: 0.01,
      timeByCategory: { scripting: 0.003, loading: 0.001, other: 0.006 },
    },
    {
      startTimeOffset: 0.02,
      endTime: 0.13,
      cpuTime: 0.01,
      timeByCategory: { rendering: 0.003, other: 0.007 },
    },
  ]);
});

test('other threads have frames of their own, which take no time and name the main frame that they show', () => {
  const activate = (time: number, id: number) =>
    record('ActivateLayerTree', time, undefined, { thread: 'a', data: { id } });
  const { frames } = cutFrames(
    modelWith(
      activate(0, 1),
      beginFrame(1, { data: { id: 7 } }),
      beginFrame(2, { thread: 'a' }),
      record('Rasterize', 3, 6, { thread: 'b' }),
      activate(7, 7),
      beginFrame(10, { thread: 'b' }),
      beginFrame(12),
    ),
  );
  // The background frame comes first because it closes first, at 10 ms against 12. Thread b closes
  // what thread a has opened, since both share one sequence. The activation at 0 finds no open
  // frame and is lost; the one at 7 supplies the id.
  expect(rounded(frames)).toMatchObject([
    { isBackground: true, startTime: 0.002, duration: 0.008, cpuTime: 0, mainThreadFrameId: '7' },
    { isBackground: false, duration: 0.011, id: '7' },
  ]);
});

test('the controller follows the model until it is disposed, and begins anew after a clearing', () => {
  const model = modelWith(beginFrame(0));
  const { frames, controller } = cutFrames(model);
  model.reset();
  model._addRecord(beginFrame(1000));
  model._addRecord(beginFrame(2000));
  controller.dispose();
  model._addRecord(beginFrame(3000));
  // Had the frame from 0 outlived the reset, one from 0 to 1 would come first; were the controller
  // still listening, the record at 3000 would close another.
  expect(frames).toMatchObject([{ startTime: 1, endTime: 2 }]);
});

test('statistics', () => {
  // The mean of the squares is 0.0014 / 3; less 0.02 squared that leaves about 0.0000667, whose
  // root is 0.008165. The last frame starts at 2 and lasts 0.03, hence the end offset.
  expect(rounded(new FrameStatistics(framesOf(0.02, 0.01, 0.03)))).toEqual({
    frameCount: 3,
    minDuration: 0.01,
    maxDuration: 0.03,
    average: 0.02,
    stddev: 0.008165,
    timeByCategory: { other: 3 },
    startOffset: 0,
    endOffset: 2.03,
  });
});

test('equal frames have a deviation, however their sums are rounded', () => {
  for (let count = 1; count <= 60; count++) {
    // A difference just below 0 would have the root NaN, which is close to no number.
    expect(new FrameStatistics(framesOf(...Array(count).fill(1 / 60))).stddev).toBeCloseTo(0, 6);
  }
});
