import { Velsor } from '../foundation/velsor.ts';
import { DebuggerAgent } from '../protocol/agents.ts';
import { incompleteReply, recordsOf, textOf, type Unread } from '../protocol/foreign.ts';
import { type ScopePayload, scopeChainOf } from '../runtime/objects/function-details.ts';
import { type RemoteObjectPayload, remotePayloadOf } from '../runtime/objects/remote-payload.ts';
import type { LiveLocationDelegate } from '../workspace/locations.ts';
import { DebuggerLocation } from './debugger-location.ts';
import type { Script, ScriptLocation } from './script.ts';

export interface CallFramePayload {
  callFrameId: string;
  type?: string;
  functionName: string;
  location: Partial<DebuggerLocation>;
  scopeChain: ScopePayload[];
  this?: RemoteObjectPayload;
  returnValue?: RemoteObjectPayload;
}

/** One frame of a pause. It may still be read once the pause is over. */
export class DebuggerCallFrame {
  readonly id: string;
  readonly type: string;
  /** Empty for an anonymous function. */
  readonly functionName: string;
  private _scopeChain: ScopePayload[];
  readonly this: RemoteObjectPayload | undefined;
  /** Only where the frame is about to return. */
  readonly returnValue: RemoteObjectPayload | undefined;
  private _liveLocations: ScriptLocation[] = [];
  private _stepInLocations: DebuggerLocation[] | undefined;

  private constructor(
    readonly script: Script,
    readonly location: DebuggerLocation,
    payload: Unread<CallFramePayload>,
    private readonly _isAsync: boolean,
  ) {
    this.id = textOf(payload.callFrameId);
    this.type = textOf(payload.type);
    this.functionName = textOf(payload.functionName);
    this._scopeChain = scopeChainOf(payload.scopeChain);
    this.this = remotePayloadOf(payload.this);
    this.returnValue = remotePayloadOf(payload.returnValue);
  }

  /** Leaves out the frames whose script is not known. */
  static fromPayloadArray(payloads: unknown, isAsync = false): DebuggerCallFrame[] {
    return (recordsOf<CallFramePayload>(payloads) ?? []).flatMap(payload => {
      const location = DebuggerLocation.fromPayload(payload.location);
      const script = Velsor.debuggerModel.scriptForId(location.scriptId);
      return script ? [new DebuggerCallFrame(script, location, payload, isAsync)] : [];
    });
  }

  /** Innermost first. */
  get scopeChain(): readonly ScopePayload[] {
    return this._scopeChain;
  }

  /** From a newer description of the same frame, if there is one. */
  takeScopes(frame: DebuggerCallFrame | undefined): void {
    if (frame) this._scopeChain = frame._scopeChain;
  }

  /** Whether it belongs to one of the stacks that scheduled the present one. */
  isAsync(): boolean {
    return this._isAsync;
  }

  /** Answers null, and why, when the backend refuses. */
  evaluate(
    code: string,
    objectGroup: string,
    includeCommandLineAPI: boolean,
    doNotPauseOnExceptionsAndMuteConsole: boolean,
    returnByValue: boolean,
    generatePreview: boolean,
    callback: (result: RemoteObjectPayload | null, wasThrown: boolean, refusal?: string) => void,
  ): void {
    DebuggerAgent.evaluateOnCallFrame(
      this.id,
      code,
      objectGroup,
      includeCommandLineAPI,
      doNotPauseOnExceptionsAndMuteConsole,
      returnByValue,
      generatePreview,
      (error, payload: unknown, wasThrown: unknown) => {
        if (error) console.error(error);
        const result = remotePayloadOf(payload);
        if (error || !result) callback(null, false, error || incompleteReply);
        else callback(result, Boolean(wasThrown));
      },
    );
  }

  restart(callback?: (error: string | null) => void): void {
    const isNewestStack = Velsor.debuggerModel._stackToCome();
    DebuggerAgent.restartFrame(this.id, (error, callFrames, details, asyncStackTrace) => {
      if (!error && isNewestStack())
        Velsor.debuggerModel.callStackModified(callFrames, details, asyncStackTrace);
      callback?.(error);
    });
  }

  /** Where a step into the present statement can go. No answer when the backend refuses. */
  getStepIntoLocations(callback: (locations: DebuggerLocation[]) => void): void {
    if (this._stepInLocations) {
      callback([...this._stepInLocations]);
      return;
    }
    DebuggerAgent.getStepInPositions(this.id, (error, positions) => {
      if (error) return;
      this._stepInLocations = DebuggerLocation.fromPayloadArray(positions);
      callback([...this._stepInLocations]);
    });
  }

  /** Shows the text that really runs. It ends with the pause at the latest. */
  createLiveLocation(updateDelegate: LiveLocationDelegate): ScriptLocation {
    const liveLocation = this.script.createLiveLocation(this.location, updateDelegate, true);
    this._liveLocations.push(liveLocation);
    return liveLocation;
  }

  dispose(): void {
    for (const liveLocation of this._liveLocations) liveLocation.dispose();
    this._liveLocations = [];
  }
}
