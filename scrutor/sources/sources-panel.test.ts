/*
 * Runs the Sources panel in a real browser against a backend that the tests answer for, and reads
 * the outcome from the page: tab titles, highlighted lines, focus and menu labels. A test first
 * calls startWindow, then adds files, reloads the page or pauses scripts. In the tab titles,
 * brackets mark the selected tab and an asterisk marks unsaved text. Several tests reload the page
 * and add files of the same addresses again, which yields new file objects for the panel to match
 * with the old ones.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, loadScript, parseScript, pause, reloadPage } from '../debugger/testing.ts';
import { isHandled } from '../foundation/page/events.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { Preferences } from '../foundation/settings/preferences.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import type { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { linkifyResourceAsNode } from '../ui/link/links.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { openMenu } from '../ui/menu/testing.ts';
import { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import { addFile } from '../workspace/testing.ts';
import { insert } from './editor/testing.ts';
import { rowTitled } from './navigator/testing.ts';
import { textsOf } from './panes/testing.ts';
import { showSources, startWindow, tabTitles } from './testing.ts';

const url = 'http://shop.test/a.js';
/**
 * Looked up at each call and not kept, because each test starts a window of its own.
 */
const descriptor = () => Velsor.scrutorView.panelDescriptor('sources') as SourcesPanelDescriptor;
const currentPanel = () => Velsor.scrutorView.currentPanel()?.name;

// The flag belongs to the module and outlives a test, so the test that switches experiments on
// would otherwise change those after it.
afterEach(() => {
  vi.restoreAllMocks();
  Preferences.experimentsEnabled = false;
});

test('a link is taken when the workspace has its file, or has one of that address by now', () => {
  const backend = startWindow();
  // The workspace has no file yet, so the link is refused, and asking must not build the panel
  // either.
  const link = linkifyResourceAsNode(url, 1);
  expect([descriptor().showAnchorLocation(link), Velsor.panels.has('sources')]).toEqual([false, false]);
  link.uiSourceCode = addFile(url, 'old');
  reloadPage(backend);
  addFile(url, 'new\ntext');
  expect([descriptor().showAnchorLocation(link), currentPanel()]).toEqual([true, 'sources']);
  expect(textsOf('.cm-line.cm-highlight')).toEqual(['text']);
});

test('a file that has gone with its page opens as the next page has it, unless the user or the page has gone on', () => {
  const backend = startWindow();
  const panel = showSources();
  const load = () => ['a', 'b', 'c'].map(name => addFile(`http://shop.test/${name}.js`, 'new\ntext'));
  const [a, b, c] = load();
  panel.showUISourceCode(c);
  reloadPage(backend);
  panel.showUISourceCode(a, 1);
  expect(tabTitles()).toEqual([]);
  load();
  expect([tabTitles(), textsOf('.cm-line.cm-highlight')]).toEqual([['c.js', '[a.js]'], ['text']]);

  reloadPage(backend);
  panel.showUISourceCode(b);
  // A key pressed in between means that the user has gone on, so the request for b.js lapses and
  // a.js stays in front.
  window.dispatchEvent(new KeyboardEvent('keydown'));
  load();
  expect(tabTitles()).toEqual(['c.js', '[a.js]']);

  reloadPage(backend);
  panel.showUISourceCode(b);
  loadScript(backend, '1', url, 'new\ntext');
  // A pause counts as the page having gone on. It is in the script of a.js, so that file is in
  // front and b.js does not open.
  pause(backend, [callFrame('1', 1)]);
  load();
  expect(tabTitles()).toEqual(['c.js', '[a.js]']);
});

