/** What the backend sent in place of a text, a number or a record becomes an empty one. */
export function textOf(value: unknown): string {
  // A record may have members that keep it from being written as text.
  if (typeof value === 'object' && value) return JSON.stringify(value);
  return String(value ?? '');
}

export function numberOf<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = typeof value === 'string' && value ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/** What the list holds of records, or none when it is no list. */
export function recordsOf<Payload extends object>(value: unknown): Partial<Payload>[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.filter(entry => typeof entry === 'object' && entry);
}

export function recordOf<Payload extends object>(value: Payload | null | undefined): Partial<Payload> {
  return typeof value === 'object' && value ? value : {};
}
