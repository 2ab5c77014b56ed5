/*
 * Drives a navigator view through a workspace in a real page and checks what the user would see:
 * rows as text, indented by one space for each level, and events as pairs of type and data in the
 * order they fired. Files come and go through the workspace or straight through the view's own
 * methods. Rows exist only below folders that were opened, so the tests expand or reveal before
 * they look a row up. Where a project or the browser answers later, the expectation is polled.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { treeElementOf } from '../../ui/tree/tree-node.ts';
import {
  addFile,
  loadPage,
  navigate,
  startWorkspace,
  startWorkspaceWithFolder,
} from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { NavigatorView } from './navigator-view.ts';
import { rowTitled, showInBox, visibleRows } from './testing.ts';

installFocusTracking();

// Runs after a failed test too, so that neither a stopped clock nor a mocked confirm() reaches the
// next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A view that follows the workspace as the panel's does, and the events that it has fired. */
function createView() {
  const view = new NavigatorView();
  const events: unknown[][] = [];
  for (const type of Object.values(NavigatorView.Events))
    view.addEventListener(type, ({ data }) => events.push([type, data]));
  // The listeners below hear only of files that come later, so those already in the workspace are
  // handed over here.
  for (const file of Velsor.workspace.uiSourceCodes()) view.addUISourceCode(file);
  Velsor.workspace.addEventListener('UISourceCodeAdded', ({ data }) => view.addUISourceCode(data));
  Velsor.workspace.addEventListener('UISourceCodeRemoved', ({ data }) => view.removeUISourceCode(data));
  showInBox(view);
  return { view, events };
}

/**
 * Titles go from the top down: the row of a nested folder can be looked up only once the folder
 * above it is open.
 */
function expand(...titles: string[]): void {
  for (const title of titles) treeElementOf(rowTitled(title))!.expand();
}

const add = (path: string) => addFile(`http://h/${path}`);
const selectedTitle = () => document.querySelector('.navigator li.selected')?.textContent;

test("the page's own host comes first and is opened, then other hosts, then folders of the disk", async () => {
  const { backend } = await startWorkspaceWithFolder({ 'a.js': '', 'b.js': '' });
  createView();
  const urls = ['alpha.js', 'Zeta.js', 'zz/last.css'].map(path => `http://shop.test/${path}`);
  loadPage(backend, 'http://shop.test/', ['http://cdn.test/lib.js', ...urls]);
  // The weights decide before the titles do: shop.test is the inspected domain and weighs 1,
  // cdn.test 2 and the disk's folder 3, though "cdn" sorts before "shop". Within the host, folder
  // zz (4) precedes the files (5), and capitals precede small letters. Only shop.test is open,
  // because revealing the page's file opened it.
  expect(visibleRows()).toEqual([
    'shop.test',
    ' zz',
    ' (index)',
    ' Zeta.js',
    ' alpha.js',
    'cdn.test',
    'site',
  ]);
  expect(selectedTitle()).toBeUndefined();
  // The whole class name is compared, so a "selected" left on the row would show here.
  expect(rowTitled('alpha.js').className).toBe('navigator-script-tree-item');
  expect(rowTitled('lib.js')).toBeUndefined();
});

test('navigating to a file that is listed reveals it, and leaves no row selected', () => {
  const backend = startWorkspace();
  loadPage(backend);
  const { view } = createView();
  view.revealUISourceCode(add('one.js'), true);
  // Listed before the page goes there, so it is the change of the inspected URL that reveals it,
  // not its being added.
  add('deep/page');
  navigate(backend, 'http://h/deep/page');
  expect(visibleRows()).toContain('  page');
  // Revealing drops the selection of one.js, and the page's file is shown without being selected.
  expect(selectedTitle()).toBeUndefined();
});

test.each([
  ['before anything was opened', []],
  ['while the chain is closed', ['h']],
  ['while the chain is open', ['h', 'lib/a/b']],
])('lone folders share a row, which a second child splits %s', (_when, opened) => {
  startWorkspace();
  const { view } = createView();
  // The only file below lib, so lib, a and b share the row "lib/a/b" until lib/x gives lib a
  // second child.
  const deep = add('lib/a/b/c');
  add('app');
  expand(...opened);
  const beside = add('lib/x');
  // In the last case nothing is expanded again: rows that were open before the split must still be
  // open after it.
  if (opened.length < 2) expand('h', 'lib', 'a/b');
  expect(visibleRows()).toEqual(['h', ' lib', '  a/b', '   c', '  x', ' app']);
  // The tooltip has the whole path, though the row itself shows only its part of it.
  expect(rowTitled('a/b').title).toBe('h/lib/a/b');

  view.removeUISourceCode(beside);
  // With x gone lib has one child again, yet it keeps a row of its own: a split is not undone.
  expect(visibleRows()).toEqual(['h', ' lib', '  a/b', '   c', ' app']);
  // Empties b, then a, then lib, and each goes in turn. The host stays because it still holds app.
  view.removeUISourceCode(deep);
  expect(visibleRows()).toEqual(['h', ' app']);
});

