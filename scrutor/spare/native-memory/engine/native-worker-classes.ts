/*
 * Adds the native snapshot class to a copy of the common worker table, which itself stays
 * unchanged.
 */
import { workerClasses } from '../../../heap/engine/worker-classes.ts';
import type { ClassTable } from '../../../heap/engine/worker-dispatcher.ts';
import { NativeHeapSnapshot } from './native-heap-snapshot.ts';

export const nativeWorkerClasses: ClassTable = new Map(workerClasses).set(
  'NativeHeapSnapshot',
  NativeHeapSnapshot,
);
