import { expect, test } from 'vitest';
import { CallbackBarrier } from './callback-barrier.ts';

test('the final callback runs once, after the last of the others, or at once', () => {
  const calls: unknown[] = [];
  const barrier = new CallbackBarrier();
  const first = barrier.createCallback((a: number, b: string) => calls.push([a, b]));
  const second = barrier.createCallback();
  const third = barrier.createCallback(() => calls.push('third'));
  barrier.callWhenDone(() => calls.push('done'));
  second();
  first(1, 'b');
  third();
  expect(calls).toEqual([[1, 'b'], 'third', 'done']);

  new CallbackBarrier().callWhenDone(() => calls.push('at once'));
  expect(calls.at(-1)).toBe('at once');
});
