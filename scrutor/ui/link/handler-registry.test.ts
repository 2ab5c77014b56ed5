/*
 * Exercises the registry of link handlers through what users see of it: dispatched links, the list
 * of handlers and the context menu. Menu tests build a menu for a link node or for a made-up
 * content provider, then run an entry by its label. What happens is read from mocks of the host
 * and the file manager; the last two tests put in a real FileManager and watch the download link
 * instead. The setting and the mocks are shared, so they are reset before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { FileManager } from '../../host/files/file-manager.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { ContextMenu } from '../menu/context-menu.ts';
import { HandlerRegistry } from './handler-registry.ts';
import { HandlerSelector } from './handler-selector.ts';
import { linkifyURLAsNode } from './links.ts';

const setting = settings.createSetting('handler-registry-test', 'auto');
const save = vi.fn();
const close = vi.fn();
let registry: HandlerRegistry;

beforeEach(() => {
  // Calls must count from zero in each test, as several expect an exact number or list of them.
  vi.resetAllMocks();
  setting.set('auto');
  registry = new HandlerRegistry(setting);
  // Registered first, so it is the one that menus leave out of their "Open Using" entries.
  registry.registerHandler('auto', () => false);
  Velsor.fileManager = { save, close } as unknown as FileManager;
  Velsor.showErrorMessage = vi.fn();
});

function menuFor(target: object): { labels: string[]; choose(label: string): void } {
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  const handlers = new Map<string, (() => void) | undefined>();
  // Bound before it is replaced, so that the wrapper reaches the real method and not itself.
  // Separators do not pass through it and are missing from the labels.
  const appendItem = menu.appendItem.bind(menu);
  menu.appendItem = (label, handler) => {
    handlers.set(label, handler);
    return appendItem(label, handler);
  };
  registry.appendApplicableItems(new MouseEvent('contextmenu'), menu, target);
  return { labels: [...handlers.keys()], choose: label => handlers.get(label)!() };
}

/**
 * The callback runs at once, so a test can check the outcome right after choosing an entry.
 */
const provider = (url: string, type: ResourceType, content: string | null = '') => ({
  contentURL: () => url,
  contentType: () => type,
  requestContent: (callback: (content: string | null) => void) => callback(content),
});

test('a link goes to the active handler, which may decline or be gone', () => {
  const link = { url: 'http://a.test/' };
  // The returned address is a non-empty string, which counts as having dealt with the link.
  registry.registerHandler('taker', ({ url }) => url);
  expect(registry.dispatch(link)).toBe(false);
  registry.activeHandler = 'taker';
  expect(registry.dispatch(link)).toBe(true);
  registry.unregisterHandler('taker');
  expect(registry.dispatch(link)).toBe(false);
  // The name lives in the setting: neither unregistering the handler nor making a new registry
  // clears it.
  expect(new HandlerRegistry(setting).activeHandler).toBe('taker');
});

test('the list of handlers follows the registry and writes the choice', () => {
  const { element } = new HandlerSelector(registry);
  expect(element.disabled).toBe(true);
  registry.registerHandler('other', () => true);
  // A second registration replaces the function but keeps the name's place in the Map, so "auto"
  // stays first.
  registry.registerHandler('auto', () => true);
  expect([...element.options].map(({ text }) => text)).toEqual(['auto', 'other']);
  expect(element.disabled).toBe(false);
  element.value = 'other';
  // Setting the value from code fires no event, so the user's change is sent by hand.
  element.dispatchEvent(new Event('change'));
  expect(setting.get()).toBe('other');
});

test('menus offer what suits the target', () => {
  const both = ['Open Link in New Tab', 'Copy Link Address'];
  const inner = linkifyURLAsNode('http://inner.test/', '', '', true);
  const outer = linkifyURLAsNode('http://outer.test/');
  outer.append(inner);

  // Without an address nothing is offered, not even saving, although a script could be saved.
  expect(menuFor(provider('', resourceTypes.Script)).labels).toEqual([]);
  expect(menuFor(provider('http://a.test/i.png', resourceTypes.Image)).labels).toEqual(both);
  // A socket's address can be copied but not opened in a tab, and its type is not one that can be
  // saved.
  expect(menuFor(provider('wss://a.test/chat', resourceTypes.WebSocket)).labels).toEqual([both[1]]);
  expect(menuFor(createElementWithClass('a')).labels).toEqual([]);
  // The click is on the text within both links. A resource link is looked for first, all the way
  // up, so the outer one wins over the nearer one.
  const linkMenu = menuFor(inner.firstChild!);
  expect(linkMenu.labels).toEqual(both);
  const copyText = vi.spyOn(ScrutorFrontendHost, 'copyText').mockReturnValue();
  linkMenu.choose('Copy Link Address');
  expect(copyText).toHaveBeenCalledExactlyOnceWith('http://outer.test/');

  const opened = vi.fn();
  registry.registerHandler('extension', opened);
  const menu = menuFor(provider('http://a.test/a.js', resourceTypes.Script));
  expect(menu.labels).toEqual([both[0], 'Open Using extension', both[1], 'Save', 'Save As...']);
  menu.choose('Open Using extension');
  expect(opened).toHaveBeenCalledExactlyOnceWith({ url: 'http://a.test/a.js' });
});

