/*
 * Checks how the timeline manager counts starts and stops and when it passes the backend's reports
 * on. The test backend records commands, and a test answers them or sends reports by hand; `heard`
 * lists the manager's events in order. A fake window decides whether there is a panel to wait for
 * and keeps the callbacks of those who wait, so a test chooses when and how the wait ends.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { push, startTimelineManager } from '../testing.ts';

let backend: TestBackend;
let heard: unknown[];
/** Those who wait for the panel's code. */
let askers: { arrived(): void; failed(): void }[];

/**
 * `withPanel` stores both callbacks and calls neither, so the panel stays on its way until a test
 * settles it.
 */
function useWindow(hasTab: boolean): void {
  const withPanel = (_name: string, arrived: () => void, failed: () => void) =>
    askers.push({ arrived, failed });
  Velsor.scrutorView = { panelDescriptor: () => hasTab, withPanel } as unknown as ScrutorView;
}

const timelineCommands = () => backend.commands.filter(({ method }) => method.startsWith('Timeline.'));

beforeEach(() => {
  backend = startTimelineManager();
  heard = [];
  askers = [];
  useWindow(true);
  for (const type of ['TimelineStarted', 'TimelineStopped', 'TimelineEventRecorded'] as const) {
    Velsor.timelineManager.addEventListener(type, ({ data }) => heard.push([type, data]));
  }
});

test('the timeline runs from the first start to the last stop, with the options of the first', () => {
  const manager = Velsor.timelineManager;
  const answered = vi.fn();
  manager.start();
  manager.start(30, true, true, answered);
  manager.stop(answered);
  // The second start and the first stop are inner calls: they are answered with null at once and
  // send nothing. The one command so far carries the options of the first start, not the 30 of the
  // second.
  expect(answered.mock.calls).toEqual([[null], [null]]);
  expect(timelineCommands().map(({ params }) => params)).toEqual([{ bufferEvents: false }]);

  manager.stop(answered);
  backend.answer('Timeline.stop', 'Not now');
  expect(answered.mock.lastCall).toEqual(['Not now']);
});

test('a stop too many is logged and changes nothing', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const answered = vi.fn();
  Velsor.timelineManager.stop(answered);
  // The surplus stop must not be counted, so this start is still a first one and sends its
  // command.
  Velsor.timelineManager.start();
  expect(logged.mock.lastCall?.[0]).toContain('start/stop calls are unbalanced');
  expect(answered).not.toHaveBeenCalled();
  expect(timelineCommands().map(({ method }) => method)).toEqual(['Timeline.start']);
  logged.mockRestore();
});

test('it has started when the backend says so, not when it answers', () => {
  Velsor.timelineManager.start();
  backend.answer('Timeline.start');
  expect(Velsor.timelineManager.isStarted()).toBe(false);
  backend.report('Timeline.started');
  expect(Velsor.timelineManager.isStarted()).toBe(true);
  backend.report('Timeline.stopped');
  expect(Velsor.timelineManager.isStarted()).toBe(false);
  // These reports lack `consoleTimeline`, so the manager has not asked for the panel.
  expect(askers).toEqual([]);
});

test.each(['arrived', 'failed'] as const)("a console's recording waits until the panel has %s", outcome => {
  backend.report('Timeline.started', { consoleTimeline: true });
  push(backend, 1);
  backend.report('Timeline.stopped', { consoleTimeline: true });
  backend.report('Timeline.started', { consoleTimeline: true });
  expect(heard).toEqual([]);

  // Either outcome releases what was held back, in the order in which it came: a whole recording
  // and the start of the next. From then on records pass straight through, as the second one
  // shows.
  askers[0][outcome]();
  push(backend, 2);
  expect(heard).toEqual([
    ['TimelineStarted', true],
    ['TimelineEventRecorded', 1],
    ['TimelineStopped', true],
    ['TimelineStarted', true],
    ['TimelineEventRecorded', 2],
  ]);
});

test('a window without the tab holds nothing back', () => {
  useWindow(false);
  backend.report('Timeline.started', { consoleTimeline: true });
  // There is no panel to wait for, so even a console's start is heard at once.
  expect(heard).toEqual([['TimelineStarted', true]]);
});
