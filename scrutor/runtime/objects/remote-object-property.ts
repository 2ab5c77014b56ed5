import { naturalOrderComparator } from '../../foundation/lists.ts';
import type { Unread } from '../../protocol/foreign.ts';
import type { ObjectHandle } from './object-handle.ts';
import type { RemoteObject } from './remote-object.ts';

/** What is known of a property besides its value. A flag that is missing is off. */
export interface PropertyAttributes {
  enumerable?: boolean;
  writable?: boolean;
  isOwn?: boolean;
  wasThrown?: boolean;
}

/** A named property. Accessors have no value until somebody asks for it. */
export class RemoteObjectProperty<Handle extends ObjectHandle = RemoteObject> {
  readonly enumerable: boolean;
  readonly writable: boolean;
  readonly isOwn: boolean;
  /** Reading the value threw; the value is the exception. */
  wasThrown: boolean;
  getter?: Handle;
  setter?: Handle;
  /** The object that getters run on and values are assigned to; set by whoever shows the property. */
  parentObject: ObjectHandle | null = null;

  /** Without attributes the property is enumerable and writable. */
  constructor(
    readonly name: string,
    public value?: Handle,
    attributes: Unread<PropertyAttributes> = { enumerable: true, writable: true },
  ) {
    this.enumerable = Boolean(attributes.enumerable);
    this.writable = Boolean(attributes.writable);
    this.isOwn = Boolean(attributes.isOwn);
    this.wasThrown = Boolean(attributes.wasThrown);
  }

  static fromScopeValue<Handle extends ObjectHandle>(
    name: string,
    value: Handle,
  ): RemoteObjectProperty<Handle> {
    return new RemoteObjectProperty(name, value, { enumerable: true });
  }

  isAccessorProperty(): boolean {
    return Boolean(this.getter || this.setter);
  }
}

/** Numbers in names count by value, and "__proto__" comes last. */
export function compareProperties(
  a: RemoteObjectProperty<ObjectHandle>,
  b: RemoteObjectProperty<ObjectHandle>,
): number {
  if (a.name === '__proto__') return 1;
  if (b.name === '__proto__') return -1;
  return naturalOrderComparator(a.name, b.name);
}
