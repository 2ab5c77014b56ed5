/*
 * Tests the timeline through the messages that a window hears. A test starts the recording, waits
 * until a certain type of record has come, and then checks the records gathered so far. Records
 * nest, so the helpers flatten them before they search by type.
 */
import { expect, test } from 'vitest';
import { openShop, startPhone, TestWindow, until } from '../../testing.ts';
import type { StackFrame } from '../../traffic/exchange-events.ts';
import { textAt } from '../frames/resources.ts';
import { openDocument } from '../testing.ts';

interface TimelineRecord {
  type: string;
  startTime: number;
  endTime?: number;
  data: Record<string, unknown>;
  children?: TimelineRecord[];
  stackTrace?: StackFrame[];
  usedHeapSize?: number;
  counters?: { nodes: number };
}

const everything = { maxCallStackDepth: 30, includeDomCounters: true, includeGPUEvents: true };

function topRecords(window: TestWindow): TimelineRecord[] {
  return window.heard<{ record: TimelineRecord }>('Timeline.eventRecorded').map(({ record }) => record);
}

/**
 * Puts a record ahead of its children. The default covers records without children and ends the
 * recursion.
 */
function flat(records: TimelineRecord[] = []): TimelineRecord[] {
  return records.flatMap(record => [record, ...flat(record.children)]);
}

function recordsOf(window: TestWindow, type: string): TimelineRecord[] {
  return flat(topRecords(window)).filter(record => record.type === type);
}

/**
 * Polls until a record of the type has arrived, since records come while the page runs. It fails
 * if `until` gives up.
 */
async function firstOf(window: TestWindow, type: string): Promise<TimelineRecord> {
  await until(() => expect(recordsOf(window, type)).not.toEqual([]));
  return recordsOf(window, type)[0];
}

test('the page plays frames, some of them slow, one task after the other, until it is stopped', async () => {
  const window = await openShop();
  await window.ask('Timeline.start', everything);
  // Waiting for a collection ensures that there are tasks on record before it, which the heap
  // checks below need.
  const collection = await firstOf(window, 'GCEvent');
  expect(window.events[0].method).toBe('Timeline.started');
  await window.ask('Timeline.stop');
  // The reload would bring new records if recording still went on, so 'Timeline.stopped' must
  // remain the last timeline event.
  await window.ask('Page.reload');
  await window.hear('Page.loadEventFired');
  expect(window.events.findLast(({ method }) => method.startsWith('Timeline.'))?.method).toBe(
    'Timeline.stopped',
  );

  const tasks = recordsOf(window, 'Program');
  // Index 0 has no predecessor and is skipped, as 0 is falsy. An empty result means that no task
  // began before the previous one ended.
  expect(tasks.filter((task, index) => index && task.startTime < tasks[index - 1].endTime!)).toEqual([]);
  const starts = recordsOf(window, 'BeginFrame').map(({ startTime }) => startTime);
  const lengths = starts
    .slice(1)
    .map((start, index) => start - starts[index])
    .sort((a, b) => a - b);
  // The median is used because slow frames would pull an average up. With 0 digits, `toBeCloseTo`
  // allows a difference below 0.5, so about 16.2 to 17.2 ms pass.
  expect(lengths[lengths.length >> 1]).toBeCloseTo(1000 / 60, 0);
  // The list is sorted, so the last is the longest gap; it must exceed 40 ms.
  expect(lengths.at(-1)).toBeGreaterThan(1000 / 25);

  const before = tasks.findLast(({ endTime }) => endTime! < collection.startTime)!;
  expect(before.usedHeapSize).toBeGreaterThan(tasks[0].usedHeapSize!);
  // A collection's `data` gives the freed amount as a positive number: from 9,000,000 down to
  // 6,400,000 it is 2,600,000.
  expect(collection.usedHeapSize).toBe(before.usedHeapSize! - Number(collection.data.usedHeapSizeDelta));
  expect(collection.counters!.nodes).toBeLessThan(before.counters!.nodes);
  expect(recordsOf(window, 'GPUTask')).not.toEqual([]);
});

test('stacks, counters and tasks of the GPU come only when asked for', async () => {
  const window = await openShop();
  await window.ask('Timeline.start', { bufferEvents: false });
  // Makes sure that records have come, or the empty list below would prove nothing.
  await firstOf(window, 'ResourceFinish');
  const unasked = flat(topRecords(window)).filter(
    ({ type, stackTrace, counters }) => type === 'GPUTask' || stackTrace || counters,
  );
  expect(unasked).toEqual([]);
});

test('the forced layout leads to its line and to its root, until the page loads again', async () => {
  const shop = await openDocument();
  const { window } = shop;
  await window.ask('Timeline.start', everything);
  const { stackTrace, data } = await firstOf(window, 'Layout');
  // Line and column count from 1 here, hence the two subtractions when they index the text.
  const { url, lineNumber, columnNumber } = stackTrace![0];
  expect(
    textAt(url)!
      .split('\n')
      [lineNumber - 1].slice(columnNumber - 1),
  ).toMatch(/^badge\.textContent/);

  // Asks with the same backend id each time, so the one call can be checked before and after the
  // reload.
  const push = () => window.ask('DOM.pushNodeByBackendIdToFrontend', { backendNodeId: data.rootNode });
  expect(await push()).toEqual({ nodeId: await shop.find('#products') });
  await window.ask('Page.reload');
  await window.hear('Page.loadEventFired');
  await shop.readDocument();
  await expect(push()).rejects.toThrow('No node with this backend id');
});

test('a reload is recorded with its requests and its three marks, ahead of the load event', async () => {
  const window = await openShop();
  await window.ask('Timeline.start', everything);
  await window.ask('Page.reload');
  await window.hear('Page.loadEventFired');
  // Cuts off the load event and what follows it, so the checks below see only what was heard ahead
  // of it.
  window.events.length = window.events.findIndex(({ method }) => method === 'Page.loadEventFired');

  // Compares with `false` because 'MarkFirstPaint' has no `isMainFrame` and must stay. Only marks
  // of the inner frame drop out.
  const marks = flat(topRecords(window)).filter(
    ({ type, data }) => type.startsWith('Mark') && data.isMainFrame !== false,
  );
  expect(marks.map(({ type }) => type)).toEqual(['MarkDOMContent', 'MarkFirstPaint', 'MarkLoad']);
  // Each request that the window heard of needs a record, but further records are allowed.
  expect(recordsOf(window, 'ResourceSendRequest').map(({ data }) => data.requestId)).toEqual(
    expect.arrayContaining(window.all('requestWillBeSent').map(({ requestId }) => requestId)),
  );
});

test('the proxy has no timeline', async () => {
  const window = await TestWindow.open(await startPhone());
  await expect(window.ask('Timeline.start')).rejects.toThrow('The phone has no such data');
});
