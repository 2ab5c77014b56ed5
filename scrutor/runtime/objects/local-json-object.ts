import { isRecord } from '../../protocol/foreign.ts';
import { WrittenNumber } from './exact-json.ts';
import type {
  CallArgument,
  ObjectHandle,
  ObjectSubtype,
  ObjectType,
  PropertiesCallback,
  RuntimeFunction,
} from './object-handle.ts';
import { RemoteObjectProperty } from './remote-object-property.ts';

/** Characters of a description; the brackets and the last separator come on top. */
const descriptionLimit = 100;

/** Deeper values are not looked into: no title has room for them, and a body can nest as deep as it likes. */
const descriptionDepth = 100;

/** A JSON value of the front-end, shown like an object of the page. All answers come at once. */
export class LocalJSONObject implements ObjectHandle {
  private _description: string | undefined;
  private _children: RemoteObjectProperty<LocalJSONObject>[] | undefined;

  constructor(private readonly _value: unknown) {}

  get description(): string {
    this._description ??= describe(this._value, 0);
    return this._description;
  }

  get type(): ObjectType {
    // JSON has no larger numbers than others, they are only kept as another type here.
    const isLongNumber = typeof this._value === 'bigint' || this._value instanceof WrittenNumber;
    return isLongNumber ? 'number' : (typeof this._value as ObjectType);
  }

  get subtype(): ObjectSubtype | undefined {
    if (this._value === null) return 'null';
    if (Array.isArray(this._value)) return 'array';
    return this._value instanceof Date ? 'date' : undefined;
  }

  get hasChildren(): boolean {
    const value = this._value;
    if (Array.isArray(value)) return value.length > 0;
    return hasMembers(value) && Object.keys(value).length > 0;
  }

  getOwnProperties(callback: PropertiesCallback<LocalJSONObject>): void {
    callback(this._properties());
  }

  getAllProperties(accessorPropertiesOnly: boolean, callback: PropertiesCallback<LocalJSONObject>): void {
    callback(accessorPropertiesOnly ? [] : this._properties());
  }

  /** JSON has no exceptions. */
  isError(): boolean {
    return false;
  }

  arrayLength(): number {
    return Array.isArray(this._value) ? this._value.length : 0;
  }

  callFunction(
    callee: Pick<RuntimeFunction, 'local'>,
    args?: CallArgument[],
    callback?: (result: LocalJSONObject, wasThrown: boolean) => void,
  ): void {
    const { result, wasThrown } = this._call(callee, args);
    callback?.(new LocalJSONObject(result), wasThrown);
  }

  callFunctionJSON(
    callee: Pick<RuntimeFunction, 'local'>,
    args: CallArgument[] | undefined,
    callback: (result: unknown) => void,
  ): void {
    const { result } = this._call(callee, args);
    callback(result ?? null);
  }

  private _call(
    callee: Pick<RuntimeFunction, 'local'>,
    args: CallArgument[] = [],
  ): { result?: unknown; wasThrown: boolean } {
    const values = args.map(argument => ('value' in argument ? argument.value : undefined));
    try {
      return { result: callee.local(this._value, ...values), wasThrown: false };
    } catch {
      return { wasThrown: true };
    }
  }

  private _properties(): RemoteObjectProperty<LocalJSONObject>[] {
    this._children ??= hasMembers(this._value)
      ? Object.entries(this._value).map(
          ([name, value]) => new RemoteObjectProperty(name, new LocalJSONObject(value)),
        )
      : [];
    return this._children;
  }
}

/** Whether it is an object or an array, and no number that only needs one. */
export function hasMembers(value: unknown): value is Record<string, unknown> {
  return isRecord(value) && !(value instanceof WrittenNumber);
}

/** Looks at no more members than the text has room for. */
function describe(value: unknown, depth: number): string {
  if (!hasMembers(value) || value instanceof Date) return String(value);
  if (depth === descriptionDepth) return '…';
  const isArray = Array.isArray(value);
  let text = isArray ? '[' : '{';
  let separator = '';
  for (const name of isArray ? value.keys() : Object.keys(value)) {
    const member = describe(value[name], depth + 1);
    const item = isArray ? member : `${name}:${member}`;
    if (text.length + item.length > descriptionLimit) {
      text += ',…';
      break;
    }
    text += separator + item;
    separator = ', ';
  }
  return text + (isArray ? ']' : '}');
}
