/*
 * Covers the two delicate parts of `VelsorObject`: changing the list of listeners during a
 * dispatch, and matching listener and receiver on removal.
 */
import { expect, test } from 'vitest';
import { VelsorObject } from './velsor-object.ts';

class Source extends VelsorObject<{ changed: number; idle: undefined }> {}

test('dispatch walks a copy, in order, and stops where it is told to', () => {
  const source = new Source();
  const calls: string[] = [];
  const second = () => calls.push('second');
  const third = () => calls.push('third');
  source.addEventListener('changed', event => {
    calls.push(`first ${event.data}`);
    // The running dispatch still calls `second` from its copy, but does not see `third`. Both
    // changes count from the next dispatch on.
    source.removeEventListener('changed', second);
    source.addEventListener('changed', third);
    if (event.data === 2) event.consume(true);
  });
  source.addEventListener('changed', second);

  expect(source.dispatchEventToListeners('changed', 1)).toBe(false);
  expect(calls).toEqual(['first 1', 'second']);
  calls.length = 0;
  // `third` is registered by now, yet `consume(true)` ends the walk before it and makes the result
  // true.
  expect(source.dispatchEventToListeners('changed', 2)).toBe(true);
  expect(calls).toEqual(['first 2']);
});

test('a pair of listener and receiver is removed as often as it was added, and no other', () => {
  const source = new Source();
  const receiver = { count: 0 };
  function count(this: typeof receiver) {
    this.count++;
  }
  source.addEventListener('idle', count, receiver);
  source.addEventListener('idle', count, receiver);
  // Without its receiver the pair does not match, so both entries stay and the count reaches 2.
  source.removeEventListener('idle', count);
  source.dispatchEventToListeners('idle');
  expect(receiver.count).toBe(2);
  source.removeEventListener('idle', count, receiver);
  expect(source.hasEventListeners('idle')).toBe(false);
  expect(source.dispatchEventToListeners('idle')).toBe(false);
});
