import { UIString } from '../../foundation/text/ui-string.ts';
import { progressUpdateEvent } from '../channel/messages.ts';
import type { HeapSnapshotWorkerDispatcher } from './worker-dispatcher.ts';

/** Tells the page what the worker is doing; without a dispatcher, nobody. */
export class HeapSnapshotProgress {
  static readonly Event = { Update: progressUpdateEvent } as const;

  constructor(private readonly _dispatcher?: Pick<HeapSnapshotWorkerDispatcher, 'sendEvent'>) {}

  updateStatus(status: string): void {
    this._send(UIString(status));
  }

  /** The title has one "%d", for the percentage. */
  updateProgress(title: string, value: number, total: number): void {
    this._send(UIString(title, total ? Math.round((value / total) * 100) : 0));
  }

  private _send(text: string): void {
    this._dispatcher?.sendEvent(HeapSnapshotProgress.Event.Update, text);
  }
}
