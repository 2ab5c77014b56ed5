/*
 * Runs expressions over small texts and compares the matching lines, each written as its number
 * and the marked parts.
 */
import { expect, test } from 'vitest';
import { ExpressionSearch } from '../../host/expressions/expression-search.ts';
import { findLinesByExpression } from './line-search.ts';
import { SearchConfig } from './search-config.ts';

const expressions = new ExpressionSearch();

test.each([
  ['ba\nab\nAb', '^a', ['1:a', '2:A']],
  ['a.c\rx\r\nabc\r\n', 'a.c', ['0:a.c', '2:abc']],
  // What does not compile is text.
  ['x(\n)', '(', ['0:(']],
  ['a\n\nb', '^$', ['1:']],
  ['a bb', 'x*b*', ['0:,bb']],
  // A text has to hold all of them.
  ['a1\nb\nb2a3', 'a\\d b\\d', ['0:a1', '2:a3,b2']],
  ['a1\nb', 'a\\d b\\d', []],
])('in %j the expressions %s match the lines %j', async (text, query, expected) => {
  // The search answers through a callback, which settles the promise.
  const lines = await new Promise(resolve =>
    findLinesByExpression(expressions, text, new SearchConfig(query, true, true), matches =>
      resolve(
        matches.map(({ lineNumber, lineContent, marks }) => {
          // Marks are grouped by query, not by their order in the line: in `b2a3` the first
          // expression finds `a3`, so that comes before `b2`.
          const marked = marks.flat().map(({ offset, length }) => lineContent.slice(offset, offset + length));
          return `${lineNumber}:${marked}`;
        }),
      ),
    ),
  );
  expect(lines).toEqual(expected);
});
