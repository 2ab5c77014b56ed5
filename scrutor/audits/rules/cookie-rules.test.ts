/*
 * Runs the cookie rules against a simulated page whose cookies are given as domain, size and path.
 * The expected lines pin down how sizes are averaged, where the limits lie and how repeated
 * requests count.
 */
import { expect, test } from 'vitest';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { loadPage, startWorkspace } from '../../workspace/testing.ts';
import type { AuditRule } from '../audit-rule.ts';
import { answerRule, exchange, exchanges, linesOf } from '../testing.ts';
import { CookieSizeRule, StaticCookielessRule } from './cookie-rules.ts';

type Stored = [domain: string, size: number, path?: string];

async function judge(rule: AuditRule, stored: Stored[], requests: NetworkRequest[]): Promise<string[]> {
  // Every call starts a new workspace and loads a page into it, as the cookie rules need one.
  const backend = startWorkspace();
  loadPage(backend);
  // The sizes reported follow the size field, not the length of this name and value.
  const cookies = stored.map(([domain, size, path = '/']) => ({ name: 'n', value: 'v', domain, size, path }));
  const { result } = await answerRule(backend, rule, { 'Page.getCookies': () => ({ cookies }) }, requests);
  return linesOf(result);
}

// The seven cookies sum to 5850 bytes, on average 836. Host e carries 1000 bytes on each of two
// requests and 100 on the third: 2100 bytes over five carried cookies give 420. Hosts a and c sit
// exactly on the limits of 1000 and 400, and are not listed.
test('hosts with large cookies are named in plain lines, and their averages weigh by requests', async () => {
  const rule = new CookieSizeRule(400);
  const requests = ['a/', 'b/', 'c/', 'd/', 'e/big', 'e/big', 'e/', 'f/'].map(path =>
    exchange(`http://${path}`),
  );
  const cookies: Stored[] = [
    ['a', 1000],
    ['b', 1001],
    ['c', 400],
    ['d', 401],
    ['e', 900, '/big'],
    ['e', 100],
    ['f', 2048],
  ];
  expect(await judge(rule, cookies, requests)).toEqual([
    'The average cookie size for all requests on this page is 836 B',
    expect.stringContaining('in excess of 1KB'),
    '  f: 2.0 KB',
    '  b: 1001 B',
    expect.stringContaining('in excess of 400 bytes'),
    '  e: 420 B',
    '  d: 401 B',
  ]);
  expect(await judge(rule, [], requests)).toEqual([]);
});

test('five different static addresses that carry cookies are reported, with all that they carried', async () => {
  const rule = new StaticCookielessRule(5);
  const pictures = (different: number) => [
    ...exchanges(6, index => `http://img.shop.test/${index % different}`, { type: 'Image' }),
    exchange('http://img.shop.test/script'),
    exchange('http://other.test/picture', { type: 'Image' }),
  ];
  // Six requests reach only four different addresses, one too few.
  expect(await judge(rule, [['.shop.test', 50]], pictures(4))).toEqual([]);
  const lines = await judge(rule, [['.shop.test', 50]], pictures(5));
  // Six requests with 50 bytes each make 300, though only five addresses are listed below the
  // heading. The script and the picture of the other host add nothing.
  expect([lines.length, lines[0]]).toEqual([6, expect.stringMatching(/^300 B of cookies were sent/)]);
});
