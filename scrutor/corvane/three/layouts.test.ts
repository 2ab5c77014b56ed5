/*
 * Pins the places of single tiles at a sphere radius of 1000, among them both sides of a wrap: 19
 * and 20 in Table, 24 and 25 in Grid.
 */
import { expect, test } from 'vitest';
import { type LayoutName, placeOf } from './layouts.ts';

test.each<[LayoutName, number, number, [number, number, number]]>([
  ['Table', 0, 21, [-1540, 1100, 0]],
  ['Table', 19, 21, [1500, 1100, 0]],
  ['Table', 20, 21, [-1540, 900, 0]],
  ['Sphere', 0, 1, [0, 0, -1000]],
  // On the equator.
  ['Sphere', 50, 100, [-907.84, 419.32, 0]],
  ['Helix', 0, 1, [0, 450, -1100]],
  ['Helix', 9, 10, [-1099.99, 378, 4.62]],
  ['Grid', 24, 101, [800, -800, -2000]],
  ['Grid', 25, 101, [-800, 800, -1000]],
  ['Grid', 100, 101, [-800, 800, 2000]],
])('%s: tile %i of %i', (layout, index, count, expected) => {
  const { x, y, z } = placeOf(layout, index, count, 1000);
  // One digit allows a difference below 0.05, so expected values can be rounded.
  for (const [axis, value] of [x, y, z].entries()) expect(value).toBeCloseTo(expected[axis], 1);
});
