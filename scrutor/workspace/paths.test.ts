/*
 * Checks that the pieces of a file query match in their order and without overlap, and that every
 * query has to match.
 */
import { expect, test } from 'vitest';
import { pathsMatching } from './paths.ts';

test.each([
  [['.*\\.js'], ['a/B.JS', 'a.js/c.css']],
  [['a.*b'], ['a/B.JS']],
  [['b.*a'], []],
  [['js', 'c.*c'], ['a.js/c.css']],
  [['s.*s'], ['a.js/c.css']],
  [[''], ['a/B.JS', 'a.js/c.css']],
])('the file queries %j match the paths %j', (queries, found) => {
  expect(pathsMatching(['a/B.JS', 'a.js/c.css'], queries, false)).toEqual(found);
});

test('a name of 14 KB holds up nobody', () => {
  // Holds many an "a" and "b" but no ".js".
  const name = `data:text/javascript,${'var a=b.c(d.min);'.repeat(850)}`;
  expect(pathsMatching([name], ['.*a.*b.*\\.js'], false)).toEqual([]);
});
