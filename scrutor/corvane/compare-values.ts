/**
 * Orders two values as they came: numbers by size, texts by code units, a number and a text that holds one by
 * size again. What is neither comes first.
 */
export function compareValues(a: unknown, b: unknown): number {
  const rank = rankOf(a) - rankOf(b);
  if (rank || !rankOf(a)) return rank;
  const [left, right] = typeof a === typeof b ? [a, b] : [Number(a), Number(b)];
  return (left as number) < (right as number) ? -1 : (left as number) > (right as number) ? 1 : 0;
}

function rankOf(value: unknown): number {
  return typeof value === 'number' || typeof value === 'string' ? 1 : 0;
}
