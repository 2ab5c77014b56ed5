import { DebuggerAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, numberOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import type { RemoteObject } from './remote-object.ts';
import { type RemoteObjectPayload, remotePayloadOf } from './remote-payload.ts';

export interface FunctionDetails {
  /** Empty for a function without a name. */
  functionName: string;
  /** Where it is defined; line and column count from 0. */
  location?: { scriptId: string; lineNumber: number; columnNumber: number };
  /** The innermost scope first. */
  scopeChain: ScopePayload[];
}

export interface ScopePayload {
  /** One of `DebuggerAgent.ScopeType`, unless the backend knows more. */
  type: string;
  object: RemoteObjectPayload;
}

/** A refusal is written to the browser's log and answered with null. */
export function loadFunctionDetails(
  { objectId = '' }: RemoteObject,
  callback: (details: FunctionDetails | null) => void,
): void {
  DebuggerAgent.getFunctionDetails(objectId, (error, details: unknown) => {
    if (error || !isRecord(details)) {
      console.error(error ?? incompleteReply);
      callback(null);
      return;
    }
    callback({
      functionName: textOf(details.functionName),
      location: locationOf(details.location),
      scopeChain: scopeChainOf(details.scopeChain),
    });
  });
}

/** A scope without its object stays in the chain, since the backend knows scopes by their position. */
export function scopeChainOf(scopeChain: unknown): ScopePayload[] {
  return (recordsOf<ScopePayload>(scopeChain) ?? []).map(({ type, object }) => ({
    type: textOf(type),
    object: remotePayloadOf(object) ?? { type: 'undefined' },
  }));
}

function locationOf(location: unknown): FunctionDetails['location'] {
  if (!isRecord(location)) return undefined;
  return {
    scriptId: textOf(location.scriptId),
    lineNumber: numberOf(location.lineNumber, 0),
    columnNumber: numberOf(location.columnNumber, 0),
  };
}
