import { positionOf, recordOf, recordsOf, textOf } from '../protocol/foreign.ts';

/** A place in a script, in the form in which the protocol has it. Line and column count from 0. */
export class DebuggerLocation {
  constructor(
    readonly scriptId: string,
    readonly lineNumber: number,
    readonly columnNumber: number,
  ) {}

  static fromPayload(payload: unknown): DebuggerLocation {
    const { scriptId, lineNumber, columnNumber } = recordOf<DebuggerLocation>(payload);
    return new DebuggerLocation(textOf(scriptId), positionOf(lineNumber), positionOf(columnNumber));
  }

  static fromPayloadArray(payloads: unknown): DebuggerLocation[] {
    return recordsOf<DebuggerLocation>(payloads)?.map(DebuggerLocation.fromPayload) ?? [];
  }

  /** Equal for equal places. */
  key(): string {
    return `${this.scriptId}:${this.lineNumber}:${this.columnNumber}`;
  }
}
