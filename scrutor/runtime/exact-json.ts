/** Digits that a number needs at least to lose some of them as a double. */
const longNumber = /\d{16}/;

/**
 * Reads JSON text; whole numbers that a double can't hold, such as long ids, become a `bigint`. Throws a
 * `SyntaxError` like `JSON.parse`.
 */
export function parseExactJSON(text: string): unknown {
  // The reviver costs several times as much as the parsing, and hardly a text needs it.
  return longNumber.test(text) ? JSON.parse(text, keepWholeNumber) : JSON.parse(text);
}

/** Older browsers don't tell the source. */
function keepWholeNumber(_key: string, value: unknown, context?: { source?: string }): unknown {
  if (typeof value !== 'number' || Number.isSafeInteger(value)) return value;
  const source = context?.source;
  return source && /^-?\d+$/.test(source) ? BigInt(source) : value;
}
