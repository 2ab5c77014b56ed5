import { safely } from '../../foundation/safely.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { runInSlices } from '../../host/slices.ts';
import type { SocketReport } from './socket-worker.ts';

/** Who uses the socket. Everything arrives in the order in which it happened. */
export interface SocketUser {
  opened(): void;
  /** One message of the backend. */
  received(message: string): void;
  /** A `closed` follows. */
  failed(reason: unknown): void;
  /** With a reason where the connection never stood a chance. */
  closed(reason?: string): void;
}

/** For a browser that blocks workers: some throw, in others an error follows. */
export const workerIsMissing = () =>
  UIString('The connection needs a worker, and the browser did not start one.');

/**
 * The one connection to the backend, held by a worker: a phone sends hundreds of messages a second, and receiving
 * one costs a browser far more than handling its content. The worker passes events on in batches, a few times a
 * second; replies come at once.
 */
export class BackendSocket {
  /** Set when the backend has said why it ends the session: the close that follows then needs no notice of its own. */
  _detachReason?: string;
  /** Not handled yet, or not to its end. */
  private readonly _reports: SocketReport[] = [];
  private readonly _worker = new Worker(new URL('./socket-worker.ts', import.meta.url), { type: 'module' });

  constructor(
    private readonly _address: string,
    private readonly _user: SocketUser,
  ) {
    this._worker.onmessage = ({ data }: MessageEvent<SocketReport>) => {
      this._reports.push(data);
      if (this._reports.length === 1) runInSlices(this._handleReports());
    };
    this._worker.onerror = event => {
      _user.failed(event.message);
      // Only a worker that never ran has nothing to say.
      _user.closed(event.message ? undefined : workerIsMissing());
    };
    this._worker.postMessage(_address);
  }

  send(message: string): void {
    this._worker.postMessage(message);
  }

  /** Rests now and then: a burst keeps the page busy for longer than one task may take. */
  private *_handleReports(): Generator<void> {
    for (; this._reports.length; this._reports.shift()) {
      const report = this._reports[0];
      if (typeof report === 'string') safely(() => this._stateChanged(report));
      else {
        for (const message of report) {
          safely(() => this._user.received(message));
          yield;
        }
      }
    }
  }

  private _stateChanged(state: Exclude<SocketReport, string[]>): void {
    if (state === 'opened') this._user.opened();
    else if (state === 'failed') this._user.failed(`The connection to ${this._address} has failed.`);
    else this._user.closed();
  }
}
