/*
 * Drives the Scripts panel as a user would, with keys, clicks and menus, in a test window with a
 * backend whose commands are recorded and whose answers and reports the tests supply. The module
 * first sets up for all tests what the surrounding window does: key routing and a menu provider.
 * Each test then starts its own window through start or startWithScripts, and showScripts builds
 * the panel where no link, menu or pause has led to it yet. In the tab titles, brackets mark the
 * selected tab.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, loadScript, pause } from '../../debugger/testing.ts';
import { Piece } from '../../foundation/piece.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { NetworkRequest } from '../../network/request/network-request.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { createShortcutsTab } from '../../shell/settings/shortcuts-tab.ts';
import { ShortcutsScreen } from '../../shell/shortcuts-screen.ts';
import { gutterCell, insert } from '../../sources/editor/testing.ts';
import { rowTitled } from '../../sources/navigator/testing.ts';
import { elementWith, textsOf } from '../../sources/panes/testing.ts';
import { startWindow, tabTitles } from '../../sources/testing.ts';
import { linkifyResourceAsNode } from '../../ui/link/links.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { addFile } from '../../workspace/testing.ts';
import { SearchController } from '../window-search/search-controller.ts';
import { WindowSearchHost } from '../window-search/search-host.ts';
import { ScriptsPanel } from './scripts-panel.ts';
import { ScriptsPanelDescriptor } from './scripts-panel-descriptor.ts';

/**
 * Looked up at each call, because each test starts a window with a descriptor of its own.
 */
const descriptor = () => Velsor.scrutorView.panelDescriptor('scripts') as ScriptsPanelDescriptor;
const currentPanel = () => Velsor.scrutorView.currentPanel()?.name;
const button = (name: string) => document.querySelector<HTMLButtonElement>(`.scripts-${name}`)!;
const status = () => textsOf('.scripts-debugger-status').join();
const executionLine = () => textsOf('.cm-line.cm-execution-line').join();
const scopeChain = [{ type: 'local', object: { type: 'object', objectId: 'scope' } }];

// What a window with this panel does for it.
document.addEventListener(
  'keydown',
  event => {
    // The window's search comes first, and the panel gets the keys that it leaves. Listening in
    // the capture phase puts both ahead of the editor.
    if (!Velsor.searchController!.handleShortcut(event))
      Velsor.scrutorView.currentPanel()?.handleShortcut(event);
  },
  true,
);
ContextMenu.registerProvider({
  appendApplicableItems(event, menu, target) {
    // Gives a network request an item of its own, so that a menu shows whether the request was
    // offered to the providers.
    if (target instanceof NetworkRequest) menu.appendItem(`Request ${target.requestId}`);
    descriptor().appendApplicableItems(event, menu, target);
  },
});

afterEach(() => {
  vi.restoreAllMocks();
  // The setting outlives a test's window; left on, the next test would start with the navigator
  // hidden.
  settings.createSetting('navigatorHidden', false).set(false);
});

function start() {
  // The panel is built on its first use, not here, which lets a test check that a refused link
  // builds none.
  const backend = startWindow(() => new ScriptsPanelDescriptor(Piece.of(() => new ScriptsPanel())));
  Velsor.searchController = new SearchController(new WindowSearchHost(Velsor.scrutorView), {
    element: Velsor.scrutorView.drawer().element,
    getSearchProvider: () => undefined,
    setFooterElement() {},
  });
  return backend;
}

function startWithScripts() {
  const backend = start();
  const [a, b] = ['a', 'b'].map(name =>
    loadScript(backend, name, `http://shop.test/${name}.js`, `${name}0();${name}1();\n${name}2();\n`),
  );
  return { backend, a, b };
}

function showScripts(): ScriptsPanel {
  Velsor.scrutorView.showPanel('scripts');
  return Velsor.panels.get('scripts') as ScriptsPanel;
}

