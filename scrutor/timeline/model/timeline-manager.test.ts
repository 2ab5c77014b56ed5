import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { push, startTimelineManager } from '../testing.ts';

let backend: TestBackend;
let heard: unknown[];
/** Those who wait for the panel's code. */
let askers: { arrived(): void; failed(): void }[];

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
  expect(answered.mock.calls).toEqual([[null], [null]]);
  expect(timelineCommands().map(({ params }) => params)).toEqual([{ bufferEvents: false }]);

  manager.stop(answered);
  backend.answer('Timeline.stop', 'Not now');
  expect(answered).toHaveBeenCalledTimes(2);
  backend.answer('Timeline.stop');
  expect(answered).toHaveBeenCalledTimes(3);
});

test('a start that is refused once is sent again while somebody wants it', () => {
  const manager = Velsor.timelineManager;
  for (const isWanted of [true, false]) {
    manager.start();
    if (!isWanted) manager.stop();
    backend.refuse('Timeline.start', 'Not now');
    expect(backend.sent('Timeline.start')).toHaveLength(isWanted ? 1 : 0);
    if (isWanted) manager.stop();
    backend.commands.length = 0;
  }
});

test('a stop that is refused is asked for again, but not for ever, nor when somebody has started anew', () => {
  const manager = Velsor.timelineManager;
  const refuseAll = () => {
    let count = 0;
    for (; backend.sent('Timeline.stop').length; count++) backend.answer('Timeline.stop', 'Not now');
    return count;
  };
  const answered = vi.fn();
  manager.start();
  manager.stop(answered);
  expect(refuseAll()).toBe(4);
  expect(answered.mock.calls).toEqual([['Not now']]);

  manager.start();
  manager.stop();
  manager.start();
  expect(refuseAll()).toBe(1);
});

test('a stop too many is logged and changes nothing', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const answered = vi.fn();
  Velsor.timelineManager.stop(answered);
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
  expect(askers).toEqual([]);
});

test.each(['arrived', 'failed'] as const)("a console's recording waits until the panel has %s", outcome => {
  backend.report('Timeline.started', { consoleTimeline: true });
  push(backend, 1);
  backend.report('Timeline.stopped', { consoleTimeline: true });
  backend.report('Timeline.started', { consoleTimeline: true });
  expect(heard).toEqual([]);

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
  expect(heard).toEqual([['TimelineStarted', true]]);
});
