/*
 * Checks which tabs a `TabbedEditorContainer` opens, in what order and with which in front, when
 * files arrive, leave or are closed, and what it writes to its stored history. Files are added to
 * a test workspace and handed to the container directly, and the outcome is read mainly from the
 * tab titles. A page load is mostly played as removing the files, calling `reset`, and adding them
 * again. In a title, brackets mark the tab in front and a star marks text that is not saved.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startDebugger } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { addFile, navigate } from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { showInBox } from '../navigator/testing.ts';
import { tabTitles } from '../testing.ts';
import type { HistoryItem } from './editor-history.ts';
import { TabbedEditorContainer } from './tabbed-editor-container.ts';
import { UISourceCodeFrame } from './ui-source-code-frame.ts';

/**
 * Gives each container a setting of its own, so that none reads the history of another.
 */
let settingCount = 0;

beforeEach(() => void startDebugger());
afterEach(() => void vi.restoreAllMocks());

const script = (name: string) => addFile(`http://shop.test/${name}`, 'line\n'.repeat(100));

function snippet(): UISourceCode {
  const model = Velsor.scriptSnippetModel;
  return model.project().uiSourceCode(model.createScriptSnippet(''))!;
}

function createContainer(stored: unknown[] = []) {
  const setting = settings.createSetting(`viewed${settingCount++}`, stored as HistoryItem[], ['url']);
  const container = new TabbedEditorContainer(
    { viewForFile: file => new UISourceCodeFrame(file) },
    setting.name,
    '',
  );
  container.view.element.classList.add('fill');
  showInBox(container.view, 1000, 300);
  // The history is written with a delay, so this sends `pagehide` to have it written before
  // reading.
  const written = () => {
    window.dispatchEvent(new Event('pagehide'));
    return setting.get();
  };
  return { container, setting, written };
}

test('files come back in any order, at their places, until the user takes a hand', () => {
  const [a, b, c, d, note] = [script('a.js'), script('b.js'), script('c.js'), script('d.js'), snippet()];
  const backwards = new TextRange(60, 3, 58, 1);
  // Newest first. The null, the number as an address, and the broken range of `a` must not spoil
  // the entries beside them.
  const { container } = createContainer([
    null,
    { url: b.uri(), selectionRange: backwards.serializeToObject(), scrollLineNumber: 50 },
    { url: 7 },
    { url: a.uri(), selectionRange: { startLine: 'x' }, scrollLineNumber: -1 },
    ...[c, d, note].map(file => ({ url: file.uri() })),
  ]);
  const arrive = (...files: UISourceCode[]) => {
    for (const file of files) container.addUISourceCode(file);
    return tabTitles();
  };
  expect(arrive(note, script('never-seen.js'))).toEqual(['[Snippet 1]']);
  // `a` stands before the snippet in the history and so takes the front; `c` stands after `a` and
  // opens behind it. `b`, first of all, takes the front in its turn.
  expect(arrive(a, c)).toEqual(['Snippet 1', '[a.js]', 'c.js']);
  expect(arrive(b)).toEqual(['Snippet 1', 'a.js', 'c.js', '[b.js]']);
  const { textEditor } = container.visibleView!;
  expect([textEditor.selection(), textEditor.firstVisibleLine()]).toEqual([backwards, 50]);

  // Choosing a file ends the restoring, so `d` gets no tab and the count stays at four. After
  // `reset` it gets its tab, the fifth.
  container.showFile(a);
  expect(arrive(d)).toHaveLength(4);
  container.reset();
  expect(arrive(d)).toHaveLength(5);
});

test('tabs keep their order when the page loads again', () => {
  const { container } = createContainer();
  const [a, b, c, d, e] = ['a.js', 'b.js', 'c.js', 'd.js', 'e.js'].map(script);
  for (const file of [e, a, b, c, d]) container.showFile(file);
  // The first tab is that of `e`, which thus loses its place: shown again at the end, it comes
  // last instead of first.
  container.view.closeTab(container.view.allTabs()[0], true);
  // The files of one frame after those of another, while `c` stays.
  container.removeUISourceCodes([a, d]);
  container.removeUISourceCodes([b]);
  container.reset();
  // They arrive in reverse and still take their old places around `c`. The front goes to `d`, used
  // last.
  for (const file of [d, b, a]) container.addUISourceCode(file);
  expect(tabTitles()).toEqual(['a.js', 'b.js', 'c.js', '[d.js]']);
  container.showFile(e);
  expect(tabTitles().at(-1)).toBe('[e.js]');
});

test('what the user chooses or closes while the page loads keeps no other tab away, and stays in front', () => {
  const { container } = createContainer();
  const [a, b, c, d] = ['a.js', 'b.js', 'c.js', 'd.js'].map(script);
  for (const file of [a, b, c, d]) container.showFile(file);
  container.removeUISourceCodes([a, b, c, d]);
  container.reset();
  for (const file of [a, b]) container.addUISourceCode(file);
  // Unlike in the first test, this does not keep `c` and `d` away, as they had tabs when the load
  // began. `b`, closed next, stays closed when it arrives again, and `a` stays in front although
  // `d` was used last before the load.
  container.showFile(a);
  container.view.closeTab(container.view.allTabs()[1], true);
  for (const file of [b, c, d]) container.addUISourceCode(file);
  expect(tabTitles()).toEqual(['[a.js]', 'c.js', 'd.js']);
});

