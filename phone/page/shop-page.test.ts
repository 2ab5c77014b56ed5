/*
 * Checks what a window hears and is answered when it inspects and reloads the shop's page. Three
 * tests go through TestWindow and wait for events by name; two call a bare ShopPage, where the
 * reply comes back from the call itself. Order matters within a test, since later steps look at
 * ids, events or objects that earlier ones left.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { collectNames } from '../../scrutor/runtime/page-functions.ts';
import { Recording } from '../recording/recording.ts';
import { openShop, startPhone, TestWindow } from '../testing.ts';
import { PageObject } from './runtime/values.ts';
import { ShopPage } from './shop-page.ts';

interface Tree {
  frame: { id: string; loaderId: string; url: string; securityOrigin: string };
  childFrames: Tree[];
  resources: { url: string; type: string }[];
}

interface Started {
  requestId: string;
  frameId: string;
  loaderId: string;
  request: { url: string };
}

const treeOf = async (window: TestWindow) =>
  (await window.ask<{ frameTree: Tree }>('Page.getResourceTree')).frameTree;

/** A page without a socket. */
function makePage() {
  // Reports go nowhere, so a test with this page can look at replies, state and timers, but not at
  // events.
  const page = new ShopPage(() => {}, new Recording(() => []));
  onTestFinished(() => page.close());
  // The id can stay the same, because answer reads just the method and the parameters.
  const send = (method: string, params = {}) => page.answer({ id: 1, method, params });
  return { page, send };
}

test('every resource of the tree was loaded by its frame in the recording, with the same content', async () => {
  const window = await TestWindow.watching(await startPhone(), 2);
  const tree = await treeOf(window);
  const started = window.heard<Started>('Network.requestWillBeSent');
  expect(tree.childFrames.map(({ frame }) => frame.securityOrigin)).toEqual(['https://reviews.example']);
  expect(new Set(tree.resources.map(({ type }) => type))).toEqual(
    new Set(['Stylesheet', 'Script', 'Font', 'Image']),
  );

  for (const { frame, resources } of [tree, ...tree.childFrames]) {
    for (const { url } of [frame, ...resources]) {
      // A resource without a request makes this destructuring throw, which fails the test as well.
      const { requestId, frameId, loaderId } = started.find(({ request }) => request.url === url)!;
      expect([frameId, loaderId]).toEqual([frame.id, frame.loaderId]);
      const { body, base64Encoded } = await window.ask<Record<string, unknown>>('Network.getResponseBody', {
        requestId,
      });
      expect(await window.ask('Page.getResourceContent', { frameId, url })).toEqual({
        content: body,
        base64Encoded,
      });
    }
  }
  const ofApp = started.filter(({ request }) => request.url.includes('/v2/products'));
  // The joined text is empty only if both ids are. The set must also contain that one text, so the
  // test fails if the recording has no such request.
  expect(new Set(ofApp.map(({ frameId, loaderId }) => frameId + loaderId))).toEqual(new Set(['']));
  // The address exists, but as the document of the main frame. Asked of the child frame, it has to
  // be refused.
  const foreign = { frameId: tree.childFrames[0].frame.id, url: tree.frame.url };
  expect((await window.send('Page.getResourceContent', foreign)).error?.code).toBe(-32000);
});

