import type { Log } from 'har-format';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { addFile, navigate } from '../../workspace/testing.ts';
import { pageHasGone } from '../messages.ts';
import type { ExtensionService } from '../server/extension-service.ts';
import { origins, RawPage, spyOnLog, startService } from '../testing.ts';

let backend: TestBackend;
let service: ExtensionService;
let page: RawPage;

beforeEach(() => {
  ({ backend, service } = startService());
  page = new RawPage(service);
});

const lastSent = (method: string) => backend.sent(method).at(-1)?.params;

/** The page's main frame has asked for it. */
function exchange(requestId: string, url: string, type: string): void {
  const ids = { requestId, frameId: 'main', loaderId: 'load-1', timestamp: 1 };
  backend.report('Network.requestWillBeSent', { ...ids, request: { url, method: 'GET', headers: {} } });
  backend.report('Network.responseReceived', { ...ids, type, response: { url, status: 200, headers: {} } });
  backend.report('Network.loadingFinished', ids);
}

/** Asks, and has the backend answer the command that this causes. */
async function askThrough(command: string, fields: object, method: string, reply: object | string) {
  const answer = page.ask(command, fields);
  await page.settle();
  const params = lastSent(method);
  backend.answer(method, reply);
  return { answer: await answer, params };
}

test.each<[object | string, object]>([
  [{ result: { type: 'object', value: { a: 1 } } }, { value: { a: 1 } }],
  [
    { result: { type: 'object', description: 'Error' }, wasThrown: true },
    { isException: true, value: 'Error' },
  ],
  [
    { result: { type: 'string', value: 'No' }, wasThrown: true },
    { isException: true, value: 'No' },
  ],
  ['No', { code: 'E_PROTOCOLERROR', details: ['No'] }],
  [{}, { code: 'E_PROTOCOLERROR', details: ['no result'] }],
])('an evaluation that the backend answers with %j', async (reply, expected) => {
  const { answer, params } = await askThrough(
    'evaluateOnInspectedPage',
    { expression: 'a' },
    'Runtime.evaluate',
    reply,
  );
  expect(answer).toMatchObject(expected);
  expect(params).toEqual({
    expression: 'a',
    objectGroup: 'extension',
    includeCommandLineAPI: true,
    doNotPauseOnExceptionsAndMuteConsole: true,
    returnByValue: true,
    generatePreview: false,
  });
});

test('the options of an evaluation choose frame and context', async () => {
  spyOnLog('warn');
  const { url } = Velsor.resourceTreeModel.mainFrame!;
  const refusal = (evaluateOptions: unknown) =>
    page.status('evaluateOnInspectedPage', { expression: 'a', evaluateOptions });
  expect(await refusal({})).toEqual(['E_FAILED', `${url} has no execution context`]);
  expect(await refusal({ frameURL: 'none' })).toEqual(['E_NOTFOUND', 'none']);
  expect(await refusal({ useContentScriptContext: true })).toEqual(['E_NOTFOUND', origins[0]]);

  for (const [id, name] of ['', ...origins].entries())
    backend.report('Runtime.executionContextCreated', {
      context: { id, name, isPageContext: !id, frameId: 'main' },
    });
  for (const [evaluateOptions, contextId] of [
    [{ frameURL: url }, 0],
    [{ useContentScriptContext: true, scriptExecutionContext: origins[1] }, 1],
    [{ scriptExecutionContext: origins[1] }, 2],
  ]) {
    await page.send('evaluateOnInspectedPage', { expression: 'a', evaluateOptions });
    expect(lastSent('Runtime.evaluate')).toMatchObject({ contextId });
  }
  Velsor.resourceTreeModel.mainFrame = undefined;
  expect(await refusal({})).toEqual(['E_NOTFOUND', '<top>']);
});

test('a reload keeps the user agent that is emulated, and runs a script that ends in a comment', async () => {
  settings.userAgent.set('Spoofed');
  settings.overrideUserAgent.set(true);
  onTestFinished(() => void settings.overrideUserAgent.set(false));
  await page.ask('reload', {
    options: { userAgent: 'Own', ignoreCache: true, injectedScript: 'return 7 // end' },
  });
  expect(lastSent('Network.setUserAgentOverride')).toEqual({ userAgent: 'Own' });
  const { ignoreCache, scriptToEvaluateOnLoad } = lastSent('Page.reload')!;
  expect([ignoreCache, new Function(`return ${scriptToEvaluateOnLoad}`)()]).toEqual([true, 7]);

  await page.ask('reload', { options: null });
  expect(lastSent('Network.setUserAgentOverride')).toEqual({ userAgent: 'Spoofed' });
  expect(lastSent('Page.reload')).toEqual({ ignoreCache: false });
});

