/*
 * Drives the style sheet mapping through a simulated page and checks where the links of sheets
 * lead: to the sheet, or to the source that its map names. Nothing is answered by itself: a test
 * adds a sheet, which sends the request for its map, and chooses when that answer, an edit or a
 * save arrives, since the outcome depends on their order. The polling tests move a simulated
 * clock, while those with a folder go back to the real one. The backend is shared by the helpers
 * and replaced before every test, so a test that starts its own must assign it before it calls
 * them.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import { FileSystemMapping } from '../../workspace/folders/file-system-mapping.ts';
import {
  addFile,
  folderPath,
  loadPage,
  navigate,
  startWorkspaceWithFolder,
} from '../../workspace/testing.ts';
import { CSSLocation } from '../records/css-location.ts';
import { addStyleSheet, editStyleSheet, startCSSModel, startStyleSheetMapping } from '../testing.ts';
import { sassMappingPiece } from './css-style-sheet-mapping.ts';

const site = 'http://shop.test/';
const load = 'Network.loadResourceForFrontend';
/**
 * A whole second, because the HTTP date that carries it has no milliseconds. A finer time would
 * come back rounded down.
 */
const savedAt = Date.UTC(2026, 0, 1);

let backend: TestBackend;
let loads = 0;

// The mapping's module is fetched on first use. It has to be there beforehand, as the tests expect
// the request for a map directly after adding a sheet, without waiting.
beforeAll(() => new Promise<void>(resolve => sassMappingPiece.use(() => resolve())));
beforeEach(() => {
  // This replaces Date as well as the timers, so the poller's deadline moves along with its polls.
  vi.useFakeTimers();
  // The mappings of earlier tests still listen to the settings.
  if (backend) navigate(backend);
  // Set before this test's mapping exists, so the change reaches no listener of its own.
  settings.cssSourceMapsEnabled.set(true);
  settings.cssReloadEnabled.set(true);
  backend = startCSSModel();
  Velsor.log = vi.fn();
  Velsor.showErrorMessage = vi.fn();
  startStyleSheetMapping();
  loadPage(backend, site, [], `load-${++loads}`);
});
afterEach(() => vi.useRealTimers());

/** Answers with what the link to the sheet's first line reads at any time. */
function addSheet(name: string): () => string | undefined {
  const sourceURL = `${site}${name}.css`;
  // Where a folder is mapped to the site, its own file has to show the sheet, so none is added
  // here.
  if (!Velsor.workspace.hasMappingForURL(sourceURL)) addFile(sourceURL, 'old');
  addStyleSheet(backend, { styleSheetId: name, sourceURL, sourceMapURL: `${name}.map` });
  const link = new Linkifier(new Linkifier.DefaultCSSFormatter()).linkifyCSSLocation(
    name,
    new CSSLocation(sourceURL, 0),
  )!;
  // Read at each call, because the link is rewritten whenever its location moves.
  return () => link.dataset.uncopyable;
}

test('a sheet that no file shows, as in a folder that lacks it, has a link to its address', () => {
  const sourceURL = `${site}a.css`;
  addStyleSheet(backend, { styleSheetId: 'a', sourceURL });
  const linkifier = new Linkifier(new Linkifier.DefaultCSSFormatter());
  const link = linkifier.linkifyCSSLocation('a', new CSSLocation(sourceURL, 4))!;
  // Lines count from zero in locations and in lineNumber, but from one in the text of a link: 4 is
  // shown as 5.
  expect([link.dataset.uncopyable, link.href, link.lineNumber]).toEqual(['/a.css:5', sourceURL, 4]);
});

/** By default the sheet begins with line 12 of a.scss. */
function answerMap(mappings = 'AAWA'): void {
  backend.answer(load, { statusCode: 200, content: JSON.stringify({ sources: ['a.scss'], mappings }) });
}

/**
 * Serves for both the source and the sheet. For a source the poller reads just the date, hence the
 * empty content by default.
 */
function answerFile(modified: number, content = ''): void {
  const responseHeaders = { 'Last-Modified': new Date(modified).toUTCString() };
  backend.answer(load, { statusCode: 200, responseHeaders, content });
}

/**
 * Stands for a save outside a folder, so the poller first loads a.scss from the server to learn
 * its date. That request has to be answered before any poll is due.
 */
const saveSource = () => Velsor.fileManager.dispatchEventToListeners('SavedURL', `${site}a.scss`);
/**
 * Holds just the requests that still wait for an answer, so an empty list also means that nothing
 * further was asked for.
 */
