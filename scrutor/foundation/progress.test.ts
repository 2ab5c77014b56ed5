/*
 * Checks the weighted sums that a composite sends to its parent, and the way of a cancellation
 * down to nested children. `Bar` stands for the outermost progress and logs the calls it gets, so
 * the order of the calls counts too.
 */
import { expect, test } from 'vitest';
import { CompositeProgress, type Progress, type ProgressEvents } from './progress.ts';
import { VelsorObject } from './velsor-object.ts';

class Bar extends VelsorObject<ProgressEvents> implements Progress {
  calls: string[] = [];
  canceled = false;
  setTotalWork = (total: number) => this.calls.push(`of ${total}`);
  setTitle = (title: string) => this.calls.push(title);
  setWorked = (worked: number) => this.calls.push(`${worked}`);
  worked = () => {};
  done = () => this.calls.push('done');
  isCanceled = () => this.canceled;
}

test('children report their weighted share, and the last one to finish ends the bar', () => {
  const bar = new Bar();
  const composite = new CompositeProgress(bar);
  const light = composite.createSubProgress(0);
  const heavy = composite.createSubProgress(3);
  expect(bar.calls.splice(0)).toEqual(['of 1', '0']);

  light.setTotalWork(10);
  light.setWorked(5, 'Half');
  heavy.setTotalWork(4);
  heavy.worked(2);
  // The weight 0 counts as 1, so the weights add up to 4. Half of `light` gives 0.5 / 4 = 0.125,
  // and with half of `heavy` it is (0.5 + 1.5) / 4 = 0.5.
  expect(bar.calls.splice(0)).toEqual(['0', 'Half', '0.125', '0.125', '0.5']);
  light.done();
  heavy.worked();
  expect(bar.calls.splice(0)).toEqual(['0.625', '0.8125']);
  heavy.done();
  expect(bar.calls).toEqual(['1', 'done']);
});

test('cancelling reaches nested children, outer ones first', () => {
  const bar = new Bar();
  const reached: string[] = [];
  const addChild = (parent: Progress, name: string) => {
    const child = new CompositeProgress(parent).createSubProgress();
    child.addEventListener('Canceled', () => reached.push(name));
    return child;
  };
  const outer = addChild(bar, 'outer');
  const inner = addChild(outer, 'inner');
  addChild(bar, 'last');
  // Both are needed: the event runs the listeners, while `isCanceled` asks upwards through the
  // parents to this field.
  bar.canceled = true;
  bar.dispatchEventToListeners('Canceled');
  expect(reached).toEqual(['outer', 'inner', 'last']);
  expect(inner.isCanceled()).toBe(true);
});
