import type { Text } from '@codemirror/state';
import { Indent, isSpaceChar } from './text-utils.ts';

/** The unit that the text is indented with: by a tab character, or by the smallest even number of blanks in use. */
export function guessIndentation(doc: Text): string {
  /** What fewer than one line in a hundred does is an accident. */
  const threshold = doc.lines / 100;
  const linesByBlanks = new Map<number, number>();
  let linesWithTab = 0;
  for (const line of doc.iterLines()) {
    if (line.startsWith('\t')) {
      linesWithTab++;
    } else if (line.startsWith(' ')) {
      let blanks = 1;
      while (isSpaceChar(line.charAt(blanks))) blanks++;
      if (blanks % 2 === 0) linesByBlanks.set(blanks, (linesByBlanks.get(blanks) ?? 0) + 1);
    }
  }
  if (linesWithTab > threshold) return Indent.TabCharacter;
  const common = [...linesByBlanks].filter(([, lines]) => lines >= threshold).map(([blanks]) => blanks);
  return common.length ? ' '.repeat(Math.min(...common)) : Indent.FourSpaces;
}
