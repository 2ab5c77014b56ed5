import { isRecord, oneOf, optionalTextOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import { type ObjectSubtype, type ObjectType, objectSubtypes, objectTypes } from './object-handle.ts';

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
  /** Only the rows of a table have one; their cells have none. */
  valuePreview?: ObjectPreview;
}

/** What the backend sent as a value, with every member of its declared type; none when it is no record. */
export function remotePayloadOf(payload: unknown): RemoteObjectPayload | undefined {
  if (!isRecord(payload)) return undefined;
  // Some backends leave out members that are null.
  const value = payload.subtype === 'null' ? null : payload.value;
  const objectId = optionalTextOf(payload.objectId);
  return {
    type: oneOf(payload.type, objectTypes) ?? (objectId ? 'object' : (typeof value as ObjectType)),
    subtype: oneOf(payload.subtype, objectSubtypes),
    objectId,
    value,
    description: optionalTextOf(payload.description),
    preview: previewOf(payload.preview, true),
  };
}

function previewOf(preview: unknown, withRows: boolean): ObjectPreview | undefined {
  if (!isRecord(preview)) return undefined;
  const properties = recordsOf<PropertyPreview>(preview.properties)?.map(property => ({
    name: textOf(property.name),
    type: oneOf(property.type, [...objectTypes, 'accessor']) ?? 'object',
    subtype: oneOf(property.subtype, objectSubtypes),
    value: optionalTextOf(property.value),
    valuePreview: withRows ? previewOf(property.valuePreview, false) : undefined,
  }));
  return (
    properties && { lossless: Boolean(preview.lossless), overflow: Boolean(preview.overflow), properties }
  );
}
