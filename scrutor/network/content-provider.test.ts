/*
 * Runs plain texts through performSearchInContent and compares the index and text of the lines
 * that come back. The dot in "a.c" is taken literally, so "abc" alone is no hit, and a lone \r
 * ends a line as \r\n does.
 */
import { expect, test } from 'vitest';
import { performSearchInContent } from './content-provider.ts';

test('each line that matches, once and by itself', () => {
  const cases: [content: string, query: string, caseSensitive: boolean, lines: [number, string][]][] = [
    [
      'a\n\nb',
      '',
      false,
      [
        [0, 'a'],
        [1, ''],
        [2, 'b'],
      ],
    ],
    ['', '', false, [[0, '']]],
    ['', 'a', false, []],
    ['a.c abc\r\nabc\r\n', 'a.c', false, [[0, 'a.c abc']]],
    ['a.c\rx\r\nabc\r\n', 'a.c', false, [[0, 'a.c']]],
    [
      'Aa\naa',
      'aA',
      false,
      [
        [0, 'Aa'],
        [1, 'aa'],
      ],
    ],
    ['Aa\naa', 'Aa', true, [[0, 'Aa']]],
  ];
  for (const [content, query, caseSensitive, lines] of cases) {
    const matches = performSearchInContent(content, query, caseSensitive, false);
    // A null result turns into undefined here, which fails even the case that expects an empty
    // list.
    expect(
      matches?.map(({ lineNumber, lineContent }) => [lineNumber, lineContent]),
      query,
    ).toEqual(lines);
  }
});
