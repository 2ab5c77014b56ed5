/*
 * Checks under which headings the two caching rules list a response. Most cases send one request
 * through both rules and compare short names for the headings that come out, in order. The last
 * tests look at whole results, where repeated requests and overlapping groups must not inflate the
 * count.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { startModels } from '../../network/testing.ts';
import { type Exchange, exchange, linesOf, runRule } from '../testing.ts';
import { BrowserCacheControlRule, ProxyCacheControlRule } from './caching-rules.ts';

// The void drops what the call returns, since Vitest would take a returned function for a
// teardown.
beforeEach(() => void startModels());

const groups = {
  missing: 'missing a cache expiration',
  vary: '"Vary"',
  short: 'short freshness',
  year: 'one year',
  never: 'explicitly non-cacheable',
  query: '"?"',
  public: 'Consider adding',
  cookie: 'Set-Cookie',
};

/**
 * Runs both rules on the same request and reduces their lines to the keys of the headings. Lines
 * that match no heading, such as the addresses, vanish through the empty array. Browser headings
 * come before proxy headings, as the rules stand in that order.
 */
async function groupsOf(request: NetworkRequest): Promise<string> {
  const rules = [new BrowserCacheControlRule(), new ProxyCacheControlRule()];
  const lines = (await Promise.all(rules.map(rule => runRule(rule, [request])))).flatMap(result =>
    linesOf(result),
  );
  return lines
    .flatMap(line => Object.entries(groups).find(([, text]) => line.includes(text))?.[0] ?? [])
    .join(' ');
}

const date = 'Sun, 06 Nov 1994 08:49:37 GMT';
const nextDay = 'Mon, 07 Nov 1994 08:49:37 GMT';
const control = (value: string, others = {}) => ({ headers: { 'Cache-Control': value, ...others } });

// Each row has a query, the fields of the exchange and the expected headings. The limits are
// strict: 30 days are 2592000 seconds, which is still short, and one second more moves to the next
// group. Eleven months are 28512000 seconds, and beyond them nothing is reported. Other rows show
// that max-age prevails over Expires, and that Expires counts only beside a Date.
test.for<[string, Exchange, string]>([
  ['', {}, 'missing'],
  ['', { status: 304, method: 'HEAD' }, 'missing'],
  ['', { status: 404 }, ''],
  ['', { method: 'POST' }, ''],
  ['?a', {}, 'never'],
  ['', control('No-Store'), 'never'],
  ['', control('max-age=60, must-revalidate'), 'never'],
  ['', { headers: { Pragma: 'no-cache' } }, 'never'],
  ['', control('max-age=0'), 'never'],
  ['', control('max-age=abc'), 'never'],
  ['', control('max-age=2592000'), 'short'],
  ['', control('max-age=2592001'), 'year'],
  ['', control('max-age=28512000'), 'year'],
  ['', control('max-age=28512001'), ''],
  ['', control('max-age=31536000', { Date: '0' }), ''],
  ['', control('max-age=60', { Date: date, Expires: date }), 'short'],
  ['', { headers: { Date: date, Expires: nextDay } }, 'short'],
  ['', { headers: { Date: date, Expires: date } }, 'never'],
  ['', { headers: { Date: date, Expires: '0' } }, 'never'],
  ['', { headers: { Expires: nextDay } }, 'missing'],
  ['', control('max-age=60', { Vary: 'user-agent, Accept-Encoding' }), 'short'],
  ['', control('max-age=60', { Vary: 'Accept-Encoding, Cookie' }), 'vary short'],
  ['?a', control('public, max-age=60'), 'short query'],
  ['?a', control('max-age=60'), 'short'],
  ['', { type: 'Image' }, 'missing public'],
  ['', { type: 'Image', ...control('public') }, 'missing'],
  ['', { type: 'Image', headers: { 'Set-Cookie': '' } }, 'cookie'],
  ['', control('private, max-age=60', { 'Set-Cookie': 'a=1' }), ''],
])('/%s with %j stands under: %s', async ([query, fields, expected]) => {
  expect(await groupsOf(exchange(`http://a.test/${query}`, fields))).toBe(expected);
});

test.for(['data:text/css,a{}', 'blob:http://a.test/1', 'file:///a.css'])('%s needs no cache', async url => {
  expect(await groupsOf(exchange(url))).toBe('');
});

// Six requests go to three addresses. The address with a query and no stated lifetime counts as
// non-cacheable, the other two lack an expiration, and each list keeps the order of first
// appearance.
test('a polled address counts once in each list', async () => {
  const paths = ['poll?x', 'b', 'a', 'poll?x', 'b', 'poll?x'];
  const result = await runRule(
    new BrowserCacheControlRule(),
    paths.map(path => exchange(`http://a.test/${path}`)),
  );
  expect([result?.violationCount, ...linesOf(result)]).toEqual([
    3,
    expect.stringContaining(groups.missing),
    '  <http://a.test/b>',
    '  <http://a.test/a>',
    expect.stringContaining(groups.never),
    '  <http://a.test/poll?x>',
  ]);
});

// The response is both short-lived and varies by cookie, so two groups name the one address.
test('an address that stands in two lists counts once in the number', async () => {
  const request = exchange('http://a.test/', control('max-age=60', { Vary: 'Cookie' }));
  const result = await runRule(new BrowserCacheControlRule(), [request]);
  expect([result?.children?.length, result?.violationCount]).toEqual([2, 1]);
});
