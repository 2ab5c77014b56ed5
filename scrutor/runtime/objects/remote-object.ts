import { Velsor } from '../../foundation/velsor.ts';
import { DOMAgent, RuntimeAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, recordsOf, textOf, type Unread } from '../../protocol/foreign.ts';
import { LocalJSONObject } from './local-json-object.ts';
import type {
  CallArgument,
  ObjectHandle,
  ObjectSubtype,
  ObjectType,
  PropertiesCallback,
  RuntimeFunction,
} from './object-handle.ts';
import { type PropertyAttributes, RemoteObjectProperty } from './remote-object-property.ts';
import { type ObjectPreview, type RemoteObjectPayload, remotePayloadOf } from './remote-payload.ts';

interface PropertyPayload extends PropertyAttributes {
  name: string;
  value?: RemoteObjectPayload;
  get?: RemoteObjectPayload;
  set?: RemoteObjectPayload;
}

/** Without a text the value has been assigned. */
export type AssignmentCallback = (error?: string) => void;

type RuntimeFunctionText = Pick<RuntimeFunction, 'text'>;

/** Takes the property names as JSON, so that getters run with the object that they are asked of. */
const readPath = `function(path) {
  var names = JSON.parse(path);
  var value = this;
  for (var i = 0; i < names.length; ++i) value = value[names[i]];
  return value;
}`;

