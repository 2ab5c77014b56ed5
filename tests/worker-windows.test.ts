/*
 * Browser tests open the front-end against a scripted phone and follow a worker's window from its
 * opening to its closing. A worker reported as connected makes the page open a popup by itself;
 * otherwise a click on the worker's row does. What the popup sends reaches the phone wrapped in
 * `Worker.sendMessageToWorker`; `playWorker` records the inner command and pushes an answer back.
 * Each test that reports a worker calls `playWorker` first, so that the replies are in place when
 * the popup starts.
 */
import type { Locator, Page } from 'playwright';
import { expect } from 'vitest';
import type { Command } from '../phone/window/answers.ts';
import { test } from './browser.ts';
import type { ScriptedPhone } from './scripted-phone.ts';

const workerURL = 'http://shop.test/worker.js';

/** Plays the worker behind the phone. Answers the list of what its front-end sends. */
function playWorker(phone: ScriptedPhone): Command[] {
  const fromWorker: Command[] = [];
  phone.reply('Worker.canInspectWorkers', { result: { result: true } });
  phone.reply('Worker.sendMessageToWorker', ({ params }) => {
    const command = params.message as Command;
    fromWorker.push(command);
    const value = workerURL;
    // `Runtime.evaluate` gets the worker's address whatever the expression was, the text that
    // `showsWorker` looks for in the title. Other commands get an empty result.
    const result = command.method === 'Runtime.evaluate' ? { result: { value }, wasThrown: false } : {};
    // The inner answer carries the inner command's id and travels as an event of its own. The
    // reply returned below only acknowledges the wrapper.
    phone.push({
      method: 'Worker.dispatchMessageFromWorker',
      params: { workerId: params.workerId, message: { id: command.id, result } },
    });
    return { result: {} };
  });
  // This is the live array, not a copy: it goes on filling, and a test can empty it in place.
  return fromWorker;
}

function reportWorker(phone: ScriptedPhone, scrutorConnected: boolean): void {
  const params = { workerId: 3, url: workerURL, scrutorConnected };
  phone.push({ method: 'Worker.workerCreated', params });
}

/** Once the worker's front-end has started. */
const showsWorker = (window: Page) => window.waitForFunction(url => document.title.includes(url), workerURL);
const methodsOf = (commands: Command[]) => commands.map(({ method }) => method);
const connections = (phone: ScriptedPhone) =>
  methodsOf(phone.received).filter(method => /^Worker\.(dis)?connect/.test(method));

/** The worker's row in the Sources panel, which asks for the workers. */
async function workerRow(page: Page, phone: ScriptedPhone): Promise<Locator> {
  await page.locator('#tab-sources').click();
  await phone.command('Worker.enable');
  await page.locator('.sidebar-pane-title', { hasText: 'Workers' }).click();
  // A locator is looked up when it is used, so the row need not exist yet: tests call this before
  // they report the worker.
  return page.locator('.worker-link');
}

/** Blocks the next window that the page opens, or closes it before it has loaded. */
function spoilNextWindow(page: Page, how: 'block' | 'close'): Promise<void> {
  return page.evaluate(how => {
    const { open } = window;
    window.open = (...parameters) => {
      // The real function is back from the first call on, so a second attempt opens normally.
      window.open = open;
      const opened = how === 'close' ? open(...parameters) : null;
      // The timer lets the caller receive its window before that closes. After a block there is
      // nothing to close.
      setTimeout(() => opened?.close());
      return opened;
    };
  }, how);
}

