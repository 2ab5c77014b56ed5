import { expect, test } from 'vitest';
import { compareValues } from './compare-values.ts';

test.for([
  ['numbers and texts that hold one, by size', [443, '80', 8080, 5], [5, '80', 443, 8080]],
  ['texts by their characters', ['80', '443', 'Z', 'a'], ['443', '80', 'Z', 'a']],
  ['what is absent first', ['b', null, 'a', {}, 'c'], [null, {}, 'a', 'b', 'c']],
] as const)('orders %s', ([, values, ordered]) => {
  expect([...values].sort(compareValues)).toEqual(ordered);
});