test('keys pause, step and resume, each with one command and its word', async () => {
  const { backend } = startWithScripts();
  showScripts();
  const sentBy = async (keys: string) => {
    backend.commands.length = 0;
    await userEvent.keyboard(keys);
    return backend.commands.map(({ method }) => method).filter(method => method.startsWith('Debugger.'));
  };
  // While the script runs there is nothing to step, and the other pause key of Sources is not
  // taken over.
  expect(await sentBy('{Control>}\\{/Control}{F10}')).toEqual([]);
  expect([await sentBy('{F8}'), status(), button('pause').disabled]).toEqual([
    ['Debugger.pause'],
    'Pausing',
    true,
  ]);

  // The pause carries an async stack besides its one call frame, and still a single placard is
  // expected.
  const asyncStackTrace = { description: 'setTimeout', callFrames: [callFrame('b', 0)] };
  pause(backend, [callFrame('a', 1, { scopeChain })], { asyncStackTrace });
  expect([status(), executionLine(), button('pause').title]).toEqual([
    'Paused',
    'a2();',
    'Resume script execution (F8).',
  ]);
  expect([textsOf('.placard').length, Boolean(elementWith('Local', '.section'))]).toEqual([1, true]);
  expect(openMenu(gutterCell(1)).labels.join()).toMatch(/^Add Breakpoint/);

  expect([await sentBy('{F10}'), status(), executionLine()]).toEqual([['Debugger.stepOver'], 'Stepping', '']);
  // A refused step leaves the page paused, so word and line must come back.
  backend.answer('Debugger.stepOver', 'No');
  expect([status(), executionLine()]).toEqual(['Paused', 'a2();']);
  expect([await sentBy('{Shift>}{F11}{/Shift}'), button('step-out').disabled]).toEqual([
    ['Debugger.stepOut'],
    true,
  ]);
  backend.report('Debugger.resumed');
  expect(status()).toBe('');
  pause(backend, [callFrame('a', 0)]);
  expect([await sentBy('{F8}'), status()]).toEqual([['Debugger.resume'], '']);
});

test('with a backend that refuses or is silent the panel is calm, and its pause button usable', async () => {
  const backend = start();
  const panel = showScripts();
  expect([status(), tabTitles()]).toEqual(['', []]);
  await userEvent.click(button('pause'));
  expect(button('pause').disabled).toBe(false);
  vi.spyOn(console, 'error').mockReturnValue();
  // Answering takes a command off the list, so the loop also refuses those that the refusals bring
  // about, and ends when none is left.
  while (backend.commands.length) backend.answer(backend.commands[0].method, 'No');
  expect([status(), button('pause').disabled]).toEqual(['', false]);
  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();

  const [exceptions] = panel.statusBarItems;
  Velsor.debuggerModel.disableDebugger();
  backend.answer('Debugger.disable');
  expect(exceptions.matches('.hidden')).toBe(true);
  Velsor.debuggerModel.enableDebugger();
  backend.answer('Debugger.enable');
  // Shown again, yet not in the page: the panel hands its status bar items out and leaves placing
  // them to its owner.
  expect([exceptions.matches('.hidden'), exceptions.isConnected]).toEqual([false, false]);
});

test('an older pause brings the new panel to the front; every move of the line is revealed', async () => {
  const { backend, a, b } = startWithScripts();
  pause(backend, [callFrame('a', 1), callFrame('b', 1)]);
  // Merely asks for the panel and does not show it; the pause that came earlier brings it to the
  // front.
  Velsor.scrutorView.withPanel('scripts', () => {});
  expect([currentPanel(), status(), executionLine()]).toEqual(['scripts', 'Paused', 'a2();']);
  await userEvent.click(elementWith('b.js', '.placard .subtitle'));
  const panel = showScripts();
  expect([executionLine(), panel.visibleView!.textEditor.selection().startLine]).toEqual(['b2();', 0]);
  panel.showUISourceCode(a);
  // Makes the mark's place be reported again, which takes the user from a.js back to b.js.
  b.updateLiveLocations();
  expect(tabTitles()).toEqual(['a.js', '[b.js]']);

  panel.statusBarItems[1].click();
  // The file goes back to its raw text while pretty-printing stays switched on, so revealing the
  // line must format it again.
  b.setFormatted(false);
  b.updateLiveLocations();
  await expect.poll(() => panel.visibleView!.textEditor.text()).toBe('b0();\nb1();\nb2();\n');
  expect(executionLine()).toBe('b2();');
});

