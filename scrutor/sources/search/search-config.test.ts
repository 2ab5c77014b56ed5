/*
 * Checks how a typed query falls into texts and file patterns, and what happens to its
 * backslashes.
 */
import { expect, test } from 'vitest';
import { SearchConfig } from './search-config.ts';

// A word that opens a quote and does not close it is dropped, so `"abc def` leaves `def`; a quote
// on its own is text.
test.each([
  ['foo  bar', ['foo', 'bar'], []],
  ['"foo bar" foo\\ bar "a\\"b"', ['foo bar', 'foo bar', 'a"b'], []],
  ['file:*.txt color', ['color'], ['.*\\.txt']],
  ['file:my\\ dir/(1) file:a\\*b file:', [], ['my dir/\\(1\\)', 'ab', '']],
  ['"abc def', ['def'], []],
  ['""', [''], []],
  ['"', ['"'], []],
  ['"file:a" b\\', ['file:a', 'b'], []],
])('reads the query %s', (query, queries, fileQueries) => {
  const config = new SearchConfig(query, true, false);
  expect([config.queries(), config.fileQueries()]).toEqual([queries, fileQueries]);
});

test('an expression keeps its backslashes', () => {
  const query = String.raw`\bstep\d+\( "item\.price \* \"\d" a\ b`;
  // Without the `u` flag an escaped blank or quote is valid and matches the character itself.
  const [call, price, blank] = new SearchConfig(query, true, true).queries().map(query => new RegExp(query));
  expect('function step12(cart)').toMatch(call);
  expect('item.price * "1"').toMatch(price);
  expect('a b').toMatch(blank);
});
