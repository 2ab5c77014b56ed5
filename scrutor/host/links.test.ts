/*
 * Feeds addresses to `sanitizeHref`, and watches through a spy on `window.open` which ones
 * `openInNewTab` lets pass.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openInNewTab, sanitizeHref } from './links.ts';

afterEach(() => vi.restoreAllMocks());

test('script addresses are no targets, all others stay as they are', () => {
  for (const href of [
    'javascript:a',
    ' JavaScript:a',
    'java\tscr\nipt:a',
    '\x01javascript:a',
    'java\0script :a',
  ]) {
    expect(sanitizeHref(href), JSON.stringify(href)).toBeUndefined();
  }
  for (const href of [' http://h/?a=javascript:b', '/javascript:a', 'data:text/html,a', 'snippets://a b']) {
    expect(sanitizeHref(href)).toBe(href);
  }
});

test('only web addresses are opened, without an opener', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // The blob address parses, but its protocol is `blob:`; the last three do not parse without a
  // base.
  for (const url of ['javascript:a', 'data:,a', 'file:///etc', 'blob:http://h/1', 'a.html', '', 'http://']) {
    openInNewTab(url);
  }
  // The protocol is compared in lower case, yet the address is handed on as written.
  openInNewTab('HTTPS://h/a');
  expect(open.mock.calls).toEqual([['HTTPS://h/a', '_blank', 'noopener']]);
});
