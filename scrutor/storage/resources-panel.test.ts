/*
 * Drives the whole Resources panel against a simulated backend: a test reports protocol events,
 * answers commands, and then reads rows, views and focus as a user would meet them. `TestPanel`
 * supplies the panel and its backend, and a row is named by the path of labels that leads to it.
 * Much of this is about what survives a new load of the page, where the order of reports matters:
 * navigation takes rows away, and the load event brings the choice back. The last test sends
 * damaged replies through each storage category.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Piece } from '../foundation/piece.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { Velsor } from '../foundation/velsor.ts';
import { nextFrame } from '../grids/table/testing.ts';
import { mutationsOf } from '../network/testing.ts';
import { isRecord } from '../protocol/foreign.ts';
import { ResourceView } from '../source-view/content/resource-view.ts';
import { installFocusTracking } from '../ui/input/focus.ts';
import { ResourcesPanelDescriptor } from './resources-panel-descriptor.ts';
import { framePayload, origin, TestPanel } from './testing.ts';
import { lastSelectedItemSetting } from './tree/base-storage-tree-element.ts';
import type { FrameTreeElement } from './tree/frame-tree-element.ts';

// The last test replaces methods of shared objects, which would otherwise stay replaced for
// whatever runs next.
afterEach(() => vi.restoreAllMocks());

const file = (name: string, type: string, mimeType = '') => ({ url: `${origin}/${name}`, type, mimeType });
/**
 * The main frame has no name in these payloads, so its label begins with the blank that stands
 * before the bracket.
 */
const main = ['Frames', ' (main)'];
const page = {
  frame: framePayload('main'),
  childFrames: ['b', 'a'].map(name => ({ frame: framePayload(name, { name }) })),
  resources: [
    file('z.js', 'Script'),
    file('B.png', 'Image'),
    file('a.png', 'Image'),
    file('film', 'Media', 'video/mp4'),
  ],
};

/**
 * One complete request of the main frame, from sending to finish. The name serves as request id
 * too, and the status decides whether the file is a redirect.
 */
function load({ backend }: TestPanel, name: string, status: number): void {
  const [requestId, url] = [name, `${origin}/${name}`];
  backend.report('Network.requestWillBeSent', { requestId, frameId: 'main', request: { url } });
  backend.report('Network.responseReceived', { requestId, type: 'Script', response: { url, status } });
  backend.report('Network.loadingFinished', { requestId });
}

test('a frame lists its frames, its folders and its document, and no redirects', () => {
  const shown = new TestPanel(page);
  for (const status of [301, 302, 303, 307, 308]) load(shown, `moved-${status}.js`, status);
  // Also a status in the 300s, but no redirect, so it must be listed.
  load(shown, 'kept.js', 304);
  // Child frames come first, then the folders, then the document of the frame itself.
  expect(shown.namesBelow(...main)).toEqual(['a (a)', 'b (b)', 'Images', 'Other', 'Scripts', 'main']);
  // Upper and lower case do not matter for the order: by character codes B.png would come first.
  expect(shown.namesBelow(...main, 'Images')).toEqual(['a.png', 'B.png']);
  expect(shown.namesBelow(...main, 'Scripts')).toEqual(['kept.js', 'z.js']);

  // A navigation with a new name relabels the row of frame a, while b goes with its detachment.
  // Hence one frame is left before the folders.
  shown.backend.report('Page.frameNavigated', { frame: framePayload('a', { name: 'x', loaderId: '2' }) });
  shown.backend.report('Page.frameDetached', { frameId: 'b' });
  expect(shown.namesBelow(...main).slice(0, 2)).toEqual(['x (a)', 'Images']);
  shown.choose(...main, 'Other', 'film');
  expect(shown.viewText).toBe('No preview for this kind of file.');
});

