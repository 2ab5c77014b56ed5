/*
 * Checks the channel at three depths: whole snapshots loaded and questioned through their proxies,
 * the dispatcher alone with calls written by hand, and the worker proxy alone over a stub that
 * never replies by itself. The first kind leans on replies coming in the order of the calls, so
 * awaiting a later answer settles the earlier ones.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { HeapSnapshotWorkerDispatcher } from '../engine/worker-dispatcher.ts';
import { buildSnapshot, loadSnapshot } from '../testing.ts';
import type { HeapSnapshotWorkerCall } from './messages.ts';
import { HeapSnapshotRealWorker } from './real-worker.ts';
import { createComparator } from './records.ts';
import { HeapSnapshotProxy } from './snapshot-proxy.ts';
import { HeapSnapshotWorkerProxy } from './worker-proxy.ts';
import { HeapSnapshotWorkerWrapper } from './worker-wrapper.ts';

const text = buildSnapshot({ Window: { edges: ['Cart'] }, Cart: { id: 21 } });

// Runs after a failed test too, so fake timers cannot stall the tests that wait for real replies.
afterEach(() => vi.useRealTimers());

/**
 * A call that fails never runs `done`, so the promise stays pending and the test ends by its
 * timeout.
 */
function answerOf<Result>(ask: (done: (result: Result) => void) => void): Promise<Result> {
  return new Promise(ask);
}

test('a real worker loads a snapshot, and its providers can be used at once', async () => {
  const events: unknown[] = [];
  const channel = new HeapSnapshotWorkerProxy(new HeapSnapshotRealWorker(), (_, data) => events.push(data));
  const loader = channel.createLoader('JSHeapSnapshot', HeapSnapshotProxy);
  loader.write(text);
  loader.close(() => events.push('closed'));
  // Still in time after `close`, since consumers are called only once the static data has come
  // back in a later task.
  const snapshot = await answerOf<HeapSnapshotProxy>(done => loader.addConsumer(done));
  // Progress texts and "closed" share one list. "closed" comes between the two because the close
  // callback runs before `buildSnapshot` is posted.
  expect(events.slice(3, 6)).toEqual(['Parsing strings…', 'closed', 'Processing snapshot…']);
  expect(snapshot.totalSize).toBe(20);

  const provider = snapshot.createNodesProviderForClass('Cart', 'allObjects');
  provider.sortAndRewind(createComparator(['id', true, 'id', true]), () => {});
  // Asks for five where there is one Cart. The array must match in length, so this also covers the
  // cut at the list's end.
  expect(await answerOf(done => provider.serializeItemsRange(0, 5, done))).toMatchObject({
    items: [{ id: 21 }],
  });
  snapshot.dispose();
});

test('two snapshots with one uid are two bases', async () => {
  const [first, second] = await Promise.all([loadSnapshot(text), loadSnapshot(text)]);
  expect(first.uid).toBe(second.uid);
  expect(first.snapshotId).not.toBe(second.snapshotId);
});

test('a call that fails is logged and not answered; the next one is', async () => {
  const log = vi.fn();
  Velsor.log = log;
  const snapshot = await loadSnapshot(text);
  const provider = snapshot.createEdgesProvider(0, false);
  provider.dispose();
  const answered = vi.fn();
  // The disposed proxy still posts, under an id that the worker has dropped.
  provider.isEmpty(answered);
  // This reply comes after the one to `isEmpty`, so the checks below cannot run too early.
  expect(await answerOf(done => snapshot.nodeClassName(21, done))).toBe('Cart');
  expect(answered).not.toHaveBeenCalled();
  expect(log.mock.calls).toEqual([
    ["An error happened when a call for method 'isEmpty' was requested"],
    [expect.stringContaining('No object has the id 3')],
  ]);
});

test('the dispatcher answers every call once', () => {
  class Thing {
    size = 3;
    nothing = () => null;
  }
  const replies: unknown[] = [];
  const dispatcher = new HeapSnapshotWorkerDispatcher(new Map([['Thing', Thing]]), reply =>
    replies.push(reply),
  );
  // The position is the call id. Disposing the unknown id 9 is no error, but id 2 fails as a
  // getter because the factory before it returned null. `size` is no function, and "constructor"
  // is not a key of the class map.
  const calls: Omit<HeapSnapshotWorkerCall, 'callId'>[] = [
    { disposition: 'create', objectId: 1, methodName: 'Thing' },
    { disposition: 'getter', objectId: 1, methodName: 'size' },
    { disposition: 'factory', objectId: 1, methodName: 'nothing', newObjectId: 2 },
    { disposition: 'dispose', objectId: 9 },
    { disposition: 'getter', objectId: 2, methodName: 'size' },
    { disposition: 'method', objectId: 1, methodName: 'size' },
    { disposition: 'create', objectId: 3, methodName: 'constructor' },
  ];
  for (const [callId, call] of calls.entries()) dispatcher.dispatchMessage({ data: { callId, ...call } });
  const failure = { error: expect.any(String), errorCallStack: expect.any(String) };
  expect(replies).toEqual([
    { callId: 0 },
    { callId: 1, result: 3 },
    { callId: 2, result: false },
    { callId: 3 },
    { callId: 4, ...failure, errorMethodName: 'size' },
    { callId: 5, ...failure, errorMethodName: 'size' },
    { callId: 6, ...failure, errorMethodName: 'constructor' },
  ]);
});

test('a long call is reported until its reply, and no timer runs while nothing waits', () => {
  vi.useFakeTimers();
  const worker = new (class extends HeapSnapshotWorkerWrapper {
    postMessage = vi.fn();
    terminate = vi.fn();
  })();
  const channel = new HeapSnapshotWorkerProxy(worker);
  const flags: boolean[] = [];
  channel.addEventListener('wait', event => flags.push(event.data));
  channel.startCheckingForLongRunningCalls();
  // Even an empty completion counts as waiting; without one, no check would be scheduled.
  channel.callMethod({}, 1, 'slow');
  vi.advanceTimersByTime(700);
  worker.dispatchEventToListeners('message', { callId: 1 });
  vi.advanceTimersByTime(300);
  // False at the start, true at 300 and 600 ms, then false at 900, after the reply at 700. With
  // nothing waiting, that check sets no further timer.
  expect(flags).toEqual([false, true, true, false]);
  expect(vi.getTimerCount()).toBe(0);

  channel.callMethod({}, 1, 'slow');
  channel.dispose();
  // Dropped without being posted, so it does not start the checks again.
  channel.callMethod({}, 1, 'late');
  expect([vi.getTimerCount(), worker.terminate.mock.calls.length]).toEqual([0, 1]);
});
