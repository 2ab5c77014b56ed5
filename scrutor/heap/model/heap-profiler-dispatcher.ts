import { askAgain } from '../../foundation/ask-again.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { remove } from '../../foundation/lists.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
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
  /**
   * Progress and records do not say which command they belong to. The backend works in order, but may have lost one:
   * where several wait, a record waits with them for the answer that tells whose it is.
   */
  private readonly _requests: SnapshotRequest[] = [];
  private readonly _answeredRequests = new WeakSet<SnapshotRequest>();
  private readonly _records: SnapshotRecord[] = [];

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

  /**
   * A recording ends with a snapshot; one refusal does not cost it, unless `isRecording` tells of the next one by then.
   * The callback runs at the reply, after the recording's last statistics.
   */
  stopTrackingHeapObjects(request: SnapshotRequest, isRecording: () => boolean, callback: () => void): void {
    this._requests.push(request);
    askAgain<[]>(
      reply => HeapProfilerAgent.stopTrackingHeapObjects(true, reply),
      error => {
        this._answered(request, error);
        callback();
      },
      () => this._requests.includes(request) && !isRecording(),
    );
  }

  /** A good reply may come before the record, but not long before it. */
  private _answered(request: SnapshotRequest, error: string | null): void {
    if (error) this._refused(request, error);
    else {
      this._answeredRequests.add(request);
      this._refuseUnansweredBefore(request);
      setTimeout(() => this._refused(request, incompleteReply), longestWait);
    }
    this._handOverRecords();
  }

  private _refuseUnansweredBefore(request: SnapshotRequest): void {
    const earlier = this._requests.slice(0, Math.max(this._requests.indexOf(request), 0));
    for (const lost of earlier)
      if (!this._answeredRequests.has(lost)) this._refused(lost, UIString('The phone has not answered.'));
  }

  /** In the order of asking. Without `isDue`, one that may belong to a later request stays. */
  private _handOverRecords(isDue = false): void {
    const [requests, records] = [this._requests, this._records];
    while (
      records.length &&
      (isDue || records.length > 1 || requests.length < 2 || this._answeredRequests.has(requests[0]))
    ) {
      const [request, record] = [requests.shift(), records.shift()!];
      if (record.uid === -1) request?.refused(incompleteReply);
      else request?.taken(record);
    }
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
    const { uid, title, maxJSObjectId } = isRecord(header) ? header : ({} as Record<string, unknown>);
    this._records.push({
      uid: numberOf(uid, -1),
      title: textOf(title),
      maxJSObjectId: numberOf(maxJSObjectId, 0),
    });
    this._handOverRecords();
    if (this._records.length) setTimeout(() => this._handOverRecords(true), longestWait);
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