test('a frame finds its own listed files by address, and a view of one leads to its row', () => {
  const shown = new TestPanel(page);
  // Looks the row up at each call, so that it also works on a row which a navigation has put in
  // place of the old one.
  const find = (name: string) => (shown.row(...main) as FrameTreeElement).resourceByURL(`${origin}/${name}`);
  load(shown, 'moved.js', 302);
  load(shown, 'z.js', 304);
  // The redirect is not found, and neither is the document of child frame a, which is not the main
  // frame's own. For z.js, which the page's payload had listed already, the later request counts,
  // hence 304.
  expect([find('moved.js'), find('a'), find('z.js')?.request?.statusCode]).toEqual([
    undefined,
    undefined,
    304,
  ]);

  // This view was made outside the tree, so the panel has to find the row from the file alone.
  // Taking the view away again must leave that row selected.
  shown.panel.showView(new ResourceView(find('B.png')!));
  shown.panel.showView(undefined);
  expect(shown.row(...main, 'Images', 'B.png').selected).toBe(true);
  // A new loader id stands for a new document, whose frame starts without the old files.
  shown.backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId: '2' }) });
  expect(find('z.js')).toBeUndefined();
});

test('a new page empties the storages, and its load brings the chosen row back', () => {
  const shown = new TestPanel(page);
  const { backend } = shown;
  backend.report('Database.addDatabase', { database: { id: '1', name: 'old' } });
  shown.choose('Local Storage', origin);
  // The child frames have the page's origin, and nobody says that they have gone.
  backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId: '2' }) });
  // The database goes. The origin stays because the child frames still have it, and so does the
  // cookie host.
  expect(['Web SQL', 'Local Storage', 'Cookies'].map(name => shown.namesBelow(name))).toEqual([
    [],
    [origin],
    ['h'],
  ]);
  expect(shown.button('Refresh')).toBeNull();

  // The choice returns with the load event, not with the navigation before it.
  backend.report('Page.loadEventFired', { timestamp: 1 });
  expect(shown.row('Local Storage', origin).selected).toBe(true);
});

test('what a page opens only after its load is chosen again, also in place of the document that stood in', () => {
  const shown = new TestPanel({ frame: framePayload('main') });
  Velsor.inspectedPageURL = `${origin}/main`;
  const document = [...main, 'main'];
  shown.choose(...document);
  const { backend } = shown;
  // Attaches a frame with an origin of its own and opens a database, as a script could do after
  // the load. Called once before the first choice and again after each new load.
  const openLate = () => {
    const url = 'http://late/';
    const frame = framePayload('a', { parentId: 'main', url, securityOrigin: 'http://late' });
    backend.report('Page.frameAttached', { frameId: 'a', parentFrameId: 'main' });
    backend.report('Page.frameNavigated', { frame });
    backend.report('Database.addDatabase', { database: { id: '1', domain: 'late', name: 'db' } });
  };
  openLate();
  for (const path of [
    ['Web SQL', 'db'],
    ['Local Storage', 'http://late'],
  ]) {
    shown.choose(...path);
    // Takes the late origin away before the page loads anew, so that its row cannot simply
    // survive.
    backend.report('Page.frameDetached', { frameId: 'a' });
    // Named after the category, so that the two passes count as two different loads.
    const [requestId, loaderId] = [path[0], path[0]];
    const request = { requestId, loaderId, frameId: 'main', type: 'Document' };
    backend.report('Network.requestWillBeSent', { ...request, request: { url: `${origin}/main` } });
    backend.report('Network.responseReceived', { ...request, response: { status: 200 } });
    backend.report('Network.loadingFinished', { requestId });
    backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId }) });
    backend.report('Page.loadEventFired', { timestamp: 1 });
    // The chosen row does not exist yet, so the document stands in for it. That must not overwrite
    // what is remembered, or the last step of the pass would find nothing to restore.
    expect(shown.row(...document).selected).toBe(true);
    openLate();
    expect(shown.row(...path).selected).toBe(true);
  }
});

