/*
 * Turns the chart's calls, values and replayed state into the plain shapes that a trace log is
 * sent in. Values pass through one function, which refers to a resource by its id and describes
 * the rest as text.
 */
import type {
  Call,
  CallArgument,
  ResourceState,
  ResourceStateDescriptor,
} from '../../../scrutor/profiles/canvas/trace-log.ts';
import { isObject } from '../runtime/values.ts';
import { type ChartCall, context, Resource } from './chart.ts';
import { draws, type Replay } from './replay.ts';

/**
 * A write is sent as a property with its value, a call as a function name with its arguments. One
 * is added to both line and column of the stored position.
 */
export function callPayload(call: ChartCall): Partial<Call> {
  const values = call.values.map(argumentPayload);
  return {
    ...(call.isWrite
      ? { property: call.name, value: values[0] }
      : { functionName: call.name, arguments: values }),
    isDrawingCall: draws(call),
    isFrameEndCall: call.endsFrame,
    sourceURL: call.url,
    lineNumber: call.position.line + 1,
    columnNumber: call.position.column + 1,
  };
}

/**
 * Resources and arrays are tested first, since typeof would call both just "object".
 */
export function argumentPayload(value: unknown): CallArgument {
  if (value instanceof Resource)
    return { type: 'object', description: value.description, resourceId: value.id };
  if (Array.isArray(value))
    return { type: 'object', subtype: 'array', description: `Array[${value.length}]` };
  return { type: typeof value as CallArgument['type'], description: String(value) };
}

export function statePayload(resource: Resource, replay: Replay): ResourceState {
  // The context's state depends on how far the replay went; another resource shows its own fixed
  // members.
  return resource === context
    ? { id: resource.id, descriptors: descriptorsOf(replay.state), imageURL: replay.imageURL }
    : { id: resource.id, descriptors: descriptorsOf(resource.members) };
}

function descriptorsOf(members: object): ResourceStateDescriptor[] {
  // Nested objects are opened, so a line dash of [4, 3] becomes an array with entries "0" and "1".
  // A resource stays a reference.
  return Object.entries(members).map(([name, value]) =>
    isObject(value) && !(value instanceof Resource)
      ? { name, values: descriptorsOf(value), isArray: Array.isArray(value) }
      : { name, value: argumentPayload(value) },
  );
}
