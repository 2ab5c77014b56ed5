import { expect } from 'vitest';
import { test } from './browser.ts';

test('the middle button opens web addresses only', async ({ phone, open }) => {
  const page = await open();
  await page.locator('.panel.network').waitFor();
  const address = new URL('index.html', page.url()).href;
  phone.push({
    method: 'Network.corvaneConsoleMessages',
    params: { messages: [`ftp://phone.test/file ${address}`] },
  });
  await page.locator('#tab-console').click();
  const opened: string[] = [];
  page.context().on('page', tab => opened.push(tab.url()));
  await page.getByRole('link', { name: 'ftp://phone.test/file' }).click({ button: 'middle' });
  const [tab] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByRole('link', { name: address }).click({ button: 'middle' }),
  ]);
  await tab.waitForLoadState();
  expect(opened).toEqual([address]);
});
