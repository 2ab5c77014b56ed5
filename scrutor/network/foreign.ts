/** What the backend sent in place of a text, a number or a record becomes an empty one. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : String(value ?? '');
}

export function numberOf<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  const number = typeof value === 'string' && value ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

export function recordOf<Payload extends object>(value: Payload | null | undefined): Partial<Payload> {
  return typeof value === 'object' && value ? value : {};
}