test('whatever comes and goes, and whatever is open meanwhile, every file is found under its path', () => {
  startWorkspace();
  const { view } = createView();
  // A fixed seed repeats the same run each time. The first call makes it 7 * 48271 = 337897, and
  // 337897 % 5 is 2, so the first path has three parts. The products stay far below 2^53 and are
  // therefore exact.
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const listed = new Map<string, UISourceCode>();
  const remove = (path: string) => {
    view.removeUISourceCode(listed.get(path)!);
    listed.delete(path);
  };
  for (let round = 0; round < 60; round++) {
    for (let step = 0; step < 12; step++) {
      // Few names, so that paths share their folders.
      const path = Array.from({ length: 1 + random(5) }, () => 'aab'[random(3)]).join('/');
      const file = listed.get(path);
      // The query gives a path that is listed again a new URL, and so a new file. It is cut off
      // again where the paths are compared.
      if (!file) listed.set(path, addFile(`http://h/${path}?${round}-${step}`));
      else if (random(3) === 0) view.revealUISourceCode(file, true);
      else remove(path);
      // About one step in four opens some row, so that later changes meet folders in every state:
      // never opened, open, or sharing a row.
      const rows = document.querySelectorAll('.navigator li');
      if (rows.length && random(4) === 0) treeElementOf(rows[random(rows.length)])!.expand();
    }
    view._scriptsTree.children[0]?.expandRecursively(10);
    // The titles on the way to the current row. A row indented by n replaces whatever stood at
    // depth n or deeper: after "h", " a/b" and "  a?0-1" it holds h, a/b and a?0-1. Without the
    // host and the query that reads a/b/a, since a shared row brings its own slashes.
    const above: string[] = [];
    const found = visibleRows().flatMap((row, index) => {
      above.splice(row.length - row.trimStart().length, Infinity, row.trim());
      return document.querySelectorAll('.navigator li')[index].matches('.parent')
        ? []
        : [above.slice(1).join('/').split('?')[0]];
    });
    expect(found.sort()).toEqual([...listed.keys()].sort());
    expect(view._scriptsTree.scriptTreeElements()).toHaveLength(listed.size);
    // Deleting the current key while a Map is iterated is allowed, and the remaining ones are
    // still visited.
    for (const path of listed.keys()) remove(path);
    expect(visibleRows()).toEqual([]);
  }
});

test('a file and a folder of one name both stay, and each goes by itself', () => {
  startWorkspace();
  const { view } = createView();
  const file = add('a');
  add('a/b');
  expand('h', 'a');
  // The folder is kept under its name and the file under the file object, so neither replaces the
  // other in their parent. The folder weighs less and stands first.
  expect(visibleRows()).toEqual(['h', ' a', '  b', ' a']);
  view.removeUISourceCode(file);
  expect(visibleRows()).toEqual(['h', ' a', '  b']);
});

test('rows come and go without moving the selection or the focus, and a revealed one is in view', () => {
  startWorkspace();
  const { view } = createView();
  const files = Array.from({ length: 100 }, (_, index) => add(`lib/a/${100 + index}.js`));
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  view.revealUISourceCode(files[60], true);
  // A row out of view is scrolled to the middle of the list. The precision of -1 accepts less than
  // 5 px of difference.
  expect(
    rowTitled('160.js').getBoundingClientRect().top - view.element.getBoundingClientRect().top,
  ).toBeCloseTo(140, -1);
  // Splits the shared row lib/a while a row below it is selected; the selection has to survive the
  // move.
  add('lib/splits.js');
  expect(selectedTitle()).toBe('160.js');
  // The selected row goes while the user is in another field. It is deselected first, or a
  // neighbour would be selected and take the focus.
  view.removeUISourceCode(files[60]);
  expect(document.activeElement).toBe(field);
});

test('a changed file has a "*", and keeps its place; after a reset nothing follows it', () => {
  startWorkspace();
  const { view } = createView();
  const [, file] = [add('a.js'), add('b.js')];
  expand('h');
  file.setWorkingCopy('typed');
  // By its title "*b.js" would sort before "a.js", but rows are placed only when they are
  // inserted.
  expect(visibleRows()).toEqual(['h', ' a.js', ' *b.js']);
  const row = rowTitled('*b.js');
  view.reset();
  // Would take the "*" off the title if the node still listened to its file. The row is out of the
  // page by now, so its text is read from the element kept above.
  file.resetWorkingCopy();
  expect([visibleRows(), row.textContent]).toEqual([[], '*b.js']);
  add('c.js');
  expect(visibleRows()).toEqual(['h']);
});

