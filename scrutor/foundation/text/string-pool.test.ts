/*
 * Interning must leave the values of a tree equal and stop at a fixed depth.
 */
import { expect, test } from 'vitest';
import { StringPool } from './string-pool.ts';

function nested(levels: number): object {
  let record: object = {};
  for (let i = 0; i < levels; i++) record = { record };
  return record;
}

test('a tree keeps its values, and one without an end is refused', () => {
  const record = { url: 'a', stack: [{ url: 'a' }, 'b'], none: null, count: 1 };
  const pool = new StringPool();
  pool.internObjectStrings(record);
  expect(record).toEqual({ url: 'a', stack: [{ url: 'a' }, 'b'], none: null, count: 1 });
  // The outermost record runs at depth 100 and each level below at one less: level 100 gets 0 and
  // passes, level 101 gets -1 and throws.
  pool.internObjectStrings(nested(100));
  expect(() => pool.internObjectStrings(nested(101))).toThrow('recursion depth limit reached');
});
