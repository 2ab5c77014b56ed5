import { isRecord, numberOf, recordsOf, textOf } from '../../protocol/foreign.ts';

/**
 * One piece of work of the inspected page, kept and saved as the backend sent it. Times are in ms on the backend's
 * clock. `isTimelineEvent` vouches for the members that have a type here; the others are read with the functions
 * below, to which a value of the wrong kind is an absent one.
 */
export interface TimelineEvent {
  /** A `RecordType`, or a type that the front-end does not know. */
  readonly type: string;
  readonly startTime: number;
  /** The work done inside this one, in order. */
  readonly children?: readonly TimelineEvent[];
  readonly endTime?: unknown;
  readonly data?: unknown;
  readonly thread?: unknown;
  readonly frameId?: unknown;
  readonly stackTrace?: unknown;
  readonly usedHeapSize?: unknown;
  readonly usedHeapSizeDelta?: unknown;
  readonly counters?: unknown;
  readonly nativeHeapStatistics?: unknown;
}

/** Which members there are depends on the record's type. */
export type RecordData = Readonly<Record<string, unknown>>;

export interface DOMCounters {
  documents: number | undefined;
  nodes: number | undefined;
  jsEventListeners: number | undefined;
}

/** Line and column count from 1. */
export interface TimelineCallFrame {
  functionName: string;
  url: string;
  lineNumber: number;
  columnNumber: number;
}

const recordTypes = [
  'Root',
  'Program',
  'EventDispatch',
  'GPUTask',
  'BeginFrame',
  'ActivateLayerTree',
  'ScheduleStyleRecalculation',
  'RecalculateStyles',
  'InvalidateLayout',
  'Layout',
  'AutosizeText',
  'PaintSetup',
  'Paint',
  'Rasterize',
  'ScrollLayer',
  'DecodeImage',
  'ResizeImage',
  'CompositeLayers',
  'ParseHTML',
  'TimerInstall',
  'TimerRemove',
  'TimerFire',
  'XHRReadyStateChange',
  'XHRLoad',
  'EvaluateScript',
  'MarkLoad',
  'MarkDOMContent',
  'MarkFirstPaint',
  'TimeStamp',
  'Time',
  'TimeEnd',
  'ScheduleResourceRequest',
  'ResourceSendRequest',
  'ResourceReceiveResponse',
  'ResourceReceivedData',
  'ResourceFinish',
  'FunctionCall',
  'GCEvent',
  'RequestAnimationFrame',
  'CancelAnimationFrame',
  'FireAnimationFrame',
  'WebSocketCreate',
  'WebSocketSendHandshakeRequest',
  'WebSocketReceiveHandshakeResponse',
  'WebSocketDestroy',
] as const;

export type RecordType = (typeof recordTypes)[number];

/** "Program" is one task of the main thread; "Root" stands above the displayed tree and never comes from a backend. */
export const RecordType = Object.fromEntries(recordTypes.map(type => [type, type])) as {
  readonly [Type in RecordType]: Type;
};

/** Whoever holds a checked record may walk it by recursion. */
const maxRecordDepth = 500;

/** The last moment that a `Date` holds, in ms. Further out, neighbouring times are the same number. */
const latestTime = 8.64e15;

const noData: RecordData = Object.freeze({});

/** The check at the model's door. It goes level by level, so that no nesting can exhaust the stack. */
export function isTimelineEvent(value: unknown): value is TimelineEvent {
  let level = [value];
  for (let depth = 1; level.length; depth++) {
    if (depth > maxRecordDepth) return false;
    const next: unknown[] = [];
    for (const record of level) {
      if (!isRecord(record) || typeof record.type !== 'string' || !isTime(record.startTime)) return false;
      if (Number.isFinite(record.endTime) && !isTime(record.endTime)) return false;
      if (record.children === undefined) continue;
      if (!Array.isArray(record.children)) return false;
      for (const child of record.children) next.push(child);
    }
    level = next;
  }
  return true;
}

function isTime(value: unknown): boolean {
  return typeof value === 'number' && value >= 0 && value <= latestTime;
}

/** In ms. An instant record ends where it starts. */
export function endTimeOf({ startTime, endTime }: TimelineEvent): number {
  return endTime && Number.isFinite(endTime) ? (endTime as number) : startTime;
}

export function startTimeInSeconds(record: TimelineEvent): number {
  return record.startTime / 1000;
}

export function endTimeInSeconds(record: TimelineEvent): number {
  return endTimeOf(record) / 1000;
}

export function durationInSeconds(record: TimelineEvent): number {
  return endTimeInSeconds(record) - startTimeInSeconds(record);
}

/** Whether the work was done on another thread than the page's main one. */
export function isBackgroundRecord(record: TimelineEvent): boolean {
  return Boolean(record.thread);
}

/** Empty for a record without data. */
export function dataOf({ data }: Pick<TimelineEvent, 'data'>): RecordData {
  return isRecord(data) ? data : noData;
}

/** The script heap in use, in bytes. */
export function usedHeapSizeOf(record: TimelineEvent): number | undefined {
  return numberOf(record.usedHeapSize, undefined);
}

export function countersOf({ counters }: TimelineEvent): DOMCounters | undefined {
  if (!isRecord(counters) || Array.isArray(counters)) return undefined;
  return {
    documents: numberOf(counters.documents, undefined),
    nodes: numberOf(counters.nodes, undefined),
    jsEventListeners: numberOf(counters.jsEventListeners, undefined),
  };
}

export function hasStackTrace({ stackTrace }: TimelineEvent): boolean {
  return Array.isArray(stackTrace) && stackTrace.some(isRecord);
}

/** Innermost frame first; never an empty list. Made anew at each call. */
export function stackTraceOf(record: TimelineEvent): TimelineCallFrame[] | undefined {
  if (!hasStackTrace(record)) return undefined;
  return recordsOf<TimelineCallFrame>(record.stackTrace)?.map(frame => ({
    functionName: textOf(frame.functionName),
    url: textOf(frame.url),
    lineNumber: numberOf(frame.lineNumber, 1),
    columnNumber: numberOf(frame.columnNumber, 0),
  }));
}

/**
 * Walks raw or displayed records depth first, each before and after its descendants, without recursion. A callback
 * that returns true ends the walk.
 */
export function forAllRecords<Node extends { readonly children?: readonly Node[] }>(
  records: readonly Node[] | undefined,
  preOrderCallback?: (record: Node) => unknown,
  postOrderCallback?: (record: Node) => unknown,
): void {
  if (!records) return;
  const stack: { list: readonly Node[]; index: number; owner?: Node }[] = [{ list: records, index: 0 }];
  while (stack.length) {
    const level = stack[stack.length - 1];
    if (level.index >= level.list.length) {
      stack.pop();
      if (level.owner && postOrderCallback?.(level.owner) === true) return;
      continue;
    }
    const record = level.list[level.index++];
    if (preOrderCallback?.(record) === true) return;
    if (record.children?.length) stack.push({ list: record.children, index: 0, owner: record });
    else if (postOrderCallback?.(record) === true) return;
  }
}
