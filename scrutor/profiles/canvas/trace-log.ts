import { isRecord, numberOf, oneOf, optionalTextOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import {
  type ObjectSubtype,
  type ObjectType,
  objectSubtypes,
  objectTypes,
} from '../../runtime/objects/object-handle.ts';
import { type RemoteObjectPayload, remotePayloadOf } from '../../runtime/objects/remote-payload.ts';

/** A stretch of the calls that the page made on its canvases. */
export interface TraceLog {
  calls: Call[];
  contexts: CallArgument[];
  /** The index of the first of `calls` in the whole log. */
  startOffset: number;
  /** The capture is still running. */
  alive: boolean;
  totalAvailableCalls: number;
}

/** A call of a function, or an access to a property. */
export interface Call {
  functionName?: string;
  property?: string;
  arguments?: CallArgument[];
  /** What was written to the property. */
  value?: CallArgument;
  result?: CallArgument;
  isDrawingCall: boolean;
  isFrameEndCall: boolean;
  sourceURL?: string;
  /** Line and column count from 1. */
  lineNumber: number;
  columnNumber: number;
}

export interface CallArgument {
  /** Of an enumeration's member, its number. */
  description: string;
  type?: ObjectType;
  subtype?: ObjectSubtype;
  enumName?: string;
  remoteObject?: RemoteObjectPayload;
  /** The value is a resource, whose state can be asked for. */
  resourceId?: string;
}

/** A resource as the last replay left it. */
export interface ResourceState {
  id: string;
  descriptors: ResourceStateDescriptor[];
  /** The canvas of a context. */
  imageURL?: string;
}

export interface ResourceStateDescriptor {
  name: string;
  /** The name is itself a member of an enumeration. */
  enumValueForName?: number;
  value?: CallArgument;
  values?: ResourceStateDescriptor[];
  /** `values` are the elements of an array. */
  isArray?: boolean;
}

/** What the backend sent when it was asked for the calls from that offset on; none when it is no record. */
export function traceLogOf(payload: unknown, askedOffset: number): TraceLog | undefined {
  if (!isRecord(payload)) return undefined;
  const calls = inOrder(payload.calls, callOf) ?? [];
  const startOffset = numberOf(payload.startOffset, askedOffset);
  return {
    calls,
    contexts: recordsOf<Payload>(payload.contexts)?.map(argumentOf) ?? [],
    startOffset,
    alive: Boolean(payload.alive),
    totalAvailableCalls: numberOf(payload.totalAvailableCalls, startOffset + calls.length),
  };
}

export function resourceStateOf(payload: unknown): ResourceState | undefined {
  if (!isRecord(payload)) return undefined;
  return {
    id: textOf(payload.id),
    descriptors: descriptorsOf(payload.descriptors) ?? [],
    imageURL: optionalTextOf(payload.imageURL),
  };
}

type Payload = Record<string, unknown>;

/** Calls and arguments are known by their positions, so a malformed one keeps its place. */
function inOrder<Item>(list: unknown, read: (payload: Payload) => Item): Item[] | undefined {
  return Array.isArray(list) ? list.map(item => read(isRecord(item) ? item : {})) : undefined;
}

function callOf(payload: Payload): Call {
  return {
    functionName: optionalTextOf(payload.functionName),
    property: optionalTextOf(payload.property),
    arguments: inOrder(payload.arguments, argumentOf),
    value: optionalArgumentOf(payload.value),
    result: optionalArgumentOf(payload.result),
    isDrawingCall: Boolean(payload.isDrawingCall),
    isFrameEndCall: Boolean(payload.isFrameEndCall),
    sourceURL: optionalTextOf(payload.sourceURL),
    lineNumber: numberOf(payload.lineNumber, 0),
    columnNumber: numberOf(payload.columnNumber, 0),
  };
}

function optionalArgumentOf(payload: unknown): CallArgument | undefined {
  return isRecord(payload) ? argumentOf(payload) : undefined;
}

function argumentOf(payload: Payload): CallArgument {
  return {
    description: textOf(payload.description),
    type: oneOf(payload.type, objectTypes),
    subtype: oneOf(payload.subtype, objectSubtypes),
    enumName: optionalTextOf(payload.enumName),
    remoteObject: remotePayloadOf(payload.remoteObject),
    resourceId: optionalTextOf(payload.resourceId),
  };
}

function descriptorsOf(list: unknown): ResourceStateDescriptor[] | undefined {
  return recordsOf<Payload>(list)?.map(payload => ({
    name: textOf(payload.name),
    enumValueForName: numberOf(payload.enumValueForName, undefined),
    value: optionalArgumentOf(payload.value),
    values: descriptorsOf(payload.values),
    isArray: Boolean(payload.isArray),
  }));
}
