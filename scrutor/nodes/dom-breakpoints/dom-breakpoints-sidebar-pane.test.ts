/*
 * Plays both user and backend to the pane: menu choices, clicks and reports go in; rows, the
 * stored setting and sent commands are checked. Each test gets a new backend, page and pane, and
 * some start again with other stored breakpoints. Commands wait until a test answers them, oldest
 * of a name first, so the order of answers matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startDOMModel, TestPage } from '../../dom/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ContextSubMenuItem } from '../../ui/menu/context-menu.ts';
import { loadPage, navigate } from '../../workspace/testing.ts';
import { DOMBreakpointsSidebarPane } from './dom-breakpoints-sidebar-pane.ts';

const url = 'http://shop.test/';
/**
 * Pairs of child index and node name from the root down: UL is child 0 of BODY, which is child 1
 * of HTML.
 */
const ulPath = '0,HTML,1,BODY,0,UL';
const elsewhere = { url: 'http://other.test/', path: '0,HTML', type: 'node-removed', enabled: true };
const onList = { url, path: ulPath, type: 'subtree-modified', enabled: false };

let backend: TestBackend;
let page: TestPage;
let pane: DOMBreakpointsSidebarPane;

/**
 * The setting must be filled before the pane is made, which reads it then. The page is loaded
 * first too, so the constructor finds a document and asks for the stored paths at once.
 */
function start(stored = [elsewhere]): void {
  settings.domBreakpoints.set(stored);
  backend = startDOMModel();
  loadPage(backend, `${url}#top`);
  page = new TestPage(backend, '<ul><li><b></b></li></ul><p></p>');
  page.load();
  pane = new DOMBreakpointsSidebarPane();
}
// Vitest passes the hook a context, which would become `stored` if `start` were given directly.
beforeEach(() => start());

function choose(selector: string, label: string): void {
  // The menu is built anew for each choice, since a toggle holds the entry found at that time:
  // choosing a label twice sets and then removes.
  const handlers = new Map<string, () => void>();
  const menu = { appendSubMenuItem: () => ({ appendCheckboxItem: handlers.set.bind(handlers) }) };
  pane.populateNodeContextMenu(page.node(selector), menu as unknown as ContextSubMenuItem);
  handlers.get(label)!();
}

const rows = () => [...pane.bodyElement.querySelectorAll('li')].map(row => row.textContent);
const stored = () => settings.domBreakpoints.get();

test('breakpoints are listed by type, stored behind those of other pages, and told to the backend while enabled', () => {
  choose('p', 'Attribute modified');
  choose('ul', 'Subtree modified');
  choose('b', 'Node removed');
  choose('p', 'Subtree modified');
  // Types descend by name, from `subtree-modified` to `attribute-modified`; within one type the
  // order of setting holds, so ul precedes p.
  expect(rows()).toEqual(['ulSubtree modified', 'pSubtree modified', 'bNode removed', 'pAttribute modified']);
  document.body.append(pane.bodyElement);
  pane.bodyElement.querySelector('input')!.click();
  pane.bodyElement.remove();
  // The setting keeps the order of setting: the other page's at 0, p's attribute at 1, then ul's,
  // disabled by the click.
  expect([stored().length, stored()[0], stored()[2]]).toEqual([5, elsewhere, onList]);
  choose('ul', 'Subtree modified');
  expect(backend.sent('DOMDebugger.setDOMBreakpoint')).toHaveLength(4);
  // The click has already withdrawn ul's breakpoint, so removing its disabled entry sends no
  // second command.
  expect(backend.sent('DOMDebugger.removeDOMBreakpoint')).toHaveLength(1);
});

test('a breakpoint that the backend keeps although the user has removed it is told of', () => {
  Velsor.showErrorMessage = vi.fn();
  for (let time = 0; time < 2; time++) choose('p', 'Subtree modified');
  backend.answer('DOMDebugger.removeDOMBreakpoint', 'Busy');
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
    'The breakpoint could not be changed: Busy',
  );
});

test('a removal takes the breakpoints of all descendants, and writes nothing when there were none', () => {
  choose('b', 'Node removed');
  const write = vi.spyOn(settings.domBreakpoints, 'set');
  page.remove('p');
  expect(write).not.toHaveBeenCalled();
  page.remove('ul');
  // The breakpoint sat on b, which the model no longer knows once ul is gone.
  expect([rows(), stored()]).toEqual([[], [elsewhere]]);
  write.mockRestore();
});

