/*
 * Checks cookies from both of their sources: header texts go through CookieParser, store records
 * through buildCookieProtocolObject, and both end as Cookie objects whose fields and expiry are
 * compared. Sizes are distances between positions in the header, so a blank more or less in a
 * header changes the expected numbers. Only the last test needs a backend, and it gives the
 * answers itself.
 */
import { expect, test } from 'vitest';
import { TestBackend } from '../testing.ts';
import { type Cookie, Cookies } from './cookie.ts';
import { CookieParser } from './cookie-parser.ts';

type Expected = [name: string, value: string, size: number, attributes?: Record<string, string | undefined>];

const describe = (cookies: Cookie[] | undefined) =>
  cookies?.map(cookie => [
    cookie.name(),
    cookie.value(),
    cookie.size(),
    Object.fromEntries(cookie.attributes()),
  ]);
/**
 * Fills in the empty attributes that a case may omit, since describe() gives four items for each
 * cookie.
 */
const complete = (expected: Expected[]) =>
  expected.map(([name, value, size, attributes = {}]) => [name, value, size, attributes]);

test('Cookie headers', () => {
  // A size runs from the cookie's first character to the start of the next one, or to the end.
  // With "$Version=1; " in front, "a" begins at 12 of 24 characters, so its size is 12, "$Path"
  // included. A lone "=" is not listed, yet it ends the cookie before it.
  const cases: [string, Expected[]][] = [
    [
      'a=1; b=2',
      [
        ['a', '1', 5],
        ['b', '2', 3],
      ],
    ],
    ['a=1;b', [['a', '1', 5]]],
    ['$Version=1; a=1; $Path=/', [['a', '1', 12, { path: '/' }]]],
    ['a = hello world ', [['a', 'hello world', 16]]],
    ['a=', [['a', '', 2]]],
    ['a b=1', [['b', '1', 3]]],
    ['; a=1', [['a', '1', 3]]],
    [
      'a=1;; =2;\u00a0\u00a0;=; b=3;',
      [
        ['a', '1', 6],
        ['', '2', 6],
        ['b', '3', 4],
      ],
    ],
    ['', []],
    [' ;; ', []],
  ];
  for (const [header, expected] of cases) {
    expect(describe(CookieParser.parseCookie(header)), header).toEqual(complete(expected));
  }
  expect(CookieParser.parseCookie(undefined)).toBeUndefined();
});

test('Set-Cookie headers', () => {
  // In the last case a line that begins with ";" and goes on with "Path" yields no cookie, while
  // "a=1" in the same place does. The line break after the lone ";" resets that state, so the
  // final "Path=/" counts as a cookie named "Path".
  const cases: [string, Expected[]][] = [
    [
      'id=7; Path=/; HttpOnly\nx=y; Secure',
      [
        ['id', '7', 23, { path: '/', httponly: undefined }],
        ['x', 'y', 11, { secure: undefined }],
      ],
    ],
    ['token', [['', 'token', 5]]],
    ['a="x;y"', [['a', '"x', 7, { 'y"': undefined }]]],
    ['theme=dark;; Path=/;', [['theme', 'dark', 20, { path: '/' }]]],
    // No header spoils the next.
    [
      '=\n\n=x; Path=/\n; Path=/; Secure\n; a=1; Secure\n=; b=2\n;\nPath=/',
      [
        ['', 'x', 11, { path: '/' }],
        ['a', '1', 12, { secure: undefined }],
        ['Path', '/', 6],
      ],
    ],
  ];
  for (const [header, expected] of cases) {
    expect(describe(CookieParser.parseSetCookie(header)), header).toEqual(complete(expected));
  }
});

test('the age goes before the date', () => {
  const start = new Date(1000);
  const [aged, dated, session, zero] = CookieParser.parseSetCookie(
    'a=1; max-age=60; expires=Thu, 01 Jan 1970 00:00:09 GMT\nb=1; expires=Thu, 01 Jan 1970 00:00:09 GMT\nc=1\nd=1; Max-Age=0',
  )!;
  // 1000 + 60 * 1000 gives 61000, whatever "expires" says. An age of zero still counts, because it
  // is the text "0", which is truthy.
  expect([aged, dated, session, zero].map(cookie => cookie.expiresDate(start)?.getTime())).toEqual([
    61000,
    9000,
    undefined,
    1000,
  ]);
  expect([aged.session(), session.session()]).toEqual([false, true]);
});

