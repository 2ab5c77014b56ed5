import type { SocketReport } from './socket-worker.ts';

/** Who uses the socket. Everything arrives in the order in which it happened. */
export interface SocketUser {
  opened(): void;
  /** One message of the backend. */
  received(message: string): void;
  /** A `closed` follows. */
  failed(reason: unknown): void;
  closed(): void;
}

/**
 * The one connection to the backend, held by a worker: a phone sends hundreds of messages a second, and receiving
 * one costs a browser far more than handling its content. The worker passes events on in batches, a few times a
 * second; replies come at once.
 */
export class BackendSocket {
  /** Set when the backend has said why it ends the session: the close that follows then needs no notice of its own. */
  _detachReason?: string;
  private readonly _worker = new Worker(new URL('./socket-worker.ts', import.meta.url), { type: 'module' });

  constructor(
    private readonly _address: string,
    private readonly _user: SocketUser,
  ) {
    this._worker.onmessage = ({ data }: MessageEvent<SocketReport>) => this._take(data);
    this._worker.onerror = event => {
      _user.failed(event.message);
      _user.closed();
    };
    this._worker.postMessage(_address);
  }

  send(message: string): void {
    this._worker.postMessage(message);
  }

  private _take(report: SocketReport): void {
    if (report === 'opened') this._user.opened();
    else if (report === 'failed') this._user.failed(`The connection to ${this._address} has failed.`);
    else if (report === 'closed') this._user.closed();
    else for (const message of report) this._receive(message);
  }

  /** A message that cannot be handled does not stop those behind it. */
  private _receive(message: string): void {
    try {
      this._user.received(message);
    } catch (error) {
      reportError(error);
    }
  }
}
