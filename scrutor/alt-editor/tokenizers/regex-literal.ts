import { charAt, characterTest, isLineEnd, type Stretch, skip } from './scanning.ts';

interface RegexScan extends Stretch {
  /** The last backslash that follows some contents and can lie outside a class; -1 without one. */
  lastBackslash: number;
}

const isFlag = characterTest(/[gim]/);

/**
 * From inside a regular expression of a script: the longest reading, with the flags when it is closed.
 *
 * A class may hold square brackets, so after a closing one the text is both inside and outside a class. Both readings
 * are followed side by side; trying one after the other would double the work with each pair.
 */
export function scanRegexLiteral(line: string, start: number): RegexScan {
  const scan: RegexScan = { end: start, isClosed: false, lastBackslash: -1 };
  let isOutside = true;
  let isInside = false;
  for (let position = start; isOutside || isInside; position++) {
    const character = charAt(line, position);
    if (isOutside) scan.end = position;
    if (isLineEnd(character)) break;
    switch (character) {
      case '/':
        return isOutside ? { ...scan, end: skip(line, position + 1, isFlag), isClosed: true } : scan;
      case '\\':
        if (isOutside && position > start) scan.lastBackslash = position;
        if (isLineEnd(charAt(line, ++position))) return scan;
        break;
      case '[':
        isInside = true;
        isOutside = false;
        break;
      case ']':
        isOutside = isInside;
        break;
      case '*':
        isInside = false;
        break;
    }
  }
  return scan;
}