test('after a load of the page the keys go on where they were, but never from a text into a table', async () => {
  installFocusTracking();
  const shown = new TestPanel(page);
  const { backend } = shown;
  const focusIn = (selector: string) => shown.panel.element.querySelector<HTMLElement>(selector)!.focus();
  const focused = () => document.activeElement!.className.split(' ')[0];
  // Hides the helper of the same name above. The keys are typed between navigation and load event,
  // the time in which the old rows are gone and the choice is not back yet.
  const load = async (keys: string) => {
    backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId: keys }) });
    if (keys) await userEvent.keyboard(keys);
    backend.report('Database.addDatabase', { database: { id: '1', name: 'db' } });
    backend.report('Page.loadEventFired', { timestamp: 1 });
    // More than one request for items can be waiting, and the grid gets its rows only from the
    // answers.
    while (shown.asked('DOMStorage.getDOMStorageItems').length)
      backend.answer('DOMStorage.getDOMStorageItems', { entries: [['a', '1']] });
    await nextFrame();
  };
  // Brings the database into being before anything is chosen.
  await load('');
  shown.choose('Local Storage', origin);
  await load('');
  focusIn('.data-grid');
  await load('');
  expect(focused()).toBe('data-grid');

  // Enter opens a cell for editing, and the load interrupts the typing. If the focus then went to
  // the new grid, the Backspace that was meant for the text would delete an item. So the focus
  // must rest on the body and no removal be sent.
  await userEvent.keyboard('{Enter}half');
  await load('-typed');
  await userEvent.keyboard('{Backspace}');
  expect([document.activeElement, shown.asked('DOMStorage.removeDOMStorageItem')]).toEqual([
    document.body,
    [],
  ]);

  shown.choose('Web SQL', 'db');
  focusIn('.database-query-prompt');
  await userEvent.keyboard('SEL');
  await load('ECT');
  // The prompt keeps "SEL" from before the load and also takes "ECT", typed while the page was
  // loading.
  expect([focused(), shown.viewText]).toEqual(['database-query-prompt', 'SELECT']);
});

test('a frame that loads anew gives back what the user was at, and stops no keys', async () => {
  installFocusTracking();
  // The host sets address and origin together, so a test can load the frame anew in the same
  // origin or move it to another.
  const inFrame = (name: string, loaderId: string) => ({
    frame: framePayload('a', {
      name: 'a',
      loaderId,
      url: `http://${name}/a`,
      securityOrigin: `http://${name}`,
    }),
  });
  const shown = new TestPanel({ frame: framePayload('main'), childFrames: [inFrame('w', '1')] });
  const { backend } = shown;
  const selected = () => shown.row('Frames').treeOutline!.selectedTreeElement;
  const answerItems = async () => {
    backend.answer('DOMStorage.getDOMStorageItems', { entries: [['k', 'v']] });
    await nextFrame();
  };

  const framedFile = [...main, 'a (a)', 'a'];
  shown.choose(...framedFile);
  // The same document reported once more. The row found now under the path must be the selected
  // one, even if it is a new object.
  backend.report('Page.frameNavigated', inFrame('w', '1'));
  expect(selected()).toBe(shown.row(...framedFile));

  shown.choose('Local Storage', 'http://w');
  await answerItems();
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{ArrowUp}');
  // A new document in the same origin: the storage row must be selected again, and the focus
  // return to the grid once the items have been answered.
  backend.report('Page.frameNavigated', inFrame('w', '2'));
  expect(selected()).toBe(shown.row('Local Storage', 'http://w'));
  await answerItems();
  expect(document.activeElement!.className).toContain('data-grid');

  await userEvent.keyboard('{Enter}half');
  backend.report('Page.frameNavigated', inFrame('elsewhere', '3'));
  // The origin w has gone with the navigation, so its row cannot come back and the selection falls
  // to the category above it.
  expect(selected()).toBe(shown.row('Local Storage'));
  const heard = vi.fn();
  // Listens on the document, where a key press arrives only if no handler further down has stopped
  // it. `once` takes the listener away after the first key.
  document.addEventListener('keydown', heard, { once: true });
  await userEvent.keyboard('{ArrowDown}');
  expect(heard).toHaveBeenCalled();
});