test('a file can be asked for by name while the page that has it is still coming', async () => {
  const backend = startWindow();
  const panel = showSources();
  const load = (name: string) => addFile(`http://shop.test/${name}.js`, `${name}\ntext`);
  for (const name of ['main', 'cart']) load(name);
  reloadPage(backend);
  // Only main.js has come back after the reload; cart.js is known from the page before, and the
  // dialog still has to offer it.
  panel.showUISourceCode(load('main'));
  panel.visibleView!.focus();
  panel.showGoToSourceDialog();
  // The number typed in the dialog counts from one, so this asks for the first line, whose text is
  // "cart".
  await userEvent.keyboard('cart:1');
  await userEvent.dblClick(document.querySelector('.filtered-item-list-dialog-item.selected')!);
  expect(tabTitles()).toEqual(['[main.js]']);
  load('cart');
  expect([tabTitles(), textsOf('.cm-line.cm-highlight')]).toEqual([['main.js', '[cart.js]'], ['cart']]);
  // Focus follows to the file that came late, as the keys were in the editor before the dialog
  // opened.
  expect(panel.visibleView!.element.contains(document.activeElement)).toBe(true);
});

test("a function's menu builds no panel, its item shows the definition", () => {
  const backend = startWindow();
  loadScript(backend, '1', url, 'one\nfunction two() {}');
  // Opens the context menu on a bare element, with a remote object of the given type as its
  // target.
  const menuOf = (type: string) => {
    const element = document.createElement('div');
    element.addEventListener('contextmenu', event => {
      const menu = new ContextMenu(event);
      descriptor().appendApplicableItems(event, menu, RemoteObject.fromPayload({ type, objectId: 'f' }));
      menu.show();
    });
    return openMenu(element);
  };
  expect(menuOf('object').labels).toEqual([]);
  menuOf('function').choose('Show Function Definition');
  expect(Velsor.panels.has('sources')).toBe(false);
  backend.answer('Debugger.getFunctionDetails', { details: { location: { scriptId: '1', lineNumber: 1 } } });
  expect([currentPanel(), textsOf('.cm-line.cm-highlight')]).toEqual(['sources', ['function two() {}']]);
});

test.for([false, true])("a script's copy gives way to its file, unless it is dirty: %s", isDirty => {
  const backend = startWindow();
  const panel = showSources();
  const page = 'http://shop.test/page.html';
  const inline = parseScript(backend, '1', page, { startLine: 3 }).rawLocationToUILocation(
    3,
    0,
  )!.uiSourceCode;
  panel.showUISourceCode(Velsor.liveEditSupport.uiSourceCodeForLiveEdit(inline));
  backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
  if (isDirty) insert(panel.visibleView!, 'typed');
  const file = addFile(page);
  expect([tabTitles().length, panel.currentUISourceCode() === file]).toEqual([1, !isDirty]);
});

test('after a reload with unsaved text in front, the other files are open again as well', () => {
  const backend = startWindow();
  const panel = showSources();
  const load = () => ['a', 'b', 'c'].map(name => addFile(`http://shop.test/${name}.js`, 'text'));
  // Opened in reverse, so that a.js comes last and is in front when text is typed into it.
  for (const file of load().toReversed()) panel.showUISourceCode(file);
  insert(panel.visibleView!, 'new ');
  reloadPage(backend);
  // The tab with unsaved text outlives the reload on its own. The others return to their old
  // places before it once their files are there.
  expect(tabTitles()).toEqual(['[a.js*]']);
  load();
  expect(tabTitles()).toEqual(['c.js', 'b.js', '[a.js*]']);
  expect(panel.currentUISourceCode()?.workingCopy()).toBe('new text');
});

