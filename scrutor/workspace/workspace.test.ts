/*
 * Exercises the workspace through its public calls, against a test backend that stands in for the
 * inspected page. Before each test a new workspace is started and two listeners begin to write
 * removals and resets into a shared log, so a test can check the order in which files left as well
 * as what remains. Files come in by three ways: added directly by URL, through a delegate whose
 * project the test holds, or from page loads and script reports sent by the backend.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { displayNameForURL } from '../network/page/url-display.ts';
import { resourceTypes } from '../network/resource-type.ts';
import type { TestBackend } from '../network/testing.ts';
import { ProgressIndicator } from '../ui/bar/progress-indicator.ts';
import { linkifyStringAsFragment } from '../ui/link/links.ts';
import type { Project } from './project.ts';
import { ContentProviderBasedProjectDelegate } from './providers/content-provider-based-project-delegate.ts';
import { SimpleWorkspaceProvider } from './providers/simple-workspace-provider.ts';
import { StaticContentProvider } from './providers/static-content-provider.ts';
import { addFile, loadPage, navigate, startWorkspace } from './testing.ts';

let backend: TestBackend;
let events: string[];

beforeEach(() => {
  backend = startWorkspace();
  events = [];
  // The listeners read the variable when they run, so what they push lands in the array made for
  // the current test.
  Velsor.workspace.addEventListener('UISourceCodeRemoved', ({ data }) =>
    events.push(`removed ${data.path()}`),
  );
  // The count is taken while the event is being dispatched, when the project can still list what
  // it is about to lose.
  Velsor.workspace.addEventListener('ProjectWillReset', ({ data }) =>
    events.push(`reset ${data.id()} with ${data.uiSourceCodes().length}`),
  );
});

// Only the refresh test installs fake timers. Restoring them here keeps a failure in it from
// freezing the clock for later tests.
afterEach(() => vi.useRealTimers());

const script = (text = '') => new StaticContentProvider(resourceTypes.Script, text);
const pathsOf = (project: Project) => project.uiSourceCodes().map(file => file.path());
const uris = () => Velsor.workspace.uiSourceCodes().map(file => file.uri());

/**
 * Each file's text is its own original path, so a test can tell after a rename which file it is
 * reading. The path 'lib/x/two' is added as parent 'lib/x' and name 'two'; 'four' has an empty
 * parent.
 */
function projectWith(...paths: string[]) {
  const delegate = new ContentProviderBasedProjectDelegate('snippets');
  const project = Velsor.workspace.addProject(delegate);
  for (const path of paths) {
    const folders = path.split('/');
    delegate.addContentProvider(folders.slice(0, -1).join('/'), folders.at(-1)!, path, script(path), true);
  }
  return { delegate, project };
}

test.each([
  ['http://shop.test:81/a/b/page?v=2#top', 'http://shop.test:81/a/b/page?v=2', 'shop.test:81/a/b/page?v=2'],
  ['https://shop.test/', 'https://shop.test', 'shop.test/(index)'],
  ['https://shop.test/a/', 'https://shop.test/a/', 'shop.test/a/(index)'],
  ['no/address.js', 'no/address.js', '(no domain)/no/address.js'],
])('files %s by origin and path, and finds it again', (url, uri, fullDisplayName) => {
  const file = addFile(url);
  expect([file.uri(), file.fullDisplayName()]).toEqual([uri, fullDisplayName]);
  expect(Velsor.workspace.uiSourceCodeForURL(url.replace('#top', ''))).toBe(file);
  // The lookup by origin URL takes the address with its fragment, whereas the lookup above is
  // given it without.
  expect(Velsor.workspace.uiSourceCodeForOriginURL(url)).toBe(file);
  // A query belongs to the path, so another query is another file and nothing is found.
  expect(Velsor.workspace.uiSourceCodeForURL(`${url.replace('#top', '')}?other`)).toBeNull();
});

