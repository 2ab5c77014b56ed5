import { longestWait } from '../../foundation/edit-queue.ts';
import { SilenceTimer } from '../../foundation/silence-timer.ts';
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
  /** False when its page has gone since: what the backend works on is a later one. */
  progress(done: number, total: number): boolean;
  taken(record: SnapshotRecord): void;
  refused(error: string): void;
}

/**
 * Gives each record to the request that it belongs to, which it does not name. The backend works in order, but may have
 * lost a command: where several requests wait, a record waits with them for the answer that tells whose it is.
 */
export class SnapshotRequests {
  /** In the order of asking, until they have been told `taken` or `refused`; answered ones with a timer. */
  private readonly _waiting = new Map<SnapshotRequest, SilenceTimer | null>();
  private readonly _records: SnapshotRecord[] = [];

  add(request: SnapshotRequest): void {
    this._waiting.set(request, null);
  }

  /** The backend works on the first request; the others wait for that one. */
  progress(done: number, total: number): void {
    const [first] = this._waiting.keys();
    if (!first?.progress(done, total)) return;
    for (const silence of this._waiting.values()) silence?.restart(longestWait);
  }

  /** For the reply to the request's command. A good one may come first, but not long before the progress or the record. */
  answered(request: SnapshotRequest, error: string | null): void {
    if (error) this._refuse(request, error);
    else if (this._waiting.has(request)) {
      const silence = new SilenceTimer(() => this._refuse(request, incompleteReply));
      silence.restart(longestWait);
      this._waiting.set(request, silence);
      this._refuseLostBefore(request);
    }
    this._handOverRecords();
  }

  addRecord(record: SnapshotRecord): void {
    this._records.push(record);
    this._handOverRecords();
    if (this._records.length) setTimeout(() => this._handOverRecords(true), longestWait);
  }

  private _refuseLostBefore(answered: SnapshotRequest): void {
    for (const [request, silence] of this._waiting) {
      if (request === answered) return;
      if (!silence) this._refuse(request, UIString('The phone has not answered.'));
    }
  }

  private _refuse(request: SnapshotRequest, error: string): void {
    if (this._waiting.delete(request)) request.refused(error);
  }

  private _handOverRecords(isDue = false): void {
    while (this._records.length && (isDue || this._isFirstRecordForFirstRequest())) {
      const [request] = this._waiting.keys();
      const record = this._records.shift()!;
      if (request) this._waiting.delete(request);
      if (record.uid === -1) request?.refused(incompleteReply);
      else request?.taken(record);
    }
  }

  /** Not while the first command may be a lost one, and the record that of a later request. */
  private _isFirstRecordForFirstRequest(): boolean {
    const [silence] = this._waiting.values();
    return Boolean(silence) || this._waiting.size < 2 || this._records.length > 1;
  }
}
