/*
 * Checks which socket address follows from the query parameters and the page's origin.
 */
import { expect, test } from 'vitest';
import { socketAddress } from './connection.ts';

// A full address wins over a page number, and a given host replaces the origin, giving ws even for
// an https page. A host without a page gives no address.
test.each<[Record<string, string | undefined>, string | undefined, string?]>([
  [{ ws: 'phone:8888/x%20y' }, 'ws://phone:8888/x%20y'],
  [{ page: '3' }, 'ws://phone:8080/mirvash/page/3'],
  [{ page: '3' }, 'wss://phone/mirvash/page/3', 'https://phone'],
  [{ host: 'h:1', page: '3' }, 'ws://h:1/mirvash/page/3', 'https://phone'],
  [{ page: '3', ws: 'a' }, 'ws://a'],
  [{ ws: undefined, host: 'h:1' }, undefined],
])('the backend for %j is at %s', (parameters, address, origin = 'http://phone:8080') => {
  expect(socketAddress(parameters, origin)).toBe(address);
});
