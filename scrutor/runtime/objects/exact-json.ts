/** A whole number of at least as many digits as a double may lose some of. Texts may hold such a thing, too. */
const longWholeNumber = /(?:^|[\s:,[])-?\d{16,}(?=$|[\s,\]}])/;

/** In characters. Ids and keys are shorter, and to write a number of a million digits takes the browser half a second. */
const longestNumber = 10_000;

/**
 * Reads JSON text; whole numbers that a double can't hold, such as long ids, become a `bigint`. Throws a
 * `SyntaxError` like `JSON.parse`, also for a number that is too long to work with.
 */
export function parseExactJSON(text: string): unknown {
  // With a reviver the parsing takes many times as long, and hardly a text needs it.
  return longWholeNumber.test(text) ? JSON.parse(text, keepWholeNumber) : JSON.parse(text);
}

/** Older browsers don't tell the source. */
function keepWholeNumber(_key: string, value: unknown, context?: { source?: string }): unknown {
  if (typeof value !== 'number' || Number.isSafeInteger(value)) return value;
  const source = context?.source;
  if (!source || !/^-?\d+$/.test(source)) return value;
  if (source.length > longestNumber) throw new SyntaxError('A number is too long');
  return BigInt(source);
}
