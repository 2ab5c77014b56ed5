/*
 * Runs searches through the real controller, view and scope, from the query field to the rendered
 * rows, against a test workspace. A test first adds its files, then calls `showView` for a new
 * controller and view, then `search`, which fills in the form and presses Enter. What follows is
 * read back from the view's elements, mostly by polling, since texts and expressions may be
 * answered later. Tests about timing replace the functions of a content provider and so decide
 * themselves when an answer comes.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Velsor } from '../../foundation/velsor.ts';
import { postTask } from '../../host/post-task.ts';
import { type ContentCallback, SearchMatch } from '../../network/content-provider.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import { StaticContentProvider } from '../../workspace/providers/static-content-provider.ts';
import {
  addFile,
  loadPage,
  navigate,
  startWorkspace,
  startWorkspaceWithFolder,
} from '../../workspace/testing.ts';
import { AdvancedSearchController } from './advanced-search-controller.ts';
import type { SearchView } from './search-view.ts';
import { SourcesSearchScope } from './sources-search-scope.ts';

let backend: TestBackend;
let view: SearchView;

beforeEach(() => {
  backend = startWorkspace();
});

function showView(): AdvancedSearchController {
  // `view` outlives a test, so the one shown last, by an earlier test or an earlier call, leaves
  // the page before the next is shown. Before the very first call there is none.
  view?.detach();
  const controller = new AdvancedSearchController();
  // Has to happen before the first search, because the controller uses its scope without checking
  // that there is one.
  controller.registerSearchScope(new SourcesSearchScope(Velsor.workspace));
  view = controller.createView();
  view.markAsRoot();
  view.show(document.body);
  return controller;
}

const all = (selector: string) => [...view.element.querySelectorAll(selector)];
const texts = (selector: string) => all(selector).map(element => element.textContent);
/**
 * The spans become one sentence, and an empty one at either end leaves no blank behind, so tests
 * can compare the whole text.
 */
const summary = () => texts('.search-status-bar-summary > span').join(' ').trim();

