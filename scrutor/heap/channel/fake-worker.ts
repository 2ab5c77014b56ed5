import { workerClasses } from '../engine/worker-classes.ts';
import { type ClassTable, HeapSnapshotWorkerDispatcher } from '../engine/worker-dispatcher.ts';
import type { HeapSnapshotWorkerCall } from './messages.ts';
import { HeapSnapshotWorkerWrapper } from './worker-wrapper.ts';

/**
 * Runs the engine on the page's own thread, where a test can reach its switches. Messages are not copied; each is
 * handled in a later task than the one that posted it. No page imports this: it would bring the engine along.
 */
export class HeapSnapshotFakeWorker extends HeapSnapshotWorkerWrapper {
  private readonly _asyncTaskQueue = new AsyncTaskQueue();
  private _dispatcher: HeapSnapshotWorkerDispatcher | undefined;

  constructor(classes: ClassTable = workerClasses) {
    super();
    this._dispatcher = new HeapSnapshotWorkerDispatcher(classes, message =>
      this._asyncTaskQueue.addTask(
        () => this._dispatcher && this.dispatchEventToListeners('message', message),
      ),
    );
  }

  postMessage(data: HeapSnapshotWorkerCall): void {
    this._asyncTaskQueue.addTask(() => this._dispatcher?.dispatchMessage({ data }));
  }

  terminate(): void {
    this._dispatcher = undefined;
  }
}

class AsyncTaskQueue {
  private readonly _queue: (() => void)[] = [];

  /** One that is added by a running task waits for the next timer. */
  addTask(task: () => void): void {
    if (this._queue.push(task) === 1) setTimeout(() => this._runTasks());
  }

  private _runTasks(): void {
    for (const task of this._queue.splice(0)) {
      try {
        task();
      } catch (error) {
        console.error(`Exception while running task: ${error instanceof Error ? error.stack : error}`);
      }
    }
  }
}
