/**
 * Models read what the backend sends through these functions, once, so that views can trust what they get.
 * None of them throws, whatever JSON value it is given.
 */

/** A record as it came: its members are known by name, and each is still to be read. */
export type Unread<Payload extends object> = { readonly [Member in keyof Payload]?: unknown };

/** The error text for a reply without what was asked for, which counts as a refusal. */
export const incompleteReply = 'The reply lacks what was asked for.';

/** Any value as a text: a record or list as JSON, a missing value as the empty text. */
export function textOf(value: unknown): string {
  // A record may have members that keep it from being written as text.
  if (typeof value === 'object' && value) return JSON.stringify(value);
  return String(value ?? '');
}

/** For a member whose absence means something else than an empty text. */
export function optionalTextOf(value: unknown): string | undefined {
  return value === undefined || value === null ? undefined : textOf(value);
}

/** An id as a text; many backends count. A number that has lost digits on its way here would be another's id. */
export function idOf(value: unknown): string | undefined {
  return typeof value === 'string' || Number.isSafeInteger(value) ? String(value) : undefined;
}

export function numberOf<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = typeof value === 'string' && value ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/** What the backend sent as a line or a column. */
export function positionOf(value: unknown): number {
  return Math.max(Math.trunc(numberOf(value, 0)), 0);
}

/** The member of an enumeration, or none for a value that it lacks. */
export function oneOf<const Known>(value: unknown, known: readonly Known[]): Known | undefined {
  return known.find(member => member === value);
}

/** The list, or an empty one in place of anything else. */
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** What the list holds of records, or none when it is no list. */
export function recordsOf<Payload extends object>(value: unknown): Unread<Payload>[] | undefined {
  return Array.isArray(value) ? value.filter(isRecord) : undefined;
}

/** The record, or an empty one in place of anything else. */
export function recordOf<Payload extends object>(value: unknown): Unread<Payload> {
  return isRecord(value) ? value : {};
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
