import { expect } from 'vitest';
import type { Command } from '../phone/window/answers.ts';
import { test } from './browser.ts';

test("a worker's window reaches the phone through the window that opened it", async ({ phone, open }) => {
  const fromWorker: Command[] = [];
  phone.reply('Worker.sendMessageToWorker', ({ params }) => {
    const command = params.message as Command;
    fromWorker.push(command);
    const value = 'http://shop.test/worker.js';
    const result = command.method === 'Runtime.evaluate' ? { result: { value }, wasThrown: false } : {};
    phone.push({
      method: 'Worker.dispatchMessageFromWorker',
      params: { workerId: params.workerId, message: { id: command.id, result } },
    });
    return { result: {} };
  });
  const page = await open('scrutor.html?docked=true&page=1#top');
  await phone.command('Scrutor.enable');

  const [opened] = await Promise.all([
    page.waitForEvent('popup'),
    phone.push({
      method: 'Worker.workerCreated',
      params: { workerId: 3, url: 'http://shop.test/worker.js', scrutorConnected: true },
    }),
  ]);
  await opened.waitForFunction(() => document.title.includes('http://shop.test/worker.js'));
  expect(new URL(opened.url()).search).toBe('?page=1&dedicatedWorkerId=3&workerPaused=true');
  expect(new URL(opened.url()).hash).toBe('#top');
  const methods = fromWorker.map(({ method }) => method);
  expect(methods.slice(0, 2)).toEqual(['Page.canScreencast', 'Worker.canInspectWorkers']);
  expect(methods.indexOf('Debugger.pause')).toBeLessThan(methods.indexOf('Runtime.run'));

  // Another window that plays the worker's is not heard.
  await page.evaluate(() => {
    const message = { method: 'Page.navigate', id: 1 };
    postMessage({ workerId: '3', command: 'sendMessageToBackend', message }, location.origin);
  });
  const disconnected = phone.command('Worker.disconnectFromWorker');
  await opened.close();
  expect((await disconnected).params).toEqual({ workerId: 3 });
  expect(fromWorker.map(({ method }) => method)).not.toContain('Page.navigate');
  expect(phone.received.some(({ method }) => method === 'Worker.connectToWorker')).toBe(false);
});

test("a page of another origin cannot play a worker's backend", async ({ phone, open }) => {
  const stranger = await open('');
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
  await opened.waitForFunction(() => document.title === 'got 2');
  expect(await opened.locator('.tabbed-pane-header-tab').count()).toBe(0);
});
