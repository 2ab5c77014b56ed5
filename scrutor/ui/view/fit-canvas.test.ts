/*
 * Checks `fitCanvas` against a stubbed pixel ratio, in the canvas's own pixels and in the page's.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { fitCanvas } from './fit-canvas.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  [1, 101, 40],
  [2, 202, 80],
  [1.5, 152, 60],
])('at a pixel ratio of %d a canvas has %d by %d pixels and covers its element', (ratio, width, height) => {
  vi.stubGlobal('devicePixelRatio', ratio);
  const element = createChild(document.body, 'div');
  element.style.cssText = 'width: 101px; height: 40px';
  const canvas = createChild(element, 'canvas');
  fitCanvas(canvas, element);

  expect([canvas.width, canvas.height]).toEqual([width, height]);
  // At 1.5, 101 px make 151.5, rounded to 152; the style is then 101.33 px, which `offsetWidth`
  // reports as 101.
  expect([canvas.offsetWidth, canvas.offsetHeight]).toEqual([101, 40]);
  element.remove();
});