const requested = () => backend.sent(load).map(({ params }) => String(params!.url).slice(site.length));

test('links lead to the source while the map is wanted, and to the sheet once it has been edited', () => {
  const link = addSheet('a');
  expect([link(), requested()]).toEqual(['a.css:1', ['a.map']]);
  answerMap();
  expect(link()).toBe('a.scss:12');
  settings.cssSourceMapsEnabled.set(false);
  expect(link()).toBe('a.css:1');
  settings.cssSourceMapsEnabled.set(true);
  // Switching the setting off dropped the map, so it is requested and answered a second time.
  answerMap();
  expect(link()).toBe('a.scss:12');
  editStyleSheet(backend, 'a', false);
  expect(link()).toBe('a.css:1');
});

test('links lead to the source again once all edits have been undone, in the Styles pane or in the file', () => {
  const link = addSheet('a');
  answerMap();
  // This is the sheet's first text, the one that the map is held to describe. Later texts are
  // compared with it.
  backend.answer('CSS.getStyleSheetText', { text: 'old' });
  for (const text of ['old, edited', 'old, edited twice', 'old, edited', 'old']) {
    editStyleSheet(backend, 'a', true);
    // Between the report of an edit and the new text, the sheet's text is unknown and counts as
    // different, even in the last round, where it turns out to be 'old' again.
    expect(link()).toBe('a.css:1');
    backend.answer('CSS.getStyleSheetText', { text });
    expect(link()).toBe(text === 'old' ? 'a.scss:12' : 'a.css:1');
  }
  const file = Velsor.workspace.uiSourceCodeForURL(`${site}a.css`)!;
  for (const text of ['typed', 'old']) {
    file.setWorkingCopy(text);
    // Lets the typed text go out to the sheet, so that there is a request to answer below.
    vi.advanceTimersByTime(200);
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'a' });
    backend.answer('CSS.setStyleSheetText');
    expect(link()).toBe(text === 'old' ? 'a.scss:12' : 'a.css:1');
  }
});

test('neither a frame with the same sheet that goes nor the setting ends or renews the mapping of an edited one', () => {
  const link = addSheet('a');
  answerMap();
  const twin = { styleSheetId: 'twin', sourceURL: `${site}a.css`, sourceMapURL: 'a.map', frameId: 'child' };
  addStyleSheet(backend, twin);
  backend.report('CSS.styleSheetRemoved', { styleSheetId: 'twin' });
  // Works the links out again. Without it, a mapping lost together with the twin would go
  // unnoticed.
  Velsor.cssModel.updateLocations();
  expect(link()).toBe('a.scss:12');
  editStyleSheet(backend, 'a', true);
  // The map is dropped and requested anew, but the record of the edit stays with the sheet, so the
  // fresh map is still not used.
  for (const isEnabled of [false, true]) settings.cssSourceMapsEnabled.set(isEnabled);
  answerMap();
  expect(link()).toBe('a.css:1');
});

test('a map that comes after an edit is not used, and none is kept for the next page', () => {
  const link = addSheet('a');
  editStyleSheet(backend, 'a', false);
  answerMap();
  expect(link()).toBe('a.css:1');
  navigate(backend);
  addSheet('a');
  // Had the map been kept over the navigation, no request would be waiting here.
  expect(requested()).toEqual(['a.map']);
});

test('after a save the sheet is polled until it is as new as its source, then pushed and mapped anew', () => {
  const link = addSheet('a');
  answerMap();
  saveSource();
  answerFile(savedAt);
  vi.advanceTimersByTime(1000);
  // One second before the source's date: midnight becomes 23:59:59 of the day before. A sheet
  // written within the same second as its source is thus still sent in full.
  expect(backend.sent(load)[0].params!.requestHeaders).toEqual({
    'if-modified-since': 'Wed, 31 Dec 2025 23:59:59 GMT',
  });
  backend.answer(load, { statusCode: 304 });
  vi.advanceTimersByTime(1000);
  // A full answer is not enough: this sheet is a second older than its source, so polling goes on.
  // The next one has the same date as the source, which suffices.
  answerFile(savedAt - 1000);
  vi.advanceTimersByTime(1000);
  answerFile(savedAt, 'new');

  expect(backend.sent('CSS.setStyleSheetText')[0].params).toEqual({ styleSheetId: 'a', text: 'new' });
  backend.report('CSS.styleSheetChanged', { styleSheetId: 'a' });
  backend.answer('CSS.setStyleSheetText');
  answerMap('AACA');
  // Time for five more polls, none of which may come once the new text has been taken over.
  vi.advanceTimersByTime(5000);
  expect([link(), requested()]).toEqual(['a.scss:2', []]);
});

