import { HeapProfilerAgent, registerHeapProfilerDispatcher } from '../../protocol/agents.ts';
import { isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';
import { type SnapshotRequest, SnapshotRequests } from './snapshot-requests.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    heapProfilerDispatcher: HeapProfilerDispatcher;
  }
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
  private readonly _receivers: HeapProfilerReceiver[] = [];
  private readonly _requests = new SnapshotRequests();

  constructor() {
    registerHeapProfilerDispatcher(this);
    HeapProfilerAgent.enable();
  }

  register(receiver: HeapProfilerReceiver): void {
    this._receivers.push(receiver);
  }

  takeHeapSnapshot(request: SnapshotRequest): void {
    this._requests.add(request);
    HeapProfilerAgent.takeHeapSnapshot(true, error => this._requests.answered(request, error));
  }

  /** A recording ends with a snapshot. The callback runs at the reply, after the recording's last statistics. */
  stopTrackingHeapObjects(request: SnapshotRequest, callback: () => void): void {
    this._requests.add(request);
    HeapProfilerAgent.stopTrackingHeapObjects(true, error => {
      this._requests.answered(request, error);
      callback();
    });
  }

  reportHeapSnapshotProgress(done: unknown, total: unknown): void {
    this._requests.progress(numberOf(done, 0), numberOf(total, 0));
  }

  addProfileHeader(header: unknown): void {
    const { uid, title, maxJSObjectId } = isRecord(header) ? header : ({} as Record<string, unknown>);
    this._requests.addRecord({
      uid: numberOf(uid, -1),
      title: textOf(title),
      maxJSObjectId: numberOf(maxJSObjectId, 0),
    });
  }

  addHeapSnapshotChunk(uid: unknown, chunk: unknown): void {
    for (const receiver of this._receivers) receiver.addHeapSnapshotChunk(numberOf(uid, -1), textOf(chunk));
  }

  /** Triplets of an interval's index, its number of objects and their size. */
  heapStatsUpdate(statsUpdate: unknown): void {
    const values = listOf(statsUpdate).map(value => numberOf(value, -1));
    const sizes: IntervalSize[] = [];
    for (let start = 0; start + 3 <= values.length; start += 3) {
      const [index, , size] = values.slice(start, start + 3);
      if (Number.isInteger(index) && index >= 0 && size >= 0) sizes.push({ index, size });
    }
    for (const receiver of this._receivers) receiver.heapStatsUpdate?.(sizes);
  }

  lastSeenObjectId(lastSeenObjectId: unknown, timestamp: unknown): void {
    const [id, time] = [numberOf(lastSeenObjectId, undefined), numberOf(timestamp, undefined)];
    if (id === undefined || time === undefined) return;
    for (const receiver of this._receivers) receiver.lastSeenObjectId?.(id, time);
  }

  resetProfiles(): void {
    for (const receiver of this._receivers) receiver.resetProfiles();
  }
}
