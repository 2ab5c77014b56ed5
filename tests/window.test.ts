import { describe, expect } from 'vitest';
import { askProxy, startServer } from '../phone/testing.ts';
import { test } from './browser.ts';

describe('window', () => {
  test('asks two questions, and shows nothing before the second is answered', async ({ phone, open }) => {
    let answer = (_reply: { result: object }) => {};
    phone.reply('Worker.canInspectWorkers', () => new Promise(resolve => (answer = resolve)));
    const page = await open();
    await phone.command('Worker.canInspectWorkers');
    expect(phone.received.map(({ method }) => method)).toEqual([
      'Page.canScreencast',
      'Worker.canInspectWorkers',
    ]);
    expect(await page.locator('.tabbed-pane-header-tab').count()).toBe(0);
    answer({ result: { result: false } });
    await page.locator('.tabbed-pane-header-tab', { hasText: 'Network' }).waitFor();
  });

  test('shows what passes through the proxy', async ({ phone, open }) => {
    const { url } = await startServer((_request, response) => {
      response.writeHead(200, { 'content-type': 'application/json' }).end('{"id":7}');
    });
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    await askProxy(phone, `${url}/users?id=7`).answered;
    const row = page.locator('.network-item', { hasText: 'users?id=7' });
    await row.waitFor();
    expect(await row.innerText()).toMatch(/GET[\s\S]*200[\s\S]*OK[\s\S]*application\/json/);
  });

  test('says why it has lost its phone, and stays readable', async ({ phone, open }) => {
    const page = await open();
    await phone.command('Scrutor.enable');
    phone.disconnect();
    await page.getByText('Detached from the target').waitFor();
    await page.getByText('Remote debugging has been terminated with reason: websocket_closed').waitFor();
    await page.keyboard.press('Escape');
    await expect.poll(() => page.getByText('Detached from the target').count()).toBe(0);
    await page.locator('.tabbed-pane-header-tab', { hasText: 'Network' }).waitFor();
  });
});
