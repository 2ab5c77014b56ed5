import { UIString } from '../../foundation/text/ui-string.ts';
import { buffersToTransfer, type HeapSnapshotWorkerCall } from './messages.ts';
import { HeapSnapshotWorkerWrapper } from './worker-wrapper.ts';

/** A background worker, whose script is fetched when the first one is made. */
export class HeapSnapshotRealWorker extends HeapSnapshotWorkerWrapper {
  constructor(
    private readonly _worker = new Worker(new URL('../engine/heap-snapshot-worker.ts', import.meta.url), {
      type: 'module',
    }),
  ) {
    super();
    this._worker.onmessage = event => this.dispatchEventToListeners('message', event.data);
    this._worker.onmessageerror = () => this._fail(UIString('A message of the worker could not be read.'));
    this._worker.onerror = event => {
      event.preventDefault();
      // A script that could not be fetched brings no message.
      this._fail(event.message || UIString('The worker did not start.'));
    };
  }

  postMessage(message: HeapSnapshotWorkerCall): void {
    this._worker.postMessage(message, buffersToTransfer(message));
  }

  terminate(): void {
    this._worker.terminate();
  }

  private _fail(reason: string): void {
    this.dispatchEventToListeners('error', reason);
  }
}
