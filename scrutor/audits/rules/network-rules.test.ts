/*
 * Tests the network rules with made-up exchanges, mostly right at the limits where a report
 * starts. Each case compares the lines of the result or expects none at all. Repeated addresses,
 * unusual host names and addresses without a host are mixed in, as they affect grouping and
 * counting.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { startModels } from '../../network/testing.ts';
import { type Exchange, exchange, exchanges, linesOf, runRule } from '../testing.ts';
import {
  CombineJsResourcesRule,
  GzipRule,
  MinimizeDnsLookupsRule,
  ParallelizeDownloadRule,
} from './network-rules.ts';

beforeEach(() => void startModels());

describe('compression', () => {
  const encoded = (encoding: string) => ({ headers: { 'content-encoding': encoding } });

  // A response of 150 bytes is passed over and one of 151 is listed. Encoding names match in any
  // case but only as a whole: "GZIP" counts as compressed, "gzipped" does not.
  test.for<[Exchange, boolean]>([
    [{ size: 150 }, false],
    [{ size: 151 }, true],
    [{ type: 'Image' }, false],
    [{ status: 304 }, false],
    [{ cached: true }, false],
    ...['x-gzip', 'GZIP', 'deflate', 'br', 'Zstd'].map((name): [Exchange, boolean] => [encoded(name), false]),
    ...['gzipped', 'identity', ''].map((name): [Exchange, boolean] => [encoded(name), true]),
  ])('%j is listed: %s', async ([fields, isListed]) => {
    expect(Boolean(await runRule(new GzipRule(), [exchange('http://a.test/', fields)]))).toBe(isListed);
  });

  // Each of the three web requests could save about 200 bytes. The polled address therefore shows
  // 400, the heading 600, and the count stays at two addresses. The file and data addresses are
  // not listed.
  test('an address stands once, at its first place, with the sum of its savings', async () => {
    const urls = ['http://a.test/poll', 'http://a.test/b', 'http://a.test/poll', 'file:///c', 'data:,d'];
    const result = await runRule(
      new GzipRule(),
      urls.map(url => exchange(url)),
    );
    expect(result?.violationCount).toBe(2);
    expect(linesOf(result)).toEqual([
      expect.stringContaining('two thirds (~600 B):'),
      '  <http://a.test/poll> could save ~400 B',
      '  <http://a.test/b> could save ~200 B',
    ]);
  });
});

test('scripts are to be combined from four different ones of a host on, and then three are named too', async () => {
  const rule = new CombineJsResourcesRule(2);
  // Forty requests reach just three different scripts. The host is called "constructor" because
  // plain objects inherit a property of that name, which would upset a grouping that used one as
  // its map.
  const three = exchanges(40, index => `http://constructor/${index % 3}.js`);
  const sheets = exchanges(4, index => `http://constructor/${index}.css`, { type: 'Stylesheet' });
  expect(await runRule(rule, [...three, ...sheets])).toBeUndefined();
  // The four scripts without a host bring about the report, and the first host is then named with
  // its three: 3 + 4 = 7.
  const result = await runRule(rule, [...three, ...exchanges(4, index => `file:///${index}.js`)]);
  expect([result?.violationCount, ...linesOf(result).slice(1)]).toEqual([
    7,
    '  3 JavaScript resources served from constructor.',
    '  4 JavaScript resources served from [empty domain].',
  ]);
});

test('five names that serve one request each are too many lookups; addresses need none', async () => {
  const run = (hosts: string[]) =>
    runRule(
      new MinimizeDnsLookupsRule(4),
      hosts.map(host => exchange(`http://${host}/`)),
    );
  const hosts = [
    'd.test',
    '10.0.0.1',
    'twice.test',
    '[::1]:80',
    '',
    'twice.test',
    'c.test',
    'b.test',
    'a.test',
  ];
  // Only four names serve a single request here: d, c, b and a. The one requested twice, the
  // numeric addresses and the empty host do not count.
  expect(await run(hosts)).toBeUndefined();
  // The added name merely begins like a numeric address. It counts as a name and is the fifth.
  expect(linesOf(await run([...hosts, '10.0.0.1.nip.test'])).slice(1)).toEqual([
    '  d.test',
    '  c.test',
    '  b.test',
    '  a.test',
    '  10.0.0.1.nip.test',
  ]);
});

// Each list gives the number of pictures per host. For a single host the report starts at 16,
// while two equally loaded hosts with 20 each bring none.
test.for<[number[], string?]>([
  [[]],
  [[15]],
  [[16], '16 parallelizable requests to host0.'],
  [[20, 20]],
  [[1, 50, 50], '50 parallelizable requests to host1.'],
  [[20, 2, 2, 2, 2, 2], '20 parallelizable requests to host0.'],
])('downloads of hosts with %j pictures: %s', async ([counts, text]) => {
  const requests = counts.flatMap((count, host) =>
    exchanges(count, index => `http://host${host}/${index}`, { type: 'Image' }),
  );
  const result = await runRule(new ParallelizeDownloadRule(4, 10, 0.5), requests);
  // Without an expected text this compares undefined with undefined, as a missing result has no
  // first line.
  expect(linesOf(result)[0]).toEqual(text && expect.stringContaining(text));
  // Below the heading stands one line for each counted violation.
  if (result) expect(linesOf(result)).toHaveLength(1 + result.violationCount);
});