test('only a choice of the user is remembered, and found behind any name', () => {
  // Half of a surrogate pair, which `encodeURIComponent` refuses with an exception. A remembered
  // item made from a frame's name has to cope with it.
  const halfPair = { frame: framePayload('main', { name: '\ud83d' }) };
  const shown = new TestPanel(halfPair, 'cookies://h');
  expect(shown.row('Cookies', 'h').selected).toBe(true);
  // Shown by the program and not chosen by the user, so the setting must keep the cookie row.
  shown.panel.showResource(Velsor.resourceTreeModel.mainFrame!.mainResource!);
  expect(lastSelectedItemSetting().get()).toBe('cookies://h');
  shown.choose('Frames', '\ud83d (main)');
  // A second panel starts from what the first has remembered, and must find the frame behind the
  // odd name.
  expect(new TestPanel(halfPair, lastSelectedItemSetting().get()).viewText).toBe('\ud83d (main)');
});

test('without a choice the document is selected, but only once the frames are open', () => {
  const shown = new TestPanel(page);
  // Nothing is selected while the frames are closed. The load event below comes after the
  // expansion, and only then is the document expected.
  expect(shown.row('Frames').treeOutline!.selectedTreeElement).toBeUndefined();
  shown.row('Frames').expand();
  shown.backend.report('Page.loadEventFired', { timestamp: 1 });
  expect(shown.row(...main, 'main').selected).toBe(true);
});

test('a link to anything but a file of the page builds no panel', () => {
  // Makes moved.js known to the page as a redirect, so that the two links fail for different
  // reasons: one file is unknown, the other has nothing to show.
  load(new TestPanel(page), 'moved.js', 302);
  // Stands for the making of the panel. That it is not called shows that the decision falls before
  // anything is built.
  const create = vi.fn();
  for (const name of ['unknown', 'moved.js']) {
    const link = Object.assign(document.createElement('a'), { href: `${origin}/${name}` });
    expect(new ResourcesPanelDescriptor(Piece.of(create)).showAnchorLocation(link)).toBe(false);
  }
  expect(create).not.toHaveBeenCalled();
});

test('a bubble counts what the console says about a file, until it is cleared', () => {
  const shown = new TestPanel(page);
  const bubble = () => shown.row(...main, 'Scripts', 'z.js').listItemElement!.querySelector('.bubble');
  for (const level of ['warning', 'error', 'warning']) {
    shown.backend.report('Console.messageAdded', { message: { level, text: level, url: `${origin}/z.js` } });
  }
  // Three messages are counted, but the two warnings give their class just once.
  expect([bubble()?.textContent, bubble()?.className]).toEqual(['3', 'bubble warning error']);
  Velsor.console.clearMessages();
  expect(bubble()).toBeNull();
});

test('the frame under the pointer is lit in the page', () => {
  const shown = new TestPanel(page);
  shown.row(...main).reveal();
  // The second move over the same frame sends no new highlight, and of the two rows without a
  // frame only the first has something to hide. That makes one command of either kind.
  for (const path of [main, main, ['Cookies'], ['Web SQL']]) {
    shown.row(...path).listItemElement!.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  }
  expect(shown.asked('DOM.highlightFrame')).toMatchObject([{ frameId: 'main', contentColor: { r: 111 } }]);
  expect(shown.asked('DOM.hideHighlight')).toHaveLength(1);

  shown.row(...main).listItemElement!.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  // Detached while the frame is lit again: the light must not stay on in the page, so a second
  // hide follows.
  shown.panel.detach();
  expect(shown.asked('DOM.hideHighlight')).toHaveLength(2);
});

test('pictures are fetched for the rows in view only', async () => {
  const resources = Array.from({ length: 300 }, (_, index) => file(`${index}.png`, 'Image'));
  const shown = new TestPanel({ frame: framePayload('main'), resources });
  const fetched = () => shown.asked('Page.getResourceContent').length;
  shown.row(...main, 'Images').reveal();
  // Two frames give a premature request time to show up before the count is taken as 0.
  await nextFrame();
  await nextFrame();
  expect(fetched()).toBe(0);
  shown.row(...main, 'Images').expand();
  // The requests follow the drawing of the rows, hence the wait. Between 21 and 29 of the 300
  // pictures may be fetched at this point.
  await expect.poll(fetched).toBeGreaterThan(20);
  expect(fetched()).toBeLessThan(30);
});

