/*
 * Pins down how texts, addresses, numbers and dates are shortened and formatted, mostly at the
 * values where the outcome changes. Each case calls a plain function and compares its result. Thin
 * and no-break spaces are spelled as escapes or put in by the test, since they look like ordinary
 * ones.
 */
import { expect, test } from 'vitest';
import { toISO8601Compact } from './dates.ts';
import * as numbers from './numbers.ts';
import * as text from './text.ts';

test('texts are cut to length', () => {
  // The ellipsis counts towards the length: for 5, two characters stay on either side; for 6, the
  // left side gets the third.
  expect(text.trimMiddle('0123456789', 5)).toBe('01…89');
  expect(text.trimMiddle('0123456789', 6)).toBe('012…89');
  expect(text.trimMiddle('0123456789', 10)).toBe('0123456789');
  expect(text.trimMiddle('0123456789', 1)).toBe('…');
  expect(text.trimEnd('abcdef', 4)).toBe('abc…');
  expect(text.trimEnd('abcdef', 0)).toBe('…');
});

test('addresses lose scheme, own domain and fragment', () => {
  expect(text.trimURL('HTTPS://Shop.test/a?b', 'shop.test')).toBe('/a?b');
  // The domain is compared as plain text, so its dot does not stand for the X.
  expect(text.trimURL('http://shopXtest/a', 'shop.test')).toBe('shopXtest/a');
  // The address does start with the domain's characters, but a further digit follows, so it is
  // another host and stays whole.
  expect(text.trimURL('http://192.168.1.20/a', '192.168.1.2')).toBe('192.168.1.20/a');
  for (const rest of ['', ':81/a', '?b', '#c']) expect(text.trimURL(`http://h${rest}`, 'H')).toBe(rest);
  expect(text.trimURL('ftp://a')).toBe('ftp://a');
  expect(text.removeURLFragment('/a#b#c')).toBe('/a');
});

test('lines, occurrences and escapes', () => {
  expect(text.lineEndings('ab\ncd')).toEqual([2, 5]);
  expect(text.lineEndings('')).toEqual([0]);
  // The pair at 1 and 2 is one line end, entered as 2; `\n\r` at 6 and 7 is two, with an empty
  // line between them. The closing 9 is the text's length.
  expect(text.lineEndings('a\r\nb\rc\n\rd')).toEqual([2, 4, 6, 7, 9]);
  expect(text.linesOf('a\r\nb\rc\n\rd')).toEqual(['a', 'b', 'c', '', 'd']);
  expect(text.findAll('aaaa', 'aa')).toEqual([0, 2]);
  expect(text.findAll('aaaa', '')).toEqual([]);
  expect(text.collapseWhitespace(' a\n\t\u00a0b')).toBe(' a b');
  expect(text.numberToStringWithSpacesPadding(7, 4)).toBe('\u00a0\u00a0\u00a07');
  expect(text.escapeForRegExp('a^[]{}()\\.$*+?|-,/ b')).toBe(
    String.raw`a\^\[\]\{\}\(\)\\\.\$\*\+\?\|\-\,/ b`,
  );
});

test.each([
  [0, '0'],
  [0.5, '500 ms'],
  [-2, '-2000 ms'],
  [59.999, '60.00 s'],
  [90, '1.5 min'],
  [3600, '1.0 hrs'],
  [24 * 3600, '1.0 days'],
  [Infinity, '-'],
])('%d seconds read %j', (seconds, expected) => {
  // The table has an ordinary space before the unit, where the function puts a thin one.
  expect(numbers.secondsToString(seconds)).toBe(expected.replace(' ', '\u2009'));
});

test('on a ruler no two lines read the same, however close they lie', () => {
  // The step decides the decimals. With one decimal, 75 and 80 seconds would both read 1.3 min.
  for (const [start, step] of [
    [0, 0.0002],
    [72, 5],
    [900, 0.002],
    [3590, 5],
    [86_000, 200],
    [30 * 86_400, 600],
  ]) {
    const labels = Array.from({ length: 20 }, (_, index) =>
      numbers.secondsToStringByStep(start + index * step, step),
    );
    expect(new Set(labels).size, labels.join()).toBe(20);
  }
  expect([60, 65, 1800].map(time => numbers.secondsToStringByStep(time, 5))).toEqual([
    '1.00\u2009min',
    '1.08\u2009min',
    '30.00\u2009min',
  ]);
  expect(numbers.secondsToStringByStep(120, 60)).toBe('2.0\u2009min');
});

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [100 * 1024 - 1, '100.0 KB'],
  [100 * 1024, '100 KB'],
  [1024 * 1024, '1.0 MB'],
  [2 ** 30, '1024 MB'],
])('%d bytes read %j', (bytes, expected) => {
  expect(numbers.bytesToString(bytes)).toBe(expected.replace(' ', '\u2009'));
});

test('other numbers and dates', () => {
  expect(numbers.secondsToString(0.5, true)).toBe('500.000\u2009ms');
  expect(numbers.withThousandsSeparator(1234567)).toBe('1\u2009234\u2009567');
  expect(numbers.withThousandsSeparator(-999)).toBe('-999');
  // With a lower bound of 10 above an upper bound of 3, 5 is raised to 10 and not cut again, while
  // 12 is cut to 3.
  expect(numbers.constrain(5, 10, 3)).toBe(10);
  expect(numbers.constrain(12, 10, 3)).toBe(3);
  expect(['2.50000', '7.0', '', ' ', 'auto'].map(numbers.toFixedIfFloating)).toEqual([
    '2.500',
    '7',
    '',
    ' ',
    'auto',
  ]);
  // `Date` counts months from 0, so 10 is November and reads 11.
  expect(toISO8601Compact(new Date(2013, 10, 5, 9, 30, 7))).toBe('20131105T093007');
});
