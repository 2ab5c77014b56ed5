import { expect, test } from 'vitest';
import { performSearchInContent } from './content-provider.ts';

test('each line that matches, once and by itself', () => {
  const cases: [
    content: string,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
    lines: [number, string][],
  ][] = [
    [
      'a\n\nb',
      '',
      false,
      false,
      [
        [0, 'a'],
        [1, ''],
        [2, 'b'],
      ],
    ],
    ['', '', false, false, [[0, '']]],
    ['', 'a', false, false, []],
    ['a.c abc\r\nabc\r\n', 'a.c', false, false, [[0, 'a.c abc']]],
    [
      'a.c\rx\r\nabc\r\n',
      'a.c',
      false,
      true,
      [
        [0, 'a.c'],
        [2, 'abc'],
      ],
    ],
    ['x(\n)', '(', false, true, [[0, 'x(']]],
    [
      'Aa\naa',
      'aA',
      false,
      false,
      [
        [0, 'Aa'],
        [1, 'aa'],
      ],
    ],
    ['Aa\naa', 'Aa', true, false, [[0, 'Aa']]],
    [
      'ba\nab\nab',
      '^a',
      false,
      true,
      [
        [1, 'ab'],
        [2, 'ab'],
      ],
    ],
  ];
  for (const [content, query, caseSensitive, isRegex, lines] of cases) {
    const matches = performSearchInContent(content, query, caseSensitive, isRegex);
    expect(
      matches.map(({ lineNumber, lineContent }) => [lineNumber, lineContent]),
      query,
    ).toEqual(lines);
  }
});
