/*
 * Plays the part of extension pages against a freshly started service and checks what comes back
 * to them. A test sends raw messages, causes an event in the backend or the front-end, and
 * compares answers, notifications and log lines. Most of them use the one page made before each
 * test; a second page with another origin shows what must stay separate. Some changes reach
 * objects that tests share, so the subscriptions to selections are ended where they were made.
 */
import { beforeEach, expect, test } from 'vitest';
import { Piece } from '../../foundation/piece.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { notifications } from '../../foundation/velsor-object.ts';
import { hostile, type TestBackend } from '../../network/testing.ts';
import { Panel } from '../../shell/panel.ts';
import { PanelDescriptor } from '../../shell/panel-descriptor.ts';
import { Formatter } from '../../source-view/formatter/formatter.ts';
import { showSources } from '../../sources/testing.ts';
import { addFile, navigate } from '../../workspace/testing.ts';
import { Commands } from '../messages.ts';
import { origins, RawPage, spyOnLog, startService } from '../testing.ts';
import type { ExtensionService } from './extension-service.ts';

let backend: TestBackend;
let service: ExtensionService;
let page: RawPage;

beforeEach(() => {
  ({ backend, service } = startService());
  page = new RawPage(service);
});

test('a failure is logged, and answered only to a request that wants a reply', async () => {
  // Zero is no usable request id: `answer` drops the result for it just as for a missing one.
  for (const requestId of [undefined, 0]) page.post({ command: 'getResourceContent', url: 'a', requestId });
  expect(await page.ask('getResourceContent', { url: 'b' })).toEqual({
    code: 'E_NOTFOUND',
    description: 'Object not found: %s',
    details: ['b'],
    isError: true,
  });
  expect(page.heard).toEqual([]);
  // Two silent failures and one that was answered: the log line is written when the status is
  // made, before it is known whether anybody wants it.
  expect(console.log).toHaveBeenCalledTimes(3);
  expect(console.log).toHaveBeenLastCalledWith('Extension server error: Object not found: b');
});

test('what is malformed gets an error or nothing, and the next request its answer', async () => {
  // None of these is a record, so `_dispatch` drops them before there is a request that could be
  // answered.
  for (const message of [null, undefined, 7, 'subscribe']) page.post(message);
  // Every plain object inherits a member of this name. The handlers are in a map, so it finds none
  // of them.
  expect(await page.status('constructor')).toEqual(['E_NOTSUPPORTED', 'constructor']);
  expect((await page.ask(hostile)).code).toBe('E_NOTSUPPORTED');
  expect(await page.status('openResource', { url: 7 })).toEqual(['E_BADARGTYPE', 'url', 'number', 'string']);
  // No class of an element can be named so.
  expect((await page.ask('createPanel', { id: 'a b', title: '' })).code).toBe('E_FAILED');
  expect(page.heard).toEqual([]);

  // These commands can do their work without any field, so an empty request is no error for them.
  const withoutFields = [
    'getConsoleMessages',
    'getHAR',
    'getPageResources',
    'reload',
    'setOpenResourceHandler',
  ];
  // All others must refuse an empty request, with E_BADARG or E_BADARGTYPE. A command that is
  // added to `Commands` is checked here too, unless it is listed above.
  for (const command of Object.values(Commands).filter(command => !withoutFields.includes(command)))
    expect((await page.ask(command)).code, command).toMatch(/^E_BADARG/);
});

test('a model is listened to only while somebody subscribes, once for each subscription', async () => {
  const other = new RawPage(service, origins[1]);
  const type = 'timelineEventRecorded';
  // The first page subscribes twice and so hears of "Layout" twice. Its single "unsubscribe" ends
  // both subscriptions, which is why "Paint" reaches only the other page.
  for (const subscriber of [page, page, other]) await subscriber.send('subscribe', { type });
  backend.report('Timeline.eventRecorded', { record: { type: 'Layout' } });
  await page.send('unsubscribe', { type });
  backend.report('Timeline.eventRecorded', { record: { type: 'Paint' } });
  expect((await page.notified(type)).flat()).toEqual([{ type: 'Layout' }, { type: 'Layout' }]);
  expect((await other.notified(type)).flat()).toEqual([{ type: 'Layout' }, { type: 'Paint' }]);
  // Three subscriptions start the timeline once, and it goes on while the other page still
  // listens.
  expect(backend.commands.map(({ method }) => method)).toEqual(['Timeline.start']);

  // The second round has nothing left to end, and must not send another "Timeline.stop".
  for (let time = 0; time < 2; time++) await other.send('unsubscribe', { type });
  expect(backend.commands.map(({ method }) => method)).toEqual(['Timeline.start', 'Timeline.stop']);
  expect(Velsor.timelineManager.hasEventListeners('TimelineEventRecorded')).toBe(false);
});

