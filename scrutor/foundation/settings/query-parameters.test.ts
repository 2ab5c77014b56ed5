/*
 * Pins down the edge cases: percent signs, a second "=", a bare name, `__proto__`, and an empty
 * query that gives no nameless parameter.
 */
import { expect, test } from 'vitest';
import { parseQueryParameters } from './query-parameters.ts';

test('names and values stay as they were written', () => {
  const parameters = parseQueryParameters('?ws=phone:8888/x%20y&a=b=c&experiments&__proto__=1');
  expect(Object.entries(parameters)).toEqual([
    ['ws', 'phone:8888/x%20y'],
    ['a', 'b'],
    ['experiments', undefined],
    ['__proto__', '1'],
  ]);
  expect(Object.keys(parseQueryParameters(''))).toEqual([]);
});