test('a sheet that was edited leads to its source again when that has been saved and compiled', () => {
  const link = addSheet('a');
  answerMap();
  editStyleSheet(backend, 'a', true);
  saveSource();
  answerFile(savedAt);
  vi.advanceTimersByTime(1000);
  answerFile(savedAt, 'new');
  backend.report('CSS.styleSheetChanged', { styleSheetId: 'a' });
  backend.answer('CSS.setStyleSheetText');
  // The new text is in the sheet, but the old map does not describe it. The link moves when the
  // new map arrives and is tied to the text 'new'.
  expect(link()).toBe('a.css:1');
  answerMap('AACA');
  expect(link()).toBe('a.scss:2');
});

test('a regenerated text that changes no sheet excuses no later edit', () => {
  const link = addSheet('a');
  answerMap();
  saveSource();
  answerFile(savedAt);
  vi.advanceTimersByTime(1000);
  answerFile(savedAt, 'new');
  // The page refuses the text, yet the map is requested all the same, as that does not wait for
  // this answer. The edit that follows must still end the mapping.
  backend.answer('CSS.setStyleSheetText', 'No');
  answerMap();
  editStyleSheet(backend, 'a', true);
  expect(link()).toBe('a.css:1');
});

test('polling needs the setting and a date, begins anew with each save, and gives up after 30 seconds', () => {
  addSheet('a');
  answerMap();
  settings.cssReloadEnabled.set(false);
  saveSource();
  expect(requested()).toEqual([]);
  settings.cssReloadEnabled.set(true);
  saveSource();
  // Without a Last-Modified date there is nothing to compare the sheet with, so this save starts
  // no polls.
  backend.answer(load, { statusCode: 200, responseHeaders: { ETag: 'x' }, content: '' });
  expect(Velsor.log).toHaveBeenCalledWith(
    expect.stringContaining('a.scss, "ETag" response header found instead.'),
  );

  for (let save = 0; save < 2; save++) {
    saveSource();
    answerFile(savedAt);
  }
  let polls = 0;
  for (let second = 0; second < 40; second++) {
    vi.advanceTimersByTime(1000);
    for (; requested().length; polls++) backend.answer(load, { statusCode: 304 });
  }
  // Polls fall on seconds 1 to 31: the one at second 30 is not yet past the deadline and schedules
  // a last one. Had the first of the two saves kept its own series, there would be about twice as
  // many.
  expect(polls).toBe(31);
});

