import { loaderClassName } from '../channel/messages.ts';
import { JSHeapSnapshot } from './js/js-heap-snapshot.ts';
import { HeapSnapshotLoader } from './reading/heap-snapshot-loader.ts';
import type { ClassTable, WorkerClass } from './worker-dispatcher.ts';

/** Written out, since the build renames classes. */
export const workerClasses: ClassTable = new Map<string, WorkerClass>([
  [loaderClassName, HeapSnapshotLoader],
  ['JSHeapSnapshot', JSHeapSnapshot],
]);
