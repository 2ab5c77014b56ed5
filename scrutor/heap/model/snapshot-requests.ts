import { longestWait } from '../../foundation/edit-queue.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { incompleteReply } from '../../protocol/foreign.ts';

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

/**
 * Gives each record to the request that it belongs to, which it does not name. The backend works in order, but may have
 * lost a command: where several requests wait, a record waits with them for the answer that tells whose it is.
 */
export class SnapshotRequests {
  /** In the order of asking, until they have been told `taken` or `refused`. */
  private readonly _waiting = new Map<SnapshotRequest, 'sent' | 'answered'>();
  private readonly _records: SnapshotRecord[] = [];

  /** The one that the backend works on. */
  get first(): SnapshotRequest | undefined {
    return this._waiting.keys().next().value;
  }

  add(request: SnapshotRequest): void {
    this._waiting.set(request, 'sent');
  }

  /** For the reply to the request's command. A good one may come before the record, but not long before it. */
  answered(request: SnapshotRequest, error: string | null): void {
    if (error) this._refuse(request, error);
    else if (this._waiting.has(request)) {
      this._waiting.set(request, 'answered');
      this._refuseLostBefore(request);
      setTimeout(() => this._refuse(request, incompleteReply), longestWait);
    }
    this._handOverRecords();
  }

  addRecord(record: SnapshotRecord): void {
    this._records.push(record);
    this._handOverRecords();
    if (this._records.length) setTimeout(() => this._handOverRecords(true), longestWait);
  }

  private _refuseLostBefore(answered: SnapshotRequest): void {
    for (const [request, state] of this._waiting) {
      if (request === answered) return;
      if (state === 'sent') this._refuse(request, UIString('The phone has not answered.'));
    }
  }

  private _refuse(request: SnapshotRequest, error: string): void {
    if (this._waiting.delete(request)) request.refused(error);
  }

  private _handOverRecords(isDue = false): void {
    while (this._records.length && (isDue || this._isFirstRecordForFirstRequest())) {
      const [request, record] = [this.first, this._records.shift()!];
      if (request) this._waiting.delete(request);
      if (record.uid === -1) request?.refused(incompleteReply);
      else request?.taken(record);
    }
  }

  /** Not while the first command may be a lost one, and the record that of a later request. */
  private _isFirstRecordForFirstRequest(): boolean {
    const [state] = this._waiting.values();
    return state === 'answered' || this._waiting.size < 2 || this._records.length > 1;
  }
}
