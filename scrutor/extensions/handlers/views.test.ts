import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { showSources } from '../../sources/testing.ts';
import { pageHasGone } from '../messages.ts';
import type { ExtensionService } from '../server/extension-service.ts';
import { origins, RawPage, startService } from '../testing.ts';

let backend: TestBackend;
let service: ExtensionService;
let page: RawPage;

beforeEach(() => {
  ({ backend, service } = startService());
  page = new RawPage(service);
});

/** A page that loads, for extensions of the tests' own origin. */
const plainPage = 'scrutor/shortcuts.html';

const find = <Found extends HTMLElement>(selector: string) => document.querySelector<Found>(selector)!;
const paneBody = () => find('.extension-sidebar-pane > .sidebar-pane-body');

async function showPanel(path?: string): Promise<void> {
  expect(await page.status('createPanel', { id: 'panel', title: 'Mine', page: path })).toEqual(['OK']);
  await page.send('showPanel', { id: 'panel' });
}

/** Waits until the view has been announced as shown so many times. */
function shown(id: string, times: number): Promise<void> {
  return expect.poll(() => page.notified(`viewShown-${id}`)).toHaveLength(times);
}

async function showPane(): Promise<void> {
  expect(await page.status('createSidebarPane', { panel: 'sources', id: 'pane', title: 'Mine' })).toEqual([
    'OK',
  ]);
  showSources();
  togglePane();
}

function togglePane(): void {
  [...document.querySelectorAll<HTMLElement>('.sidebar-pane-title')].at(-1)!.click();
}

test('no page takes over a tab, or touches what another origin has made', async () => {
  await showPanel();
  await showPane();
  await page.send('createStatusBarButton', { panel: 'panel', id: 'button', tooltip: 'Mine' });
  const other = new RawPage(service, origins[1]);
  await other.send('createPanel', { id: 'own', title: 'Own' });
  Velsor.panels.delete('sources');
  for (const [command, fields, status] of [
    ['createPanel', { id: 'sources', title: '' }, ['E_EXISTS', 'sources']],
    ['createPanel', { id: 'button', title: '' }, ['E_EXISTS', 'button']],
    ['createStatusBarButton', { panel: 'panel', id: 'new' }, ['E_NOTFOUND', 'panel']],
    ['createStatusBarButton', { panel: 'own', id: 'button' }, ['E_EXISTS', 'button']],
    ['createSidebarPane', { panel: 'sources', id: 'pane', title: '' }, ['E_EXISTS', 'pane']],
    ['updateButton', { id: 'button', tooltip: 'Theirs' }, ['E_NOTFOUND', 'button']],
    ['updateButton', { id: 'own' }, ['E_NOTFOUND', 'own']],
    ['setSidebarPage', { id: 'pane', page: 'a' }, ['E_NOTFOUND', 'pane']],
    ['createSidebarPane', { panel: 'none', id: 'new', title: '' }, ['E_NOTFOUND', 'none']],
    ['createSidebarPane', { panel: 'other', id: 'new', title: '' }, ['E_NOTSUPPORTED']],
  ] as const)
    expect(await other.status(command, fields), command).toEqual(status);

  const secondPage = new RawPage(service);
  expect(await secondPage.status('updateButton', { id: 'button' })).toEqual(['OK']);
  expect(find('button.extension').title).toBe('Mine');
});

test('a panel does not take the place of its namesake, which the user works in', async () => {
  await showPanel();
  await page.ask('createPanel', { id: 'second', title: 'Mine' });
  expect(Velsor.scrutorView.currentPanel()!.name).toBe('panel');
});

test('what a page has made is kept no longer than the page', async () => {
  await showPanel();
  await showPane();
  await page.send('createStatusBarButton', { panel: 'panel', id: 'button' });
  const next = new RawPage(service);
  page.post(pageHasGone);
  for (const [command, id] of [
    ['updateButton', 'button'],
    ['setSidebarHeight', 'pane'],
  ]) {
    await expect.poll(() => next.status(command, { id, height: '1px' })).toEqual(['E_NOTFOUND', id]);
  }
  // A frame that stayed in the document would go on running its page.
  expect(document.querySelector('.extension-panel, .extension-sidebar-pane')).toBeNull();
});