test('headers are filed under the origin, whatever the message says, and must be headers', async () => {
  const other = new RawPage(service, origins[1]);
  const extensionId = 'same';
  await page.send('addRequestHeaders', { extensionId, headers: { Both: 'first', Own: 'first' } });
  await other.send('addRequestHeaders', { extensionId, headers: { both: 'second', Own: null } });
  await page.send('addRequestHeaders', { extensionId, headers: { BOTH: null } });
  for (const headers of [{ Fine: 'a', 'A: b': 'c' }, { '': 'a' }, { A: 'b\r\nCookie: c' }])
    expect((await page.ask('addRequestHeaders', { extensionId, headers })).code).toBe('E_BADARG');
  expect(await page.status('addRequestHeaders', { headers: {} })).toEqual([
    'E_BADARGTYPE',
    'extensionId',
    'undefined',
    'string',
  ]);
  await page.send('addRequestHeaders', { extensionId, headers: {} });
  expect(lastSent('Network.setExtraHTTPHeaders')).toEqual({ headers: { both: 'second', Own: 'first' } });
});

test('headers and user agent of an extension end with the last of its pages', async () => {
  const panel = new RawPage(service);
  const other = new RawPage(service, origins[1]);
  for (const [sender, headers] of [
    [page, { Own: '1', Both: '1' }],
    [other, { Both: '2' }],
  ] as const)
    await sender.send('addRequestHeaders', { extensionId: 'x', headers });
  await page.ask('reload', { options: { userAgent: 'Own' } });

  page.post(pageHasGone);
  await other.send('addRequestHeaders', { extensionId: 'x', headers: {} });
  expect(lastSent('Network.setExtraHTTPHeaders')).toEqual({ headers: { Own: '1', Both: '2' } });
  panel.post(pageHasGone);
  await expect.poll(() => lastSent('Network.setExtraHTTPHeaders')).toEqual({ headers: { Both: '2' } });
  expect(lastSent('Network.setUserAgentOverride')).toEqual({ userAgent: '' });
});

test('headers and a user agent that the page goes without are logged', async () => {
  await page.send('addRequestHeaders', { extensionId: 'x', headers: { A: '1' } });
  backend.answer('Network.setExtraHTTPHeaders', 'Busy');
  await page.ask('reload', { options: { userAgent: 'Own' } });
  backend.refuse('Network.setUserAgentOverride', 'Busy');
  expect(vi.mocked(console.log).mock.calls.flat()).toEqual([
    'Extension server error: Operation failed: the request headers could not be changed: Busy',
    'Extension server error: Operation failed: the user agent could not be changed: Busy',
  ]);
});

test('a style sheet applies only under its experiment', async () => {
  const mark = () => getComputedStyle(document.body).getPropertyValue('--mark');
  const styleSheet = 'body { --mark: themed }';
  await page.send('applyStyleSheet', { styleSheet });
  expect(mark()).toBe('');
  vi.spyOn(experimentsSettings.applyCustomStylesheet, 'isEnabled').mockReturnValueOnce(true);
  await page.send('applyStyleSheet', { styleSheet });
  expect(mark()).toBe('themed');
});

test('a link handler gets the page’s files, under a name that it takes from nobody', async () => {
  const registry = Velsor.openAnchorLocationRegistry;
  const namesake = new RawPage(service, origins[1], 'First');
  await page.send('setOpenResourceHandler', { handlerPresent: true });
  await namesake.send('setOpenResourceHandler', { handlerPresent: false });
  await namesake.send('setOpenResourceHandler', { handlerPresent: true });
  expect(registry.handlerNames).toEqual(['auto', 'First', `Extension ${origins[1]}`]);

  // One page of an extension does not withdraw for another.
  await new RawPage(service).send('setOpenResourceHandler', { handlerPresent: false });
  const { url } = addFile('http://shop.test/cart.js');
  const links = [{ url, lineNumber: 9 }, { url }, { url: 'http://elsewhere.test/' }];
  expect(links.map(link => registry.dispatchToHandler('First', link))).toEqual([true, true, false]);
  await page.send('setOpenResourceHandler', { handlerPresent: false });
  const message = { command: 'open-resource', resource: { url, type: 'script' } };
  expect(page.heard).toStrictEqual([{ ...message, lineNumber: 10 }, message]);
  expect(registry.handlerNames).toEqual(['auto', `Extension ${origins[1]}`]);
});

test('of an extension’s pages that open links, the last that is there gets them', async () => {
  const registry = Velsor.openAnchorLocationRegistry;
  const { url } = addFile('http://shop.test/cart.js');
  const second = new RawPage(service);
  for (const opener of [page, second, page, second])
    await opener.send('setOpenResourceHandler', { handlerPresent: true });
  const openLink = async (opener: RawPage) => {
    registry.dispatchToHandler('First', { url });
    await opener.settle();
    return opener.heard.length;
  };
  expect([await openLink(second), page.heard.length]).toEqual([1, 0]);
  second.post(pageHasGone);
  await expect.poll(() => openLink(page)).toBeGreaterThan(0);
  await page.send('setOpenResourceHandler', { handlerPresent: false });
  expect(registry.handlerNames).toEqual(['auto']);
});

