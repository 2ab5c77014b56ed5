/**
 * The values of the page are this program's own: primitives, lists, dates, expressions and plain records. What
 * those cannot say, a class or a prototype, is a `PageObject`.
 */
export class PageObject {
  readonly subtype?: 'node';

  constructor(
    readonly className: string,
    readonly members: Record<string, unknown> = {},
    readonly prototype?: PageObject,
  ) {}

  get description(): string {
    return this.className;
  }
}

/** A place in a script; lines and columns count from 0. */
export interface ScriptLocation {
  scriptId: string;
  lineNumber: number;
  columnNumber: number;
}

/** A function of the page: something to look at, never to call. */
export class PageFunction extends PageObject {
  constructor(
    readonly name: string,
    readonly source: string,
    readonly location: ScriptLocation,
  ) {
    super('Function', { name });
  }

  override get description(): string {
    return this.source;
  }
}

export class PageError extends PageObject {
  constructor(
    className: string,
    readonly message: string,
  ) {
    super(className, { message });
  }

  override get description(): string {
    return `${this.className}: ${this.message}`;
  }
}

export function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

/** The object's own members, as the page would list them. */
export function membersOf(object: object): Map<string, unknown> {
  const members = new Map(Object.entries(object instanceof PageObject ? object.members : object));
  if (Array.isArray(object)) members.set('length', object.length);
  return members;
}

/** The object itself, then what it inherits from. */
export function chainOf(object: object): object[] {
  return object instanceof PageObject && object.prototype ? [object, ...chainOf(object.prototype)] : [object];
}

/** A member, own or inherited. */
export function memberOf(value: unknown, name: string): unknown {
  if (typeof value === 'string' && name === 'length') return value.length;
  const owners = isObject(value) ? chainOf(value).map(membersOf) : [];
  return owners.find(members => members.has(name))?.get(name);
}
