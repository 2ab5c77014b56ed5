/*
 * Runs tables of URLs and references through the constructor, `asParsedURL` and the static
 * helpers, and compares the results. Only the display names depend on shared state, the domain on
 * `Velsor`. It is removed after each test, so that no test sees the domain of another.
 */
import { afterEach, expect, test } from 'vitest';
import { Velsor } from '../velsor.ts';
import { asParsedURL, ParsedURL } from './parsed-url.ts';

afterEach(() => {
  delete Velsor.inspectedPageDomain;
});

// The query is cut off at the first "?" before the last "/" is looked for, so the "/" in "x=/1?y"
// does not count and the name stays "b.txt".
test.each<[string, Partial<ParsedURL>]>([
  [
    'HTTPS://h:81/a/b.txt?x=/1?y#f?g',
    {
      scheme: 'https',
      host: 'h',
      port: '81',
      path: '/a/b.txt?x=/1?y',
      queryParams: 'x=/1?y',
      folderPathComponents: '/a',
      lastPathComponent: 'b.txt',
    },
  ],
  ['http://h', { host: 'h', port: '', path: '/', folderPathComponents: '', lastPathComponent: '' }],
  ['http://h?x=1', { host: 'h', path: '/?x=1', queryParams: 'x=1' }],
  [
    'http://me:pw@[::1]:80/a/',
    { host: '[::1]', port: '80', folderPathComponents: '/a', lastPathComponent: '' },
  ],
  ['file:///etc/hosts', { host: '', path: '/etc/hosts', lastPathComponent: 'hosts' }],
  ['show://panel/elements\n', { host: 'panel', path: '/elements\n' }],
])('%s', (url, parts) => {
  expect(asParsedURL(url)).toMatchObject(parts);
});

test('what is no absolute URL', () => {
  for (const url of ['', '/a/b', 'about:blank', 'data:text/plain,a', 'http://h:x/', 'h/a://b']) {
    expect(asParsedURL(url)).toBeUndefined();
  }
});

test.each([
  ['http://h/dir/page.txt?q=1', 'page.txt'],
  ['http://h/', 'h/'],
  ['file:///', 'file:///'],
  ['about:blank', 'about:blank'],
  ['data:text/plain,0123456789', 'data:text/plain,012…'],
  ['https://Shop.example:x/a', ':x/a'],
])('%s is shown as %s', (url, name) => {
  // A name is worked out when first read and then kept, so the domain must be set by then.
  Velsor.inspectedPageDomain = 'shop.example';
  expect(new ParsedURL(url).displayName).toBe(name);
});

test('splitting', () => {
  // The folder part is "/a/", which splits into "", "a" and ""; only the first is dropped, so the
  // empty segment stays.
  expect(ParsedURL.splitURL('ftp://h:81/a//c.txt?x=1')).toEqual(['ftp://h:81', 'a', '', 'c.txt?x=1']);
  expect(ParsedURL.splitURL('ftp://h/')).toEqual(['ftp://h', '']);
  expect(ParsedURL.splitURL('a/b')).toEqual(['', 'a/b']);
});

// A path without a dot comes back untouched, so "/a//b" keeps the empty segment that "/a//b.txt"
// loses.
test.each([
  ['/a/b/../c.txt', '/a/c.txt'],
  ['a/./b', 'a/b'],
  ['/a/..', '/'],
  ['../x.txt', 'x.txt'],
  ['/a//b.txt', '/a/b.txt'],
  ['/a//b', '/a//b'],
  ['/a/b.c/.', '/a/b.c/'],
])('dot segments: %s is %s', (path, normalized) => {
  expect(ParsedURL.normalizePath(path)).toBe(normalized);
});

// Query and fragment are split off before dot segments are removed, so "../d" survives in a query.
// "?y=2" replaces the query of the base, while "#f" keeps it.
test.each<[string, string | undefined, string?]>([
  ['c.txt', 'ftp://h:8080/a/c.txt'],
  [' c.txt ', 'ftp://h:8080/a/c.txt'],
  ['?y=2', 'ftp://h:8080/a/b.txt?y=2'],
  ['#f', 'ftp://h:8080/a/b.txt?x=1#f'],
  ['#/items?page=2', 'ftp://h:8080/a/b.txt?x=1#/items?page=2'],
  ['../c.txt?q=../d', 'ftp://h:8080/c.txt?q=../d'],
  ['//cdn/x.txt', 'ftp://cdn/x.txt'],
  ['/d/./e.txt', 'ftp://h:8080/d/e.txt'],
  [' http://other/ ', 'http://other/'],
  ['data:,a ', 'data:,a '],
  [' mailto:a@shop.test?subject=b', 'mailto:a@shop.test?subject=b'],
  ['d/e:f', 'ftp://h:8080/a/d/e:f'],
  ['C:/d/e.ts', 'ftp://h:8080/a/C:/d/e.ts'],
  ['C:\\d\\e.ts', 'ftp://h:8080/a/C:\\d\\e.ts'],
  ['webpack:/d/e.ts', 'ftp://h:8080/a/webpack:/d/e.ts'],
  ['', 'no base', 'no base'],
  ['c.txt', undefined, 'no base'],
  ['c.txt', 'c.txt', 'data:,a'],
])('reference %j names %s', (href, url, base = 'ftp://h:8080/a/b.txt?x=1') => {
  expect(ParsedURL.completeURL(base, href)).toBe(url);
});