test('a resource is opened where a panel takes it', async () => {
  Velsor.showAnchorLocation = link => link.getAttribute('href') === 'known' && link.lineNumber === 3;
  expect(await page.status('openResource', { url: 'known', lineNumber: 3 })).toEqual(['OK']);
  expect(await page.status('openResource', { url: 'other' })).toEqual(['E_NOTFOUND', 'other']);

  // An editor that is led to no number cannot be used any more.
  const shown = vi.spyOn(Velsor, 'showAnchorLocation');
  await page.send('openResource', { url: 'known', lineNumber: Number.NaN });
  expect(shown.mock.lastCall![0].lineNumber).toBeUndefined();
});

test('messages of the console are read, heard and added', async () => {
  await page.send('subscribe', { type: 'consoleMessageAdded' });
  backend.report('Console.messageAdded', { message: { source: 'other', level: 'info', text: 'Theirs' } });
  const own = { severity: 'warning', text: 'Mine', url: 'http://shop.test/a.js', line: 3 };
  await page.send('addConsoleMessage', own);
  expect(await page.status('addConsoleMessage', { ...own, severity: 'info' })).toEqual([
    'E_BADARG',
    'message.severity',
    'info',
  ]);
  const records = [{ severity: 'log', text: 'Theirs' }, own];
  expect(await page.ask('getConsoleMessages')).toStrictEqual(records);
  expect((await page.notified('consoleMessageAdded')).flat()).toEqual(records);
});

test('an exchange has one id until the page navigates, and its body is encoded as it came', async () => {
  exchange('a', 'http://shop.test/data.json', 'Other');
  await page.send('subscribe', { type: 'networkRequestFinished' });
  exchange('b', 'http://shop.test/binary', 'XHR');
  expect(await page.notified('networkRequestFinished')).toMatchObject([
    [1, { request: { url: 'http://shop.test/binary' } }],
  ]);
  expect((await page.ask<Log>('getHAR')).entries.map(entry => entry._requestId)).toEqual([2, 1]);

  const bodyOf = async (id: number, reply: object) =>
    (await askThrough('getRequestContent', { id }, 'Network.getResponseBody', reply)).answer;
  expect(await bodyOf(2, { body: '{}', base64Encoded: false })).toEqual({ encoding: '', content: '{}' });
  expect(await bodyOf(1, { body: 'AA==', base64Encoded: true })).toEqual({
    encoding: 'base64',
    content: 'AA==',
  });
  exchange('empty', 'http://shop.test/nothing', 'XHR');
  expect(await bodyOf(3, { body: '', base64Encoded: false })).toEqual({ encoding: '', content: '' });
  expect(await page.ask('getRequestContent', { id: 3 })).toEqual({ encoding: '', content: '' });
  const request = { url: 'http://shop.test/events', method: 'GET', headers: {} };
  backend.report('Network.requestWillBeSent', { requestId: 'c', frameId: 'main', timestamp: 1, request });
  await page.ask('getHAR');
  expect((await page.ask('getRequestContent', { id: 4 })).code).toBe('E_FAILED');
  navigate(backend, 'http://shop.test/next');
  expect(await page.status('getRequestContent', { id: 1 })).toEqual(['E_NOTFOUND', 1]);
  // What the page has gone to was numbered before.
  backend.report('Network.loadingFinished', { requestId: 'c', timestamp: 2 });
  expect((await page.notified('networkRequestFinished')).at(-1)).toMatchObject([4, {}]);
  expect(await bodyOf(4, { body: '<p>', base64Encoded: false })).toEqual({ encoding: '', content: '<p>' });
});

test('resources are listed once and read; source files are edited', async () => {
  const [url, picture] = ['http://shop.test/cart.js', 'http://shop.test/bag.png'];
  const file = addFile(url, 'old');
  exchange('a', picture, 'Image');
  expect(await page.ask('getPageResources')).toEqual([
    { url: Velsor.inspectedPageURL, type: 'document' },
    { url, type: 'script' },
    { url: picture, type: 'image' },
  ]);
  const reply = { body: 'AA==', base64Encoded: true };
  const { answer } = await askThrough(
    'getResourceContent',
    { url: picture },
    'Network.getResponseBody',
    reply,
  );
  expect(answer).toEqual({ encoding: 'base64', content: 'AA==' });

  const write = (url: string, commit?: boolean) =>
    page.status('setResourceContent', { url, content: 'new', commit });
  expect(await write(picture)).toEqual(['E_NOTSUPPORTED', 'Resource is not editable']);
  const { url: markup } = addFile('http://shop.test/bag.html', '<p>');
  expect(await write(markup, true)).toEqual(['E_NOTSUPPORTED', 'Resource is not editable']);
  expect(await write('none')).toEqual(['E_NOTFOUND', 'none']);
  file.requestContent(() => file.setFormatted(true));
  expect(file.formatted()).toBe(true);
  expect(await page.ask('getResourceContent', { url })).toEqual({ encoding: '', content: 'old' });
  // A file that is formatted cannot be saved.
  expect([await write(url), file.workingCopy(), file.formatted()]).toEqual([['OK'], 'new', false]);
  // What is not saved yet would otherwise be lost with the next change.
  expect(await page.ask('getResourceContent', { url })).toEqual({ encoding: '', content: 'new' });
  expect([await write(url, true), file.isDirty(), file.content()]).toEqual([['OK'], false, 'new']);
});