describe('a sheet whose source has its address, as a development server names it,', () => {
  const url = `${site}shop.scss`;
  const compiled = '.cart .line {}';
  const ownPlace = 'source-map://shop.test/shop.scss';
  const serve = (id: string, sourcesContent: string[], mappings = 'AACA', query = '') => {
    addStyleSheet(backend, { styleSheetId: id, sourceURL: url + query, sourceMapURL: `${id}.map` });
    const content = JSON.stringify({ sources: ['shop.scss'], sourcesContent, mappings });
    backend.answer(load, { statusCode: 200, content });
    answerSheets();
  };
  const answerSheets = (edit = '') => {
    // The closing comment is in the sheet but not in the source's text, so the two can match only
    // if it is left out of the comparison.
    while (backend.sent('CSS.getStyleSheetText').length)
      backend.answer('CSS.getStyleSheetText', { text: `${compiled}${edit}\n/*# sourceMappingURL=a */` });
  };
  // Asks the header itself instead of a link, so these lines count from zero.
  const placeOf = (id: string) => {
    const location = Velsor.cssModel.styleSheetHeaderForId(id)!.rawLocationToUILocation(0, 0);
    return location && `${location.uiSourceCode.url}:${location.lineNumber}`;
  };

  test('shows as the text of its map in a file of its own, which follows a hot replacement', () => {
    const file = addFile(url, compiled);
    serve('1', ['.cart {\n.line {}}']);
    const source = Velsor.workspace.uiSourceCodeForURL(ownPlace)!;
    // Loads the text now, so that the replacement below has to renew a text that is already in
    // use.
    source.requestContent(() => {});
    expect([placeOf('1'), source.content()]).toEqual([`${ownPlace}:1`, '.cart {\n.line {}}']);
    expect(Velsor.workspace.uiSourceCodeForURL(url)).toBe(file);

    backend.report('CSS.styleSheetRemoved', { styleSheetId: '1' });
    serve('2', ['.cart {\n\n.line {}}'], 'AAEA', '?t=1');
    // The file object is the one from before, although the new sheet's address has a query. Its
    // new text came with the page and so does not count as an unsaved change.
    expect([placeOf('2'), source.content(), source.hasUnsavedCommittedChanges()]).toEqual([
      `${ownPlace}:2`,
      '.cart {\n\n.line {}}',
      false,
    ]);
  });

  test.for([
    ['has the text of the sheet', [compiled], 'AAAA'],
    ['has no text', [], 'AACA'],
  ] as const)('shows as itself where that %s', ([, sourcesContent, mappings]) => {
    addFile(url, compiled);
    serve('1', [...sourcesContent], mappings);
    expect([placeOf('1'), Velsor.workspace.uiSourceCodeForURL(ownPlace)]).toEqual([`${url}:0`, null]);
  });

  // Each result lists the file on the disk, the texts pushed to the sheet and the sheet's place.
  // In the first case the file holds the source: saving it must not overwrite the sheet, and the
  // edited sheet has no place left. In the second, one file stands for both, so the save is
  // pushed.
  test.for([
    ['exchange no text while that has the source', '.cart {\n.line {}}', 'AACA', ['.cart {}', [], null]],
    ['have one text where nothing was compiled', compiled, 'AAAA', ['.cart {}', ['.cart {}'], `${url}:0`]],
  ] as const)('and a folder %s', async ([, source, mappings, result]) => {
    vi.useRealTimers();
    navigate(backend);
    const mapping = new FileSystemMapping();
    mapping.addFileSystem(folderPath);
    mapping.addFileMapping(folderPath, site, '/');
    // Runs after a failure too, so the folder does not stay mapped for later tests.
    onTestFinished(() => mapping.removeFileSystem(folderPath));
    const started = await startWorkspaceWithFolder({ 'shop.scss': source });
    backend = started.backend;
    startStyleSheetMapping();
    loadPage(backend, site);
    serve('1', [source], mappings);
    // The folder's files may be listed after the sheet has come, so the place is awaited.
    await expect.poll(() => placeOf('1')).toBe(`${url}:${mappings === 'AACA' ? 1 : 0}`);

    editStyleSheet(backend, '1', true);
    // Changes the sheet's text in the page. In the first case this must not reach the source in
    // the folder.
    answerSheets(' b {}');
    const file = Velsor.workspace.uiSourceCodeForURL(url)!;
    await new Promise<void>(resolve => file.requestContent(() => resolve()));
    file.setWorkingCopy('.cart {}');
    await new Promise<void>(resolve => file.commitWorkingCopy(() => resolve()));
    const pushed = backend.sent('CSS.setStyleSheetText').map(({ params }) => params!.text);
    expect([started.folder.files.get('shop.scss'), pushed, placeOf('1')]).toEqual(result);
  });
});

test('in a folder the regenerated sheet is read from the disk, and a reread is stored without its address', async () => {
  vi.useRealTimers();
  navigate(backend);
  const mapping = new FileSystemMapping();
  mapping.addFileSystem(folderPath);
  mapping.addFileMapping(folderPath, site, '/');
  const started = await startWorkspaceWithFolder({ 'a.css': 'old', 'a.scss': 'source' });
  const { files } = started.folder;
  backend = started.backend;
  startStyleSheetMapping();
  loadPage(backend, site);
  addSheet('a');
  backend.answer('CSS.getStyleSheetText', { text: 'old' });
  answerMap();

  // The sheet is rewritten on the disk before the source's revision is added, so it is already at
  // least as new when the poller compares the two times.
  files.set('a.css', 'new');
  Velsor.workspace.uiSourceCodeForURL(`${site}a.scss`)!.addRevision('edited');
  await expect.poll(() => backend.sent('CSS.setStyleSheetText')[0]?.params?.text).toBe('new');
  backend.answer('CSS.setStyleSheetText');

  editStyleSheet(backend, 'a', true);
  backend.answer('CSS.getStyleSheetText', { text: 'a {}\n/*# sourceURL=a.css */\nb {}' });
  // The line with the sheet's address goes completely, including its line break, and the rules
  // around it stay.
  await expect.poll(() => files.get('a.css')).toBe('a {}\nb {}');
  mapping.removeFileSystem(folderPath);
});