test('a button keeps what an update leaves out, also the focus, and its icon lies within the origin', async () => {
  await showPanel();
  expect(find('.extension-panel .panel-status-bar').checkVisibility()).toBe(false);
  await page.send('createStatusBarButton', { panel: 'panel', id: 'button', tooltip: 'Go', disabled: true });
  const button = find<HTMLButtonElement>('button.extension');
  for (const [icon, path] of [
    ['a/./b/../c', '/a/c'],
    ['../../x', '/x'],
    ['//p//q/', '/p/q'],
    ['../a?of=http://shop.test/../b/#/c/', '/a?of=http://shop.test/../b/#/c/'],
    ['#//d', '/#//d'],
    ['a"),url("http:evil', '/a\\"),url(\\"http:evil'],
    ['', '/a\\"),url(\\"http:evil'],
  ]) {
    await page.ask('updateButton', { id: 'button', icon, disabled: false });
    expect(button.style.backgroundImage).toBe(`url("${origins[0]}${path}")`);
  }
  expect([button.title, button.checkVisibility()]).toEqual(['Go', true]);
  await page.send('subscribe', { type: 'buttonClicked-button' });
  button.click();
  expect(await page.notified('buttonClicked-button')).toEqual([[]]);
  // While the extension works, say: then the same key is to press it again.
  button.focus();
  await page.ask('updateButton', { id: 'button', disabled: true });
  await expect.poll(() => document.activeElement).toBe(document.body);
  await page.ask('updateButton', { id: 'button', disabled: false });
  expect(document.activeElement).toBe(button);
});

test('a panel keeps its page while hidden, and names its frame also after an earlier one has gone', async () => {
  page = new RawPage(service, location.origin);
  const earlier = document.createElement('iframe');
  document.body.prepend(earlier);
  for (const type of ['viewShown-panel', 'viewHidden-panel']) await page.send('subscribe', { type });
  await showPanel(plainPage);
  await shown('panel', 1);
  const { contentWindow } = find<HTMLIFrameElement>('.extension-panel iframe');
  Velsor.scrutorView.showPanel('other');
  expect(find('.extension-panel').checkVisibility()).toBe(false);
  earlier.remove();
  Velsor.scrutorView.showPanel('panel');
  expect(await page.notified('viewShown-panel')).toEqual([[1], [0]]);
  expect(await page.notified('viewHidden-panel')).toEqual([[]]);
  const late = new RawPage(service, location.origin);
  await late.send('subscribe', { type: 'viewShown-panel' });
  expect(await late.notified('viewShown-panel')).toEqual([[0]]);
  expect(window.frames[0] === contentWindow).toBe(true);
});

test('a panel’s find bar leaves the searching to the extension', async () => {
  await showPanel();
  await page.send('subscribe', { type: 'panelSearch-panel' });
  const bar = Velsor.scrutorView.currentPanel()!.searchableView()!;
  bar.showSearchField();
  document.execCommand('insertText', false, 'walnut');
  bar.handleFindNextShortcut();
  bar.handleFindPreviousShortcut();
  bar.closeSearch();
  expect(await page.notified('panelSearch-panel')).toEqual([
    ['performSearch', 'walnut'],
    ['nextSearchResult', undefined],
    ['previousSearchResult', undefined],
    ['cancelSearch', undefined],
  ]);
});

test('a key is taken only as a key, and only from the origin whose page has the focus', async () => {
  await showPanel();
  const heard = vi.fn();
  for (const type of ['keydown', 'keypress', 'copy']) document.addEventListener(type, heard);
  const key = { eventType: 'keydown', keyIdentifier: 'U+004A', ctrlKey: true };
  await page.send('forwardKeyboardEvent', key);
  find('.extension-panel iframe').focus();
  await new RawPage(service, origins[1]).send('forwardKeyboardEvent', key);
  await page.send('forwardKeyboardEvent', { ...key, eventType: 'copy' });
  await page.send('forwardKeyboardEvent', { ...key, ctrlKey: false, shiftKey: true });
  expect(heard).not.toHaveBeenCalled();

  await page.send('forwardKeyboardEvent', key);
  await page.send('forwardKeyboardEvent', { eventType: 'keypress', keyIdentifier: 'U+001B' });
  expect(heard.mock.calls.map(([{ type, key, ctrlKey }]) => [type, key, ctrlKey])).toEqual([
    ['keydown', 'j', true],
    ['keypress', 'Escape', false],
  ]);
});

