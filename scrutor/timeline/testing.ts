import { Velsor } from '../foundation/velsor.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import type { TimelineEvent } from './model/timeline-event.ts';
import { TimelineManager } from './model/timeline-manager.ts';
import { TimelineModel } from './model/timeline-model.ts';

/** Times in ms; without an end it is an instant record. */
export function record(
  type: string,
  startTime: number,
  endTime?: number,
  members: Partial<TimelineEvent> = {},
): TimelineEvent {
  return { type, startTime, ...(endTime === undefined ? {} : { endTime }), ...members };
}

/** One task of the main thread. */
export function task(startTime: number, endTime: number, ...children: TimelineEvent[]): TimelineEvent {
  return record('Program', startTime, endTime, { children });
}

/** A stack of one frame; the line counts from 1. */
export function stackAt(functionName: string, url = 'http://shop.test/app.js', lineNumber = 1): object[] {
  return [{ functionName, url, lineNumber, columnNumber: 1 }];
}

/** Adds the manager to the models of a backend, by default a fresh one. */
export function startTimelineManager(backend = startModels()): TestBackend {
  Velsor.timelineManager = new TimelineManager();
  return backend;
}

/** A model that holds the records, over a manager of its own. More are added with `_addRecord`. */
export function modelWith(...records: TimelineEvent[]): TimelineModel {
  Velsor.timelineManager = new TimelineManager();
  const model = new TimelineModel();
  for (const added of records) model._addRecord(added);
  return model;
}

/** As the backend does while it records. */
export function push(backend: TestBackend, ...records: unknown[]): void {
  for (const pushed of records) backend.report('Timeline.eventRecorded', { record: pushed });
}

/** Records in one line, each within the one before. */
export function nested(depth: number): TimelineEvent {
  let outer = record('FunctionCall', 1, 2);
  for (let level = 1; level < depth; level++) outer = record('FunctionCall', 1, 2, { children: [outer] });
  return outer;
}
