/*
 * Generates large CPU profiles and times the flame chart or the bottom-up tree made of them. The
 * exported functions do not depend on each other; each gets its data from largeProfile, and
 * bottomUpTree and search share showTree. A LongestTask is read only after a short wait, since the
 * browser reports a long task after it has ended.
 */
import '../../scrutor/ui/theme.css';
import { generateCPUProfile, type Routine } from '../../phone/page/profiler/cpu-profile.ts';
import { Random } from '../../phone/recording/random.ts';
import { showGrid } from '../../scrutor/grids/table/testing.ts';
import { startModels } from '../../scrutor/network/testing.ts';
import { CPUProfileView } from '../../scrutor/profiles/cpu/cpu-profile-view.ts';
import { colorGenerator } from '../../scrutor/profiles/flame/color-generator.ts';
import { CPUFlameChartDataProvider } from '../../scrutor/profiles/flame/cpu-flame-chart-data.ts';
import { FlameChart } from '../../scrutor/profiles/flame/flame-chart.ts';
import type { CPUProfile } from '../../scrutor/profiles/model/cpu-profile.ts';
import { MeasuredProfile } from '../../scrutor/profiles/model/measured-profile.ts';
import { ProfileHeader } from '../../scrutor/profiles/profile-header.ts';
import { ProfileType } from '../../scrutor/profiles/profile-type.ts';
import { timeNextFrame } from '../frame-cost.ts';
import { LongestTask } from '../longest-task.ts';
import { median, timeOf } from '../timing.ts';

const [width, height] = [1200, 700];

/** Each sample opens about one entry. */
export async function chart(sampleCount: number) {
  const profile = new MeasuredProfile(largeProfile(sampleCount, 100_000));
  const { promise: isReady, resolve } = Promise.withResolvers<void>();
  const longestTask = new LongestTask();
  // Ends the task that made the profile. The take after it drops that task, so that building
  // covers the provider alone.
  await new Promise(resolve => setTimeout(resolve));
  longestTask.take();
  const provider = new CPUFlameChartDataProvider(profile, isBusy => isBusy || resolve());
  // The first call may have no data yet. The promise then resolves when the provider reports that
  // it is no longer busy.
  if (!provider.timelineData(colorGenerator)) await isReady;
  await new Promise(resolve => setTimeout(resolve, 50));
  const building = longestTask.take();
  const { entryOffsets, totalTime } = provider.timelineData(colorGenerator)!;
  const chart = new FlameChart(provider);
  showGrid(chart, width, height);
  chart.element.parentElement!.style.position = 'relative';
  const redraw = async () => {
    const times: number[] = [];
    // The median of 15 rounds keeps a single slow one, such as one with a garbage collection, out
    // of the result.
    for (let round = 0; round < 15; round++) {
      await timeNextFrame();
      times.push(timeOf(() => chart.mainPane.update()));
    }
    return median(times);
  };
  const whole = await redraw();
  const lookUps = 1000;
  // One lookup is too short for the clock, so a thousand are timed and divided. They go from x
  // 1200 down to 201, at heights between 620 and 471.
  const finding = timeOf(() => {
    for (let x = 0; x < lookUps; x++)
      chart.mainPane._coordinatesToEntryIndex(width - x, height - 80 - (x % 150));
  });
  // Selected only after whole has been measured, so that the second redraw is the one with the
  // last 5 percent.
  chart.selectRange(0.95 * totalTime, totalTime);
  return {
    entries: entryOffsets.length,
    building,
    whole,
    twentieth: await redraw(),
    finding: finding / lookUps,
  };
}

export async function bottomUpTree(nodeCount: number, depth: number) {
  const text = JSON.stringify(largeProfile(3 * nodeCount, nodeCount, depth));
  let record!: CPUProfile;
  const parsing = timeOf(() => {
    record = JSON.parse(text);
  });
  // The frame is asked for before the work, and the sum below leaves out the wait between the two.
  const frame = timeNextFrame();
  const showing = timeOf(() => showTree(record)) + (await frame);
  return { nodes: new MeasuredProfile(record).nodes.length, parsing, showing };
}

export async function search(nodeCount: number) {
  const view = showTree(largeProfile(3 * nodeCount, nodeCount));
  await new Promise(resolve => setTimeout(resolve, 200));
  const longestTask = new LongestTask();
  await new Promise(resolve => setTimeout(resolve));
  const start = performance.now();
  // The name of each generated function begins with f, so this search has as many hits as it can
  // get.
  const rows = await new Promise<number>(resolve =>
    view.performSearch('f', (_view, count) => resolve(count)),
  );
  const time = performance.now() - start;
  await new Promise(resolve => setTimeout(resolve, 50));
  return { rows, time, longestTask: longestTask.take() };
}

function showTree(record: CPUProfile): CPUProfileView {
  startModels();
  const view = new CPUProfileView(new ProfileHeader(new ProfileType('CPU', ''), ''), record);
  view.element.style.flex = '1';
  showGrid(view, width, height);
  view.dataGrid.writePage();
  return view;
}

/** 5,000 functions in 25 layers, each calling some of the next layer; before them one chain of calls. */
function largeProfile(sampleCount: number, maxNodes: number, chainLength = 1): CPUProfile {
  // A fixed seed gives the same profile in each run, which keeps the results comparable.
  const random = new Random(1);
  let count = 0;
  const routine = (calls: Routine['calls']): Routine => {
    count++;
    return {
      functionName: `f${count}`,
      url: 'app.js',
      scriptId: '1',
      lineNumber: count,
      work: [1, 1],
      calls,
    };
  };
  let layer: Routine[] = [];
  for (let level = 0; level < 25; level++) {
    // The lowest layer finds nothing below it and so calls nothing. Further up, slice(0, 3) only
    // sets the number of calls to three; their targets are drawn at random and may repeat.
    const below = layer;
    layer = Array.from({ length: 200 }, () => routine(below.slice(0, 3).map(() => [random.of(below), 0.4])));
  }
  let chain = routine([]);
  // The chain grows from the innermost call outwards, so the last one made is the outermost. A
  // chainLength of 1 leaves a single function without calls.
  for (let level = 1; level < chainLength; level++) chain = routine([[chain, 1]]);
  const size = { startTime: 0, duration: sampleCount, samplingInterval: 1, maxNodes };
  return generateCPUProfile(1, [chain, ...layer], size);
}
