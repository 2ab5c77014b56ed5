/*
 * Checks the pixel geometry of a record's bars. The default window runs from 10 to 11 s over 1020
 * - 15 - 5 = 1000 px, so a millisecond is a pixel and the expected numbers can be read off the
 * times.
 */
import { expect, test } from 'vitest';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import { TimelineCalculator } from './timeline-calculator.ts';

function barsOf(record: Partial<TimelineRecord>, windowEnd = 11, clientWidth = 1020): number[] {
  const calculator = new TimelineCalculator({ minimumRecordTime: () => 9 });
  calculator.setWindow(10, windowEnd);
  calculator.setDisplayWindow(15, clientWidth);
  return Object.values(calculator.computeBarGraphWindowPosition(record as TimelineRecord)).map(Math.round);
}

/**
 * Starts at 15 + 100 = 115. Its own 2 px are widened by 3 to 5, the 50 px with children by twice
 * that to 56, and the 10 px of CPU time by 3 to 13.
 */
const parent = { startTime: 10.1, selfTime: 0.002, lastChildEndTime: 10.15, cpuTime: 0.01 };

test.for([
  ['a short record with children', parent, [115, 5, 56, 13]],
  ['an instant', { startTime: 10.5, selfTime: 0, lastChildEndTime: 10.5, cpuTime: 0 }, [515, 5, 5, 5]],
  [
    'a long one',
    { startTime: 9.9, selfTime: 0.2, lastChildEndTime: 10.3, cpuTime: 0.3 },
    [-85, 200, 400, 300],
  ],
  [
    'a group',
    { startTime: 10.1, selfTime: 0.003, lastChildEndTime: 10.103, coalesced: true },
    [115, 5, 5, 5],
  ],
] as const)('left, own, with children and CPU of %s', ([, record, expected]) => {
  expect(barsOf(record)).toEqual(expected);
});

test('without a span or a width the least bar stands at the left edge', () => {
  expect(barsOf(parent, 10)).toEqual([15, 5, 5, 5]);
  expect(barsOf(parent, 11, 0).slice(0, 2)).toEqual([15, 5]);
});