test('clicks and keys open a file, letters start a search, and a drag carries the text', async () => {
  startWorkspace();
  const { events } = createView();
  const uiSourceCode = addFile('http://h/a.js', 'the text');
  expand('h');
  await userEvent.click(rowTitled('a.js'));
  // Enter and the space each open the file and hand the focus over, and x starts a search. Delete
  // and Ctrl+Y must add no event.
  await userEvent.keyboard('{Enter} x{Delete}{Control>}y{/Control}');
  const opened = (focusSource: boolean) => ['ItemSelected', { uiSourceCode, focusSource }];
  expect(events).toEqual([opened(false), opened(true), opened(true), ['ItemSearchStarted', 'x']]);

  const dataTransfer = new DataTransfer();
  rowTitled('a.js').dispatchEvent(new DragEvent('dragstart', { dataTransfer, bubbles: true }));
  // Read straight after the dispatch, so the text has to be put there while the event is being
  // handled.
  expect(dataTransfer.getData('text/plain')).toBe('the text');
});

test('a second press asks for a rename, unless the focus leaves or the project renames nothing', async () => {
  const { project } = await startWorkspaceWithFolder({ 'a.js': '' });
  const { view, events } = createView();
  vi.useFakeTimers();
  // Both presses come at once, and the clock is then moved on by 300 ms, in which the request has
  // to come if it comes at all. What happens meanwhile falls between the second press and the
  // request.
  const pressTwice = (file: UISourceCode, meanwhile?: () => void) => {
    view.revealUISourceCode(file);
    const press = () => rowTitled(file.name()).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    press();
    press();
    meanwhile?.();
    vi.advanceTimersByTime(300);
  };
  const file = project.uiSourceCode('a.js')!;
  // The two refusals go first, so that one empty list proves both.
  pressTwice(add('remote.js'));
  pressTwice(file, () => view._scriptsTree.element.blur());
  expect(events).toEqual([]);
  pressTwice(file);
  expect(events).toEqual([['ItemRenamingRequested', file]]);
});

test('renaming goes on until a name is accepted or Esc is pressed, and starts no search', async () => {
  const { project, folder } = await startWorkspaceWithFolder({ 'a.js': '', 'taken.js': '' });
  const { view, events } = createView();
  const file = project.uiSourceCode('a.js')!;
  file.setWorkingCopy('typed');
  view.revealUISourceCode(file, true);
  const ended = vi.fn();
  const fieldText = () => document.querySelector('.editing')?.textContent;

  view.rename(file, ended);
  // The field has the bare name, without the "*" that the row shows for the unsaved text.
  expect(fieldText()).toBe('a.js');
  // A double click in the field belongs to the editing. Were it to reach the row, the file would
  // be opened and the list of events below would not be empty.
  await userEvent.dblClick(document.querySelector('.editing')!);
  await userEvent.keyboard('other{Escape}');
  view.rename(file, ended);
  await userEvent.keyboard('{Enter}');
  // Esc reports false. Enter on an unchanged name counts as accepted and reports true.
  expect(ended.mock.calls).toEqual([[false], [true]]);

  view.rename(file, ended);
  await userEvent.keyboard('taken.js{Enter}');
  // The refused name is replaced by the old one and the field stays open, so the next name can be
  // typed at once.
  await expect.poll(fieldText).toBe('a.js');
  await userEvent.keyboard('b.css{Enter}');
  await expect.poll(() => ended.mock.calls).toEqual([[false], [true], [true]]);
  view.updateIcon(file);
  expect(rowTitled('*b.css').className).toBe('selected navigator-stylesheet-tree-item');
  expect([...folder.files.keys()].sort()).toEqual(['b.css', 'taken.js']);
  expect(document.activeElement).toBe(view._scriptsTree.element);
  expect(events).toEqual([]);

  // The old name is free for another file, and a file may go in the middle of its renaming.
  project.createFile('', 'a.js', '', () => {});
  await expect.poll(visibleRows).toHaveLength(4);
  view.rename(file, ended);
  view.removeUISourceCode(file);
  expect(visibleRows()).toEqual(['site', ' a.js', ' taken.js']);
  await userEvent.click(rowTitled('taken.js'));
  // Would go into the field if the removed row's editing were still on. That it starts a search
  // shows that it has ended.
  await userEvent.keyboard('t');
  expect(events.at(-1)).toEqual(['ItemSearchStarted', 't']);
  // The three calls are from before: a renaming cut short by the file's removal reports nothing.
  expect(ended).toHaveBeenCalledTimes(3);
});

