import { safely } from '../../foundation/safely.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import type { RemoteLoader } from './messages.ts';
import { HeapSnapshotProxyObject, type ProxyConstructor } from './proxy-object.ts';
import type { HeapSnapshotProxy } from './snapshot-proxy.ts';
import type { HeapSnapshotWorkerProxy } from './worker-proxy.ts';

/** Takes a snapshot's text in pieces; once it is closed, its consumers get the snapshot. */
export class HeapSnapshotLoaderProxy extends HeapSnapshotProxyObject<RemoteLoader> implements OutputStream {
  private readonly _pendingSnapshotConsumers: ((snapshot: HeapSnapshotProxy) => void)[] = [];

  constructor(
    worker: HeapSnapshotWorkerProxy,
    objectId: number,
    private readonly _snapshotConstructorName: string,
    private readonly _proxyConstructor: ProxyConstructor<HeapSnapshotProxy>,
    private readonly _failed?: (error: string) => void,
  ) {
    super(worker, objectId);
  }

  /** One that is added after the snapshot has come is never called. */
  addConsumer(callback: (snapshot: HeapSnapshotProxy) => void): void {
    this._pendingSnapshotConsumers.push(callback);
  }

  write(chunk: string, callback?: (stream: OutputStream) => void): void {
    this.callMethod({ done: () => callback?.(this), failed: this._failed }, 'write', chunk);
  }

  /** The callback runs when the text is read, before the snapshot is built. */
  close(callback?: () => void): void {
    const done = () => {
      callback?.();
      this._buildSnapshot();
    };
    this.callMethod({ done, failed: this._failed }, 'close');
  }

  private _buildSnapshot(): void {
    const done = () => {
      this.dispose();
      snapshot.updateStaticData(() => {
        for (const consumer of this._pendingSnapshotConsumers.splice(0)) safely(() => consumer(snapshot));
      }, this._failed);
    };
    const snapshot: HeapSnapshotProxy = this.callFactoryMethod(
      { done, failed: this._failed },
      'buildSnapshot',
      this._proxyConstructor,
      this._snapshotConstructorName,
    );
  }
}
