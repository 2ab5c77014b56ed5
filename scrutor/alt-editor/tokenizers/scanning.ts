/** What the tokenizers share. Every scan here reads forward once, so its work is the length of what it reads. */

export type CharacterTest = (character: string) => boolean;

/** How far a comment or a string goes on this line. */
export interface Stretch {
  /** After the closing mark; without one, at the first character that cannot belong to the contents. */
  end: number;
  isClosed: boolean;
}

/** The length of the escape whose backslash is at the position; 0 when the language has no such escape. */
export type EscapeRule = (line: string, position: number) => number;

/** For a pattern of one character. It is asked once about each character of ASCII, not at every use. */
export function characterTest(pattern: RegExp): CharacterTest {
  const answers = Array.from({ length: 128 }, (_, code) => pattern.test(String.fromCharCode(code)));
  return character => {
    const code = character.charCodeAt(0);
    return code < 128 ? answers[code] : pattern.test(character);
  };
}

export const isDigit = characterTest(/[0-9]/);

const isEscapeLetter = characterTest(/["'\\bfnrtv]/);

/** A line feed at and past the end of the line. */
export function charAt(line: string, position: number): string {
  return position < line.length ? line[position] : '\n';
}

/** A carriage return inside a line counts as its end. */
export function isLineEnd(character: string): boolean {
  return character === '\n' || character === '\r';
}

export function isInLine(character: string): boolean {
  return !isLineEnd(character);
}

/** The end of the run of such characters that begins at the start. */
export function skip(line: string, start: number, belongs: CharacterTest): number {
  let position = start;
  while (position < line.length && belongs(line[position])) position++;
  return position;
}

/** From inside a block comment. A run of stars takes in the character after it, even a line end. */
export function scanBlockComment(line: string, start: number): Stretch {
  let isAfterStar = false;
  for (let position = start; ; position++) {
    const character = charAt(line, position);
    if (isAfterStar && character === '/') return { end: position + 1, isClosed: true };
    if (!isAfterStar && isLineEnd(character)) return { end: position, isClosed: false };
    isAfterStar = character === '*';
  }
}

/** From inside a string. One that is not closed stops at a line end or at an unknown escape. */
export function scanString(line: string, start: number, quote: string, escapeLength: EscapeRule): Stretch {
  for (let position = start; ; ) {
    const character = charAt(line, position);
    if (character === quote) return { end: position + 1, isClosed: true };
    const length = character === '\\' ? escapeLength(line, position) : Number(isInLine(character));
    if (!length) return { end: position, isClosed: false };
    position += length;
  }
}

/**
 * From an opening quote: a closed string, or one that a backslash carries over the line end, which it takes in.
 * Nothing when the quote opens neither.
 */
export function scanOpeningString(
  line: string,
  start: number,
  escapeLength: EscapeRule,
): Stretch | undefined {
  const stretch = scanString(line, start + 1, line[start], escapeLength);
  if (stretch.isClosed) return stretch;
  const goesOn = charAt(line, stretch.end) === '\\' && isLineEnd(charAt(line, stretch.end + 1));
  return goesOn ? { end: stretch.end + 2, isClosed: false } : undefined;
}

/** The escapes that scripts and style sheets have in common. */
export function simpleEscapeLength(line: string, position: number): number {
  return isEscapeLetter(charAt(line, position + 1)) ? 2 : 0;
}