test('after a load of the page its text has the keys again, unless the user was or is anywhere else', () => {
  const backend = startWindow();
  const panel = showSources();
  // Reloads, does whatever is given before the file arrives, and tells whether the editor's text
  // has the focus afterwards.
  const hasKeysAfterLoad = (meanwhile = () => {}) => {
    reloadPage(backend);
    meanwhile();
    addFile(url, 'text');
    return document.activeElement!.matches('.cm-content');
  };
  panel.showUISourceCode(addFile(url, 'text'));
  panel.visibleView!.focus();
  expect(hasKeysAfterLoad()).toBe(true);
  // Focus set by code is no act of the user, and neither is a second reload, so the keys still go
  // back to the text.
  const loadAgain = () => {
    panel.element.focus();
    reloadPage(backend);
  };
  expect(hasKeysAfterLoad(loadAgain)).toBe(true);
  expect(hasKeysAfterLoad(() => window.dispatchEvent(new KeyboardEvent('keydown')))).toBe(false);
  // The case before has left the focus elsewhere, so the text must get it again for this one to
  // start alike.
  panel.visibleView!.focus();
  expect(hasKeysAfterLoad(() => document.querySelector<HTMLElement>('.navigator')!.focus())).toBe(false);
  // A field inside the editor is not its text: whoever was typing there must not find the keys in
  // the text after the load.
  const field = document.createElement('input');
  panel.visibleView!.textEditor.addDecoration(0, field);
  field.focus();
  expect(hasKeysAfterLoad()).toBe(false);
});

test('a file that comes while pretty print is on is formatted, and cannot be replaced in', async () => {
  startWindow();
  const panel = showSources();
  await userEvent.click(document.querySelector('.sources-toggle-pretty-print-status-bar-item')!);
  const file = addFile(url, 'a();a();');
  panel.showUISourceCode(file);
  // Polled, because the formatted text arrives some time after the tab has opened.
  await expect.poll(() => panel.visibleView!.textEditor.text()).toBe('a();\na();\n');
  await replaceAll('a', 'b');
  // The text on show is not that of the file, so replacing in it must leave the file untouched.
  expect(file.isDirty()).toBe(false);
});

test('the find bar counts and replaces in the visible file, and starts afresh with the next', async () => {
  startWindow();
  const panel = showSources();
  const file = addFile(url, 'one two one');
  panel.showUISourceCode(file);
  panel.searchableView().showSearchField();
  await userEvent.keyboard('one{Enter}');
  // Typing finds both matches and stands at the first; Enter moves on to the second.
  expect(textsOf('.search-results-matches')).toEqual(['2 of 2']);
  panel.showUISourceCode(addFile('http://shop.test/page.html', 'one'));
  // With the next file the count is empty although its text holds the query, and the toggle for
  // replacing is gone, as this file cannot be edited here.
  expect([textsOf('.search-results-matches'), textsOf('.toolbar-replace-toggle')]).toEqual([[''], []]);
  panel.showUISourceCode(file);
  await replaceAll('one', 'six');
  expect([file.workingCopy(), tabTitles()[0]]).toEqual(['six two six', '[a.js*]']);
});

/**
 * Types wherever the focus is: showing the search field gives it the keys, and the toggle passes
 * them on to the field for the replacement. The order of the steps must stay.
 */
async function replaceAll(query: string, text: string): Promise<void> {
  showSources().searchableView().showSearchField();
  await userEvent.keyboard(query);
  await userEvent.click(document.querySelector('.toolbar-replace-toggle')!);
  await userEvent.keyboard(text);
  await userEvent.click(document.querySelector('.toolbar-replace-row > :last-child')!);
}

test('a new snippet stays only with a name, and runs by its key', async () => {
  const backend = startWindow();
  const panel = showSources();
  // Hands Ctrl+Enter straight to the panel and returns whether it was taken, which it is only with
  // a snippet in front.
  const run = () => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true });
    panel.handleShortcut(event);
    return isHandled(event);
  };
  await userEvent.click(document.getElementById('tab-snippets')!);
  const create = () => openMenu(document.querySelector('.navigator')!).choose('New');
  create();
  // Escape while the name is being typed drops the new snippet altogether: no tab, no file and no
  // button to run it.
  await userEvent.keyboard('{Escape}');
  expect([tabTitles(), Velsor.scriptSnippetModel.project().uiSourceCodes(), run()]).toEqual([[], [], false]);
  expect(textsOf('.scripts-run-snippet')).toHaveLength(0);

  create();
  // Enter ends the naming and moves the focus to the editor, so the "1" becomes the snippet's
  // text. It runs unsaved, as the asterisk in the tab shows.
  await userEvent.keyboard('mine{Enter}1');
  expect([tabTitles(), textsOf('.scripts-run-snippet').length, run()]).toEqual([['[mine*]'], 1, true]);
  expect(backend.sent('Debugger.compileScript')[0].params!.expression).toBe('1');
  // The navigator puts the asterisk before the name, the tab puts it after. Renaming keeps the
  // unsaved text.
  openMenu(rowTitled('*mine')).choose('Rename');
  await userEvent.keyboard('ours{Enter}');
  expect(tabTitles()).toEqual(['[ours*]']);
});

