import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { HeapSnapshotWorkerCall, HeapSnapshotWorkerMessage } from './messages.ts';

interface Events {
  message: HeapSnapshotWorkerMessage;
  /** The worker did not start, or is dead; the data says why. */
  error: string;
}

/** Where a snapshot's engine runs. Messages keep their order in both directions. */
export abstract class HeapSnapshotWorkerWrapper extends VelsorObject<Events> {
  abstract postMessage(message: HeapSnapshotWorkerCall): void;
  abstract terminate(): void;
}
