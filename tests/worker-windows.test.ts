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
  await expect.poll(() => opened.title()).toContain('http://shop.test/worker.js');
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
