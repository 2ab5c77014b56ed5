import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { registerTimelineDispatcher, TimelineAgent } from '../../protocol/agents.ts';
import type { Dispatcher } from '../../protocol/signatures.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    timelineManager: TimelineManager;
  }
}

export interface TimelineManagerEvents {
  /** Whether the page's console has started it. */
  TimelineStarted: boolean;
  /** Whether the page's console has stopped it. */
  TimelineStopped: boolean;
  /** As it came: whoever reads it checks it with `isTimelineEvent`. */
  TimelineEventRecorded: unknown;
}

type ErrorCallback = (error: string | null) => void;

/** Lets several clients share the backend's one timeline: it runs from the first `start` to the last `stop`. */
export class TimelineManager extends VelsorObject<TimelineManagerEvents> {
  static readonly EventTypes = {
    TimelineStarted: 'TimelineStarted',
    TimelineStopped: 'TimelineStopped',
    TimelineEventRecorded: 'TimelineEventRecorded',
  } as const;

  private readonly _dispatcher = new TimelineDispatcher(this);
  private _enablementCount = 0;

  /** What the backend has announced, whoever has asked for it. */
  isStarted(): boolean {
    return this._dispatcher.isStarted();
  }

  /**
   * Takes a reference, which has to be released even when the backend refuses. A timeline that runs already keeps
   * its options, and the callback is called at once.
   */
  start(
    maxCallStackDepth?: number,
    includeDomCounters?: boolean,
    includeGPUEvents?: boolean,
    callback?: ErrorCallback,
  ): void {
    if (++this._enablementCount > 1) callback?.(null);
    else TimelineAgent.start(maxCallStackDepth, false, includeDomCounters, includeGPUEvents, callback);
  }

  /** Releases a reference; while others are left, the callback is called at once. */
  stop(callback?: ErrorCallback): void {
    if (!this._enablementCount) {
      console.error(`Velsor.TimelineManager start/stop calls are unbalanced ${new Error().stack}`);
      return;
    }
    if (--this._enablementCount) callback?.(null);
    else TimelineAgent.stop(callback);
  }
}

class TimelineDispatcher implements Dispatcher<'Timeline'> {
  private _started = false;
  /** Events that wait for the panel's code; there is a list only while that is on its way. */
  private _held: (() => void)[] | undefined;

  constructor(private readonly _manager: TimelineManager) {
    registerTimelineDispatcher(this);
  }

  isStarted(): boolean {
    return this._started;
  }

  eventRecorded(record?: unknown): void {
    this._inOrder(() => this._manager.dispatchEventToListeners('TimelineEventRecorded', record));
  }

  started(consoleTimeline: unknown): void {
    const byConsole = consoleTimeline === true;
    if (byConsole) this._holdEventsForPanel();
    this._inOrder(() => {
      this._started = true;
      this._manager.dispatchEventToListeners('TimelineStarted', byConsole);
    });
  }

  stopped(consoleTimeline: unknown): void {
    this._inOrder(() => {
      this._started = false;
      this._manager.dispatchEventToListeners('TimelineStopped', consoleTimeline === true);
    });
  }

  private _inOrder(fire: () => void): void {
    if (this._held) this._held.push(fire);
    else fire();
  }

  /** The panel's model is what keeps a recording of the console, and it comes to be with the panel. */
  private _holdEventsForPanel(): void {
    if (this._held || !Velsor.scrutorView.panelDescriptor('timeline')) return;
    const held: (() => void)[] = [];
    const release = () => {
      this._held = undefined;
      for (const fire of held) fire();
    };
    this._held = held;
    Velsor.scrutorView.withPanel('timeline', release, release);
  }
}
