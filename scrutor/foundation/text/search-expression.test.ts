/*
 * Compares the list of all matches, which `match` returns because the built expression has the "g"
 * flag.
 */
import { expect, test } from 'vitest';
import { createSearchRegex } from './search-expression.ts';

// "(" does not compile, so the last row finds it as plain text.
test.each([
  ['a.b', false, false, 'a.b axb A.B', ['a.b', 'A.B']],
  ['a.b', true, false, 'a.b axb A.B', ['a.b']],
  ['a.b', true, true, 'a.b axb A.B', ['a.b', 'axb']],
  ['(', false, true, 'f(x)', ['(']],
])('%j, case sensitive %s, regular expression %s', (query, caseSensitive, isRegex, text, found) => {
  expect(text.match(createSearchRegex(query, caseSensitive, isRegex))).toEqual(found);
});
