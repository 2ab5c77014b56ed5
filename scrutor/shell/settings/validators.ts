/** Takes the text of a field and tells what is wrong with it, if anything. */
export type Validator = (text: string) => string | undefined;

export function regexValidator(text: string): string | undefined {
  try {
    new RegExp(text);
    return undefined;
  } catch {
    return 'Invalid pattern';
  }
}

/** Both bounds are valid themselves. An empty text counts as 0. */
export function integerValidator(min: number, max: number, text: string): string | undefined {
  const value = Number(text);
  if (Number.isNaN(value)) return 'Invalid number format';
  if (value < min || value > max) return `Value is out of range [${min}, ${max}]`;
  return undefined;
}