test('a second source of a URL serves the first file, unless it asks for a name of its own', () => {
  const first = addFile('http://shop.test/a.js', 'one');
  expect(addFile('http://shop.test/a.js', 'two')).toBe(first);
  // The text is first asked for after the second source has come, and it is the later one that
  // answers.
  first.requestContent(() => {});
  expect(first.content()).toBe('two');

  const copies = new SimpleWorkspaceProvider(Velsor.workspace, 'liveedit');
  const made = ['a.js', 'a.js', 'b.js', 'b.js'].map(name =>
    copies.addUniqueFileForURL(`http://shop.test/${name}`, script(), true),
  );
  // The number is counted across names, not per name: the second a.js takes 1, so the second b.js
  // gets 2.
  expect(made.map(file => file.name())).toEqual(['a.js', 'a.js (1)', 'b.js', 'b.js (2)']);
  expect([made[0].project().id(), made[0].project().isServiceProject()]).toEqual([
    'liveedit:http://shop.test',
    true,
  ]);
  // The lookup by origin URL walks network projects only, and b.js exists just as a live-edit
  // copy.
  expect(Velsor.workspace.uiSourceCodeForOriginURL('http://shop.test/b.js')).toBeNull();
});

test('a project finds its files through removals, renamings and exclusions', () => {
  const { delegate, project } = projectWith('a/one', 'lib/x/two', 'library/three', 'four');
  const one = project.uiSourceCode('a/one')!;
  // Answers with success and the final name: 'refused' fails, while ' new ' succeeds as 'new', so
  // the delegate has the last word on the name.
  delegate.performRename = (_path, name, callback) => callback(name !== 'refused', name.trim());
  const outcomes: unknown[] = [];
  one.addEventListener('TitleChanged', ({ data }) => outcomes.push(data));
  for (const name of ['refused', ' new ']) one.rename(name, success => outcomes.push(success));
  // A refused rename raises no event. A successful one raises it before the callback runs,
  // carrying the path the file had before.
  expect(outcomes).toEqual([false, 'a/one', true]);
  one.requestContent(() => {});
  // Renaming changes the path under which the project finds the file, but neither its URL nor its
  // text.
  expect([one.url, one.content(), project.uiSourceCode('a/one')]).toEqual(['a/one', 'a/one', null]);

  // The closing slash matters: '/lib/x/two' begins with '/lib/', '/library/three' does not.
  project.excludeFolder('/lib/');
  // The last file, 'four', has moved into the gap left by 'lib/x/two', so the order of adding is
  // not kept.
  expect(pathsOf(project)).toEqual(['a/new', 'four', 'library/three']);
  // Takes out the last file, then the first, then one that was never there. 'four' changes its
  // place again and must still be found by path.
  for (const path of ['library/three', 'a/new', 'unknown']) delegate.removeFile(path);
  expect(project.uiSourceCode('four')?.name()).toBe('four');
  Velsor.workspace.removeProject(project.id());
  // 'four' was still in the project when it was removed, so it is counted in the reset and has no
  // removal of its own.
  expect(events).toEqual(['removed lib/x/two', 'removed library/three', 'removed a/new', 'reset  with 1']);
  expect([pathsOf(project), Velsor.workspace.projects()]).toEqual([[], []]);
});

