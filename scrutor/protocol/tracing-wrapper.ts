import { registerTracingDispatcher, TracingAgent as TracingCommands } from './agents.ts';
import { recordsOf, type Unread } from './foreign.ts';
import type { ReplyCallback } from './signatures.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    tracingAgent: TracingAgent;
  }
}

/** As the backend sends it; times are in microseconds. */
export interface TraceEvent {
  /** Category. */
  cat: string;
  args: object;
  /** Phase. */
  ph: string;
  /** Time stamp. */
  ts: number;
}

/** Runs a trace and keeps what the backend collects meanwhile. */
export class TracingAgent {
  private _active = false;
  private _events: Unread<TraceEvent>[] = [];
  private _pendingStopCallback: (() => void) | undefined;

  constructor() {
    registerTracingDispatcher({
      dataCollected: events => {
        for (const event of recordsOf<TraceEvent>(events) ?? []) this._events.push(event);
      },
      tracingComplete: () => this._tracingComplete(),
    });
  }

  start(categoryPatterns: string, options: string, callback?: ReplyCallback<[]>): void {
    TracingCommands.start(categoryPatterns, options, callback);
    this._active = true;
    this._events = [];
  }

  /** The callback runs once the backend has sent everything; only the last one given meanwhile does. */
  stop(callback: () => void): void {
    if (!this._active) {
      callback();
      return;
    }
    this._pendingStopCallback = callback;
    TracingCommands.end();
  }

  /** Everything collected since the last start, in the order of arrival; not a copy. */
  events(): readonly Unread<TraceEvent>[] {
    return this._events;
  }

  private _tracingComplete(): void {
    this._active = false;
    const callback = this._pendingStopCallback;
    this._pendingStopCallback = undefined;
    callback?.();
  }
}
