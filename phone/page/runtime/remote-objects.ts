/*
 * Turns values of the page into the payloads that a window gets, and keeps the table that leads
 * from a handle back to its object. Wrapping an object enters it in the table; later commands look
 * it up there until the handle, its group or the whole table is released. Payloads and previews
 * share the same two helpers for describing objects and primitives, so a value reads alike in
 * both.
 */
import type { ObjectPreview, RemoteObjectPayload } from '../../../scrutor/runtime/objects/remote-payload.ts';
import { refuse } from '../domain.ts';
import { isObject, membersOf, PageFunction, PageObject } from './values.ts';

/** How many members a preview shows. */
const previewed = { ofArray: 100, ofObject: 5 };

/** The values of the page that the window holds a handle on, whichever domain gave it out. */
export class RemoteObjects {
  /**
   * One object can stand here under several handles, and releasing one of them leaves the others
   * valid.
   */
  readonly #held = new Map<string, { object: object; group: string | undefined }>();
  /**
   * Not reset by a release, so an old handle cannot come to mean a new object: after object:7 and
   * a full release, object:8 follows.
   */
  #handles = 0;

  /** A primitive goes by value. An object gets a new handle, which lasts until it or its group is released. */
  wrap(value: unknown, group?: string, withPreview = false): RemoteObjectPayload {
    if (!isObject(value)) return primitivePayload(value);
    const objectId = `object:${++this.#handles}`;
    this.#held.set(objectId, { object: value, group });
    const kind = kindOf(value);
    // Functions, nodes, dates and regular expressions go without a preview, even when one is asked
    // for.
    const hasPreview = withPreview && kind.type === 'object' && (!kind.subtype || kind.subtype === 'array');
    return { ...kind, objectId, preview: hasPreview ? previewOf(value) : undefined };
  }

  /** Refuses a handle that is unknown or released. */
  find(objectId: string): { object: object; group: string | undefined } {
    return this.#held.get(objectId) ?? refuse('No object with this id');
  }

  release(objectId: string): void {
    this.#held.delete(objectId);
  }

  releaseGroup(name: string): void {
    // A Map allows deleting the current entry while it is being walked.
    for (const [objectId, { group }] of this.#held) if (group === name) this.#held.delete(objectId);
  }

  releaseAll(): void {
    this.#held.clear();
  }
}

function primitivePayload(value: unknown): RemoteObjectPayload {
  if (value === null) return { type: 'object', subtype: 'null', value };
  // The text also keeps NaN and Infinity, which JSON would turn into null.
  if (typeof value === 'number') return { type: 'number', value, description: String(value) };
  return { type: typeof value as RemoteObjectPayload['type'], value };
}

function kindOf(object: object): Pick<RemoteObjectPayload, 'type' | 'subtype' | 'description'> {
  // A PageFunction is a PageObject too, so it has to be tested first or it would be reported as a
  // plain object.
  if (object instanceof PageFunction) return { type: 'function', description: object.description };
  if (object instanceof PageObject)
    return { type: 'object', subtype: object.subtype, description: object.description };
  if (Array.isArray(object))
    return { type: 'object', subtype: 'array', description: `Array[${object.length}]` };
  if (object instanceof Date) return { type: 'object', subtype: 'date', description: object.toUTCString() };
  if (object instanceof RegExp) return { type: 'object', subtype: 'regexp', description: String(object) };
  return { type: 'object', description: 'Object' };
}

function previewOf(object: object): ObjectPreview {
  const isArray = Array.isArray(object);
  // The length is already in the description. Counted as a member, it would make a list of exactly
  // 100 items look cut off: 100 shown out of 101.
  const members = [...membersOf(object)].filter(([name]) => !isArray || name !== 'length');
  const shown = members.slice(0, isArray ? previewed.ofArray : previewed.ofObject);
  const overflow = shown.length < members.length;
  return {
    lossless: !overflow && !shown.some(([, value]) => isObject(value)),
    overflow,
    properties: shown.map(([name, value]) => {
      // Nested objects are only described, never wrapped, so a preview creates no further handles.
      const { type, subtype, description } = isObject(value) ? kindOf(value) : primitivePayload(value);
      return { name, type, subtype, value: type === 'function' ? '' : (description ?? String(value)) };
    }),
  };
}
