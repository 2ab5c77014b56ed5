import { UIString } from '../../foundation/text/ui-string.ts';
import { DebuggerAgent } from '../../protocol/agents.ts';
import type { PropertiesCallback } from './object-handle.ts';
import { type AssignmentCallback, isBeyondJSON, RemoteObject } from './remote-object.ts';
import type { RemoteObjectProperty } from './remote-object-property.ts';
import type { RemoteObjectPayload } from './remote-payload.ts';

/** One scope of the chain of a paused call frame or of a function. */
export interface ScopeRef {
  /** The position in the chain, from 0. */
  number: number;
  callFrameId?: string;
  /** Once it is over, the next pause may give the id to another frame. */
  pause?: { isOver: boolean };
  functionId?: string;
}

/** The variables of a scope: read once, assigned through the debugger. */
export class ScopeRemoteObject extends RemoteObject {
  private _savedProperties: RemoteObjectProperty[] | undefined;

  protected constructor(
    payload: unknown,
    readonly scopeRef: ScopeRef,
  ) {
    super(payload);
  }

  /** Without a scope the object is an ordinary one. */
  static override fromPayload(payload: unknown, scopeRef?: ScopeRef): RemoteObject {
    return scopeRef ? new ScopeRemoteObject(payload, scopeRef) : RemoteObject.fromPayload(payload);
  }

  protected override doGetProperties(
    ownProperties: boolean,
    accessorPropertiesOnly: boolean,
    callback: PropertiesCallback<RemoteObject>,
  ): void {
    if (accessorPropertiesOnly) {
      // Variables have no accessors.
      callback([], []);
      return;
    }
    if (this._savedProperties) {
      callback([...this._savedProperties], []);
      return;
    }
    super.doGetProperties(ownProperties, accessorPropertiesOnly, (properties, internalProperties) => {
      if (properties) this._savedProperties = [...properties];
      callback(properties, internalProperties);
    });
  }

  protected override doSetObjectPropertyValue(
    result: RemoteObjectPayload,
    name: string,
    callback: AssignmentCallback,
  ): void {
    if (isBeyondJSON(result)) {
      callback(UIString('The debugger sets no variable to %s.', result.description));
      return;
    }
    const { number, callFrameId, pause, functionId } = this.scopeRef;
    if (pause?.isOver) {
      callback(UIString('The page has gone on.'));
      return;
    }
    DebuggerAgent.setVariableValue(number, name, argumentOf(result), callFrameId, functionId, error => {
      if (error) {
        callback(error);
        return;
      }
      for (const property of this._savedProperties ?? []) {
        if (property.name === name) property.value = RemoteObject.fromPayload(result);
      }
      callback();
    });
  }
}

function argumentOf({ type, objectId, value }: RemoteObjectPayload): object {
  if (type === 'undefined') return {};
  return objectId ? { objectId } : { value };
}
