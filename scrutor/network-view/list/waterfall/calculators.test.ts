/*
 * Pins down how the calculators turn a request's times into the percentages of its bar and into
 * labels. A calculator first widens its boundaries by the requests it is given; bars are then
 * shares of that span, so `updateBoundaries` has to run before percentages are read. The time axis
 * places a bar by its start, while the duration scale lets bars begin at zero.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { requestWith } from '../../detail/testing.ts';
import {
  NetworkBaseCalculator,
  type NetworkTimeCalculator,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from './calculators.ts';

/** The times of a request as far as it has got. */
const times = (...known: number[]): Partial<NetworkRequest> =>
  Object.fromEntries(
    known.map((time, index) => [['startTime', 'responseReceivedTime', 'endTime'][index], time]),
  );

test('bars lie on one axis of time, or side by side at zero', () => {
  const requests = [times(10, 12, 14), times(12, 14), times(15), times()].map(fields => requestWith(fields));
  const axis = new NetworkTransferTimeCalculator();
  // Before there are boundaries the bar is all zeros, not the NaN of a division by an empty span.
  expect(axis.computeBarGraphPercentages(requests[0])).toEqual({ start: 0, middle: 0, end: 0 });
  // Only the first request moves the boundaries, to 10 and 14. The third starts later, at 15, but
  // has no end and changes nothing.
  expect(requests.map(request => axis.updateBoundaries(request))).toEqual([true, false, false, false]);
  expect([axis.updateBoundariesForEventTime(-1), axis.updateBoundariesForEventTime(20)]).toEqual([
    false,
    true,
  ]);
  // The axis runs from 10 to 20 now, so 12 lies at 20 percent and 14 at 40. An unknown answer or
  // end counts as the far edge, an unknown start as the near one.
  expect(requests.map(request => Object.values(axis.computeBarGraphPercentages(request)))).toEqual([
    [0, 20, 40],
    [20, 40, 100],
    [50, 100, 100],
    [0, 100, 100],
  ]);
  expect(axis.computePercentageFromEventTime(15)).toBe(50);

  const durations = new NetworkTransferDurationCalculator();
  for (const request of requests) durations.updateBoundaries(request);
  expect([durations.minimumBoundary(), durations.maximumBoundary()]).toEqual([0, 4]);
  expect(durations.updateBoundariesForEventTime(20)).toBe(false);
  // Here a missing end does not reach the edge: the second bar stops at its latency, 2 of 4
  // seconds.
  expect(requests.map(request => Object.values(durations.computeBarGraphPercentages(request)))).toEqual([
    [0, 50, 100],
    [0, 50, 50],
    [0, 0, 0],
    [0, 0, 0],
  ]);
});

test('what has not ended stretches no scale, and runs on to its edge', () => {
  const ended = requestWith(times(10, 12, 14));
  const open = [times(11, 13, 99), times(12)].map(fields => requestWith({ ...fields, finished: false }));
  const bars = (calculator: NetworkTimeCalculator) =>
    open.map(request => Object.values(calculator.computeBarGraphPercentages(request)));
  const [axis, durations] = [new NetworkTransferTimeCalculator(), new NetworkTransferDurationCalculator()];
  for (const request of open) durations.updateBoundaries(request);
  expect(bars(durations)[1]).toEqual([0, 100, 100]);

  for (const calculator of [axis, durations]) {
    for (const request of [ended, ...open]) calculator.updateBoundaries(request);
    // That is 10 to 14 on the axis and 0 to 4 for durations; the 99 of the open request counts in
    // neither.
    expect(calculator.boundarySpan()).toBe(4);
  }
  expect(bars(axis)).toEqual([
    [25, 75, 100],
    [50, 100, 100],
  ]);
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const late = requestWith({ ...times(1), finished: false });
  // `bars` reads this very array, so its content is replaced in place.
  open.splice(0, 2, late);
  vi.advanceTimersByTime(1000);
  expect(bars(durations)).toEqual([[0, 25, 25]]);
  vi.advanceTimersByTime(60_000);
  // After 61 seconds on a scale of 4, the bar is held at the edge.
  expect(bars(durations)).toEqual([[0, 100, 100]]);
});

test('labels say what is known of a request', () => {
  const calculator = new NetworkTransferTimeCalculator();
  const label = (fields: Partial<NetworkRequest>) => {
    const { left, right, tooltip } = calculator.computeBarGraphLabels(requestWith(fields));
    return [left, right, tooltip].map(text => text?.replaceAll('\u2009', ' '));
  };
  expect(label(times(1, 1.25, 91.25))).toEqual([
    '250 ms',
    '1.5 min',
    '250 ms latency, 1.5 min download (1.5 min total)',
  ]);
  // Without any latency, the left label shows the download too.
  expect(label(times(1, 1, 3))).toEqual(['2.00 s', '2.00 s', '2.00 s download']);
  expect(label({ ...times(1, 2), cached: true })).toEqual(['1.00 s', '', '1.00 s latency (from cache)']);
  expect(label({ ...times(1), cached: true })).toEqual(['', '', '(from cache)']);
  expect(label(times(1))).toEqual(['', '', undefined]);
  expect(label({ ...times(1), finished: false })).toEqual(['', '', 'Pending']);
  // While the request is open, its end of 3 is not taken as final, so no download is given.
  const open = { ...times(1, 2, 3), finished: false };
  expect(label(open)).toEqual(['1.00 s', '', 'Pending, 1.00 s latency']);
});

test('a scale of plain values runs from zero to the largest', () => {
  class DurationValues extends NetworkBaseCalculator {
    protected override _value({ duration }: NetworkRequest): number {
      return duration;
    }
  }
  const calculator = new DurationValues();
  const [long, short] = [times(1, 2, 9), times(5, 6, 7)].map(fields => requestWith(fields));
  expect([long, short].map(request => calculator.updateBoundaries(request))).toEqual([true, false]);
  // The durations are 8 and 2 seconds, so the short one ends at 25 percent; a plain value has no
  // middle part.
  expect(calculator.computeBarGraphPercentages(short)).toEqual({ start: 0, middle: 0, end: 25 });
  expect(calculator.computeBarGraphLabels(short)).toEqual({ left: '2', right: '2', tooltip: '2' });
});
