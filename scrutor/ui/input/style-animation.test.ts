/*
 * Runs animateStyle in real frames, once to its natural end and once cut short, and checks the
 * styles left on the element and the calls of the callback.
 */
import { expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { animateStyle } from './style-animation.ts';

test('moves styles from where they are to their end values', async () => {
  const element = createChild(document.body, 'div');
  element.style.cssText = 'width: 100px; opacity: 1';
  const widths: number[] = [];
  await new Promise<void>(resolve => {
    animateStyle([{ element, end: { width: 200, opacity: 0.5 } }], 60, finished => {
      widths.push(element.offsetWidth);
      if (finished) resolve();
    });
  });
  // A width is read at every callback, so more than one means the change came in steps. Equal
  // neighbours pass the sorted comparison, a step back does not.
  expect(widths.length).toBeGreaterThan(1);
  expect(widths).toEqual(widths.toSorted((a, b) => a - b));
  expect([element.style.width, element.style.opacity]).toEqual(['200px', '0.5']);
  element.remove();
});

test('can be completed at once, and only once', async () => {
  const element = document.createElement('div');
  const callback = vi.fn();
  const animation = { element, start: { 'flex-basis': 23 }, end: { 'flex-basis': 200 } };
  const controller = animateStyle([animation], 1000, callback);
  expect(element.style.flexBasis).toBe('23px');
  controller.forceComplete();
  controller.forceComplete();
  expect(element.style.flexBasis).toBe('200px');
  // A frame that is still requested gets its chance to run here, so a late second call would show.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(callback.mock.calls).toEqual([[true]]);
});
