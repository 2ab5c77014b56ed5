import { expect, test } from 'vitest';
import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { TextTable } from './text-table.ts';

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
    if (step % 2 === 0) table.sortNewTexts();
    const sorted = [...numbers.keys()].sort();
    expect(sorted.map(text => table.rankOf(numbers.get(text)!))).toEqual([...sorted.keys()]);
  }
});

test('two patterns in turn each see the texts that have come since', () => {
  const table = new TextTable();
  const [filter, search] = [queryFor('a'), queryFor('b')];
  table.numberOf('a');
  expect([table.matches(filter), table.matches(search)]).toEqual([[true], [false]]);
  table.numberOf('b');
  expect([table.matches(filter), table.matches(search)]).toEqual([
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
  const texts = [...characters, '', 'a.B', 'b.a', 'É/7?'];
  const table = new TextTable();
  for (const text of texts) table.numberOf(text);
  for (const query of [...characters, 'A.b', 'é/', '7?', 'aa'].map(queryFor)) {
    expect(table.matches(query), query.text).toEqual(texts.map(text => query.pattern.test(text)));
  }
});