test('docked to the right, the debugger lies below the editor, with the panes of extensions in both layouts', () => {
  startWindow();
  const panel = showSources();
  panel.addExtensionSidebarPane('', new SidebarPane('Guest'));
  // Reads only the first child of each title, which leaves out whatever else the title holds.
  const titles = () =>
    [...document.querySelectorAll('.sidebar-pane-title')].map(title => title.firstChild!.textContent);
  const sideBySide = titles();
  expect([sideBySide[0], sideBySide.at(-1)]).toEqual(['Watch Expressions', 'Guest']);

  Velsor.dockController.setDockSide('right');
  expect(textsOf('.sidebar-tabbed-pane .tabbed-pane-header-tab')).toEqual([
    'Scopes',
    'Watch Expressions',
    'Guest',
  ]);
  expect(titles()[0]).toBe('Call Stack');
  const { top } = document.getElementById('scripts-debug-toolbar')!.getBoundingClientRect();
  expect(top).toBeGreaterThanOrEqual(panel.sourcesView.element.getBoundingClientRect().bottom);
  // Going back to the bottom must restore the panes in the very order they had at first.
  Velsor.dockController.setDockSide('bottom');
  expect([titles(), textsOf('.sidebar-pane .info').slice(-3, -1)]).toEqual([
    sideBySide,
    ['Not Paused', 'Not Paused'],
  ]);
});

test('under the experiment, places are shown in the drawer until the panel takes the editor back', () => {
  Preferences.experimentsEnabled = true;
  experimentsSettings.showEditorInDrawer.setEnabled(true);
  startWindow();
  addFile(url, 'text');
  descriptor().showAnchorLocation(linkifyResourceAsNode(url));
  expect([currentPanel(), textsOf('#drawer-editor-view .cm-line')]).toEqual(['other', ['text']]);
  Velsor.scrutorView.drawer().hide(true);
  showSources();
  // The editor has moved with its text into the panel, and its tab in the drawer is gone.
  expect([textsOf('.panel.sources .cm-line'), document.getElementById('tab-editor')]).toEqual([
    ['text'],
    null,
  ]);
});

test('of what is dropped on the editor, a folder goes to the host', () => {
  startWindow();
  const { element } = showSources().sourcesView;
  const upgrade = vi.spyOn(ScrutorFrontendHost, 'upgradeDraggedFileSystemPermissions');
  const drop = (types: string[], isDirectory: boolean) => {
    // A plain object stands for the browser's data transfer, as a script cannot make one that
    // holds an entry of a file system.
    const dataTransfer = {
      types,
      items: [{ webkitGetAsEntry: () => ({ isDirectory, filesystem: 'disk' }) }],
    };
    const send = (target: Element | null, type: string) =>
      target?.dispatchEvent(Object.assign(new Event(type), { dataTransfer }));
    // Dragging over the editor puts up the mask that takes the drop. For plain text no mask
    // appears, hence the optional call above.
    send(element, 'dragover');
    send(element.querySelector('.drag-mask'), 'drop');
  };
  drop(['text/plain'], true);
  drop(['Files'], false);
  drop(['Files'], true);
  // One call from three drops: the text and the single file did not reach the host, only the
  // folder did.
  expect([upgrade.mock.calls, element.querySelector('.drag-mask')]).toEqual([[['disk']], null]);
});
