import { NewestOnly } from '../../foundation/newest-only.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { CanvasAgent } from '../../protocol/agents.ts';
import { numberOf } from '../../protocol/foreign.ts';
import { type ResourceState, resourceStateOf, type TraceLog, traceLogOf } from './trace-log.ts';

export interface TraceLogPlayerEvents {
  CanvasTraceLogReceived: TraceLog;
  /** The states that were given out so far no longer hold. */
  CanvasReplayStateChanged: undefined;
  CanvasResourceStateReceived: ResourceState;
}

/** One trace log in the backend. A failure reaches the caller as nothing; callbacks run before the events. */
export class CanvasTraceLogPlayerProxy extends VelsorObject<TraceLogPlayerEvents> {
  static readonly Events = {
    CanvasTraceLogReceived: 'CanvasTraceLogReceived',
    CanvasReplayStateChanged: 'CanvasReplayStateChanged',
    CanvasResourceStateReceived: 'CanvasResourceStateReceived',
  } as const;

  /** By resource id, at the call that was replayed last. */
  private _currentResourceStates = new Map<string, ResourceState>();
  private readonly _replays = new NewestOnly();
  private _defaultResourceId = '';

  constructor(private readonly _traceLogId: string) {
    super();
  }

  /** Without a maximum, all calls from the offset on. */
  getTraceLog(
    startOffset: number | undefined,
    maxLength: number | undefined,
    callback: (traceLog: TraceLog | undefined) => void,
  ): void {
    CanvasAgent.getTraceLog(this._traceLogId, startOffset, maxLength, (error, payload) => {
      const traceLog = error ? undefined : traceLogOf(payload, startOffset ?? 0);
      callback(traceLog);
      if (traceLog) this.dispatchEventToListeners('CanvasTraceLogReceived', traceLog);
    });
  }

  /** An empty id stands for the resource that the last replay answered with. */
  getResourceState(
    resourceId: string | undefined,
    callback: (state: ResourceState | undefined) => void,
  ): void {
    const id = resourceId || this._defaultResourceId;
    const states = this._currentResourceStates;
    const known = states.get(id);
    if (known || !id) {
      callback(known);
      return;
    }
    CanvasAgent.getResourceState(this._traceLogId, id, (error, payload) => {
      const state = error ? undefined : resourceStateOf(payload);
      // After another replay whoever still needs a state has asked anew.
      if (states !== this._currentResourceStates) return;
      if (state) states.set(id, state);
      callback(state);
      if (state) this.dispatchEventToListeners('CanvasResourceStateReceived', state);
    });
  }

  /**
   * Replays up to the call with that index. The time is in milliseconds, and NaN when none was told. Of several
   * replays only the latest calls back.
   */
  replayTraceLog(
    index: number,
    callback: (state: ResourceState | undefined, replayTime: number) => void,
  ): void {
    const answered = (error: string | null, payload: unknown, replayTime: unknown) => {
      this._currentResourceStates = new Map();
      const state = error ? undefined : resourceStateOf(payload);
      if (state) {
        this._defaultResourceId = state.id;
        this._currentResourceStates.set(state.id, state);
      }
      callback(state, numberOf(replayTime, Number.NaN));
      this.dispatchEventToListeners('CanvasReplayStateChanged');
      if (state) this.dispatchEventToListeners('CanvasResourceStateReceived', state);
    };
    CanvasAgent.replayTraceLog(this._traceLogId, index, this._replays.callback(answered));
  }

  clearResourceStates(): void {
    this._currentResourceStates.clear();
    this.dispatchEventToListeners('CanvasReplayStateChanged');
  }

  dispose(): void {
    CanvasAgent.dropTraceLog(this._traceLogId);
    this.clearResourceStates();
  }
}
