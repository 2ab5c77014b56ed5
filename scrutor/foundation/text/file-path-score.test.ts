/*
 * Fixes exact scores and match indexes, then the order of whole paths, and last the filter
 * expression.
 */
import { expect, test } from 'vitest';
import { FilePathScoreFunction } from './file-path-score.ts';

// "ab" in "ab": the first letter gets 10 + 4 + 5 + 4 + 5 = 28, the second continues a run of one
// for 10 + 4 + 4 + 5 = 23, together 51.
test.each([
  ['a', 'a', 28, [0]],
  ['A', 'a', 28, [0]],
  ['A', 'A', 34, [0]],
  ['ab', 'ab', 51, [0, 1]],
  ['xb', 'ab', 14, [1]],
  ['', 'ab', 0, []],
  ['a', '', 0, []],
  ['b', 'lib/Bar', 28, [4]],
  ['b', 'straße/b', 28, [7]],
])('%j in %j scores %d at %j', (query, path, score, indexes) => {
  const matched: number[] = [];
  expect(new FilePathScoreFunction(query).score(path, matched)).toBe(score);
  expect(matched).toEqual(indexes);
});

test('one object scores path after path, a file name before its folder', () => {
  const scorer = new FilePathScoreFunction('net');
  const paths = ['net/some/long/folder/x.js', 'src/network.js', 'src/planet.js', 'n/e/t', 'net'];
  const scores = paths.map(path => scorer.score(path));
  // The longest path comes first, so what it leaves in the reused tables must not leak into later
  // scores.
  expect(scores).toEqual(paths.map(path => new FilePathScoreFunction('net').score(path)));
  expect(scores[1]).toBeGreaterThan(scores[0]);
  expect(scores[1]).toBeGreaterThan(scores[2]);
});

test('the filter wants every character, in order', () => {
  expect(FilePathScoreFunction.filterRegex('abc').source).toBe('a[^b]*b[^c]*c');
  const filter = FilePathScoreFunction.filterRegex('n^.j');
  expect(['src/N^x.js', 'n^xj', '.n^j'].map(path => filter.test(path))).toEqual([true, false, false]);
});
