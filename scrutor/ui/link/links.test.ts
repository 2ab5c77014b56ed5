/*
 * Checks how addresses are found in running text, turned into links and shortened for display. The
 * finder cuts a text into addresses, which become anchors between the remaining pieces of text.
 * Whether a link counts as external and how short its name gets depend on global state in Velsor,
 * which the tests set before they build links and which is cleared after each of them.
 */
import { afterEach, expect, test } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import type { Resource } from '../../network/page/resource.ts';
import type { ResourceTreeModel } from '../../network/page/resource-tree-model.ts';
import { displayNameForURL, formatLinkText } from '../../network/page/url-display.ts';
import {
  linkifyResourceAsNode,
  linkifyStringAsFragment,
  linkifyURLAsNode,
  type ResourceLink,
} from './links.ts';
import { urlsInText } from './urls-in-text.ts';

afterEach(() => {
  Velsor.inspectedPageURL = undefined;
  Velsor.resourceTreeModel = undefined as unknown as ResourceTreeModel;
});

test('addresses in a text', () => {
  // Without a title nothing may be found; without an address it equals the title. Places are
  // written from 1 and reported from 0, so ":12:5" gives 11 and 4. "ws" is too short for a scheme,
  // which needs three characters, and "hi" is too short for what follows one.
  const cases: [text: string, title?: string, url?: string, line?: number, column?: number][] = [
    ['see http://h/a.', 'http://h/a', 'http://h/a'],
    ['(wss://h/a?b=[1])!', 'wss://h/a?b=[1', 'wss://h/a?b=[1'],
    ['www.h.org/x, or', 'www.h.org/x', 'http://www.h.org/x'],
    ['"data:text/plain,abc"', 'data:text/plain,abc', 'data:text/plain,abc'],
    ['at http://h/a.js:12:5)', 'http://h/a.js:12:5', 'http://h/a.js', 11, 4],
    ['http://10.0.0.2:8080', 'http://10.0.0.2:8080', 'http://10.0.0.2:8080'],
    ['http://me:pw@[::1]:8080/a.js:3', 'http://me:pw@[::1]:8080/a.js:3', 'http://me:pw@[::1]:8080/a.js', 2],
    ['www.h.org:81', 'www.h.org:81', 'http://www.h.org:81'],
    ['http://h/?from=2024-05-01T10:30:00', 'http://h/?from=2024-05-01T10:30:00'],
    ['http://h/#t=1:30', 'http://h/#t=1:30'],
    ['http://h/known.js?v=3:12:5', 'http://h/known.js?v=3:12:5', 'http://h/known.js?v=3', 11, 4],
    ['http://h/known.js?v=3:12', 'http://h/known.js?v=3:12', 'http://h/known.js?v=3', 11],
    ['http://h/straße/東京/12。', 'http://h/straße/東京/12'],
    ['metadata:ready'],
    ['awww.cute'],
    ['ws://h/abcdef'],
    ['1http://h/a', 'http://h/a', 'http://h/a'],
    ['a://b http://hi'],
    ['http://h..', undefined],
    ['ws://h/?to=www.h.org', 'www.h.org', 'http://www.h.org'],
    ['mywww.data://h/a', 'mywww.data://h/a', 'mywww.data://h/a'],
  ];
  for (const [text, title, url = title, lineNumber, columnNumber] of cases) {
    // Only addresses with "known" in them count as loaded, so "?v=3:12:5" gives up its last
    // numbers as line and column, while the time "T10:30:00" stays in the query.
    const found = [...urlsInText(text, url => url.includes('known'))];
    const expected =
      title === undefined ? [] : [{ start: text.indexOf(title), title, url, lineNumber, columnNumber }];
    expect(found, text).toEqual(expected);
  }
});

// A search that begins anew at each character would need many minutes for these.
test.for([
  ['a', 0],
  ['ab://', 0],
  ['data:', 1],
  ['.', 0],
  ['www.,', 1],
  [':1', 0],
] as const)('a megabyte of "%s" without a blank is read to its end', ([piece, count]) => {
  expect([...urlsInText(piece.repeat(1_000_000 / piece.length), () => true)]).toHaveLength(count);
});

test('a text keeps every character, and its links say where they lead', () => {
  const loaded = { displayName: 'in.js' } as Resource;
  Velsor.resourceTreeModel = {
    resourceForURL: (url: string) => (url === 'http://h/in.js' ? loaded : undefined),
  } as ResourceTreeModel;
  // The tab ends a candidate, so the last address begins at "script", and its closing bracket
  // stays outside as plain text.
  const text = 'http://h/in.js:12 and http://h/out.js, java\tscript://%0aalert(1)';
  const fragment = linkifyStringAsFragment(text);
  expect(fragment.textContent).toBe(text);
  const [inside, outside, script] = fragment.querySelectorAll<ResourceLink>('a');
  expect([inside.className, inside.target, inside.lineNumber, inside.preferredPanel]).toEqual([
    'gravik-html-resource-link',
    '',
    11,
    'sources',
  ]);
  expect([outside.className, outside.target, outside.getAttribute('href')]).toEqual([
    'gravik-html-external-link',
    '_blank',
    'http://h/out.js',
  ]);
  expect(script.getAttribute('href')).toBe('script://%0aalert(1');
  // URL parsing drops the leading blank and the tab, which would leave a "javascript:" address, so
  // the link gets no href.
  expect(linkifyURLAsNode(' java\tscript:alert(1)').hasAttribute('href')).toBe(false);
  const resource = linkifyResourceAsNode('http://h/in.js', 0, 'a b');
  expect([resource.textContent, resource.className]).toEqual(['in.js:1', 'a b gravik-html-resource-link']);
});

test('text and tooltip of a link', () => {
  // 9 and 191 characters make 200, cut to 75, the ellipsis and 74 more. Empty link text falls back
  // to the address, but an empty tooltip stays empty.
  const long = linkifyURLAsNode(`http://h/${'x'.repeat(191)}`, '', '', false, '');
  expect([long.textContent.length, long.textContent.indexOf('…'), long.title]).toEqual([150, 75, '']);
  expect(linkifyURLAsNode('http://h/', 'home').title).toBe('http://h/');
  expect(linkifyURLAsNode('http://h/', 'home', '', false, 'tip').title).toBe('tip');
  expect(linkifyResourceAsNode('http://h/a.js', 11).title).toBe('http://h/a.js:12');
});

test('names of addresses are as short as the inspected page allows', () => {
  expect([displayNameForURL(''), displayNameForURL('HTTPS://h/a')]).toEqual(['', 'h/a']);
  expect(formatLinkText('', 0)).toBe('(program):1');
  Velsor.inspectedPageURL = 'http://h/dir/page.html';
  // Below the page's directory a name is relative to it, elsewhere on the host it is the path, and
  // on another host it begins with that host. The directory itself would leave nothing, so it
  // keeps its path.
  const cases = [
    ['http://h/dir/sub/x.js', 'sub/x.js'],
    ['http://h/dir/', '/dir/'],
    ['http://h/x.js', '/x.js'],
    ['http://h/', 'h/'],
    ['http://i/x.js', 'i/x.js'],
  ];
  for (const [url, name] of cases) expect(displayNameForURL(url), url).toBe(name);
  // A page address that cannot be parsed leaves even the scheme in place, unlike no page address
  // at all.
  Velsor.inspectedPageURL = 'nowhere';
  expect(displayNameForURL('http://h/x.js')).toBe('http://h/x.js');
});
