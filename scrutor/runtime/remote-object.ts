import { DOMAgent, RuntimeAgent } from '../protocol/agents.ts';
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

/** A value as the backend sends it: a primitive by value, an object by id. */
export interface RemoteObjectPayload {
  type: ObjectType;
  subtype?: ObjectSubtype;
  objectId?: string;
  value?: unknown;
  description?: string;
  preview?: ObjectPreview;
}

/** The first few members of an object, sent along with it. */
export interface ObjectPreview {
  /** Nothing of the object is missing. */
  lossless: boolean;
  /** There are more members than these. */
  overflow: boolean;
  properties: PropertyPreview[];
}

export interface PropertyPreview {
  name: string;
  type: ObjectType | 'accessor';
  subtype?: ObjectSubtype;
  value?: string;
  valuePreview?: ObjectPreview;
}

interface PropertyPayload extends PropertyAttributes {
  name: string;
  value?: RemoteObjectPayload;
  get?: RemoteObjectPayload;
  set?: RemoteObjectPayload;
}

interface InternalPropertyPayload {
  name: string;
  value?: RemoteObjectPayload;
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

  protected constructor({ objectId, type, subtype, value, description, preview }: RemoteObjectPayload) {
    this.objectId = objectId;
    this.type = type;
    this.subtype = subtype;
    this.value = value;
    this.description = String(description ?? textOf(value));
    this.preview = preview;
  }

  static fromPayload(payload: RemoteObjectPayload): RemoteObject {
    console.assert(
      typeof payload === 'object' && payload !== null,
      'Remote object payload should only be an object',
    );
    return new RemoteObject(payload ?? { type: 'undefined' });
  }

  static fromPrimitiveValue(value: string | number | boolean | undefined): RemoteObject {
    return new RemoteObject({ type: typeof value as ObjectType, value });
  }

  /** Takes a JSON value, in which whole numbers may also be of type `bigint`. */
  static fromLocalObject(value: unknown): LocalJSONObject {
    return new LocalJSONObject(value);
  }

  static resolveNode(
    node: { id: number },
    objectGroup: string,
    callback?: (object: RemoteObject | null) => void,
  ): void {
    DOMAgent.resolveNode(node.id, objectGroup, (error, object?: RemoteObjectPayload) =>
      callback?.(error || !object ? null : RemoteObject.fromPayload(object)),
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
      const values = ownProperties.filter(property => !property.isAccessorProperty());
      callback([...accessors[0], ...values], internalProperties);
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

  /** Assigns what the expression evaluates to. */
  setPropertyValue(name: string, expression: string, callback: AssignmentCallback): void {
    if (!this.objectId) {
      callback("Can't set a property of non-object.");
      return;
    }
    RuntimeAgent.evaluate.invoke(
      { expression, doNotPauseOnExceptionsAndMuteConsole: true },
      (error, result: RemoteObjectPayload, wasThrown: boolean) => {
        if (error || wasThrown) {
          callback(error || RemoteObject.fromPayload(result).description);
          return;
        }
        this.doSetObjectPropertyValue(result, name, callback);
        if (result.objectId) RuntimeAgent.releaseObject(result.objectId);
      },
    );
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
    const answer = (error: string | null, result: RemoteObjectPayload, wasThrown: boolean) => {
      if (error) callback?.(null, false);
      else callback?.(RemoteObject.fromPayload(result), Boolean(wasThrown));
    };
    RuntimeAgent.callFunctionOn(this.objectId, callee.text, args, true, answer);
  }

  callFunctionJSON<Result>(
    callee: RuntimeFunctionText,
    args: CallArgument[] | undefined,
    callback: (result: Result | null) => void,
  ): void {
    if (!this.objectId) {
      callback(null);
      return;
    }
    const answer = (error: string | null, result: { value?: Result }, wasThrown: boolean) =>
      callback(error || wasThrown ? null : (result.value ?? null));
    RuntimeAgent.callFunctionOn(this.objectId, callee.text, args, true, true, false, answer);
  }

  release(): void {
    if (this.objectId) RuntimeAgent.releaseObject(this.objectId);
  }

  /** The backend writes it into the description: "Array[16]". */
  arrayLength(): number {
    const length = this.subtype === 'array' && /\[(\d+)\]/.exec(this.description);
    return length ? Number(length[1]) : 0;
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
    const answer = (
      error: string | null,
      properties: PropertyPayload[],
      internalProperties?: InternalPropertyPayload[],
    ) => {
      if (error) callback(null, null);
      else callback(properties.map(propertyOf), internalProperties?.flatMap(internalPropertyOf) ?? null);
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
    // NaN, the infinities and -0 have no value in JSON, only a description.
    const isUnspeakable =
      result.type === 'number' && description !== undefined && String(result.value) !== description;
    const assignment = isUnspeakable
      ? `function(a) { this[a] = ${description}; }`
      : 'function(a, b) { this[a] = b; }';
    const answer = (error: string | null, thrown: RemoteObjectPayload, wasThrown: boolean) => {
      if (error || wasThrown) callback(error || RemoteObject.fromPayload(thrown).description);
      else callback();
    };
    RuntimeAgent.callFunctionOn(this.objectId!, assignment, [{ value: name }, value], true, answer);
  }
}

function propertyOf(payload: PropertyPayload): RemoteObjectProperty {
  const { name, value, get, set } = payload;
  const property = new RemoteObjectProperty(name, value && RemoteObject.fromPayload(value), payload);
  if (get && get.type !== 'undefined') property.getter = RemoteObject.fromPayload(get);
  if (set && set.type !== 'undefined') property.setter = RemoteObject.fromPayload(set);
  return property;
}

function internalPropertyOf({ name, value }: InternalPropertyPayload): RemoteObjectProperty[] {
  return value ? [new RemoteObjectProperty(name, RemoteObject.fromPayload(value))] : [];
}

function textOf(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