test('a resource that has gone while its menu was open is opened in a tab instead', () => {
  const resource = {};
  const resourceForURL = vi.fn().mockReturnValue(resource);
  const showResource = vi.fn();
  Object.assign(Velsor, { resourceTreeModel: { resourceForURL }, showResource });
  // Left in place, showResource could add its entry to the link menus of later tests.
  onTestFinished(() => {
    Object.assign(Velsor, { resourceTreeModel: undefined, showResource: undefined });
  });
  const openInNewTab = vi.spyOn(ScrutorFrontendHost, 'openInNewTab').mockReturnValue();
  const menu = menuFor(linkifyURLAsNode('http://a.test/a.js'));
  menu.choose('Open Link in Resources Panel');
  // The entry looks the address up again each time it is chosen, so the same open menu now falls
  // back to a tab.
  resourceForURL.mockReturnValue(undefined);
  menu.choose('Open Link in Resources Panel');
  expect(showResource).toHaveBeenCalledExactlyOnceWith(resource);
  expect(openInNewTab).toHaveBeenCalledExactlyOnceWith('http://a.test/a.js');
});

test('content is saved under its address; content that cannot be had makes no file', () => {
  menuFor(provider('http://a.test/a.js', resourceTypes.Script, 'let a')).choose('Save As...');
  expect(save).toHaveBeenCalledExactlyOnceWith('http://a.test/a.js', 'let a', true);
  // The provider names no MIME type, so there is no extension to pass on.
  expect(close).toHaveBeenCalledExactlyOnceWith('http://a.test/a.js', undefined);

  menuFor(provider('http://a.test/b.js', resourceTypes.Script, null)).choose('Save');
  // Still the one call from above: null content is reported before anything is written.
  expect(save).toHaveBeenCalledOnce();
  expect(Velsor.showErrorMessage).toHaveBeenCalledWith(expect.stringContaining('http://a.test/b.js'));
});

test('content that came as base64 is saved as its bytes', async () => {
  Velsor.fileManager = new FileManager();
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const createObjectURL = vi.spyOn(URL, 'createObjectURL');
  // The last character is the single byte E9 here; written as UTF-8 text it would become C3 A9,
  // and the check below would fail.
  const content = btoa('caf\xe9');
  const page = provider('http://a.test/a.html', resourceTypes.Document, content);
  // The bytes are taken from the provider itself and not from the callback, so it needs content
  // and contentEncoded as well.
  menuFor({ ...page, content, contentEncoded: true }).choose('Save');
  await expect.poll(() => createObjectURL.mock.calls).toHaveLength(1);
  const file = createObjectURL.mock.calls[0][0] as Blob;
  expect([...new Uint8Array(await file.arrayBuffer())]).toEqual([0x63, 0x61, 0x66, 0xe9]);
  expect(click.mock.contexts).toMatchObject([{ download: 'a.html' }]);
});

// The address has no file name, so the host serves as one and the type gives the ending.
// Parameters after ";" do not count, and "+json" is enough for .json.
test.for([
  ['application/problem+json; charset=utf-8', 'api.test.json'],
  ['text/plain', 'api.test.txt'],
  ['image/svg+xml', 'api.test.svg'],
  [undefined, 'api.test.html'],
] as const)(
  'an answer of type %s from an address without a name is saved as %s',
  async ([mimeType, name]) => {
    Velsor.fileManager = new FileManager();
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
    const answer = { ...provider('http://api.test/?page=2', resourceTypes.Document, 'AAAA'), mimeType };
    // "AAAA" is valid both as text and as base64, so one answer goes both ways and must get the
    // same name twice.
    for (const contentEncoded of [false, true])
      menuFor({ ...answer, content: 'AAAA', contentEncoded }).choose('Save');
    await expect.poll(() => click.mock.contexts).toMatchObject([{ download: name }, { download: name }]);
  },
);