test.for([
  ['Wed, 09-Jun-27 10:18:14 GMT', '2027-06-09T10:18:14.000Z'],
  ['2027-06-09T10:18:14Z', '2027-06-09T10:18:14.000Z'],
  ['Wed Jun 09 2027 10:18:14 GMT+0200 (CEST)', '2027-06-09T08:18:14.000Z'],
  ['0', null],
  ['-1', null],
  ['09/06/2027', null],
])('a cookie that expires at "%s"', ([text, date]) => {
  const [cookie] = CookieParser.parseSetCookie(`a=1; Expires=${text}`)!;
  // An unreadable date is an invalid Date, whose toJSON() is null; undefined would mean that the
  // cookie had no expiry at all.
  expect(cookie.expiresDate()?.toJSON()).toBe(date);
});

test.for([
  [1812536294, '2027-06-09T10:18:14.000Z'],
  [1812536294000, '2027-06-09T10:18:14.000Z'],
  [253402300799, '9999-12-31T23:59:59.000Z'],
  [-1, undefined],
  [0, undefined],
  [undefined, undefined],
])('a cookie of the store that expires at %s', ([expires, date]) => {
  const cookie = Cookies.buildCookieProtocolObject({ name: 'a', value: '1', size: 2, expires });
  // Numbers below 3e11 are multiplied by 1000, others are kept, so the first two rows give the
  // same date. Those not above 0 are never stored as an expiry, which makes it a session cookie.
  expect([cookie.expiresDate()?.toJSON(), cookie.session()]).toEqual([date, !date]);
});

test('which addresses a cookie of the store goes to', () => {
  const cases: [domain: string, more: object, url: string, matches: boolean][] = [
    ['h.org', {}, 'http://h.org/a', true],
    ['h.org', {}, 'http://www.h.org/a', false],
    ['.h.org', {}, 'http://h.org/a', true],
    ['.h.org', {}, 'http://a.WWW.H.org/a', true],
    ['.h.org', {}, 'http://oh.org/a', false],
    ['h.org', { path: '/b' }, 'http://h.org/a', false],
    ['h.org', { path: undefined }, 'http://h.org/a', false],
    ['h.org', { port: 81 }, 'http://h.org:81/a', true],
    ['h.org', { port: 81 }, 'http://h.org/a', false],
    ['h.org', { secure: true }, 'http://h.org/a', false],
    ['h.org', { secure: true }, 'https://h.org/a', true],
    ['h.org', {}, 'no address', false],
  ];
  for (const [domain, more, url, matches] of cases) {
    // The case's own fields come last, so that even an undefined path replaces the "/".
    const cookie = Cookies.buildCookieProtocolObject({
      name: 'a',
      value: '1',
      size: 2,
      domain,
      path: '/',
      ...more,
    });
    expect(
      Cookies.cookieMatchesResourceURL(cookie, url),
      `${JSON.stringify({ domain, ...more })} ${url}`,
    ).toBe(matches);
  }
});

test('the store answers with cookies, or with its error where somebody asks for that', () => {
  const backend = new TestBackend();
  const answers: unknown[] = [];
  const read = (cookies: Cookie[]) => answers.push(cookies.map(cookie => cookie.domain()));
  Cookies.getCookiesAsync(read, error => answers.push(error));
  backend.answer('Page.getCookies', 'no page');
  Cookies.getCookiesAsync(read);
  backend.answer('Page.getCookies', {
    cookies: [{ name: 'a', value: '1', domain: 'h', path: '/x', size: 2, secure: true }],
  });
  // Errors and cookies share one list, so a callback too many, or the wrong one, would show here.
  expect(answers).toEqual(['no page', ['h']]);

  const cookie = Cookies.buildCookieProtocolObject({
    name: 'a',
    value: '1',
    domain: 'h',
    path: '/x',
    size: 2,
    secure: true,
  });
  cookie.remove();
  // The scheme comes from the secure flag, the rest of the address from domain and path.
  expect(backend.sent('Page.deleteCookie')[0].params).toEqual({ cookieName: 'a', url: 'https://h/x' });
});
