/*
 * Checks `SortKeys` against a stable sort by `compareKeys`, in both directions, with lists of
 * numbers, texts and mixtures. The rows start in a shuffled order, so that leaving equal keys in
 * place gives another result than putting them by index.
 */
import { expect, test } from 'vitest';
import { compareKeys, type SortKey, SortKeys } from './key-order.ts';

const address = `https://shop.test/${'a'.repeat(200)}`;
const many = (count: number, key: (index: number) => SortKey) =>
  Array.from({ length: count }, (_, i) => key(i));

// The lists hold 901, 30 or no keys. As 7 shares no factor with 901 or 30, `(index * 7) %
// keys.length` meets each index once; a length of 14 would repeat some.
test.each<[string, SortKey[]]>([
  ['numbers of all kinds', many(901, i => ((i * 7919) % 501) * (i % 3 ? 0.37 : -1e7) + (i % 7 ? 0 : -0))],
  ['times that differ in their last bits', many(901, i => 1.7e9 + ((i * 31) % 400) / 1e6)],
  ['texts that begin alike', many(901, i => `file-${(i * 7919) % 1000}${i % 2 ? '.js' : ''}`)],
  ['texts that differ far behind, and some that do not', many(901, i => `${address}${(i * 31) % 300}`)],
  [
    'texts with every sort of character',
    many(901, i => ['', 'a', 'a\0', 'ä', 'ж', '😀', '\uffff', '~'][(i * 5) % 8] + (i % 3)),
  ],
  [
    'few that are different',
    many(901, i => [404, 'GET', undefined, 200, '', Number.NaN, -0, 0][(i * 5) % 8]),
  ],
  ['a mixture with gaps', many(901, i => [undefined, i % 50, `${i % 40}`, Number.NaN][(i * 3) % 4])],
  ['the ends of the numbers', many(30, i => [Infinity, '', -Infinity, undefined, Number.MIN_VALUE][i % 5])],
  ['nothing', []],
])('orders %s as a comparison does, and leaves equal ones in place', (_name, keys) => {
  /** Every index, in an order of its own. */
  const order = keys.map((_, index) => (index * 7) % keys.length);
  for (const isDescending of [false, true]) {
    const sign = isDescending ? -1 : 1;
    const expected = [...order].sort((a, b) => sign * compareKeys(keys[a], keys[b]));
    // Made anew for each direction, since `sort` writes ranks over the numbers of the texts.
    const sortKeys = new SortKeys(keys.length);
    for (const [index, key] of keys.entries()) sortKeys.set(index, key);
    expect([...sortKeys.sort(Uint32Array.from(order), isDescending)]).toEqual(expected);
  }
});
