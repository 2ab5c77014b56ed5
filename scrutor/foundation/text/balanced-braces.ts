/**
 * The index after the "}" that closes the first "{" of a JSON text, -1 when the text ends before it. Braces
 * inside strings do not count. Loaders cut a stream of JSON into whole records with it.
 */
export function findBalancedCurlyBrackets(source: string, startIndex?: number, lastIndex?: number): number {
  const end = lastIndex || source.length;
  let depth = 0;
  let inString = false;
  for (let index = startIndex ?? 0; index < end; index++) {
    const character = source[index];
    if (inString) {
      if (character === '\\') index++;
      else if (character === '"') inString = false;
    } else if (character === '"') {
      inString = true;
    } else if (character === '{') {
      depth++;
    } else if (character === '}') {
      depth--;
      if (depth === 0) return index + 1;
    }
  }
  return -1;
}