function search(query: string, isRegex = false): void {
  view.query = query;
  // Found by position, as is the query field below, so the helper depends on the order of the
  // inputs in the view. It is set at every call, so that an expression search does not leave the
  // box checked for the next one.
  (all('input')[2] as HTMLInputElement).checked = isRegex;
  all('input')[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
}

/** Files that the backend says match, and whose texts come when the test calls what is in the list. */
function addSlowFiles(count: number): ContentCallback[] {
  const requests: ContentCallback[] = [];
  for (let index = 0; index < count; index++) {
    const provider = new StaticContentProvider(resourceTypes.Script, '');
    provider.searchInContent = (...[, , , callback]) => callback([new SearchMatch(0, '')]);
    provider.requestContent = callback => requests.push(callback);
    Velsor.networkWorkspaceProvider.addFileForURL(`http://shop.test/${index}.js`, provider, true);
  }
  return requests;
}

test('lists the lines of the files that hold every word, each once, as links to their places', async () => {
  const file = addFile('http://shop.test/js/a.js', 'none\nshelf CART\ncart');
  // Has only one of the two words, so it must not be listed.
  addFile('http://shop.test/b.js', 'cart');
  // A second file with the same URL that holds both words. The expected count of one file shows
  // that it adds no row of its own.
  const copy = new StaticContentProvider(resourceTypes.Script, 'cart shelf');
  new SimpleWorkspaceProvider(Velsor.workspace, 'liveedit').addFileForURL(file.url, copy, true);
  showView();
  search('cart shelf');
  await expect.poll(summary).toBe('Search finished. Found 2 matches in 1 files.');
  expect(texts('li')).toEqual([
    'shop.test/js/a.js(2 matches)',
    '\xa0\xa0\xa02shelf CART',
    '\xa0\xa0\xa03cart',
  ]);
  expect(texts('.highlighted-match')).toEqual(['shelf', 'CART', 'cart']);
  // The spread reads the getters of the link, which are enumerable for this. The column is that of
  // the first word in the query: `cart` stands at 6, although `shelf` stands at 0.
  const { uiSourceCode, ...place } = { ...all('a')[0] } as Record<string, unknown>;
  expect([uiSourceCode === file, place]).toEqual([
    true,
    { preferredPanel: 'sources', lineNumber: 1, columnNumber: 6 },
  ]);
  expect(all('progress')).toEqual([]);

  // This view belongs to a new controller, so the query that it shows has to come from something
  // that outlives both.
  showView();
  expect(view.searchConfig.query).toBe('cart shelf');
  search('missing');
  await expect.poll(() => texts('.search-results')).toEqual(['No matches found.']);
});

test('finds what was edited here, saved or not, and no longer what that has replaced', async () => {
  // The third file is not named: it keeps `old` and is the one file that the last search finds.
  const [saved, unsaved] = ['a.css', 'b.css', 'c.css'].map(name =>
    addFile(`http://shop.test/${name}`, 'old'),
  );
  // Holds the new words too, but `file:.css` keeps it out of the first search.
  addFile('http://shop.test/d.js', 'old').addRevision('new words');
  saved.addRevision('new words');
  unsaved.setWorkingCopy('some new words');
  showView();
  search('file:.css new words');
  await expect.poll(() => texts('.search-match-content')).toEqual(['new words', 'some new words']);
  search('old');
  await expect.poll(summary).toBe('Search finished. Found 1 matches in 1 files.');
});

test('links lead to their match whichever text was searched, the plain or the pretty one', async () => {
  const file = addFile('http://shop.test/a.js', 'a();cart();');
  const place = () => {
    const { lineNumber, columnNumber } = all('a')[0] as ResourceLink;
    return [lineNumber, columnNumber];
  };
  // The search is the first to load the text, and gets it before the formatter does.
  file.setFormatted(true);
  showView();
  search('cart');
  await expect.poll(() => file.content()).toContain('\n');
  expect(place()).toEqual([1, 0]);

  search('cart');
  await expect.poll(() => texts('.search-match-content')).toEqual(['cart();']);
  expect(place()).toEqual([1, 0]);
  file.setFormatted(false);
  expect(place()).toEqual([0, 4]);

  file.setWorkingCopy('// new\na();cart();');
  search('cart');
  await expect.poll(place).toEqual([1, 4]);
  file.setWorkingCopy('// new\n// newer\na();cart();');
  expect(place()).toEqual([2, 4]);
});

test('finds what is shown: pretty-printed files are searched in their pretty text, loaded or not', async () => {
  const [loaded, other] = ['a.js', 'b.js'].map(name => addFile(`http://shop.test/${name}`, 'f(x*y);g(y*2)'));
  addFile('http://shop.test/data.json', 'y*2');
  for (const file of [loaded, other]) file.setFormatted(true);
  // Only one of the two has its text before the search, so both ways of getting at the pretty text
  // are covered.
  loaded.requestContent(() => {});
  showView();
  // The quotes keep the blanks inside one query. With them only the two pretty texts match;
  // without blanks only the JSON file does, which is not formatted.
  for (const [query, isRegex, count] of [
    ['"y * 2"', false, 2],
    ['"y . \\d"', true, 2],
    ['y*2', false, 1],
  ] as const) {
    search(query, isRegex);
    await expect.poll(summary).toBe(`Search finished. Found ${count} matches in ${count} files.`);
  }
  for (const file of [loaded, other]) file.setFormatted(false);
  search('y*2');
  await expect.poll(summary).toBe('Search finished. Found 3 matches in 3 files.');
});

test('an expression that takes too long for one file is given up there, and a new search does not wait for it', async () => {
  // The first line matches at once. The second has no `b`, so the nested repetition tries a number
  // of ways to split 2000 letters that grows exponentially.
  addFile('http://shop.test/a.js', `ab\n${'a'.repeat(2000)}`);
  addFile('http://shop.test/b.js', 'aab');
  showView();
  search('(a+)+b', true);
  await expect
    .poll(summary)
    .toBe(
      'Search finished. The expression takes too long for 1 file, which may have more matches. Found 2 matches in 2 files.',
    );
  // Sorted, so that it does not matter which file reports first.
  expect(texts('.highlighted-match').sort()).toEqual(['aab', 'ab']);
});

test('opens files until twenty matches are shown, and a long list on request', async () => {
  for (const [index, count] of [19, 21, 20].entries())
    addFile(`http://shop.test/${index}.js`, 'x\n'.repeat(count));
  showView();
  search('x');
  await expect.poll(summary).toContain('finished');
  const rowCounts = () => all('ol.children.expanded').map(list => list.children.length);
  // The first two files open, as 0 and 19 matches come before them; the third has 40 before it and
  // stays closed. Of 21 matches 19 are shown, and the row that offers the other 2 is the
  // twentieth.
  expect([rowCounts(), texts('.show-more-matches')]).toEqual([[19, 20], ['Show all matches (2 more).']]);
  await userEvent.click(all('.show-more-matches')[0]);
  // Opens the third file, then closes and reopens the second, which must keep its 21 rows and not
  // build them again.
  for (const index of [2, 1, 1]) await userEvent.click(all('.search-result')[index]);
  expect([rowCounts(), texts('.show-more-matches')]).toEqual([[19, 21, 20], []]);
});

test('asks for twenty texts at a time, and for none once it is stopped', async () => {
  const requests = addSlowFiles(45);
  showView();
  search('x');
  // Checked without waiting: the pass over the index and the first requests are done by the time
  // Enter has been handled.
  expect([requests.length, summary()]).toEqual([20, 'Searching...']);
  requests[0]('x');
  // One answer makes room for one more request, so 20 become 21.
  await expect.poll(() => requests.length).toBe(21);
  await userEvent.click(all('.progress-indicator-stop')[0]);
  // Twenty answers that come too late: they neither count as matches nor lead to further requests.
  for (const answer of requests.slice(1)) answer('x');
  // Gives work that the late answers may have posted a turn before the numbers are read.
  await new Promise<void>(postTask);
  expect([requests.length, summary(), all('progress')]).toEqual([
    21,
    'Search interrupted. Found 1 matches in 1 files.',
    [],
  ]);
});

test('a search that is stopped before its first match no longer says that it runs', async () => {
  const requests = addSlowFiles(1);
  showView();
  search('x');
  expect(texts('.search-results')).toEqual(['Searching...']);
  await userEvent.click(all('.progress-indicator-stop')[0]);
  requests[0]('x');
  await expect.poll(summary).toBe('Search interrupted.');
  expect(texts('.search-results')).toEqual(['']);
});

test('ends without the texts that do not come, and says how many they are', async () => {
  // Only these two are faked; whatever else the search waits for runs as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const [refused, silent] = ['refused', 'silent'].map(name => {
    const provider = new StaticContentProvider(resourceTypes.Script, `${name} x`);
    Velsor.networkWorkspaceProvider.addFileForURL(`http://shop.test/${name}.js`, provider, true);
    return provider;
  });
  // One file refuses to search itself and the other never answers. Both are among the three files
  // with matches at the end, so their texts are searched instead.
  refused.searchInContent = (...[, , , callback]) => callback(null);
  silent.searchInContent = () => {};
  const requests = addSlowFiles(3);
  showView();
  search('x');
  vi.advanceTimersByTime(6000);
  for (const text of ['x', null]) {
    // Slow is not silent.
    vi.advanceTimersByTime(20_000);
    requests.shift()!(text);
  }
  // Sixty-six seconds have passed by now, but only twenty since the last answer, so the third text
  // is still awaited. Twenty more end the search.
  vi.advanceTimersByTime(20_000);
  expect(summary()).toBe('Searching... Found 3 matches in 3 files.');
  vi.advanceTimersByTime(20_000);
  // The two are the file whose text came as null and the one whose text never came.
  expect(summary()).toBe('Search finished, but 2 files could not be read. Found 3 matches in 3 files.');
});

