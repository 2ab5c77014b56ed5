/** A whole number of at least as many digits as a double may lose some of. Texts may hold such a thing, too. */
const longWholeNumber = /(?:^|[\s:,[])-?\d{16,}(?=$|[\s,\]}])/;

/**
 * Reads JSON text; whole numbers that a double can't hold, such as long ids, become a `bigint`. Throws a
 * `SyntaxError` like `JSON.parse`.
 */
export function parseExactJSON(text: string): unknown {
  // With a reviver the parsing takes many times as long, and hardly a text needs it.
  return longWholeNumber.test(text) ? JSON.parse(text, keepWholeNumber) : JSON.parse(text);
}

/** Older browsers don't tell the source. */
function keepWholeNumber(_key: string, value: unknown, context?: { source?: string }): unknown {
  if (typeof value !== 'number' || Number.isSafeInteger(value)) return value;
  const source = context?.source;
  return source && /^-?\d+$/.test(source) ? BigInt(source) : value;
}
