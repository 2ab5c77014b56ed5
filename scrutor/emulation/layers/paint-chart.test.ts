/*
 * Checks how commands are shared out among bars and how a window over the bars turns back into
 * steps, with widths reckoned for a pixel ratio of 1.
 */
import { expect, test } from 'vitest';
import { PaintChart } from './paint-chart.ts';

const roomFor = (bars: number) => 8 + 4 * bars;
const commands = (count: number) => [Array(count).fill(1)];

test('a bar is the mean of its commands in all profiles', () => {
  const profiles = [
    [2, 4, 9],
    [4, 8, 1],
  ];
  expect(new PaintChart(profiles, roomFor(3)).barTimes).toEqual([3, 6, 5]);
  // The first two commands share a bar: (2 + 4 + 4 + 8) / 4 = 4.5.
  expect(new PaintChart(profiles, roomFor(2)).barTimes).toEqual([4.5, 5]);
});

test.each([
  [1000, 300, 250],
  [1001, 300, 251],
  [0, 300, 0],
  [5, 0.5, 0],
])('%d commands with room for %d bars make %d', (count, room, bars) => {
  expect(new PaintChart(commands(count), roomFor(room)).barTimes).toHaveLength(bars);
});

// 1001 commands go four to a bar, so both ends fall on multiples of 4 unless the limits cut them.
test.each([
  [0, 1, [0, 1001]],
  [0.5, 0.75, [500, 756]],
  [0, 0.001, [0, 1]],
  [0.999, 1, [1000, 1001]],
])('a window from %d to %d holds the steps %j', (left, right, steps) => {
  expect(new PaintChart(commands(1001), roomFor(300)).stepsBetween(left, right)).toEqual(steps);
});