test('a new search hears nothing of the old one, and a navigation clears it', async () => {
  loadPage(backend);
  const requests = addSlowFiles(2);
  showView();
  search('file:.js old');
  search('file:.js new');
  // Each text holds both words, so an answer that still reached the first search would show up as
  // a line with `old`.
  for (const answer of requests) answer('old\nnew');
  await expect.poll(summary).toBe('Search finished. Found 2 matches in 2 files.');
  expect(texts('.search-match-content')).toEqual(['new', 'new']);
  navigate(backend);
  expect([all('li'), summary()]).toEqual([[], 'Search finished.']);
});

test("a search waits for the host's index, and is dropped with a cancelled pass", async () => {
  const { folder } = await startWorkspaceWithFolder({ 'a.txt': 'cart' });
  const controller = showView();
  folder.isIndexSilent = true;
  search('cart');
  expect(summary()).toBe('Indexing...');
  // Cancelling the pass also drops the query that waits for it: the next pass ends with an empty
  // summary instead of results.
  controller.stopSearch();
  expect([summary(), folder.stoppedIndexings.length, all('progress')]).toEqual([
    'Indexing interrupted.',
    1,
    [],
  ]);

  folder.isIndexSilent = false;
  controller.startIndexing();
  await expect.poll(summary).toBe('');
  view.detach();
  expect(summary()).toBe('');
  // The view is detached here, but its elements still take the key and show the outcome.
  search('cart');
  await expect.poll(summary).toBe('Search finished. Found 1 matches in 1 files.');
});
