/*
 * Checks how a window's time is split among nested records, tasks cut off by its edges and idle
 * gaps.
 */
import { expect, test } from 'vitest';
import { record, task } from '../testing.ts';
import { timeByCategory } from './window-summary.ts';

const call = record('FunctionCall', 1010, 1060, {
  children: [record('TimeStamp', 1015), record('Layout', 1020, 1050)],
});
const tasks = [task(900, 950), task(1000, 1100, call), task(1200, 1300, record('Paint', 1200, 1300))];

// In the second window the call has 20 ms, 10 of them layout, its task 40 more and the paint 10,
// which leaves 100 of 170 idle.
test.for([
  [1, 1.3, { rendering: 30, scripting: 20, other: 50, painting: 100, idle: 100 }],
  [1.04, 1.21, { rendering: 10, scripting: 10, other: 40, painting: 10, idle: 100 }],
  [1.12, 1.18, { idle: 60 }],
] as const)('between %d s and %d s every moment counts once', ([start, end, expected]) => {
  const times = Object.entries(timeByCategory(tasks, start, end));
  expect(Object.fromEntries(times.map(([name, time]) => [name, Math.round(time * 1000)]))).toEqual(expected);
});
