import { afterEach, expect, test, vi } from 'vitest';
import { postTask } from './post-task.ts';
import { runInSlices } from './slices.ts';

afterEach(() => vi.restoreAllMocks());

/** Five steps, each of which takes 10 ms on the clock. */
function* slowWork(steps: number[]) {
  const clock = vi.spyOn(performance, 'now');
  const start = performance.now();
  for (let step = 1; step <= 5; step++) {
    steps.push(step);
    clock.mockReturnValue(start + step * 10);
    yield;
  }
  return 'result';
}

test('long work rests between its slices and ends with its result', async () => {
  const steps: number[] = [];
  const done = vi.fn();
  runInSlices(slowWork(steps), done);
  expect(steps).toEqual([1, 2]);
  await expect.poll(() => done).toHaveBeenCalledExactlyOnceWith('result');
});

test('work that was cancelled takes no further step', async () => {
  const steps: number[] = [];
  const done = vi.fn();
  runInSlices(slowWork(steps), done)();
  await new Promise<void>(resolve => postTask(resolve));
  expect([steps, done.mock.calls]).toEqual([[1, 2], []]);
});
