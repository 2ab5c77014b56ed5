import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';

export interface SearchPattern {
  regex: RegExp;
  /** Whether the query was a regular expression: it may take for ever, and its replacement may refer to groups. */
  isPattern: boolean;
}

/** A query between slashes is a regular expression, with regard to case. All others are text, without. */
export function parseQuery(query: string, modifiers = ''): SearchPattern {
  const source = /^\/(.+)\/$/s.exec(query)?.[1];
  if (source !== undefined) {
    try {
      return { regex: new RegExp(source, modifiers), isPattern: true };
    } catch {
      // What does not compile is looked for as it stands.
    }
  }
  return { regex: createPlainTextSearchRegex(query, `i${modifiers}`), isPattern: false };
}
