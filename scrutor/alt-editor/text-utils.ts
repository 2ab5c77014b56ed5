import { isSpaceChar, isWordChar } from '../source-view/editor/text-utils.ts';

/** What ends a word without being a gap. False for the empty text, a place beyond the edge of a line. */
export function isStopChar(character: string): boolean {
  return character !== '' && !isSpaceChar(character) && !isWordChar(character);
}

/** Round and curly brackets only: those that the tokenizers report. */
export function isBraceChar(character: string): boolean {
  return isOpeningBraceChar(character) || character === ')' || character === '}';
}

export function isOpeningBraceChar(character: string): boolean {
  return character === '(' || character === '{';
}
