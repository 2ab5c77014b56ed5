/*
 * Checks, against the real tables, which keywords are offered for a property's value and which of
 * several names comes first.
 */
import { expect, test } from 'vitest';
import { keywordsForProperty, mostUsedOf } from './css-keywords.ts';

// The prefixed overflow has no entry of its own and takes the five keywords of overflow, with
// inherit and initial 7. The prefix is case-sensitive, so -GRAVIK-overflow gets just those two.
test.each([
  ['outline-color', 152, 'invert'],
  ['-gravik-column-rule-color', 151, 'currentcolor'],
  ['-gravik-overflow', 7, 'scroll'],
  ['-GRAVIK-overflow', 2, 'inherit'],
  ['width', 2, 'initial'],
  ['constructor', 2, 'initial'],
])('%s is offered %i keywords, among them %s', (name, count, keyword) => {
  const keywords = keywordsForProperty(name).startsWith('');
  expect(keywords).toHaveLength(count);
  expect(keywords).toContain(keyword);
});

test('the first of the most used names is offered first', () => {
  expect(mostUsedOf(['border-top', 'border-bottom', 'border'])).toBe(1);
  // An empty list gives 0 too, though no name has that index.
  expect([mostUsedOf(['a', 'b']), mostUsedOf([])]).toEqual([0, 0]);
});
