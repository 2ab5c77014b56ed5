import { escapeForRegExp } from './text.ts';

/** For a query as the user typed it. A regular expression that does not compile is searched as plain text. */
export function createSearchRegex(query: string, caseSensitive: boolean, isRegex: boolean): RegExp {
  const flags = caseSensitive ? 'g' : 'gi';
  if (isRegex) {
    try {
      return new RegExp(query, flags);
    } catch {
      // Half-typed expressions are the rule while somebody types.
    }
  }
  return createPlainTextSearchRegex(query, flags);
}

export function createPlainTextSearchRegex(query: string, flags?: string): RegExp {
  return new RegExp(escapeForRegExp(query), flags);
}
