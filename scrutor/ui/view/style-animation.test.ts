/*
 * Runs style animations on a fake clock, so that frames and elapsed time are exact. The expected
 * frames presume that the system does not ask for less motion, which would cut the duration to 0.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { animateStyle } from './style-animation.ts';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

test('moves styles from where they are to their end values', () => {
  const element = createChild(document.body, 'div');
  element.style.cssText = 'width: 100px; opacity: 1';
  const frames: [width: number, finished: boolean][] = [];
  animateStyle([{ element, end: { width: 200, opacity: 0.5 } }], 64, finished => {
    frames.push([element.offsetWidth, finished]);
  });
  // The clock's frames come every 16 ms.
  vi.runAllTimers();
  // Each frame adds 16/64 of the way from 100 to 200, thus 25 px. The fourth reaches the full 64
  // ms and writes the end values themselves.
  expect(frames).toEqual([
    [125, false],
    [150, false],
    [175, false],
    [200, true],
  ]);
  expect([element.style.width, element.style.opacity]).toEqual(['200px', '0.5']);
  element.remove();
});

test('can be completed at once, and only once', () => {
  const element = document.createElement('div');
  const callback = vi.fn();
  const animation = { element, start: { 'flex-basis': 23 }, end: { 'flex-basis': 200 } };
  const controller = animateStyle([animation], 1000, callback);
  expect(element.style.flexBasis).toBe('23px');
  controller.forceComplete();
  controller.forceComplete();
  expect(element.style.flexBasis).toBe('200px');
  // The frame requested at the start is still due; it must find the animation completed and not
  // call back again.
  vi.runAllTimers();
  expect(callback.mock.calls).toEqual([[true]]);
});