test('after a load, closing leads back through the files in the order of their use', () => {
  const { container } = createContainer();
  const [a, b, c] = ['a.js', 'b.js', 'c.js'].map(script);
  for (const file of [a, c, b]) container.showFile(file);
  container.removeUISourceCodes([a, b, c]);
  container.reset();
  for (const file of [a, b, c]) container.addUISourceCode(file);
  expect(tabTitles()).toEqual(['a.js', 'c.js', '[b.js]']);
  container.view.closeTab(container.view.lastOpenedTabIds(1)[0], true);
  expect(tabTitles()).toEqual(['a.js', '[c.js]']);
});

test('a pretty-printed file comes back at its place, unless the caret was moved before its text was pretty', async () => {
  const backend = startDebugger();
  const { container } = createContainer();
  const text = Array.from({ length: 100 }, (_, line) => `f${line}();`).join('');
  const open = () => addFile('http://shop.test/min.js', text);
  const select = (line: number, column: number) =>
    container.visibleView!.setSelection(TextRange.createFromLocation(line, column));
  let file = open();
  const load = () => {
    container.removeUISourceCode(file);
    navigate(backend);
    file = open();
    file.setFormatted(true);
    container.reset();
    container.addUISourceCode(file);
  };
  const prettyLine = async () => {
    await expect.poll(() => file.showsFormattedText()).toBe(true);
    return container.visibleView!.textEditor.selection().startLine;
  };
  container.showFile(file);
  select(0, text.indexOf('f70'));
  load();
  expect(await prettyLine()).toBe(70);
  select(30, 0);
  load();
  expect(await prettyLine()).toBe(30);
  load();
  container.visibleView!.highlightPosition(0);
  expect(await prettyLine()).toBe(0);
});

test('the history keeps a file that left, forgets one that was closed, and stores thirty', () => {
  const { container, written } = createContainer();
  const files = Array.from({ length: 33 }, (_, index) => script(`${index}.js`));
  for (const file of [...files, script('x'.repeat(4096))]) container.showFile(file);
  container.removeUISourceCode(files[32]);
  // With file 32 gone, tab 31 is that of file 31. The files still open are 0 to 30 and the one
  // with the long name.
  container.view.closeTab(container.view.allTabs()[31], true);
  const stored = written().map(({ url }) => url);
  expect(stored).toHaveLength(30);
  expect(stored[0]).toBe(files[30].uri());
  expect(stored).not.toContain(files[31].uri());
  expect(container.historyUISourceCodes().slice(1, 3)).toEqual([files[30], files[29]]);

  const other = createContainer();
  other.container.showFile(files[0]);
  other.container.removeUISourceCode(files[0]);
  expect(other.written()).toEqual([{ url: files[0].uri() }]);
});

test('moves of the caret are written together', async () => {
  const { container, setting } = createContainer();
  // The spy still calls the real `set`, so the poll below sees the value.
  const set = vi.spyOn(setting, 'set');
  container.showFile(script('a.js'));
  for (let line = 1; line <= 20; line++)
    container.visibleView!.setSelection(TextRange.createFromLocation(line, 0));
  await expect.poll(() => setting.get()[0]?.selectionRange?.startLine).toBe(20);
  expect(set).toHaveBeenCalledOnce();
});

test('closing asks for each file with unsaved text, and stops at the first that is kept', () => {
  const { container } = createContainer();
  const [clean, page, first, second] = [script('clean.js'), script('page.js'), snippet(), snippet()];
  for (const file of [clean, page, first, second]) container.showFile(file);
  for (const file of [page, first, second]) file.setWorkingCopy('typed');
  const asked: string[] = [];
  vi.spyOn(window, 'confirm').mockImplementation(question => {
    // The titles taken with each question show that the clean file's tab, and those agreed to so
    // far, are closed by then. The answer is yes twice, then no.
    asked.push(`${question} ${tabTitles()}`);
    return asked.length < 3;
  });
  openMenu(document.querySelector('.tabbed-pane-header-tab')!).choose('Close All');
  expect(asked).toEqual([
    'Are you sure you want to close unsaved file: page.js? [page.js*],Snippet 1*,Snippet 2*',
    'Are you sure you want to close unsaved file: Snippet 1? [Snippet 1*],Snippet 2*',
    'Are you sure you want to close unsaved file: Snippet 2? [Snippet 2*]',
  ]);
  expect([page, first, second].map(file => file.isDirty())).toEqual([false, false, true]);
});

test('a long name is cut in the middle, and a text that only the page has is marked', () => {
  const { container } = createContainer();
  // The name has 31 characters and is cut to 30: 15 from the front, the ellipsis, and 14 from the
  // end.
  const file = script('abcdefghijklmnopqrstuvwxyz01.js');
  container.showFile(file);
  file.addRevision('new');
  expect(tabTitles()).toEqual(['[abcdefghijklmno…rstuvwxyz01.js*]']);
  expect(document.querySelector('.editor-container-unsaved-committed-changes-icon')).not.toBeNull();
});
