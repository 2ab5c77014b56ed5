/** Of at least as many digits as a double may lose some of, or with a large exponent. Texts may hold such a thing, too. */
const longNumber = /(?:^|[\s:,[])(-?(?:\d[\d.]{15,}(?:e[+-]?\d+)?|\d[\d.]*e[+-]?\d{3,}))(?=$|[\s,\]}])/gi;

/** In characters. Ids and keys are shorter, and to write a number of a million digits takes the browser half a second. */
const longestNumber = 10_000;

/** A number that is no whole one, and of which a double would lose digits. */
export class WrittenNumber {
  constructor(private readonly _source: string) {}

  toString(): string {
    return this._source;
  }
}

/**
 * Reads JSON text. Numbers that a double can't hold keep all their digits: whole ones, such as long ids, become a
 * `bigint`, others a `WrittenNumber`. Throws a `SyntaxError` like `JSON.parse`, also for a number that is too long to
 * work with.
 */
export function parseExactJSON(text: string): unknown {
  // With a reviver the parsing takes many times as long, and hardly a text needs it.
  for (const [, source] of text.matchAll(longNumber)) {
    if (!isHeldByDouble(source)) return JSON.parse(text, keepDigits);
  }
  return JSON.parse(text);
}

/** Older browsers don't tell the source. */
function keepDigits(_key: string, value: unknown, context?: { source?: string }): unknown {
  const source = context?.source;
  if (typeof value !== 'number' || !source || isHeldByDouble(source)) return value;
  if (source.length > longestNumber) throw new SyntaxError('A number is too long');
  return isWhole(source) ? BigInt(source) : new WrittenNumber(source);
}

function isHeldByDouble(source: string): boolean {
  const value = Number(source);
  if (Number.isSafeInteger(value) && isWhole(source)) return true;
  if (source.length > longestNumber || isWhole(source)) return false;
  const shown = String(value);
  return shown === source || withoutZeros(shown) === withoutZeros(source);
}

function isWhole(source: string): boolean {
  return /^-?\d+$/.test(source);
}

/** The same text for each way to write a number; its sign is left out. */
function withoutZeros(number: string): string {
  const [mantissa, exponent = '0'] = number.toLowerCase().split('e');
  const [whole, fraction = ''] = mantissa.replace('-', '').split('.');
  const digits = (whole + fraction).replace(/^0+/, '');
  const significant = digits.replace(/0+$/, '');
  const zeros = digits.length - significant.length;
  return significant && `${significant}e${Number(exponent) - fraction.length + zeros}`;
}