test("a worker's window reaches the phone through the window that opened it", async ({ phone, open }) => {
  const fromWorker = playWorker(phone);
  const page = await open('scrutor.html?docked=true&page=1#top');
  await phone.command('Scrutor.enable');

  // The wait for the popup starts before the report, or the event could be missed.
  const [opened] = await Promise.all([page.waitForEvent('popup'), reportWorker(phone, true)]);
  await showsWorker(opened);
  const methods = methodsOf(fromWorker);
  expect(methods.slice(0, 2)).toEqual(['Page.canScreencast', 'Worker.canInspectWorkers']);
  expect(methods.indexOf('Debugger.pause')).toBeLessThan(methods.indexOf('Runtime.run'));

  // Another window that plays the worker's is not heard.
  await page.evaluate(() => {
    // The page posts this to itself, so the origin is right and the worker id fits, but the sender
    // is not the popup.
    const message = { method: 'Page.navigate', id: 1 };
    postMessage({ workerId: '3', command: 'sendMessageToBackend', message }, location.origin);
  });

  // Emptied in place because `playWorker` still pushes to this array; the checks below then see
  // only what follows the key press.
  fromWorker.length = 0;
  await opened.keyboard.press('Alt+r');
  await expect.poll(() => methodsOf(fromWorker)).toContain('Runtime.evaluate');
  await showsWorker(opened);
  // Of `?docked=true&page=1#top` only `page=1` is carried over, and the worker's id is added.
  expect(new URL(opened.url()).search).toBe('?page=1&dedicatedWorkerId=3');
  expect(methodsOf(fromWorker)).not.toContain('Debugger.pause');

  await opened.close();
  await expect.poll(() => connections(phone)).toHaveLength(3);
  // The first pair comes from Alt+R, the last from closing. The first load adds nothing, since the
  // worker was reported as already connected.
  expect(connections(phone)).toEqual([
    'Worker.disconnectFromWorker',
    'Worker.connectToWorker',
    'Worker.disconnectFromWorker',
  ]);
  expect(methodsOf(fromWorker)).not.toContain('Page.navigate');
});

test('a worker whose window was blocked waits for a click, and the user is told', async ({ phone, open }) => {
  const fromWorker = playWorker(phone);
  const page = await open();
  const row = await workerRow(page, phone);
  // This has to precede the report, which itself makes the page open the window.
  await spoilNextWindow(page, 'block');
  reportWorker(phone, true);
  await page.getByText(`The worker ${workerURL} waits at its start`).waitFor();
  const [opened] = await Promise.all([page.waitForEvent('popup'), row.click()]);
  await showsWorker(opened);
  expect(methodsOf(fromWorker)).toContain('Runtime.run');
  expect(connections(phone)).toEqual([]);
});

test('a window that was closed before it had loaded opens again', async ({ phone, open }) => {
  playWorker(phone);
  const page = await open();
  const row = await workerRow(page, phone);
  reportWorker(phone, false);
  const isWorkerPage = (url: URL) => url.searchParams.has('dedicatedWorkerId');
  // A handler that neither continues nor fulfils the request leaves it pending, so the window
  // cannot load before it is closed.
  await page.context().route(isWorkerPage, () => {});
  await spoilNextWindow(page, 'close');
  await row.click();
  await expect
    .poll(() => connections(phone))
    .toEqual(['Worker.connectToWorker', 'Worker.disconnectFromWorker']);

  await page.context().unroute(isWorkerPage);
  const [opened] = await Promise.all([page.waitForEvent('popup'), row.click()]);
  await showsWorker(opened);
});

test("a worker's window says that the phone has gone, also when it is loaded afterwards", async ({
  phone,
  open,
}) => {
  playWorker(phone);
  const page = await open();
  await phone.command('Scrutor.enable');
  const [opened] = await Promise.all([page.waitForEvent('popup'), reportWorker(phone, true)]);
  await showsWorker(opened);
  phone.disconnect();
  const notice = opened.getByText('websocket_closed');
  await notice.waitFor();
  // The reload discards the first notice, so the second wait needs a new one.
  await opened.reload();
  await notice.waitFor();
});

test("a worker's window that no page has opened says so", async ({ open }) => {
  const page = await open('scrutor.html?dedicatedWorkerId=3');
  await page.getByText('a worker is only reached through the window of its page').waitFor();
});

test("a page of another origin cannot play a worker's backend", async ({ phone, open }) => {
  const stranger = await open('');
  // Resolved before the stranger moves to the phone's address, while its URL still has the origin
  // that serves the pages.
  const address = new URL('scrutor.html?dedicatedWorkerId=3', stranger.url()).href;
  await stranger.goto(phone.address);
  const [opened, handle] = await Promise.all([
    stranger.waitForEvent('popup'),
    stranger.evaluateHandle(address => ({ window: window.open(address)! }), address),
  ]);
  await opened.locator('body.port-unknown').waitFor({ state: 'attached' });
  await opened.evaluate(() => addEventListener('message', ({ data }) => (document.title = `got ${data.id}`)));
  await handle.evaluate(({ window }) => {
    for (const id of [1, 2]) window.postMessage({ id, result: { result: false } }, '*');
  });
  // Messages from one window arrive in order, so `got 2` means that both were delivered. The count
  // below does not wait and must come after this.
  await opened.waitForFunction(() => document.title === 'got 2');
  expect(await opened.locator('.tabbed-pane-header-tab').count()).toBe(0);
});
