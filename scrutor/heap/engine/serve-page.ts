import { buffersToTransfer } from '../channel/messages.ts';
import { type ClassTable, HeapSnapshotWorkerDispatcher } from './worker-dispatcher.ts';

/** For a worker's entry: answers the page's calls from now on. */
export function servePage(classes: ClassTable): void {
  const dispatcher = new HeapSnapshotWorkerDispatcher(classes, message =>
    self.postMessage(message, { transfer: buffersToTransfer(message) }),
  );
  self.addEventListener('message', event => dispatcher.dispatchMessage(event));
}
