// The entry of the worker in which one snapshot is read, analysed and kept.
import { buffersToTransfer } from '../channel/messages.ts';
import { workerClasses } from './worker-classes.ts';
import { HeapSnapshotWorkerDispatcher } from './worker-dispatcher.ts';

const dispatcher = new HeapSnapshotWorkerDispatcher(workerClasses, message =>
  self.postMessage(message, { transfer: buffersToTransfer(message) }),
);
self.addEventListener('message', event => dispatcher.dispatchMessage(event));
