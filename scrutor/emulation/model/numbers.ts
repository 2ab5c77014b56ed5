/** The number that the text begins with. Not-a-number when there is none, or none that could be sent. */
export function readDecimal(text: string): number {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** A typed coordinate or angle: digits with an optional "-" and point. Anything else is not-a-number. */
export function readDegrees(text: string): number {
  return /^-?\d*\.?\d*$/.test(text) ? readDecimal(text) : Number.NaN;
}
