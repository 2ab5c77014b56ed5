/*
 * Exercises the file pickers and the outlines through real dialogs: a test fills a workspace,
 * opens a dialog over a common anchor, types, and compares the rows on the page or the arguments
 * of the callback. Rows are polled for, because dialogs fill and filter in later steps. Backend
 * and disk are simulated, so a test decides what they answer and, where it matters, when.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { addStyleSheet, rulePayload, sheetURL } from '../../css/testing.ts';
import type { ContentCallback } from '../../network/content-provider.ts';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { View } from '../../ui/view/view.ts';
import {
  addFile,
  loadPage,
  navigate,
  startWorkspace,
  startWorkspaceWithFolder,
} from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { showInBox } from '../navigator/testing.ts';
import { JavaScriptOutlineDialog } from './javascript-outline-dialog.ts';
import { OpenResourceDialog } from './open-resource-dialog.ts';
import { SelectUISourceCodeForProjectTypeDialog } from './select-for-project-type-dialog.ts';
import { StyleSheetOutlineDialog } from './style-sheet-outline-dialog.ts';

installFocusTracking();

let anchor: View;

beforeEach(() => {
  startWorkspace();
  anchor = new View();
  showInBox(anchor);
});

afterEach(() => {
  // A dialog left open would make the next test fail, because show does nothing while another is
  // open.
  Dialog.hide();
  vi.restoreAllMocks();
});

/** Title and subtitle of each row, with what is marked in brackets. */
function rows(): string[] {
  // Neighbouring marks are joined, so "[c][a][r]" reads "[car]" however the highlighter splits
  // them.
  const marked = (element: Element) =>
    [...element.childNodes]
      .map(node => (node instanceof Element ? `[${node.textContent}]` : node.textContent))
      .join('')
      .replaceAll('][', '');
  return [...document.querySelectorAll('.filtered-item-list-dialog-item')].map(
    row => `${marked(row.firstElementChild!)} ${marked(row.lastElementChild!)}`,
  );
}

/**
 * Opens the file picker on a stub panel. The returned array fills later: each showing appends the
 * file's name, line and column, flat, with undefined for a missing number.
 */
function open(query: string, current?: UISourceCode, scores?: Map<UISourceCode, number>) {
  const shown: unknown[] = [];
  const panel = {
    currentUISourceCode: () => current,
    showUISourceCode: (file: UISourceCode, ...place: unknown[]) => shown.push(file.name(), ...place),
  };
  OpenResourceDialog.show(panel, anchor.element, query, scores);
  return shown;
}

// Typed numbers count from one and reported ones from zero, so "main:12:5" gives 11 and 4. A zero
// after a name is held at 0, while ":0" alone shows nothing. Of "other:main:12" only "main" is the
// name. When no file matches, as with "nothing:3", the line goes to the current file.
test.each([
  ['main', ['main.js', undefined, undefined]],
  [' main:12 ', ['main.js', 11, undefined]],
  ['main:0', ['main.js', 0, undefined]],
  ['main:', ['main.js', undefined, undefined]],
  ['other:main:12', ['main.js', 11, undefined]],
  ['main:12:5', ['main.js', 11, 4]],
  ['h/main.js:12:', ['main.js', 11, undefined]],
  [':12', ['other.js', 11, undefined]],
  [':12:5', ['other.js', 11, 4]],
  [':0', []],
  ['nothing:3', ['other.js', 2, undefined]],
])('Enter on "%s" shows %j', async (query, expected) => {
  const current = addFile('http://h/other.js');
  addFile('http://h/main.js');
  const shown = open(query, current);
  await userEvent.keyboard('{Enter}');
  expect(shown).toEqual(expected);
});

test('one letter lists the preferred files first, more letters the better paths, marked where they match', async () => {
  const [, recent] = [addFile('http://h/lib/cart.js'), addFile('http://h/cars/t.js')];
  // With one letter only the preference counts: 2 for t.js against 0 for cart.js. From the second
  // letter on the path score, weighted by ten, is added and cart.js overtakes it.
  open('c', undefined, new Map([[recent, 2]]));
  await expect.poll(rows).toEqual(['t.js h/[c]ars/t.js', '[c]art.js h/lib/cart.js']);
  await userEvent.keyboard('art:7');
  // The place ":7" is appended to the titles but not matched. "cart" lies wholly in the first
  // file's name, so the title is marked; in the second it starts in the folder, so the path is.
  await expect.poll(rows).toEqual(['[cart].js:7 h/lib/cart.js', 't.js:7 h/[car]s/[t].js']);
  addFile('http://h/other/chart.js');
  await expect.poll(rows).toHaveLength(3);
});

test('a file that comes again with a reload of the page is listed once, and opens', async () => {
  const backend = startWorkspace();
  loadPage(backend);
  addFile('http://h/main.js');
  const showUISourceCode = vi.fn();
  OpenResourceDialog.show({ currentUISourceCode: () => undefined, showUISourceCode }, anchor.element, 'main');
  navigate(backend);
  const file = addFile('http://h/main.js');
  addFile('http://h/new/main.js');
  await expect.poll(rows).toEqual(['[main].js h/main.js', '[main].js h/new/main.js']);
  await userEvent.keyboard('{Enter}');
  // Both files have the same name and address, so only identity shows that the row now holds the
  // file that came after the reload.
  expect(showUISourceCode.mock.calls[0][0]).toBe(file);
});

