/*
 * Answers three questions out of order and checks which of the two functions receives each answer.
 */
import { expect, test, vi } from 'vitest';
import { NewestOnly } from './newest-only.ts';

test('answers that were overtaken or forgotten are set aside, in whatever order they come', () => {
  const newest = new NewestOnly();
  const [take, release] = [vi.fn(), vi.fn()];
  const [first, second] = [newest.callback(take, release), newest.callback(take, release)];
  second('second');
  // This answer was already void when the second callback was made, not only once 'second' had
  // arrived.
  first('first');
  const third = newest.callback(take, release);
  newest.forget();
  third('third');
  expect([take.mock.calls.flat(), release.mock.calls.flat()]).toEqual([['second'], ['first', 'third']]);
});
