import type { RemoteObjectProperty } from './remote-object-property.ts';

export const objectTypes = ['object', 'function', 'undefined', 'string', 'number', 'boolean'] as const;
export const objectSubtypes = ['array', 'null', 'node', 'regexp', 'date'] as const;

export type ObjectType = (typeof objectTypes)[number];
export type ObjectSubtype = (typeof objectSubtypes)[number];

/**
 * A function that runs where the value lives: its text, in the language of inspected pages, is called with
 * the value as `this`. For values that the front-end holds `local` computes the same.
 */
export interface RuntimeFunction<Result = unknown> {
  readonly text: string;
  local(receiver: unknown, ...values: unknown[]): Result;
}

/** An argument for such a function. Local functions take values only. */
export type CallArgument = { value?: unknown } | { objectId: string };

/** No list of properties means that loading failed. */
export type PropertiesCallback<Handle extends ObjectHandle> = (
  properties: RemoteObjectProperty<Handle>[] | null,
  internalProperties?: RemoteObjectProperty<Handle>[] | null,
) => void;

/** What a value of the inspected page and a value of the front-end have in common: all that trees need. */
export interface ObjectHandle {
  readonly type: ObjectType;
  /** Only for objects. */
  readonly subtype?: ObjectSubtype;
  /** One line that stands for the value. */
  readonly description: string;
  readonly hasChildren: boolean;
  getOwnProperties(callback: PropertiesCallback<ObjectHandle>): void;
  getAllProperties(accessorPropertiesOnly: boolean, callback: PropertiesCallback<ObjectHandle>): void;
  /** 0 for everything but arrays. */
  arrayLength(): number;
  /** When the function throws, the handle is that of the exception. */
  callFunction(
    callee: RuntimeFunction,
    args: CallArgument[] | undefined,
    callback: (result: ObjectHandle | null, wasThrown: boolean) => void,
  ): void;
  /** Answers with the plain result, which is as foreign as the page that computed it; null when there is none. */
  callFunctionJSON(
    callee: RuntimeFunction,
    args: CallArgument[] | undefined,
    callback: (result: unknown) => void,
  ): void;
}
