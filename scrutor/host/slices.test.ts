/*
 * Drives `runInSlices` with a generator that moves a mocked clock itself, so where a slice ends
 * does not depend on the machine.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { postTask } from './post-task.ts';
import { runInSlices } from './slices.ts';

afterEach(() => vi.restoreAllMocks());

let steps: number[];

/** Five steps, each of which takes 5 ms on a clock that stands still otherwise. */
function runSlowWork(done: (result: string) => void): () => void {
  steps = [];
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  function* slowWork() {
    for (let step = 1; step <= 5; step++) {
      steps.push(step);
      clock.mockReturnValue(step * 5);
      yield;
    }
    return 'result';
  }
  return runInSlices(slowWork(), done);
}

test('long work rests between its slices and ends with its result', async () => {
  const done = vi.fn();
  runSlowWork(done);
  // The first slice may run until 8 ms: step 1 leaves the clock at 5, step 2 at 10, so the rest is
  // posted.
  expect(steps).toEqual([1, 2]);
  await expect.poll(() => done).toHaveBeenCalledExactlyOnceWith('result');
});

test('work that was cancelled takes no further step', async () => {
  const done = vi.fn();
  runSlowWork(done)();
  // Tasks run in the order posted, so the waiting slice has had its turn before this resolves.
  await new Promise<void>(resolve => postTask(resolve));
  expect([steps, done.mock.calls]).toEqual([[1, 2], []]);
});
