/*
 * Tests the heap commands from the window's side, with snapshots fetched in chunks and read by the
 * front-end's own engine. The first two tests check that the generated heap, its ids and the
 * reported statistics agree with one another; the last checks that the commands are refused where
 * no shop has been opened.
 */
import { expect, test } from 'vitest';
import { allObjectsKey, createComparator } from '../../../scrutor/heap/channel/records.ts';
import { analyse } from '../../../scrutor/heap/engine/testing.ts';
import { openShop, startPhone, TestWindow } from '../../testing.ts';
import { leakingClass } from './generated-heap.ts';

/** The newest snapshot that the window has heard of. */
async function fetchSnapshot(window: TestWindow) {
  // The latest header counts even if its snapshot has been removed since; the end of the first
  // test depends on this.
  const { uid } = window.heard<{ header: { uid: number } }>('HeapProfiler.addProfileHeader').at(-1)!.header;
  await window.ask('HeapProfiler.getHeapSnapshot', { uid });
  const chunks = window.heard<{ uid: number; chunk: string }>('HeapProfiler.addHeapSnapshotChunk');
  return analyse(chunks.filter(event => event.uid === uid).map(event => event.chunk));
}

test('two snapshots differ by the leak, whose objects the page can show', async () => {
  const window = await openShop();
  await window.ask('HeapProfiler.takeHeapSnapshot');
  const first = await fetchSnapshot(window);
  await window.ask('HeapProfiler.takeHeapSnapshot');
  const second = await fetchSnapshot(window);
  const diff = second.calculateSnapshotDiff(1, first.aggregatesForDiff());
  // Every snapshot is preceded by a leak of 12 listeners with a closure each. The comparison
  // covers the whole diff, so a change in any further class fails it.
  expect(Object.fromEntries(diff)).toEqual({
    [leakingClass]: expect.objectContaining({ addedCount: 12, removedCount: 0 }),
    '(closure)': expect.objectContaining({ addedCount: 12, removedCount: 0 }),
  });

  // These are the three kinds of object that the page can hand out. Each must come back from its
  // handle to the id it was asked by.
  for (const className of [leakingClass, 'HTMLDocument', 'Window / https://shop.test/']) {
    const objects = second.createNodesProviderForClass(className, allObjectsKey);
    objects.sortAndRewind(createComparator(['id', true, 'id', true]));
    const objectId = String(objects.serializeItemsRange(0, 1).items[0].id);
    const { result } = await window.ask<{ result: object }>('HeapProfiler.getObjectByHeapObjectId', {
      objectId,
    });
    expect(await window.ask('HeapProfiler.getHeapObjectId', result)).toEqual({
      heapSnapshotObjectId: objectId,
    });
  }

  await window.ask('HeapProfiler.removeProfile', { uid: 2 });
  await expect(fetchSnapshot(window)).rejects.toThrow('No snapshot');
});

test('what a recording reports of an interval is what its snapshot has between the interval’s ids', async () => {
  const window = await openShop();
  await window.ask('HeapProfiler.startTrackingHeapObjects');
  const closed = await window.hear<{ lastSeenObjectId: number }>('HeapProfiler.lastSeenObjectId', 3);
  await window.ask('HeapProfiler.stopTrackingHeapObjects');
  // The first report covers the heap as it was at the start, so the first two ids enclose what
  // interval 1 allocated.
  const [minNodeId, maxNodeId] = closed.map(event => event.lastSeenObjectId);
  const classes = (await fetchSnapshot(window)).aggregates(false, 'range', { minNodeId, maxNodeId });
  // The third report is the first to open with interval 1 after its garbage has gone. The second
  // still counts that garbage, which no snapshot contains.
  const [index, , size] = window.heard<{ statsUpdate: number[] }>('HeapProfiler.heapStatsUpdate')[2]
    .statsUpdate;
  expect([index, size]).toEqual([1, [...classes.values()].reduce((sum, { self }) => sum + self, 0)]);
});

test('behind the proxy there is no heap', async () => {
  const window = await TestWindow.open(await startPhone());
  for (const command of ['takeHeapSnapshot', 'startTrackingHeapObjects']) {
    await expect(window.ask(`HeapProfiler.${command}`)).rejects.toThrow('no such data');
  }
});
