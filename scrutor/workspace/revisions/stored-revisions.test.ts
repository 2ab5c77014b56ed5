/*
 * Drives the stored revisions from outside: files get commits, the front-end is started again over
 * the same local storage, and the histories that come back are compared with what was committed.
 * Writes are deferred by a timer, so a commit reaches storage only once the fake clock has
 * advanced. The tests also edit the registry and text keys directly, to play another window, lost
 * texts or damaged data.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { TestBackend } from '../../network/testing.ts';
import { SimpleWorkspaceProvider } from '../providers/simple-workspace-provider.ts';
import { StaticContentProvider } from '../providers/static-content-provider.ts';
import { addFile, loadPage, navigate, startWorkspace } from '../testing.ts';
import type { UISourceCode } from '../ui-source-code.ts';

const a = 'http://shop.test/a.js';
const b = 'http://shop.test/b.js';
let backend: TestBackend;

beforeEach(() => {
  localStorage.clear();
  // The fixed clock makes timestamps, and so storage keys, predictable, and holds back deferred
  // writes until a test advances it.
  vi.useFakeTimers({ now: 5000 });
  openFrontEnd();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Leaves local storage alone, so a second call within a test acts as reopening the front-end on
 * the same page load.
 */
function openFrontEnd(): void {
  backend = startWorkspace();
  loadPage(backend);
}

/**
 * Advancing the clock runs the pending writes and gives the next call a later timestamp, on which
 * the order of eviction depends.
 */
function commit(url: string, ...texts: string[]): UISourceCode {
  const file = addFile(url, 'original');
  for (const text of texts) file.addRevision(text);
  vi.advanceTimersByTime(10);
  return file;
}

/**
 * Five characters are enough to tell the padded texts apart: "a2" followed by dots comes back as
 * "a2...".
 */
function restored(...urls: string[]): string[][] {
  openFrontEnd();
  return urls.map(url => addFile(url).history.map(revision => revision._text.slice(0, 5)));
}

const textKeys = () => Object.keys(localStorage).filter(key => key.startsWith('revision-history|'));

test('revisions outlast the front-end, but not the page load', () => {
  commit(a, 'one');
  const key = `revision-history|${a}|load-1|5000`;
  expect(JSON.parse(localStorage['revision-history'])).toEqual({
    [a]: [{ url: a, loaderId: 'load-1', timestamp: 5000, key }],
  });
  expect(localStorage[key]).toBe('one');
  commit(a, 'two', '');
  expect(restored(a)).toEqual([['one', 'two', '']]);
  const file = addFile(a, 'original');
  expect([file.content(), file.hasUnsavedCommittedChanges()]).toEqual(['', true]);

  // Still queued when the page navigates, so it must be dropped from the queue, or the timer would
  // write it after the cleanup.
  file.addRevision('not yet written');
  navigate(backend);
  vi.advanceTimersByTime(10);
  expect([textKeys(), localStorage['revision-history']]).toEqual([[], '{}']);
});

test('reverting clears the stored history, with the revision that it has just made', () => {
  commit(b, 'other');
  commit(a, 'one').revertAndClearHistory(() => {});
  vi.advanceTimersByTime(10);
  expect([restored(a, b), textKeys().length]).toEqual([[[], ['other']], 1]);
});

test('what another window has stored of its page outlasts all that happens here', () => {
  const file = commit(a, 'one');
  // Its time is ahead of the fake clock, so "two", committed at 5010, is stored under 7001 to stay
  // last in the list.
  const item = {
    url: a,
    loaderId: 'elsewhere',
    timestamp: 7000,
    key: `revision-history|${a}|elsewhere|7000`,
  };
  const registry = JSON.parse(localStorage['revision-history']);
  localStorage['revision-history'] = JSON.stringify({ [a]: [...registry[a], item] });
  localStorage[item.key] = 'other';

  file.addRevision('two');
  vi.advanceTimersByTime(10);
  expect(restored(a)).toEqual([['one', 'two']]);
  addFile(a, 'original').revertAndClearHistory(() => {});
  commit(b, 'three');
  navigate(backend);
  vi.advanceTimersByTime(10);
  expect([textKeys(), JSON.parse(localStorage['revision-history'])]).toEqual([[item.key], { [a]: [item] }]);
});

test("the debugger's copy of a file neither stores, restores nor clears", () => {
  const copy = () =>
    new SimpleWorkspaceProvider(Velsor.workspace, 'liveedit').addFileForURL(
      a,
      new StaticContentProvider(resourceTypes.Script, ''),
      true,
    );
  copy().addRevision('copy');
  commit(a, 'one');
  commit('scrutor://shop.test/own.css', 'own');
  expect(copy().history).toEqual([]);
  copy().revertAndClearHistory(() => {});
  expect([restored(a), textKeys().length]).toEqual([[['one']], 1]);
});

test('the oldest texts make room, and a file whose newest cannot be stored loses its older ones', () => {
  const big = (text: string, length = 900_000) => text.padEnd(length, '.');
  commit(a, big('a1'));
  commit(b, big('b1'));
  // With b1 and a2 taking 1,800,000 of the 2,000,000 characters, a1 no longer fits and leaves
  // storage. The open file still has both revisions in memory.
  expect(commit(a, big('a2')).history).toHaveLength(2);
  expect(restored(a, b)).toEqual([['a2...'], ['b1...']]);
  // One character over the whole limit: no room is made, so b1 stays, but the older text of this
  // file goes.
  commit(a, big('a3', 2_000_001));
  expect(restored(a, b)).toEqual([[], ['b1...']]);

  const { setItem } = Storage.prototype;
  // Refuses just this one text; the registry must still be writable for the older revision to be
  // dropped from it.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key, text) => {
    if (text === 'refused') throw new DOMException('', 'QuotaExceededError');
    setItem.call(localStorage, key, text);
  });
  commit(b, 'refused');
  expect([restored(b), textKeys()]).toEqual([[[]], []]);
});

test('a revision whose text has gone is skipped', () => {
  commit(a, 'one');
  localStorage.removeItem(textKeys()[0]);
  openFrontEnd();
  expect([addFile(a).history, addFile(a).contentLoaded()]).toEqual([[], false]);
});

// The last entry is well formed except for its key, which lacks the prefix. Were it accepted,
// dropping it would remove an unrelated setting.
test.each([
  'no JSON',
  'null',
  `{"${a}":null}`,
  `{"${a}":[null,3,{},{"url":"${a}","loaderId":"old","timestamp":1,"key":"zoomLevel"}]}`,
])('the registry %s counts as empty', registry => {
  localStorage['revision-history'] = registry;
  localStorage.zoomLevel = '2';
  expect(restored(a)).toEqual([[]]);
  commit(a, 'one');
  expect([restored(a), localStorage.zoomLevel]).toEqual([[['one']], '2']);
});
