const wordCharacter = /[\p{L}\p{M}\p{N}\p{Pc}$]/u;
const wordText = /^[\p{L}\p{M}\p{N}\p{Pc}$]+$/u;
const words = /[\p{L}\p{M}\p{N}\p{Pc}$]+/gu;

/** What a line may be indented with. */
export function isSpaceChar(character: string): boolean {
  return character === ' ' || character === '\t';
}

/** False for the empty text, which stands for a place beyond the edge of a line. */
export function isWordChar(character: string): boolean {
  return wordCharacter.test(character);
}

export function isWord(text: string): boolean {
  return wordText.test(text);
}

/** In their order, each as often as it occurs. */
export function textToWords(text: string): string[] {
  return text.match(words) ?? [];
}

export const Indent = {
  TwoSpaces: '  ',
  FourSpaces: '    ',
  EightSpaces: '        ',
  TabCharacter: '\t',
} as const;
