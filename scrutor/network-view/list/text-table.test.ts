/*
 * Holds `TextTable` against plain JavaScript: its ranks against a sorted array, its search results
 * against the bare pattern. Each test fills a table of its own. A query pairs a text with its
 * case-insensitive pattern, and the test function made from it is run over the texts' numbers,
 * which count up from 0.
 */
import { expect, test } from 'vitest';
import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { type TextQuery, TextTable } from './text-table.ts';

/** For each text of the table whether the query finds something in it. */
const found = (table: TextTable, query: TextQuery, count: number) =>
  Array.from({ length: count }, (_, number) => number).map(table.matches(query));
const queryFor = (text: string) => ({ text, pattern: createPlainTextSearchRegex(text, 'i') });

test('ranks follow the order of the texts, however these come', () => {
  const table = new TextTable();
  const numbers = new Map<string, number>();
  const batches = [
    ['m', 'c', 'm'],
    [],
    ['z', '', 'd', 'e', 'c'],
    Array.from({ length: 300 }, (_, index) => `${'aéz😀'[index % 5]}${(index * 7919) % 211}`),
    ['\uffff', 'Z'],
  ];
  for (const [step, batch] of batches.entries()) {
    for (const text of batch) numbers.set(text, table.numberOf(text));
    // After odd steps `rankOf` has to sort the new texts in by itself.
    if (step % 2 === 0) table.sortNewTexts();
    // This sorts by code units, as the table does: 'Z' comes before 'a'.
    const sorted = [...numbers.keys()].sort();
    expect(sorted.map(text => table.rankOf(numbers.get(text)!))).toEqual([...sorted.keys()]);
  }
});

test('two patterns in turn each see the texts that have come since', () => {
  const table = new TextTable();
  const [filter, search] = [queryFor('a1'), queryFor('b1')];
  table.numberOf('a1');
  expect([filter, search].map(query => found(table, query, 1))).toEqual([[true], [false]]);
  // Each pattern has a list with one result by now, which must grow by this text.
  table.numberOf('b1');
  expect([filter, search].map(query => found(table, query, 2))).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('a query finds what its pattern finds, whatever characters it has', () => {
  const characters = [
    ...Array.from({ length: 256 }, (_, code) => String.fromCharCode(code)),
    '\u212a',
    'ı',
    '你',
  ];
  // 'a.B' and 'b.a' hold the same characters, so for 'A.b' only the pattern tells them apart.
  const texts = [...characters, '', 'a.B', 'b.a', 'É/7?'];
  const table = new TextTable();
  for (const text of texts) table.numberOf(text);
  // A single letter from a to z is answered from the character bits alone, so the pattern must not
  // take the Kelvin sign for a k either.
  for (const query of [...characters, 'A.b', 'é/', '7?', 'aa'].map(queryFor)) {
    expect(found(table, query, texts.length), query.text).toEqual(
      texts.map(text => query.pattern.test(text)),
    );
  }
});
