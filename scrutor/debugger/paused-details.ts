import { recordOf, textOf } from '../protocol/foreign.ts';
import { type CallFramePayload, DebuggerCallFrame } from './call-frame.ts';

/** Any other reason is an ordinary pause: on a line's breakpoint, after a step. */
export const BreakReason = {
  DOM: 'DOM',
  EventListener: 'EventListener',
  XHR: 'XHR',
  Exception: 'exception',
  Assert: 'assert',
  CSPViolation: 'CSPViolation',
  DebugCommand: 'debugCommand',
} as const;

export interface StackTracePayload {
  callFrames: CallFramePayload[];
  description?: string;
  asyncStackTrace?: StackTracePayload;
}

/** The calls that scheduled a newer stack. */
export class StackTrace {
  private constructor(
    /** Never empty. */
    readonly callFrames: DebuggerCallFrame[],
    /** The stack that scheduled this one. */
    readonly asyncStackTrace: StackTrace | null,
    /** What kind of step it was; may be empty. */
    readonly description: string,
  ) {}

  /** The chain ends at the first stack that has no frame in a known script. */
  static fromPayload(payload: unknown, isAsync: boolean): StackTrace | null {
    const { callFrames, asyncStackTrace, description } = recordOf<StackTracePayload>(payload);
    const frames = DebuggerCallFrame.fromPayloadArray(callFrames, isAsync);
    if (!frames.length) return null;
    return new StackTrace(frames, StackTrace.fromPayload(asyncStackTrace, true), textOf(description));
  }

  dispose(): void {
    for (const frame of this.callFrames) frame.dispose();
    this.asyncStackTrace?.dispose();
  }
}

/** One pause. */
export class DebuggerPausedDetails {
  /** Top first; empty when no frame lies in a known script. */
  readonly callFrames: DebuggerCallFrame[];
  readonly asyncStackTrace: StackTrace | null;

  constructor(
    callFramePayloads: unknown,
    /** A `BreakReason`, or any other text. */
    readonly reason: string,
    /** Its members depend on the reason, and are as the backend sent them. Of an exception: the thrown value. */
    readonly auxData: Record<string, unknown> | undefined,
    /** Of the breakpoints that were hit. */
    readonly breakpointIds: string[],
    asyncStackTracePayload?: unknown,
  ) {
    this.callFrames = DebuggerCallFrame.fromPayloadArray(callFramePayloads);
    this.asyncStackTrace = StackTrace.fromPayload(asyncStackTracePayload, true);
  }

  /** Its own, then those of the stacks that scheduled it. */
  allCallFrames(): DebuggerCallFrame[] {
    const frames = [...this.callFrames];
    for (let trace = this.asyncStackTrace; trace; trace = trace.asyncStackTrace)
      frames.push(...trace.callFrames);
    return frames;
  }

  /** Ends the live locations of all its frames. */
  dispose(): void {
    for (const frame of this.allCallFrames()) frame.dispose();
  }
}
