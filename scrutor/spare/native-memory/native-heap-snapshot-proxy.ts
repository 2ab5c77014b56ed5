/*
 * Forwards a request for images to the snapshot object in the worker, whose list goes to `done`.
 */
import { HeapSnapshotProxy } from '../../heap/channel/snapshot-proxy.ts';
import type { ImageRecord } from './engine/native-heap-snapshot.ts';

export class NativeHeapSnapshotProxy extends HeapSnapshotProxy {
  images(done: (images: ImageRecord[]) => void): void {
    this.worker.callMethod({ done }, this._objectId, 'images');
  }
}
