import { longestWait } from '../../foundation/edit-queue.ts';
import { remove } from '../../foundation/lists.ts';
import { HeapProfilerAgent, registerHeapProfilerDispatcher } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    heapProfilerDispatcher: HeapProfilerDispatcher;
  }
}

/** A snapshot that the backend has taken, and keeps until it is told to remove it. */
export interface SnapshotRecord {
  uid: number;
  title: string;
  maxJSObjectId: number;
}

/** Waits for a snapshot. It hears of its progress, and then once either `taken` or `refused`. */
export interface SnapshotRequest {
  progress(done: number, total: number): void;
  taken(record: SnapshotRecord): void;
  refused(error: string): void;
}

/** What is still alive of the objects that were allocated in one interval of a recording. */
export interface IntervalSize {
  index: number;
  size: number;
}

/** Gets every event, and knows by its own state whether it is meant. */
export interface HeapProfilerReceiver {
  heapStatsUpdate?(sizes: IntervalSize[]): void;
  lastSeenObjectId?(lastSeenObjectId: number, timestamp: number): void;
  addHeapSnapshotChunk(uid: number, chunk: string): void;
  resetProfiles(): void;
}

/** Receives the heap profiler's events from the start; those who act on them come with the panel. */
export class HeapProfilerDispatcher implements Dispatcher<'HeapProfiler'> {
  private readonly _dispatchers: HeapProfilerReceiver[] = [];
  /** Progress and records do not say which command they belong to, but the backend works in order. */
  private readonly _requests: SnapshotRequest[] = [];

  constructor() {
    registerHeapProfilerDispatcher(this);
    HeapProfilerAgent.enable();
  }

  register(receiver: HeapProfilerReceiver): void {
    this._dispatchers.push(receiver);
  }

  takeHeapSnapshot(request: SnapshotRequest): void {
    this._requests.push(request);
    HeapProfilerAgent.takeHeapSnapshot(true, error => this._answered(request, error));
  }

  /** A recording ends with a snapshot. The callback runs at the reply, after the recording's last statistics. */
  stopTrackingHeapObjects(request: SnapshotRequest, callback?: () => void): void {
    this._requests.push(request);
    HeapProfilerAgent.stopTrackingHeapObjects(true, error => {
      this._answered(request, error);
      callback?.();
    });
  }

  /** A good reply may come before the record, but not long before it. */
  private _answered(request: SnapshotRequest, error: string | null): void {
    if (error) this._refused(request, error);
    else setTimeout(() => this._refused(request, incompleteReply), longestWait);
  }

  private _refused(request: SnapshotRequest, error: string): void {
    if (!this._requests.includes(request)) return;
    remove(this._requests, request);
    request.refused(error);
  }

  reportHeapSnapshotProgress(done: unknown, total: unknown): void {
    this._requests.at(0)?.progress(numberOf(done, 0), numberOf(total, 0));
  }

  addProfileHeader(header: unknown): void {
    const request = this._requests.shift();
    const { uid, title, maxJSObjectId } = isRecord(header) ? header : ({} as Record<string, unknown>);
    const record = {
      uid: numberOf(uid, -1),
      title: textOf(title),
      maxJSObjectId: numberOf(maxJSObjectId, 0),
    };
    if (record.uid === -1) request?.refused(incompleteReply);
    else request?.taken(record);
  }

  addHeapSnapshotChunk(uid: unknown, chunk: unknown): void {
    for (const receiver of this._dispatchers) receiver.addHeapSnapshotChunk(numberOf(uid, -1), textOf(chunk));
  }

  /** Triplets of an interval's index, its number of objects and their size. */
  heapStatsUpdate(statsUpdate: unknown): void {
    const values = listOf(statsUpdate).map(value => numberOf(value, -1));
    const sizes: IntervalSize[] = [];
    for (let start = 0; start + 3 <= values.length; start += 3) {
      const [index, , size] = values.slice(start, start + 3);
      if (Number.isInteger(index) && index >= 0 && size >= 0) sizes.push({ index, size });
    }
    for (const receiver of this._dispatchers) receiver.heapStatsUpdate?.(sizes);
  }

  lastSeenObjectId(lastSeenObjectId: unknown, timestamp: unknown): void {
    const [id, time] = [numberOf(lastSeenObjectId, undefined), numberOf(timestamp, undefined)];
    if (id === undefined || time === undefined) return;
    for (const receiver of this._dispatchers) receiver.lastSeenObjectId?.(id, time);
  }

  resetProfiles(): void {
    for (const receiver of this._dispatchers) receiver.resetProfiles();
  }
}