test('a save keeps what is stored until its node has been found', () => {
  const lost = { ...onList, path: '9,GONE' };
  start([onList, { ...onList, type: 'node-removed' }, lost]);
  choose('p', 'Node removed');
  choose('p', 'Node removed');
  expect(stored()).toHaveLength(3);

  // Three stored breakpoints but two lookups, as two of them share ul's path.
  expect(backend.sent('DOM.pushNodeByPathToFrontend')).toHaveLength(2);
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('ul') });
  choose('ul', 'Node removed');
  expect(stored()).toEqual([lost, onList]);
  // A failed lookup leaves the breakpoint unresolved and stored, so the report below makes the
  // pane ask again.
  backend.answer('DOM.pushNodeByPathToFrontend', 'No');
  choose('ul', 'Subtree modified');
  expect(stored()).toEqual([lost]);
  backend.report('Page.domContentEventFired', { timestamp: 1 });
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('p') });
  expect(rows()).toEqual(['pSubtree modified']);
});

test.each([
  ['a navigation', () => navigate(backend, url)],
  ['a new document alone', () => {}],
])('%s empties the list and leaves the setting; the restore brings each breakpoint once', (_name, leave) => {
  start([onList]);
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('ul') });
  leave();
  backend.report('DOM.documentUpdated');
  expect([rows(), stored()]).toEqual([[], [onList]]);

  page = new TestPage(backend, '<title></title><ul></ul>');
  page.load();
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: page.id('ul') });
  expect(rows()).toEqual(['ulSubtree modified']);
});

test.each([
  ['not asked for where none is stored', [elsewhere], false],
  ['asked for where one is', [onList], true],
])('the document of a new page is %s', (_name, items, isNeeded) => {
  start(items);
  // Drops what start-up sent, so that the check below sees the new page's requests alone.
  backend.commands.length = 0;
  backend.report('DOM.documentUpdated');
  navigate(backend, url);
  expect(backend.sent('DOM.getDocument').length > 0).toBe(isNeeded);
});

test.each([
  [true, 'li', 'set on ul, because a new child was added to its descendant li.'],
  [true, 'ul', 'set on ul, because a new child was added to that node.'],
  [false, 'b', 'set on ul, because its descendant b was removed.'],
])('a pause with insertion %s at %s says why', (insertion, target, ending) => {
  // No breakpoint is set here: the sentence is made from the pause's data and the node that the
  // backend names.
  const said = vi.fn();
  const pause = { nodeId: page.id('ul'), type: 'subtree-modified', insertion, targetNode: { objectId: 'o' } };
  pane.createBreakpointHitStatusMessage(pause, element => said(element.textContent));
  backend.answer('DOM.requestNode', { nodeId: page.id(target) });
  expect(said).toHaveBeenCalledWith(`Paused on a "Subtree modified" breakpoint ${ending}`);
  expect(backend.sent('Runtime.releaseObject')).toHaveLength(1);
});

test('one breakpoint is marked at a time, in the panel that shows; a text that comes after the resume is dropped', () => {
  const [hidden, shown] = [false, true].map(isShowing => pane.createProxy({ isShowing: () => isShowing }));
  const expanded = vi.fn();
  hidden.setExpandCallback(expanded);
  // Searches the shown proxy's element, so a marked row is found only if the one shared body has
  // moved there.
  const hits = () => [...shown.element.querySelectorAll('.breakpoint-hit')].map(row => row.textContent);
  const pauseAt = (selector: string) => ({
    nodeId: page.id(selector),
    type: 'subtree-modified',
    targetNode: { objectId: 'o' },
  });
  for (const selector of ['ul', 'p']) {
    choose(selector, 'Subtree modified');
    pane.highlightBreakpoint(pauseAt(selector));
  }
  expect(hits()).toEqual(['pSubtree modified']);
  expect(expanded).toHaveBeenCalled();

  const said = vi.fn();
  pane.createBreakpointHitStatusMessage(pauseAt('p'), said);
  // Clearing makes the waiting callback stale, so the answer that follows still arrives but no
  // longer reaches `said`.
  pane.clearBreakpointHighlight();
  backend.answer('DOM.requestNode', { nodeId: page.id('b') });
  expect([hits(), said.mock.calls]).toEqual([[], []]);
});