test('files, their commits and the page’s address are announced', async () => {
  for (const type of ['resourceAdded', 'resourceContentCommitted', 'inspectedURLChanged'])
    await page.send('subscribe', { type });
  const record = { url: 'http://shop.test/cart.js', type: 'script' };
  // One call for each of the first two topics: the new file is announced by its record, the
  // revision by the same record and its new content.
  addFile(record.url, 'old').addRevision('new');
  expect(await page.notified('resourceAdded')).toEqual([[record]]);
  expect(await page.notified('resourceContentCommitted')).toEqual([[record, 'new']]);
  navigate(backend, 'http://shop.test/next');
  expect(await page.notified('inspectedURLChanged')).toEqual([['http://shop.test/next']]);
});

test('a selection names the file of the Sources panel, but builds no panel for that', async () => {
  const type = 'panelObjectSelected-sources';
  const range = { startLine: 1, startColumn: 2, endLine: 3, endColumn: 4 };
  const select = () => notifications.dispatchEventToListeners('SelectionChanged', new TextRange(1, 2, 3, 4));
  await page.send('subscribe', { type });
  select();
  // Strict, so that a `url` which is present but undefined would fail: without a Sources panel the
  // range comes alone.
  expect(await page.notified(type)).toStrictEqual([[range]]);
  expect(Velsor.panels.has('sources')).toBe(false);

  const file = addFile('http://shop.test/cart.js');
  showSources().showUISourceCode(file);
  select();
  // The list still holds the notification from before the panel was there, so only the last one
  // counts.
  expect((await page.notified(type)).at(-1)).toEqual([{ ...range, url: file.uri() }]);
  await page.send('unsubscribe', { type });
});

test('a file that the user has pretty-printed is read, and selected in, as it came', async () => {
  Velsor.createFormatter = Formatter.createFormatter;
  const url = 'http://shop.test/cart.js';
  const file = addFile(url, 'a;b;c');
  showSources().showUISourceCode(file);
  file.setFormatted(true);
  // The formatted text arrives later. Without the wait, the request below could be answered before
  // there is any difference between the two texts.
  await expect.poll(() => file.content()).toBe('a;\nb;\nc\n');
  expect(await page.ask('getResourceContent', { url })).toEqual({ encoding: '', content: 'a;b;c' });

  const type = 'panelObjectSelected-sources';
  await page.send('subscribe', { type });
  notifications.dispatchEventToListeners('SelectionChanged', new TextRange(1, 0, 2, 0));
  const range = { startLine: 0, startColumn: 2, endLine: 0, endColumn: 4 };
  expect((await page.notified(type)).at(-1)).toEqual([{ ...range, url: file.uri() }]);
  await page.send('unsubscribe', { type });
});

test('a page’s requests wait behind one whose panel is on its way; those of others do not', async () => {
  const { promise, resolve } = Promise.withResolvers<() => Panel>();
  Velsor.scrutorView.addPanel(new PanelDescriptor('late', 'Late', new Piece(() => promise)));
  Velsor.scrutorView.addPanel(new PanelDescriptor('lost', 'Lost', new Piece(() => Promise.reject())));
  // Both are sent before the panel is there. The second names the pane that the first has yet to
  // make, and would get E_NOTFOUND if it did not wait.
  const answers = Promise.all([
    page.status('createSidebarPane', { panel: 'late', id: 'pane', title: 'Pane' }),
    page.status('setSidebarHeight', { id: 'pane', height: '1px' }),
  ]);
  // A hold belongs to one port, so this page gets through while the first still waits. If it did
  // not, the test would never come to the line that delivers the panel.
  await new RawPage(service, origins[1]).settle();
  resolve(() => Object.assign(new Panel('late'), { addExtensionSidebarPane: () => () => {} }));
  expect(await answers).toEqual([['OK'], ['OK']]);

  spyOnLog('error');
  expect((await page.ask('createSidebarPane', { panel: 'lost', id: 'second', title: '' })).code).toBe(
    'E_FAILED',
  );
  // The failed load must release the port as well, or this request would wait forever.
  expect(await page.ask('getConsoleMessages')).toEqual([]);
});
