/*
 * One moment in six spellings must give one number, and other texts none.
 */
import { expect, test } from 'vitest';
import { parseHTTPDate } from './http-date.ts';

test('dates are read in the three forms of HTTP, as GMT where they name no zone', () => {
  // The forms are not anchored at their end, so a second date behind the first is ignored.
  const dates = [
    'Sun, 06 Nov 1994 08:49:37 GMT',
    'Sunday, 06-Nov-94 08:49:37 GMT',
    'Sun Nov  6 08:49:37 1994',
    'Sun, 06 Nov 1994 08:49:37',
    'Sun, 06 Nov 1994 09:49:37 +0100',
    'Sun, 06 Nov 1994 08:49:37 GMT, Mon, 07 Nov 1994 08:49:37 GMT',
  ];
  expect(dates.map(parseHTTPDate)).toEqual(dates.map(() => Date.UTC(1994, 10, 6, 8, 49, 37)));
  // The last text fits a form, but `Date.parse` answers it with NaN.
  for (const text of ['0', '-1', '', '2030', 'Sun, 06 Abc 1994 08:49:37 GMT'])
    expect(parseHTTPDate(text)).toBeUndefined();
});
