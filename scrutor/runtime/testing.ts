/*
 * Replaces the way to the backend with a small runtime that lives in the test itself. A message is
 * parsed, noted by its method, carried out on real objects and answered through the same dispatch
 * that a backend's reply takes, all before the send returns. Objects stay in one table, and a
 * payload names them by their index there, so that later commands can find them again. Tests can
 * also make payloads and handles directly, without sending a command.
 */
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import type { CallArgument, ObjectSubtype, ObjectType } from './objects/object-handle.ts';
import { RemoteObject } from './objects/remote-object.ts';
import type { RemoteObjectPayload } from './objects/remote-payload.ts';

/**
 * The parameters of the handled commands in one type; a command fills in just those that it uses,
 * whatever is marked as required.
 */
interface Parameters {
  objectId: string;
  expression: string;
  functionDeclaration: string;
  arguments?: CallArgument[];
  returnByValue?: boolean;
  ownProperties: boolean;
  accessorPropertiesOnly: boolean;
}

/**
 * Stands in for the runtime of an inspected page in tests: the functions that it is sent run on objects of the
 * test, and it answers at once.
 */
export class TestRuntime {
  /** The names of the commands that came, oldest first. */
  readonly commands: string[] = [];
  /**
   * The index is the object id. Nothing is taken out, not even on a release, so ids stay valid;
   * the same object gets a new id each time it is described.
   */
  private readonly _objects: unknown[] = [];

  /**
   * Takes over the host's send function for good: a runtime made later replaces this one.
   */
  constructor() {
    ScrutorFrontendHost.sendMessageToBackend = message => {
      const { id, method, params } = JSON.parse(message);
      this.commands.push(method);
      ScrutorBackend.dispatch(JSON.stringify({ id, result: this._answer(method, params) }));
    };
  }

  handle(value: unknown): RemoteObject {
    return RemoteObject.fromPayload(this.payload(value));
  }

  payload(value: unknown): RemoteObjectPayload {
    const type = typeof value as ObjectType;
    // Has to come before the type check, since `typeof null` is 'object' and null would get an id.
    if (value === null) return { type, subtype: 'null', value };
    if (type !== 'object' && type !== 'function') {
      // The description keeps what JSON loses: -0 is sent as 0 and NaN as null. String(-0) is '0'
      // too, hence the special case.
      return { type, value, description: Object.is(value, -0) ? '-0' : String(value) };
    }
    // `push` returns the new length, so the first object gets '0'.
    const objectId = String(this._objects.push(value) - 1);
    const subtype = subtypeOf(value);
    const description = Array.isArray(value) ? `Array[${value.length}]` : nameOf(value as object);
    return { type, subtype, objectId, description };
  }

  private _answer(method: string, params: Parameters): object {
    switch (method) {
      case 'Runtime.evaluate':
      case 'Debugger.evaluateOnCallFrame':
        return this._run(params, () => evaluate(params.expression));
      case 'Runtime.callFunctionOn': {
        // The parentheses make the declaration an expression, so that eval returns the function.
        const callee = evaluate(`(${params.functionDeclaration})`) as () => unknown;
        const values = (params.arguments ?? []).map(argument =>
          'objectId' in argument ? this._objects[Number(argument.objectId)] : argument.value,
        );
        return this._run(params, () => Reflect.apply(callee, this._objects[Number(params.objectId)], values));
      }
      case 'Runtime.getProperties':
        return { result: this._describeProperties(params) };
    }
    // Any other command, such as a release or an enable, succeeds with an empty result.
    return {};
  }

  private _run({ returnByValue }: Parameters, run: () => unknown): object {
    try {
      const value = run();
      return { result: returnByValue ? { type: typeof value, value } : this.payload(value) };
    } catch (error) {
      // What was thrown is described as an object or primitive even if the caller asked for a
      // value.
      return { result: this.payload(error), wasThrown: true };
    }
  }

  private _describeProperties({ objectId, ownProperties, accessorPropertiesOnly }: Parameters): object[] {
    const properties: object[] = [];
    const object = this._objects[Number(objectId)] as object;
    // Walks up the prototype chain, or stops after the object itself when own properties are
    // wanted. A name found on two levels is listed twice, with `isOwn` true for the object's own.
    for (let level = object; level; level = Object.getPrototypeOf(level)) {
      const isOwn = level === object;
      // `Object.entries` leaves out the properties that have a symbol as key.
      for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(level))) {
        const { get, set, value, writable, enumerable } = property;
        if (accessorPropertiesOnly && !get && !set) continue;
        const content =
          get || set ? { get: this.payload(get), set: this.payload(set) } : { value: this.payload(value) };
        properties.push({ name, writable, enumerable, isOwn, ...content });
      }
      if (ownProperties) break;
    }
    return properties;
  }
}

/** Runs in the global scope, as the page's own scripts do. */
function evaluate(text: string): unknown {
  // biome-ignore lint/security/noGlobalEval: this is what the runtime of a page does
  return globalThis.eval(text);
}

function subtypeOf(value: unknown): ObjectSubtype | undefined {
  if (Array.isArray(value)) return 'array';
  if (value instanceof RegExp) return 'regexp';
  return value instanceof Date ? 'date' : undefined;
}

function nameOf(value: object): string {
  if (typeof value === 'function' || value instanceof Error || value instanceof RegExp) return String(value);
  // An object without a prototype has no constructor and is called 'Object'.
  return value.constructor?.name ?? 'Object';
}
