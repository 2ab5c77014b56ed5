/*
 * Lists the shop's cookies and deletes them by name and address. Deleting replaces the domain's
 * own list, so the recorded one stays whole for the next page.
 */
import type { CookiePayload } from '../../../scrutor/network/cookies/cookie.ts';
import type { Commands, Domain } from '../domain.ts';

/**
 * Months count from zero, so 4 is May.
 */
const nextYear = Date.UTC(2027, 4, 12, 9, 30);

/** What the recorded exchanges send and set. */
const recorded: Omit<CookiePayload, 'size'>[] = [
  { name: 'session', value: 'b2a9e0', domain: 'shop.test', httpOnly: true, secure: true },
  { name: 'currency', value: 'EUR', domain: '.shop.test', expires: nextYear },
  { name: 'visitor', value: '7f3c21', domain: '.shop.test', expires: nextYear },
  { name: 'theme', value: 'light', domain: 'shop.test' },
  { name: 'last-seen', value: '"1041,1044"', domain: 'shop.test' },
];

export class CookiesDomain implements Domain {
  /**
   * For "session" with "b2a9e0" the size is 7 + 6 = 13.
   */
  #cookies = recorded.map(cookie => ({
    ...cookie,
    path: '/',
    size: cookie.name.length + cookie.value.length,
  }));

  readonly commands: Commands = {
    'Page.getCookies': () => ({ cookies: this.#cookies }),
    'Page.deleteCookie': ({ cookieName, url }) => {
      // The scheme is ignored, but a leading dot counts: "currency" goes with an address ending in
      // "://.shop.test/".
      this.#cookies = this.#cookies.filter(
        ({ name, domain, path }) => name !== cookieName || !url.endsWith(`://${domain}${path}`),
      );
    },
  };
}