test('whoever types into the paused script stays with it', () => {
  const { backend, a } = startWithScripts();
  const panel = showScripts();
  pause(backend, [callFrame('a', 1)]);
  // The edit makes the file diverge from the script that runs. The mark then moves to the
  // debugger's copy, but no tab for that may open.
  insert(panel.visibleView!, 'x');
  expect([panel.currentUISourceCode(), tabTitles()]).toEqual([a, ['[a.js*]']]);
});

test("the window's find bar opens in the footer, counts and replaces, and takes the footer away", async () => {
  start();
  const panel = showScripts();
  const file = addFile('http://shop.test/a.js', 'one two one one');
  panel.showUISourceCode(file);
  const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();
  const editorBottom = () => box('#sources-editor-container-tabbed-pane').bottom;
  const fullBottom = editorBottom();
  // Typing finds the first of three matches and Enter goes on to the second.
  await userEvent.keyboard('{Control>}f{/Control}one{Enter}');
  await expect.poll(() => textsOf('.scripts-editor-footer .search-results-matches')).toEqual(['2 of 3']);
  await userEvent.click(document.querySelector('.toolbar-replace-toggle')!);
  expect(editorBottom()).toBe(box('.toolbar-search-container').top);
  // Replaces the current match, the second one, which leaves two.
  await userEvent.keyboard('six{Enter}');
  expect([file.workingCopy(), textsOf('.search-results-matches')[0]]).toEqual([
    'one two six one',
    expect.stringMatching(/of 2$/),
  ]);
  await userEvent.click(document.querySelector('.toolbar-replace-row > :last-child')!);
  expect(file.workingCopy()).toBe('six two six six');

  // The new file contains the word as well, but the search does not carry over, and replacing is
  // not offered.
  panel.showUISourceCode(addFile('http://shop.test/page.html', 'one'));
  expect([textsOf('.search-results-matches'), textsOf('.toolbar-replace-toggle')]).toEqual([[''], []]);
  await userEvent.keyboard('{Control>}f{/Control}{Escape}');
  expect([textsOf('.scripts-editor-footer'), editorBottom()]).toEqual([[], fullBottom]);

  // Leaves the panel with its find bar open; on return the footer must be empty.
  await userEvent.keyboard('{Control>}f{/Control}');
  Velsor.scrutorView.showPanel('other');
  await userEvent.keyboard('{Control>}f{/Control}');
  showScripts();
  expect(textsOf('.scripts-editor-footer')).toEqual([]);
});

test('a new snippet stays only with a name; an overlay closes after a name that was given', async () => {
  const backend = start();
  showScripts();
  await userEvent.click(document.getElementById('tab-snippets')!);
  const create = () => openMenu(document.querySelector('.navigator')!).choose('New');
  const hasNavigator = () => textsOf('.navigator').length > 0;
  create();
  // The snippet exists before it has a name, so giving up must delete it again.
  await userEvent.keyboard('{Escape}');
  expect([tabTitles(), Velsor.scriptSnippetModel.project().uiSourceCodes()]).toEqual([[], []]);

  const toggleNavigator = () => userEvent.click(document.querySelector('.navigator-show-hide-button')!);
  // The first click hides the navigator and the second brings it back as an overlay, which closes
  // once a name is given.
  await toggleNavigator();
  await toggleNavigator();
  create();
  // After the name the keys go to the editor without a click: 1 is typed there, and Control+Enter
  // runs it.
  await userEvent.keyboard('mine{Enter}1{Control>}{Enter}{/Control}');
  expect([tabTitles(), hasNavigator()]).toEqual([['[mine*]'], false]);
  expect(backend.sent('Debugger.compileScript')[0].params!.expression).toBe('1');

  await toggleNavigator();
  openMenu(rowTitled('*mine')).choose('Rename');
  // A cancelled renaming leaves the overlay open, whereas a cancelled creation closes it.
  await userEvent.keyboard('{Escape}');
  expect(hasNavigator()).toBe(true);
  openMenu(rowTitled('*mine')).choose('Rename');
  await userEvent.keyboard('ours{Enter}');
  expect([tabTitles(), hasNavigator()]).toEqual([['[ours*]'], false]);
});