const keyPath = { type: 'array', array: ['a'] };
const entry = { url: 'u', name: 'n', isDirectory: false, mimeType: 'm', resourceType: 'Script' };
const value = { type: 'object', objectId: '1', description: 'Object' };
const objectStores = [{ name: 's', keyPath, indexes: [{ name: 'i', keyPath }] }];
/**
 * Well-formed replies by command. In a run one of them is replaced by a damaged variant while the
 * others keep the panel going, so that the rows behind the damaged reply can be reached.
 */
const soundReplies: Record<string, object> = {
  'Database.getDatabaseTableNames': { tableNames: ['t'] },
  'Database.executeSQL': { columnNames: ['c'], values: [1] },
  'DOMStorage.getDOMStorageItems': { entries: [['k', 'v']] },
  'Page.getCookies': { cookies: [{ name: 'n', value: 'v', domain: 'h', path: '/', size: 2, expires: 1 }] },
  'IndexedDB.requestDatabaseNames': { databaseNames: ['d'] },
  'IndexedDB.requestDatabase': { databaseWithObjectStores: { version: '1', objectStores } },
  'IndexedDB.requestData': { objectStoreDataEntries: [{ key: value, value }] },
  'ApplicationCache.getFramesWithManifests': { frameIds: [{ frameId: 'main', manifestURL: 'm', status: 1 }] },
  'ApplicationCache.getApplicationCacheForFrame': {
    applicationCache: { manifestURL: 'm', resources: [{ url: 'u', type: 't', size: 1 }] },
  },
  'FileSystem.requestFileSystemRoot': { errorCode: 0, root: entry },
  'FileSystem.requestDirectoryContent': { errorCode: 0, entries: [entry] },
  'FileSystem.requestMetadata': { errorCode: 0, metadata: { size: 1, modificationTime: 1 } },
};

/**
 * By the part of a command's name before the dot: `Page.getCookies` leads to the row "Cookies".
 */
const categoryOfDomain: Record<string, string> = {
  Database: 'Web SQL',
  DOMStorage: 'Local Storage',
  Page: 'Cookies',
  IndexedDB: 'IndexedDB',
  ApplicationCache: 'Application Cache',
  FileSystem: 'FileSystem',
};

// What a reply's reader throws is reported, and fails the run.
test.for(Object.keys(soundReplies))('whatever %s is answered with, every row can be selected', method => {
  // Switched on so that the FileSystem category can be tested with the rest.
  vi.spyOn(experimentsSettings.fileSystemInspection, 'isEnabled').mockReturnValue(true);
  // Damaged replies may be logged, as the IndexedDB model does, and that is not what is tested
  // here.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const result of mutationsOf(soundReplies[method])) {
    if (!isRecord(result)) continue;
    const shown = new TestPanel();
    const { backend } = shown;
    const replies = { ...soundReplies, [method]: result };
    const answered: string[] = [];
    const answerAll = () => {
      // Takes the first waiting command that has a reply here and then starts over, since an
      // answer can cause further commands. It ends when none is left that can be answered.
      const next = backend.commands.find(command => command.method in replies)?.method;
      if (!next) return;
      backend.answer(next, replies[next]);
      answered.push(next);
      answerAll();
    };
    backend.report('Database.addDatabase', { database: { id: '1', name: 'd' } });
    answerAll();
    const category = shown.row(categoryOfDomain[method.split('.')[0]]);
    // The next row is looked up after the current one has been opened, selected and answered. So
    // rows that arrive through those answers are visited too, and the walk stays within the
    // category.
    for (let row = category.children.at(0); row; row = row.traverseNextTreeElement(false, category)) {
      row.expand();
      row.select(true, true);
      answerAll();
    }
    // Without this a pass could succeed although the damaged reply was never asked for.
    expect(answered).toContain(method);
  }
});
