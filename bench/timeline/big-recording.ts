import type { TimelineEvent } from '../../scrutor/timeline/model/timeline-event.ts';

/** Tasks of the big recording, and of its baseline. */
export const bigTaskCount = 50_000;
export const smallTaskCount = 50;

/** From one task to the next, in ms: too far for their records to merge. */
const taskInterval = 16;

/** Enough frames that they share bars, and few enough that a task still weighs about its three records. */
const tasksPerFrame = 4;

/** What the panel counts of so many tasks: their rows, and the starts of frames, which are none. */
export function recordCount(taskCount: number): number {
  return 3 * taskCount + Math.ceil(taskCount / tasksPerFrame);
}

/** A function call, a layout and a paint, with counters that rise and fall. The calls are of 200 functions. */
export function bigTask(index: number): TimelineEvent {
  const start = 1_000_000 + index * taskInterval + 0.125;
  const usedHeapSize = 20_000_000 + (index % 700) * 10_000;
  const counters = { documents: 2, nodes: 1000 + (index % 900), jsEventListeners: 40 + (index % 70) };
  const quad = [0, 0, 800, 0, 800, 100 + (index % 500), 0, 100 + (index % 500)];
  const work = (type: string, from: number, to: number, data: object) => ({
    type,
    startTime: start + from,
    endTime: start + to,
    frameId: '1.1',
    usedHeapSize,
    counters,
    data,
  });
  const script = { scriptName: `http://shop.test/js/part-${index % 10}.js`, scriptLine: 1 + (index % 200) };
  return {
    ...work('Program', 0, 9, {}),
    children: [
      ...(index % tasksPerFrame ? [] : [{ type: 'BeginFrame', startTime: start, data: { id: index } }]),
      work('FunctionCall', 0.5, 4, script),
      work('Layout', 4, 6.5, { dirtyObjects: 12, totalObjects: 900, partialLayout: false, root: quad }),
      work('Paint', 6.5, 8.5, { clip: quad }),
    ],
  };
}

/** As a saved file has it. */
export function recordingText(records: TimelineEvent[]): string {
  return `[${['bench', ...records].map(element => JSON.stringify(element)).join(',\n')}]`;
}