test('a pane shows a value or a page, and keeps its height', async () => {
  page = new RawPage(service, location.origin);
  await showPane();
  for (const type of ['viewShown-pane', 'viewHidden-pane']) await page.send('subscribe', { type });
  const show = (rootTitle?: string) =>
    page.status('setSidebarContent', { id: 'pane', expression: { price: 12 }, rootTitle });
  expect(await show()).toEqual(['OK']);
  expect(paneBody().textContent).toBe('price: 12');
  expect(find('.extension-value .header').checkVisibility()).toBe(false);
  await page.send('setSidebarPage', { id: 'pane', page: plainPage });
  await shown('pane', 2);
  expect([paneBody().textContent, find('.extension-sidebar-pane iframe').offsetHeight]).toEqual(['', 150]);

  await page.ask('setSidebarHeight', { id: 'pane', height: '300px' });
  await show('Bag');
  expect(find('.extension-value .header:not(.hidden)').textContent).toBe('Bag');
  expect(paneBody().querySelector('iframe')).toBeNull();
  await page.send('setSidebarPage', { id: 'pane', page: plainPage });
  await shown('pane', 4);
  expect(paneBody().offsetHeight).toBe(300);
  togglePane();
  expect(paneBody().checkVisibility()).toBe(false);
  expect(await page.notified('viewShown-pane')).toEqual([[undefined], [0], [undefined], [0]]);
  expect(await page.notified('viewHidden-pane')).toHaveLength(4);
});

test.for([
  ['a', '"a"'],
  [7, '7'],
  [false, 'false'],
  [null, 'null'],
  [{}, 'No Properties'],
])('a pane shows %j as %s', async ([expression, text]) => {
  await showPane();
  expect(await page.status('setSidebarContent', { id: 'pane', expression })).toEqual(['OK']);
  expect(paneBody().textContent).toBe(text);
});

test('a pane shows what an expression gives, unless that fails, comes too late or has no end', async () => {
  await showPane();
  async function evaluate(reply: object | string, meanwhile?: () => Promise<void>) {
    const answer = page.status('setSidebarContent', { id: 'pane', expression: '$0', evaluateOnPage: true });
    await (meanwhile?.() ?? page.settle());
    backend.answer('Runtime.evaluate', reply);
    return answer;
  }
  const result = { type: 'object', objectId: 'bag' };
  expect(await evaluate({ result })).toEqual(['OK']);
  expect(backend.sent('Runtime.getProperties')[0].params).toMatchObject({ objectId: 'bag' });
  expect(await evaluate('No')).toEqual(['E_FAILED', 'No']);
  const setValue = () => page.send('setSidebarContent', { id: 'pane', expression: {}, rootTitle: 'Newer' });
  expect(await evaluate({ result }, setValue)).toEqual(['E_FAILED', 'operation cancelled']);
  expect(paneBody().textContent).toContain('Newer');
  const setPage = () => page.send('setSidebarPage', { id: 'pane' });
  expect(await evaluate({ result }, setPage)).toEqual(['E_FAILED', 'operation cancelled']);

  const loop: Record<string, object> = {};
  Object.assign(loop, { left: loop, right: loop });
  expect((await page.ask('setSidebarContent', { id: 'pane', expression: loop })).code).toBe('E_BADARG');
  // A port cannot be sent back with the refusal. The page is served on all the same.
  const { port1 } = new MessageChannel();
  loop.port = port1;
  page.post({ command: 'setSidebarContent', requestId: 1000, id: 'pane', expression: loop }, [port1]);
  await page.settle();
  expect(page.heard.at(-1)).toMatchObject({ requestId: 1000, result: { code: 'E_BADARG' } });
  expect(paneBody().querySelector('iframe')).not.toBeNull();
});