test('a reload navigates, plays the exchanges and ends with the load events, in its own window only', async () => {
  const phone = await startPhone();
  const [window, other] = await Promise.all([TestWindow.open(phone, 2), TestWindow.open(phone, 2)]);
  const [before, ofOther] = await Promise.all([treeOf(window), treeOf(other)]);
  // Both windows show the same recording, yet their loaders differ, because ownLoader adds an id
  // made for the page's visit.
  expect(ofOther.frame.loaderId).not.toBe(before.frame.loaderId);
  await window.ask('Runtime.enable');
  // Drops what came before, so that the names below begin with the reload.
  window.events.length = 0;
  await window.ask('Page.reload');
  await window.hear('Page.loadEventFired');

  const names = window.events.map(({ method }) => method);
  expect(names.filter(name => !name.startsWith('Network.'))).toEqual([
    'Page.frameDetached',
    'Page.frameNavigated',
    'Runtime.executionContextCreated',
    'Page.domContentEventFired',
    'Page.frameAttached',
    'Page.frameNavigated',
    'Runtime.executionContextCreated',
    'Page.loadEventFired',
  ]);
  expect([names[0], names.at(-1)]).toEqual(['Network.requestWillBeSent', 'Page.loadEventFired']);
  const after = await treeOf(window);
  // The reload's first request is for the main document, and already has the loader that the tree
  // shows afterwards.
  const [{ requestId, loaderId }] = window.heard<Started>('Network.requestWillBeSent');
  expect(loaderId).toBe(after.frame.loaderId);
  expect(loaderId).not.toBe(before.frame.loaderId);
  expect(await window.ask('Network.getResponseBody', { requestId })).toMatchObject({
    body: expect.stringContaining('Bags that last'),
  });
  expect(await treeOf(other)).toEqual(ofOther);
  expect(other.events).toEqual([]);
});

test('a second reload cancels what the first has under way', async () => {
  const window = await openShop();
  await window.ask('Page.reload');
  await window.hear('Page.frameNavigated');
  await window.ask('Page.reload');
  // The test takes ids that begin with "2." for the requests of the first reload.
  const first = window
    .heard<Started>('Network.requestWillBeSent')
    .filter(({ requestId }) => requestId.startsWith('2.'));
  // A cancelled request may end either way, as finished or as failed. Other requests may have
  // ended too, hence arrayContaining.
  const ended = [...window.all('loadingFinished'), ...window.all('loadingFailed')];
  expect(ended.map(({ requestId }) => requestId)).toEqual(
    expect.arrayContaining(first.map(({ requestId }) => requestId)),
  );
});

test('nothing is played after the socket has closed', () => {
  // The timers are replaced before the page is made, so that whatever it schedules can be counted.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { page, send } = makePage();
  send('Page.reload');
  expect(vi.getTimerCount()).toBe(1);
  page.close();
  // Closing has to clear the pending timer and also keep a later reload from starting a new one.
  send('Page.reload');
  expect(vi.getTimerCount()).toBe(0);
});

test('remote objects open, take rehearsed functions only, and go with their group or their page', () => {
  const { page, send } = makePage();
  const cart = new PageObject('Cart', { lines: [7] }, new PageObject('Base', { kind: 'list' }));
  const { objectId, preview } = page.objects.wrap(cart, 'console', true);
  expect(preview?.properties).toEqual([
    { name: 'lines', type: 'object', subtype: 'array', value: 'Array[1]' },
  ]);
  // With ownProperties the prototype comes as a member of its own; without it, below, the
  // prototype's members are listed instead, marked as not own.
  expect(send('Runtime.getProperties', { objectId, ownProperties: true })).toMatchObject({
    result: { result: [{ name: 'lines', value: { description: 'Array[1]' } }, { name: '__proto__' }] },
  });
  expect(send('Runtime.getProperties', { objectId })).toMatchObject({
    result: { result: [{ name: 'lines' }, { name: 'kind', value: { value: 'list' }, isOwn: false }] },
  });

  const call = (functionDeclaration: string) =>
    send('Runtime.callFunctionOn', { objectId, functionDeclaration, returnByValue: true });
  expect(call(collectNames)).toEqual({
    result: { result: { type: 'object', value: { lines: true, kind: true } } },
  });
  // A function that the page has not rehearsed is refused, however simple it is, since no script
  // is run.
  expect(call('function() { return 1; }')).toMatchObject({ error: { code: -32000 } });

  // Wrapped without a group, this object has to outlive the release of "console".
  const kept = page.objects.wrap({}).objectId!;
  send('Runtime.releaseObjectGroup', { objectGroup: 'console' });
  expect(() => page.objects.find(objectId!)).toThrow();
  expect(page.objects.find(kept).object).toEqual({});
  // Hands the stage to the domains directly, so no reload has to be played to see the objects go.
  page.reach('leaving');
  expect(() => page.objects.find(kept)).toThrow();
});