test("the page's documents, scripts and style sheets become files, and begin anew when it navigates", () => {
  loadPage(backend, 'http://shop.test/', [
    'http://shop.test/a.js',
    'http://shop.test/a.png',
    'http://cdn.test/a.css',
  ]);
  // Fields in `more` override the defaults, among them the script id, which is otherwise the URL.
  const report = (url: string, more = {}) =>
    backend.report('Debugger.scriptParsed', {
      scriptId: url,
      url,
      startLine: 0,
      startColumn: 0,
      endLine: 1,
      endColumn: 0,
      ...more,
    });
  // Of these four only late.js adds a file: the first two get none, and a.js is already there as a
  // resource of the page.
  for (const url of ['', 'snippets:///1_1', 'http://shop.test/a.js', 'http://shop.test/late.js']) report(url);
  report('http://shop.test/inline', { startLine: 3 });
  report('unnamed', { isContentScript: true });
  report('named', { isContentScript: true, hasSourceURL: true });
  // Files are listed project by project, so late.js comes before the style sheet although it was
  // reported later. The image has no file, and the document cannot be edited.
  expect(
    Velsor.workspace.uiSourceCodes().map(file => [file.uri(), file.isEditable(), file.isContentScript]),
  ).toEqual([
    ['http://shop.test', false, false],
    ['http://shop.test/a.js', true, false],
    ['http://shop.test/late.js', true, false],
    ['http://cdn.test/a.css', true, false],
    ['named', true, true],
  ]);
  Velsor.workspace.uiSourceCodeForURL('http://shop.test/a.js')!.requestContent(() => {});
  expect(backend.sent('Page.getResourceContent')).toHaveLength(1);

  navigate(backend);
  // The five files leave in three resets: the document, a.js and late.js, then the style sheet,
  // then the content script.
  expect(events).toEqual(['reset http://shop.test with 3', 'reset http://cdn.test with 1', 'reset  with 1']);
  // The same URL under a new script id must get a file again after the navigation.
  report('http://shop.test/late.js', { scriptId: 'again' });
  expect(uris()).toEqual(['http://shop.test/late.js']);
});

test('a file gives its name to its address, and makes a link to it internal', () => {
  addFile('http://elsewhere.test/src/cart.ts');
  expect(displayNameForURL('http://elsewhere.test/src/cart.ts')).toBe('cart.ts');
  const links = linkifyStringAsFragment(
    'http://elsewhere.test/src/cart.ts:3 http://elsewhere.test/other.ts',
  ).children;
  expect([...links].map(link => link.className)).toEqual([
    'gravik-html-resource-link',
    'gravik-html-external-link',
  ]);
});

// Queries are looked for in the text and patterns in the path, and a file must match all of both.
// In the third row '^A/' fits both.js too, but 'one' does not. In the fourth 'one|script' also
// fits script.js, which is left out because content scripts are not searched there.
test.each([
  [['cart', 'SHELF'], [], false, false, ['a/both.js']],
  [['CART'], [], true, false, []],
  [['cart'], ['^A/', 'one'], false, false, ['a/one.js']],
  [[], ['one|script'], false, false, ['a/one.js']],
  [['cart'], ['script'], false, true, ['script.js']],
])(
  'names the files with all of %j whose path has %j',
  async (queries, patterns, caseSensitive, inContentScripts, paths) => {
    settings.searchInContentScripts.set(inContentScripts);
    // The three files share an origin and so a project, which is why the project of the first can
    // search them all.
    const project = addFile('http://shop.test/a/both.js', 'cart\nshelf').project();
    addFile('http://shop.test/a/one.js', 'cart');
    addFile('http://shop.test/script.js', 'cart shelf', true);
    const found = new Promise(resolve =>
      project.findFilesMatchingSearchRequest(
        queries,
        patterns,
        caseSensitive,
        false,
        new ProgressIndicator(),
        resolve,
      ),
    );
    expect(await found).toEqual(paths);
  },
);

test('the projects are refreshed once, a second after the window has regained the focus', () => {
  vi.useFakeTimers();
  const refresh = vi.spyOn(projectWith().delegate, 'refresh');
  // The second focus comes at 300 ms and the clock stops at 999, one short of the refresh due from
  // the first.
  for (const pause of [300, 699]) {
    window.dispatchEvent(new Event('focus'));
    vi.advanceTimersByTime(pause);
  }
  expect(refresh).not.toHaveBeenCalled();
  // Runs well past 1300 ms, when a second refresh would have come had the later focus scheduled
  // its own.
  vi.advanceTimersByTime(2000);
  expect(refresh.mock.calls).toEqual([['/']]);
  // Once the refresh has run, a new focus can schedule another.
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(1000);
  expect(refresh).toHaveBeenCalledTimes(2);
});
