/*
 * Drives a progress bar through two parts of a composite, from partial work through cancelling to
 * the end, and checks the page and the events at each stage.
 */
import { expect, test, vi } from 'vitest';
import { CompositeProgress } from '../../foundation/progress.ts';
import { ProgressIndicator } from './progress-indicator.ts';

test('the bar shows the work of its parts, cancels them, and leaves the page when all are done', () => {
  const indicator = new ProgressIndicator();
  const done = vi.fn();
  const canceled = vi.fn();
  indicator.addEventListener('Done', done);
  indicator.show(document.body);
  const parts = new CompositeProgress(indicator);
  const first = parts.createSubProgress();
  const second = parts.createSubProgress();
  second.addEventListener('Canceled', canceled);
  first.setTotalWork(4);
  first.setWorked(2, 'Reading');
  const { element } = indicator;
  // The first part is half done, 2 of 4, and the second not begun: (0.5 + 0) / 2 = 0.25.
  expect(element.querySelector('progress')!.position).toBe(0.25);
  expect(element.textContent).toContain('Reading');

  element.querySelector('button')!.click();
  expect([second.isCanceled(), canceled.mock.calls.length]).toEqual([true, 1]);
  // Cancelling ends nothing by itself: the bar stays until the second part is done too.
  first.done();
  expect(element.isConnected).toBe(true);
  second.done();
  expect([element.isConnected, done.mock.calls.length]).toEqual([false, 1]);
});