test('a typed line is one of the text on disk, which may be newer than the shown one', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'old' });
  const file = project.uiSourceCode('a.js')!;
  // The text has to be loaded first: with none to compare against, a file is shown once and not
  // checked for a second showing.
  await new Promise(resolve => file.requestContent(resolve));
  const place = ['a.js', 1, undefined];
  // Dispatching is synchronous, so nothing else can run between two keys of a case.
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  for (const [text, keys, shown] of [
    ['new\nold', ['Enter'], [...place, ...place]],
    ['newer\nold', ['Enter', 'ArrowDown'], place],
  ] as const) {
    folder.files.set('a.js', text);
    const places = open('a.js:2');
    for (const key of keys) press(key);
    await expect.poll(() => file.content()).toBe(text);
    expect(places).toEqual(shown);
  }
});

test('the picker of one type lists only its projects, and stays silent when nothing is chosen', async () => {
  const { project } = await startWorkspaceWithFolder({ 'main.js': '' });
  addFile('http://h/main.js');
  const chosen = vi.fn();
  // No file matches, so Enter closes the picker without a callback. The single call expected at
  // the end proves it.
  SelectUISourceCodeForProjectTypeDialog.show('nothing', 'filesystem', chosen, anchor.element);
  await userEvent.keyboard('{Enter}');
  SelectUISourceCodeForProjectTypeDialog.show('main', 'filesystem', chosen, anchor.element);
  // Comes while the picker is open, but from a project of another type, so it must not be listed.
  addFile('http://h/late/main.js');
  await expect.poll(rows).toEqual(['[main].js site/main.js']);
  await userEvent.keyboard('{Enter}');
  expect(chosen.mock.calls).toEqual([[project.uiSourceCode('main.js')]]);
});

test('the outline lists the functions of all parts of a long text by line, and ends its worker', async () => {
  const terminate = vi.spyOn(Worker.prototype, 'terminate');
  const text = `function zebra(a,b) {}\n${'x = 1;\n'.repeat(35_000)}  function apple() {}`;
  const chosen = vi.fn();
  const file = addFile('http://h/a.js', text);
  JavaScriptOutlineDialog.show(anchor, file, chosen);
  await expect.poll(rows).toEqual(['zebra(a, b) :1', 'apple() :35002']);
  await expect.poll(() => terminate).toHaveBeenCalledOnce();
  await userEvent.keyboard('ppl{Enter}');
  expect(chosen.mock.calls).toEqual([[35_001, 11]]);

  // The unsaved text has one more line at the top, so zebra moves from :1 to :2 only if the
  // working copy is outlined.
  file.setWorkingCopy('// unsaved\nfunction zebra() {}');
  JavaScriptOutlineDialog.show(anchor, file, chosen);
  await expect.poll(rows).toEqual(['zebra() :2']);
});

test('a text that comes after the outline was closed starts no worker', () => {
  const post = vi.spyOn(Worker.prototype, 'postMessage');
  const file = addFile('http://h/a.js');
  let answer!: ContentCallback;
  // Holds the callback back, so that the content can be delivered after the dialog has closed.
  file.requestContent = callback => {
    answer = callback;
  };
  JavaScriptOutlineDialog.show(anchor, file, () => {});
  Dialog.hide();
  answer('function late() {}');
  expect(post).not.toHaveBeenCalled();
});

test('the outline of a style sheet lists the rules that the page has read from that file', async () => {
  const backend = startWorkspace();
  addStyleSheet(backend, { startLine: 10 });
  const chosen = vi.fn();
  const outlineOf = (url: string) => {
    StyleSheetOutlineDialog.show(anchor, addFile(url), chosen);
    backend.answer('CSS.getAllStyleSheets', { headers: [{ styleSheetId: 'main', sourceURL: sheetURL }] });
  };
  outlineOf('http://shop.test/unused.css');
  // The address matches no known sheet, so the rules of none are asked for.
  expect(backend.sent('CSS.getStyleSheet')).toEqual([]);
  Dialog.hide();

  outlineOf(sheetURL);
  // Its sheet is unknown, so the rule has no place and must get no row.
  const withoutPlace = rulePayload('b {}', { ruleId: { styleSheetId: 'gone' } });
  const rules = [rulePayload('.nav {}'), withoutPlace, rulePayload('  header, .hdr-title {}', {}, 4)];
  backend.answer('CSS.getStyleSheet', { styleSheet: { rules } });
  await expect.poll(rows).toEqual(['.nav :11', 'header, .hdr-title :15']);
  // Capitals match the lower-case ".hdr-title". The column 2 comes from the two spaces before the
  // selector.
  await userEvent.keyboard('HDR{Enter}');
  expect(chosen.mock.calls).toEqual([[14, 2]]);
});

test('the outline of a pretty-printed style sheet leads into the pretty text', async () => {
  const backend = startWorkspace();
  addStyleSheet(backend);
  const file = addFile(sheetURL, 'a { top: 0 } b { top: 0 }');
  file.requestContent(() => {});
  file.setFormatted(true);
  await expect.poll(() => file.showsFormattedText()).toBe(true);
  StyleSheetOutlineDialog.show(anchor, file, () => {});
  backend.answer('CSS.getAllStyleSheets', { headers: [{ styleSheetId: 'main', sourceURL: sheetURL }] });
  const second = rulePayload('b { top: 0 }');
  // In the unformatted line "a { top: 0 } " takes 13 characters, so b starts at column 13.
  Object.assign(second.selectorList!.selectors![0].range!, { startColumn: 13, endColumn: 14 });
  backend.answer('CSS.getStyleSheet', { styleSheet: { rules: [rulePayload('a {}'), second] } });
  // Looks the line up in the formatted text, counted from one like the rows, so the test does not
  // depend on the formatter's exact layout.
  const line = (start: string) =>
    file
      .content()!
      .split('\n')
      .findIndex(text => text.startsWith(start)) + 1;
  await expect.poll(rows).toEqual(['a :1', `b :${line('b')}`]);
  expect(line('b')).toBeGreaterThan(3);
});