test('a name whose field has gone, or that is refused late, leaves the file, and takes no keys from elsewhere', async () => {
  const { project } = await startWorkspaceWithFolder({ 'a.js': '' });
  const { view } = createView();
  const elsewhere = createChild(document.body, 'input');
  const file = project.uiSourceCode('a.js')!;
  // The project never answers by itself, so the test decides when the refusal arrives.
  const askProject = vi.spyOn(file, 'rename').mockImplementation(() => {});
  view.revealUISourceCode(file, true);
  const ended = vi.fn();
  view.rename(file, ended);
  await userEvent.keyboard('taken.js{Enter}');
  elsewhere.focus();
  // The second argument of the first call is the callback that takes the answer.
  const [[, answer]] = askProject.mock.calls;
  answer(false);
  // The end is reported once, and the late refusal neither opens the field again nor pulls the
  // focus back.
  expect([ended.mock.calls, document.activeElement]).toEqual([[[true]], elsewhere]);
  view.rename(file, ended);
  view.element.hidden = true;
  // Polled because the browser may take the focus from a hidden field only later.
  await expect.poll(() => ended.mock.calls).toEqual([[true], [true]]);
  view.element.hidden = false;
  expect(visibleRows()).toContain(' a.js');
  elsewhere.remove();
});

test("a folder's menu acts on the last folder of its row, and offers little outside the disk", async () => {
  const { project } = await startWorkspaceWithFolder({ 'src/a.js': '' });
  const { view, events } = createView();
  add('a.js');
  const addFolder = 'Add Folder to Workspace';
  expect(openMenu(view.element).labels).toEqual([addFolder]);
  expect(openMenu(rowTitled('h')).labels).toEqual([addFolder]);
  const supported = vi.spyOn(Velsor.isolatedFileSystemManager, 'supportsFileSystems').mockReturnValue(false);
  expect(openMenu(rowTitled('h')).labels).toEqual([]);
  supported.mockRestore();

  const merged = openMenu(rowTitled('site/src'));
  expect(merged.labels).toEqual(['Refresh', 'New File', 'Exclude Folder', '-', addFolder]);
  merged.choose('New File');
  // The row stands for the project's top folder and src together; the path is that of src.
  expect(events).toEqual([['ItemCreationRequested', { project, path: '/src/' }]]);

  // A file beside src splits the row, so "site" now stands for the project alone and can be
  // removed from the workspace.
  project.createFile('', 'top.js', '', () => {});
  await expect.poll(visibleRows).toEqual(['h', 'site']);
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  openMenu(rowTitled('site')).choose('Remove Folder from Workspace');
  await expect.poll(() => Velsor.workspace.project(project.id())).toBeFalsy();
});

test("a file's menu deletes and excludes only after a yes, and excludes no folder of a longer name", async () => {
  const { project, folder } = await startWorkspaceWithFolder({
    'lib/a.js': '',
    'library/b.js': '',
    'c.js': '',
  });
  const { events } = createView();
  expand('site', 'lib', 'library');
  const uiSourceCode = project.uiSourceCode('lib/a.js');
  openMenu(rowTitled('a.js')).choose('Duplicate File');
  expect(events).toEqual([['ItemCreationRequested', { project, path: 'lib', uiSourceCode }]]);

  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
  openMenu(rowTitled('b.js')).choose('Delete File');
  openMenu(rowTitled('c.js')).choose('Exclude Parent Folder');
  uiSourceCode!.setWorkingCopy('typed');
  // The first question gets a yes and a further one a no. With unsaved text in the file, that
  // single yes must not exclude it.
  confirm.mockReturnValueOnce(true);
  openMenu(rowTitled('*a.js')).choose('Exclude Parent Folder');
  expect(project.uiSourceCodes()).toContain(uiSourceCode);
  uiSourceCode!.resetWorkingCopy();
  confirm.mockReturnValue(true);
  openMenu(rowTitled('a.js')).choose('Exclude Parent Folder');
  openMenu(rowTitled('c.js')).choose('Delete File');
  // "library" begins with "lib" but is another folder, so excluding lib leaves it.
  await expect.poll(visibleRows).toEqual(['site', ' library', '  b.js']);
  // Excluding only takes lib/a.js out of the workspace and leaves it on the disk, while deleting
  // removes c.js from both.
  expect([...folder.files.keys()]).toEqual(['lib/a.js', 'library/b.js']);
});
