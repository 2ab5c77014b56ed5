/** Codes, not characters: loaders pass a hundred megabytes through here. */
const quote = 0x22;
const backslash = 0x5c;
const openingBrace = 0x7b;
const closingBrace = 0x7d;

/**
 * The index after the "}" that closes the first "{" of a JSON text, -1 when the text ends before it. Braces
 * inside strings do not count. Loaders cut a stream of JSON into whole records with it.
 */
export function findBalancedCurlyBrackets(source: string, startIndex?: number, lastIndex?: number): number {
  const end = Math.min(lastIndex || source.length, source.length);
  let depth = 0;
  let inString = false;
  for (let index = startIndex ?? 0; index < end; index++) {
    const code = source.charCodeAt(index);
    if (inString) {
      if (code === backslash) index++;
      else if (code === quote) inString = false;
    } else if (code === quote) {
      inString = true;
    } else if (code === openingBrace) {
      depth++;
    } else if (code === closingBrace) {
      depth--;
      if (depth === 0) return index + 1;
    }
  }
  return -1;
}
