import { isRecord, listOf, textOf } from '../../protocol/foreign.ts';

/** Where in a value its key is found: nowhere, in one member, or in several that make a list. */
export type KeyPath = string | string[] | null;

export type KeyPayload =
  | { type: 'number'; number: number }
  | { type: 'string'; string: string }
  | { type: 'date'; date: number }
  | { type: 'array'; array: (KeyPayload | null)[] };

export interface KeyRangePayload {
  lower: KeyPayload | null;
  upper: KeyPayload | null;
  lowerOpen: boolean;
  upperOpen: boolean;
}

/** Null for what is no key, such as the absent bound of a range. */
export function keyFromIDBKey(key: unknown): KeyPayload | null {
  if (typeof key === 'number') return { type: 'number', number: key };
  if (typeof key === 'string') return { type: 'string', string: key };
  if (key instanceof Date) return { type: 'date', date: key.getTime() };
  return Array.isArray(key) ? { type: 'array', array: key.map(keyFromIDBKey) } : null;
}

export function keyRangeFromIDBKeyRange({
  lower,
  upper,
  lowerOpen,
  upperOpen,
}: IDBKeyRange): KeyRangePayload {
  return { lower: keyFromIDBKey(lower), upper: keyFromIDBKey(upper), lowerOpen, upperOpen };
}

export function idbKeyPathFromKeyPath(payload: unknown): KeyPath {
  if (!isRecord(payload)) return null;
  if (payload.type === 'string') return textOf(payload.string);
  return payload.type === 'array' ? listOf(payload.array).map(textOf) : null;
}

/** As a script would write it. */
export function keyPathStringFromIDBKeyPath(keyPath: KeyPath): string | null {
  if (keyPath === null) return null;
  return typeof keyPath === 'string' ? `"${keyPath}"` : `[${keyPath.map(path => `"${path}"`).join(', ')}]`;
}
