import { isRecord, positionOf, textOf } from '../protocol/foreign.ts';
import type { Dispatcher } from '../protocol/signatures.ts';
import { DebuggerLocation } from './debugger-location.ts';
import type { DebuggerModel } from './debugger-model.ts';
import { DebuggerPausedDetails } from './paused-details.ts';
import { Script } from './script.ts';

/** A script that begins further down or to the right is malformed: blanks stand for all that is before it. */
const furthestStart = 1_000_000;

/** Reads the backend's events for the model. */
export class DebuggerDispatcher implements Dispatcher<'Debugger'> {
  constructor(private readonly _model: DebuggerModel) {}

  paused(
    callFrames: unknown,
    reason: unknown,
    data: unknown,
    hitBreakpoints: unknown,
    asyncStackTrace: unknown,
  ): void {
    const auxData = isRecord(data) ? data : undefined;
    const ids = Array.isArray(hitBreakpoints) ? hitBreakpoints.map(textOf) : [];
    this._model._paused(new DebuggerPausedDetails(callFrames, textOf(reason), auxData, ids, asyncStackTrace));
  }

  resumed(): void {
    this._model._resumed();
  }

  globalObjectCleared(): void {
    this._model._globalObjectCleared();
  }

  scriptParsed(
    scriptId: unknown,
    url: unknown,
    startLine: unknown,
    startColumn: unknown,
    endLine: unknown,
    endColumn: unknown,
    isContentScript: unknown,
    sourceMapURL: unknown,
    hasSourceURL: unknown,
  ): void {
    const id = textOf(scriptId);
    if (!id) return;
    this._model._scriptParsed(
      new Script(
        id,
        textOf(url),
        startOf(startLine),
        startOf(startColumn),
        positionOf(endLine),
        positionOf(endColumn),
        Boolean(isContentScript),
        textOf(sourceMapURL),
        Boolean(hasSourceURL),
      ),
    );
  }

  /** The console hears of the error by itself. */
  scriptFailedToParse(): void {}

  breakpointResolved(breakpointId: unknown, location: unknown): void {
    this._model.dispatchEventToListeners('BreakpointResolved', {
      breakpointId: textOf(breakpointId),
      location: DebuggerLocation.fromPayload(location),
    });
  }
}

/** The line or column at which a script begins in its document. Unlike an end, it is never a long bundle's. */
function startOf(value: unknown): number {
  const position = positionOf(value);
  return position > furthestStart ? 0 : position;
}
