/*
 * Checks how JSON text turns into one-line descriptions, from the exact parser through
 * `LocalJSONObject`. Two limits matter here: a description ends at about 100 characters, and a
 * number keeps its written digits where a double would lose some. The bigint cases need a
 * `JSON.parse` that hands the source text to its reviver.
 */
import { expect, test } from 'vitest';
import { parseExactJSON } from './exact-json.ts';
import { LocalJSONObject } from './local-json-object.ts';

const describe = (text: string) => new LocalJSONObject(parseExactJSON(text)).description;

// The limit is checked without the separator: after 16 numbers the text has 95 characters, so a
// 17th of four digits fits, and at 101 the next one doesn't. A bracket and 99 letters make exactly
// 100, which is still allowed. Keys that look like whole numbers come first, as in every object.
test.each([
  ['["a", "b"]', '[a, b]'],
  ['{"x": 1, "y": "z"}', '{x:1, y:z}'],
  ['{"a": {"b": [1, 2]}}', '{a:{b:[1, 2]}}'],
  ['{"b": 1, "10": 2, "2": 3}', '{2:3, 10:2, b:1}'],
  ['[]', '[]'],
  ['{}', '{}'],
  ['[null, true, 1e21, 0.00000015, -0]', '[null, true, 1e+21, 1.5e-7, 0]'],
  ['{"id": 12345678901234567890}', '{id:12345678901234567890}'],
  [JSON.stringify(Array(30).fill(1234)), `[${Array(17).fill(1234).join(', ')},…]`],
  [JSON.stringify(['x'.repeat(99), 1]), `[${'x'.repeat(99)},…]`],
  [JSON.stringify(['x'.repeat(100)]), '[,…]'],
])('%s is described as %s', (text, description) => {
  expect(describe(text)).toBe(description);
});

test('a description looks at no more members than it shows, and into no endless depth', () => {
  let visited = 0;
  const members = new Proxy(Array(100_000).fill(12345), {
    get(target, name, receiver) {
      visited++;
      return Reflect.get(target, name, receiver);
    },
  });
  expect(new LocalJSONObject(members).description).toMatch(/^\[12345, .*,…\]$/);
  // Fourteen members fill 97 characters and the fifteenth is the last one read.
  expect(visited).toBeLessThan(100);
  expect(describe('['.repeat(50_000) + ']'.repeat(50_000)).length).toBeLessThan(110);
});

test('numbers keep all their digits, and stay what they are where a double holds them', () => {
  expect(parseExactJSON(' -12345678901234567890 ')).toBe(-12345678901234567890n);
  expect(parseExactJSON('[9007199254740993,1234567890123456, 0.1234567890123456, 0.00]')).toEqual([
    9007199254740993n,
    1234567890123456,
    0.1234567890123456,
    0,
  ]);
  // These lose only zeros or change their notation, so they stay ordinary numbers.
  const held = '[0.30000000000000004, 1.10000000000000000000, 5.0E-007, -0.0]';
  expect(describe(held)).toBe('[0.30000000000000004, 1.1, 5e-7, 0]');
  for (const number of ['0.123456789012345678', '-12345678901234567.50', '0.1e-400', '1E400']) {
    expect(describe(`{"a":[${number}]}`)).toBe(`{a:[${number}]}`);
    const value = new LocalJSONObject(parseExactJSON(number));
    expect([value.type, value.hasChildren, value.description]).toEqual(['number', false, number]);
  }
  // Digits within a string stay a string, even when a number beside them needs the reviver.
  expect(parseExactJSON('{"a":"9007199254740993","b":9007199254740993}')).toEqual({
    a: '9007199254740993',
    b: 9007199254740993n,
  });
  expect(new LocalJSONObject(1n).type).toBe('number');
  expect(() => parseExactJSON('{"a":')).toThrow(SyntaxError);
  // Longer than the 10,000 characters allowed, so it is refused before `BigInt` gets it.
  expect(() => parseExactJSON(`[${'1'.repeat(100_000)}]`)).toThrow(SyntaxError);
});
