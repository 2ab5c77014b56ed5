/*
 * Logs the calls that two objects receive from nested batches, to check when and in which order
 * they run.
 */
import { expect, test } from 'vitest';
import { endBatchUpdate, invokeOnceAfterBatchUpdate, startBatchUpdate } from './batch-update.ts';

test('deferred work runs once, after the outermost batch, object by object', () => {
  const calls: string[] = [];
  class Worker {
    constructor(readonly name: string) {}
    f() {
      calls.push(`${this.name}.f`);
      invokeOnceAfterBatchUpdate(this, this.h);
    }
    g() {
      calls.push(`${this.name}.g`);
    }
    h() {
      calls.push(`${this.name}.h`);
    }
  }
  const [a, b] = [new Worker('a'), new Worker('b')];
  startBatchUpdate();
  startBatchUpdate();
  invokeOnceAfterBatchUpdate(a, a.f);
  invokeOnceAfterBatchUpdate(b, b.g);
  invokeOnceAfterBatchUpdate(a, a.g);
  // Adds nothing to the set kept for `a`. That set runs as a whole before `b`'s, so `a.g` precedes
  // `b.g` though requested later.
  invokeOnceAfterBatchUpdate(a, a.f);
  endBatchUpdate();
  expect(calls).toEqual([]);
  endBatchUpdate();
  // What the last calls ask for runs at once.
  expect(calls).toEqual(['a.f', 'a.h', 'a.g', 'b.g']);
});
