import { expect } from 'vitest';
import { test } from './browser.ts';

test('a frame that is no text is dropped, and the session goes on', async ({ phone, open }) => {
  const page = await open();
  await phone.command('Network.canClearBrowserCookies');
  for (const session of phone.sessions) session.socket.send(Buffer.from([1, 2]));
  await phone.show({ url: 'http://h/article' });
  await page.locator('.network-item', { hasText: 'article' }).waitFor();
  expect(await page.locator('.help-window-main').count()).toBe(0);
});