test('the file that a link carries counts only while the debugger is on', () => {
  const { backend, a, b } = startWithScripts();
  const link = Object.assign(linkifyResourceAsNode(b.url, 1), { uiSourceCode: a });
  const stranger = linkifyResourceAsNode('http://elsewhere.test/');
  expect([descriptor().showAnchorLocation(stranger), Velsor.panels.has('scripts')]).toEqual([false, false]);
  expect([descriptor().showAnchorLocation(link), currentPanel(), textsOf('.cm-line.cm-highlight')]).toEqual([
    true,
    'scripts',
    ['a2();'],
  ]);
  Velsor.debuggerModel.disableDebugger();
  backend.answer('Debugger.disable');
  const file = addFile('http://shop.test/c.js');
  // With the debugger off the address wins: c.js is shown, not the carried d.js.
  const other = Object.assign(linkifyResourceAsNode(file.url), {
    uiSourceCode: addFile('http://shop.test/d.js'),
  });
  const panel = showScripts();
  expect([panel.showAnchorLocation(other), panel.currentUISourceCode()]).toEqual([true, file]);
  expect(panel.showAnchorLocation(stranger)).toBe(false);
});

test("menus: a function's definition, a file's history, and the items of its request", () => {
  const { backend, a } = startWithScripts();
  const menuOf = (target: object) => {
    const element = document.createElement('div');
    element.addEventListener('contextmenu', event => {
      const menu = new ContextMenu(event);
      menu.appendApplicableItems(target);
      menu.show();
    });
    return openMenu(element);
  };
  menuOf(RemoteObject.fromPayload({ type: 'function', objectId: 'f' })).choose('Show Function Definition');
  backend.answer('Debugger.getFunctionDetails', { details: { location: { scriptId: 'b', lineNumber: 1 } } });
  expect([currentPanel(), textsOf('.cm-line.cm-highlight')]).toEqual(['scripts', ['b2();']]);

  const url = 'http://shop.test/site.css';
  const ids = { requestId: '7', frameId: 'main', loaderId: 'load-1', timestamp: 1 };
  backend.report('Network.requestWillBeSent', { ...ids, request: { url, method: 'GET', headers: {} } });
  backend.report('Network.responseReceived', {
    ...ids,
    type: 'Stylesheet',
    response: { url, status: 200, mimeType: 'text/css', headers: {} },
  });
  backend.report('Network.loadingFinished', ids);
  const sheet = Velsor.workspace.uiSourceCodeForURL(url)!;
  // The stylesheet came with a request, whose items join its menu; a.js was only reported as a
  // script and has none.
  expect([menuOf(sheet).labels, menuOf(a).labels]).toEqual([
    ['Local Modifications…', '-', 'Request 7'],
    ['Local Modifications…'],
  ]);

  menuOf(a).choose('Local Modifications…');
  expect(Velsor.scrutorView.selectedViewInDrawer()).toBe('history');
  Velsor.scrutorView.showPanel('other');
  // The history tab in the drawer goes when its panel is left.
  expect(document.getElementById('tab-history')).toBeNull();
  Velsor.scrutorView.drawer().hide(true);
});

test('the stacked layout brings a hidden sidebar back; the breakpoints switch pales the whole window', async () => {
  start();
  // The stored setting says hidden, but docking to the right stacks the panes, and showing the
  // panel then sets it to shown.
  const hidden = settings.createSetting('debuggerSidebarHidden', false);
  hidden.set(true);
  Velsor.dockController.setDockSide('right');
  const { editorView } = showScripts();
  expect([hidden.get(), editorView.element.contains(button('debugger-show-hide-button'))]).toEqual([
    false,
    true,
  ]);
  await userEvent.click(button('toggle-breakpoints'));
  expect(Velsor.scrutorView.element.matches('.breakpoints-deactivated')).toBe(true);
});

test('the help lists the keys that the panel has', () => {
  start();
  Velsor.shortcutsScreen = new ShortcutsScreen();
  descriptor().registerShortcuts();
  const help = createShortcutsTab(Velsor.shortcutsScreen.sections()).element.textContent;
  expect(help).toMatch(/F8.*Pause\/Continue.*Toggle comment/);
  // The backslash belongs to the pause key left out here; the other texts name Sources keys that
  // the panel lacks.
  expect(help).not.toMatch(/\\|into selection|to watch|CSS unit/);
});