/** By itself it is a block, or a declaration, which has no value. */
const looksLikeStatement = /^(\{|((async\s+)?function|class)\b)/;

/**
 * One value of the inspected page. The backend keeps an object alive until it is released, alone or with the
 * group that it was asked for in.
 */
export class RemoteObject implements ObjectHandle {
  readonly objectId?: string;
  readonly type: ObjectType;
  readonly subtype?: ObjectSubtype;
  /** The primitive, or the whole value when it was asked for by value. */
  readonly value: unknown;
  readonly description: string;
  readonly preview?: ObjectPreview;

  protected constructor(payload: unknown) {
    const { objectId, type, subtype, value, description, preview }: RemoteObjectPayload = remotePayloadOf(
      payload,
    ) ?? { type: 'undefined' };
    this.objectId = objectId;
    this.type = type;
    this.subtype = subtype;
    this.value = value;
    const text = isRecord(value) ? textOf(value) : String(value);
    // An object comes without a value, and is not undefined.
    this.description = description ?? (objectId ? '' : text);
    this.preview = preview;
  }

  /** Takes the record as the backend sent it, sound or not. */
  static fromPayload(payload: unknown): RemoteObject {
    console.assert(isRecord(payload), 'Remote object payload should only be an object');
    return new RemoteObject(payload);
  }

  /** The value that a command was answered with; null after an error, and for a reply without one. */
  static fromReply(error: string | null, payload: unknown): RemoteObject | null {
    return (error ? undefined : handleOf(payload)) ?? null;
  }

  static fromPrimitiveValue(value: string | number | boolean | undefined): RemoteObject {
    return new RemoteObject({ type: typeof value as ObjectType, value });
  }

  /** Takes a JSON value, also one of `parseExactJSON`. */
  static fromLocalObject(value: unknown): LocalJSONObject {
    return new LocalJSONObject(value);
  }

  static resolveNode(
    node: { id: number },
    objectGroup: string,
    callback?: (object: RemoteObject | null) => void,
  ): void {
    DOMAgent.resolveNode(node.id, objectGroup, (error, object) =>
      callback?.(RemoteObject.fromReply(error, object)),
    );
  }

  /** "null" for null. */
  static type(value: unknown): string {
    if (value === null) return 'null';
    return typeof value === 'object' ? (value as ObjectHandle).type : typeof value;
  }

  /** Flattened, all that the object inherits is listed with its own properties. */
  static loadFromObject(
    object: ObjectHandle,
    flattenProtoChain: boolean,
    callback: PropertiesCallback<ObjectHandle>,
  ): void {
    if (flattenProtoChain) object.getAllProperties(false, callback);
    else RemoteObject.loadFromObjectPerProto(object, callback);
  }

  /** The object's own properties, and the accessors of all that it inherits from. */
  static loadFromObjectPerProto(object: ObjectHandle, callback: PropertiesCallback<ObjectHandle>): void {
    type Answer = Parameters<typeof callback>;
    let accessors: Answer | undefined;
    let own: Answer | undefined;
    object.getAllProperties(true, (...answer) => {
      accessors = answer;
      combine();
    });
    object.getOwnProperties((...answer) => {
      own = answer;
      combine();
    });

    function combine(): void {
      if (!accessors || !own) return;
      const [ownProperties, internalProperties = null] = own;
      if (!accessors[0] || !ownProperties) {
        callback(null, null);
        return;
      }
      // The first answer has own accessors, too, and that of some backends everything.
      const names = new Set(ownProperties.map(({ name }) => name));
      const inherited = accessors[0].filter(({ name }) => !names.has(name));
      callback([...inherited, ...ownProperties], internalProperties);
    }
  }

  get hasChildren(): boolean {
    return Boolean(this.objectId);
  }

  getOwnProperties(callback: PropertiesCallback<RemoteObject>): void {
    this.doGetProperties(true, false, callback);
  }

  getAllProperties(accessorPropertiesOnly: boolean, callback: PropertiesCallback<RemoteObject>): void {
    this.doGetProperties(false, accessorPropertiesOnly, callback);
  }

  /** Reads the value that a path of property names leads to; getters on the way run. */
  getProperty(
    propertyPath: string[],
    callback: (value: RemoteObject | null, wasThrown: boolean) => void,
  ): void {
    this.callFunction({ text: readPath }, [{ value: JSON.stringify(propertyPath) }], callback);
  }

  /** Assigns what the expression evaluates to, which it does where the console would evaluate it. */
  setPropertyValue(name: string, expression: string, callback: AssignmentCallback): void {
    if (!this.objectId) {
      callback("Can't set a property of non-object.");
      return;
    }
    const code = looksLikeStatement.test(expression) ? `(${expression})` : expression || 'undefined';
    Velsor.runtimeModel.evaluate(
      code,
      '',
      false,
      true,
      false,
      false,
      (result, wasThrown, _value, refusal) => {
        if (!result || wasThrown) {
          callback(result?.description || refusal || incompleteReply);
          return;
        }
        this.doSetObjectPropertyValue(result, name, error => {
          callback(error);
          if (error === undefined) Velsor.runtimeModel.dispatchEventToListeners('ValuesChanged');
        });
        result.release();
      },
    );
  }

  /** Answers with the id that the node has in the document's model, if it gets one. */
  pushNodeToFrontend(callback: (nodeId: number | undefined) => void): void {
    if (this.objectId) Velsor.domAgent.pushNodeToFrontend(this.objectId, callback);
    else callback(0);
  }

  highlightAsDOMNode(): void {
    Velsor.domAgent.highlightDOMNode(undefined, undefined, this.objectId);
  }

  hideDOMNodeHighlight(): void {
    Velsor.domAgent.hideDOMNodeHighlight();
  }

  callFunction(
    callee: RuntimeFunctionText,
    args?: CallArgument[],
    callback?: (result: RemoteObject | null, wasThrown: boolean) => void,
  ): void {
    if (!this.objectId) {
      callback?.(null, false);
      return;
    }
    const answer = (error: string | null, result: unknown, wasThrown: unknown) => {
      const handle = RemoteObject.fromReply(error, result);
      callback?.(handle, Boolean(handle && wasThrown));
    };
    RuntimeAgent.callFunctionOn(this.objectId, callee.text, args, true, answer);
  }

  callFunctionJSON(
    callee: RuntimeFunctionText,
    args: CallArgument[] | undefined,
    callback: (result: unknown) => void,
  ): void {
    if (!this.objectId) {
      callback(null);
      return;
    }
    const answer = (error: string | null, result: unknown, wasThrown: unknown) =>
      callback(error || wasThrown ? null : (remotePayloadOf(result)?.value ?? null));
    RuntimeAgent.callFunctionOn(this.objectId, callee.text, args, true, true, false, answer);
  }

  release(): void {
    if (this.objectId) RuntimeAgent.releaseObject(this.objectId);
  }

  /** Most backends write it into the description: "Array[16]" or "Array(16)". Else it is the fallback. */
  arrayLength(fallback = 0): number {
    if (this.subtype !== 'array') return 0;
    const length = /[[(](\d+)[\])]/.exec(this.description);
    return length ? Number(length[1]) : fallback;
  }

  protected doGetProperties(
    ownProperties: boolean,
    accessorPropertiesOnly: boolean,
    callback: PropertiesCallback<RemoteObject>,
  ): void {
    if (!this.objectId) {
      callback(null, null);
      return;
    }
    const answer = (error: string | null, result: unknown, internal: unknown) => {
      const properties = recordsOf<PropertyPayload>(result)?.map(propertyOf);
      if (error || !properties) callback(null, null);
      else callback(properties, recordsOf<PropertyPayload>(internal)?.flatMap(internalPropertyOf) ?? null);
    };
    RuntimeAgent.getProperties(this.objectId, ownProperties, accessorPropertiesOnly, answer);
  }

  protected doSetObjectPropertyValue(
    result: RemoteObjectPayload,
    name: string,
    callback: AssignmentCallback,
  ): void {
    // The description only costs traffic.
    const { description, ...value } = result;
    const assignment = isBeyondJSON(result)
      ? `function(a) { this[a] = ${description}; }`
      : 'function(a, b) { this[a] = b; }';
    const answer = (error: string | null, outcome: unknown, wasThrown: unknown) =>
      callback(failureOf(error, outcome, wasThrown));
    RuntimeAgent.callFunctionOn(this.objectId!, assignment, [{ value: name }, value], true, answer);
  }
}

/** NaN, the infinities and -0 have no value in JSON, only a description. */
export function isBeyondJSON({ type, value, description }: RemoteObjectPayload): boolean {
  return type === 'number' && description !== undefined && textOf(value) !== description;
}

export function propertyFromPrimitiveValue(
  name: string,
  value: string | number | boolean,
): RemoteObjectProperty {
  return new RemoteObjectProperty(name, RemoteObject.fromPrimitiveValue(value));
}

function propertyOf(payload: Unread<PropertyPayload>): RemoteObjectProperty {
  const property = new RemoteObjectProperty(textOf(payload.name), handleOf(payload.value), payload);
  property.getter = accessorOf(payload.get);
  property.setter = accessorOf(payload.set);
  return property;
}

function internalPropertyOf({ name, value }: Unread<PropertyPayload>): RemoteObjectProperty[] {
  const handle = handleOf(value);
  return handle ? [new RemoteObjectProperty(textOf(name), handle)] : [];
}

function accessorOf(payload: unknown): RemoteObject | undefined {
  const handle = handleOf(payload);
  return handle?.type === 'undefined' ? undefined : handle;
}

function handleOf(payload: unknown): RemoteObject | undefined {
  return isRecord(payload) ? RemoteObject.fromPayload(payload) : undefined;
}

/** Why a command that runs code has no value: it was refused, or the code threw. None when it has one. */
function failureOf(error: string | null, result: unknown, wasThrown: unknown): string | undefined {
  const handle = RemoteObject.fromReply(error, result);
  if (!handle) return error ?? incompleteReply;
  return wasThrown ? handle.description || incompleteReply : undefined;
}
