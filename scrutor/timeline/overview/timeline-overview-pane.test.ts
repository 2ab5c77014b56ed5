/*
 * Checks the overview pane in the page: its ruler and marks, the sharing of redraws, the window
 * that a user drags, and the mapping between strip and recording. Each test gets its pane from
 * `showPane`, in a root of 500 by 80 that is detached when the test ends. Records are given in
 * milliseconds, while the control answers in seconds.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { showRoot } from '../../source-view/testing.ts';
import { dragBy } from '../../ui/input/testing.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import { modelWith, record, task } from '../testing.ts';
import { TimelineFrameOverview } from './timeline-frame-overview.ts';
import { TimelineMemoryOverview } from './timeline-memory-overview.ts';
import { TimelineOverviewPane } from './timeline-overview-pane.ts';

// Runs after a failed test too, so fake timers do not reach the next one.
afterEach(() => vi.useRealTimers());

function showPane(...records: TimelineEvent[]) {
  const model = modelWith();
  const pane = new TimelineOverviewPane(model);
  const control = new TimelineMemoryOverview(model);
  // The pane has to exist by now: it gathers its marks from the model's `RecordAdded`.
  for (const added of records) model._addRecord(added);
  const root = showRoot(500, 80);
  onTestFinished(() => root.detach());
  pane.element.style.height = '80px';
  pane.setOverviewControl(control);
  pane.show(root.element);
  const all = (selector: string) => [...pane.element.querySelectorAll<HTMLElement>(selector)];
  return { model, pane, control, root, all };
}

test('shows a ruler, and of the marks in one thousandth of the width the first that came', () => {
  const load = record('MarkLoad', 1500.2, undefined, { data: { isMainFrame: true } });
  const ofChildFrame = record('MarkLoad', 1700, undefined, { data: { isMainFrame: false } });
  const { all } = showPane(
    task(1000, 2000, record('TimeStamp', 1500), load, ofChildFrame, record('MarkFirstPaint', 1250)),
  );

  // Labels count from the start of the recording, so the one for 1200 ms reads 200. `parseInt`
  // drops the unit.
  expect(all('.resources-divider-label').map(label => parseInt(label.textContent, 10))).toEqual([
    200, 400, 600, 800,
  ]);
  // The load mark at 1500.2 falls into the same thousandth as the time stamp at 1500 and is left
  // out; that of the child frame gets no mark. The order is by position, though the first paint is
  // the task's last child.
  expect(all('.resources-event-divider').map(({ classList, style }) => [classList[1], style.left])).toEqual([
    ['resources-green-divider', '25%'],
    ['resources-orange-divider', '50%'],
  ]);
});

test('a picture without a time axis has neither ruler nor marks', () => {
  const { model, pane, control, all } = showPane(task(1000, 2000, record('TimeStamp', 1500)));
  const lines = () => all('.resources-divider, .resources-event-divider').length > 0;
  pane.setOverviewControl(new TimelineFrameOverview(model));
  expect(lines()).toBe(false);
  pane.setOverviewControl(control);
  expect(lines()).toBe(true);
});

test('a recording without a span has no dividers, and its window is the whole strip', () => {
  const { all, control } = showPane(record('TimeStamp', 1000));
  expect(all('.resources-divider, .resources-event-divider')).toEqual([]);
  expect(control.windowBoundaries(1, 1)).toEqual({ left: 0, right: 1 });
});

test('records share one redraw, and cause none while the pane is hidden', () => {
  vi.useFakeTimers();
  const { model, pane, control, root, all } = showPane();
  const update = vi.spyOn(control, 'update');
  // Setting the same control again returns early, so it adds no call to the spy.
  pane.setOverviewControl(control);
  model._addRecord(task(1000, 2000));
  // One ms short of the delay. The next record joins the timeout that is running and starts none
  // of its own.
  vi.advanceTimersByTime(299);
  model._addRecord(task(2000, 3000));
  expect(update).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(update).toHaveBeenCalledOnce();

  pane.detach();
  // Starts no timeout, but its mark is kept and drawn at the next showing.
  model._addRecord(record('TimeStamp', 2500));
  expect(vi.getTimerCount()).toBe(0);
  pane.show(root.element);
  expect(all('.resources-event-divider')).toHaveLength(1);
});

test('tells of windows that the user makes, who can make none after a reset until there are records', () => {
  const { model, pane, all } = showPane(task(1000, 2000, record('TimeStamp', 1500)));
  const windows: number[][] = [];
  pane.addEventListener('WindowChanged', () => windows.push([pane.windowLeft(), pane.windowRight()]));
  const select = () => dragBy(all('.overview-grid')[0], 100);

  pane.setWindow(0.1, 0.2);
  select();
  // 100 of 500 pixels are 0.2 of the strip. The window 0.1 to 0.2 is missing here because
  // `setWindow` made it.
  expect(windows).toEqual([[0.5, 0.7]]);

  model.reset();
  expect([pane.windowLeft(), pane.windowRight()]).toEqual([0, 1]);
  expect(all('.resources-divider, .resources-event-divider')).toEqual([]);
  select();
  // With no records in the model, this leaves the window locked.
  pane.setWindow(0, 1);
  select();
  expect(windows).toHaveLength(1);

  model._addRecord(task(1000, 2000));
  pane.setWindow(0, 1);
  select();
  expect(windows).toHaveLength(2);
});

test('a control maps the strip onto the recording', () => {
  const { model, control } = showPane(task(2000, 6000));
  // The recording runs from 2 to 6 s, so 0.25 lies at 2 + 0.25 × 4 = 3.
  expect(control.windowTimes(0.25, 0.5)).toEqual({ startTime: 3, endTime: 4 });
  expect(control.windowBoundaries(3, 4)).toEqual({ left: 0.25, right: 0.5 });
  expect(control.windowBoundaries(0, Infinity)).toEqual({ left: 0, right: 1 });
  // Only the left side is held to the strip: (7 - 2) / 4 = 1.25 becomes 1, while (8 - 2) / 4 = 1.5
  // stays.
  expect(control.windowBoundaries(7, 8)).toEqual({ left: 1, right: 1.5 });

  model.reset();
  expect(control.windowTimes(0.25, 0.5)).toEqual({ startTime: 0, endTime: Infinity });
});
