import { expect } from 'vitest';
import { test } from './browser.ts';

// Not beside the code: those tests run at the same time in one browser, with one clipboard.
test("copying puts exactly the text on the clipboard, and leaves the user's own copying alone", async ({
  phone,
  open,
}) => {
  const page = await open();
  await page.locator('.panel.network').waitFor();
  const pageCopies = await page.evaluateHandle(() => {
    const seen: Event[] = [];
    document.addEventListener('copy', event => seen.push(event));
    document.body.append(document.createElement('textarea'));
    return seen;
  });
  const field = page.locator('body > textarea');
  const value = 'GET / HTTP/1.1\n\n<b>ä</b>  ';
  const report = (event: string, params: object) =>
    phone.push({ method: `Network.${event}`, params: { requestId: '1', timestamp: 1, ...params } });
  report('requestWillBeSent', { request: { url: 'http://h/article', method: 'GET', headers: {} } });
  report('responseReceived', { type: 'Other', response: { status: 200, headers: {}, headersText: value } });
  await page.locator('.network-item', { hasText: '200' }).click({ button: 'right' });
  await page.locator('.soft-context-menu').getByText('Copy Response Headers').click();
  await field.focus();
  expect(await pageCopies.evaluate(seen => seen.length)).toBe(0);
  await page.keyboard.press('ControlOrMeta+V');
  expect(await field.inputValue()).toBe(value);

  await field.fill('own');
  for (const key of ['ControlOrMeta+A', 'ControlOrMeta+C', 'End', 'ControlOrMeta+V'])
    await page.keyboard.press(key);
  expect(await pageCopies.evaluate(seen => seen.length)).toBe(1);
  expect(await field.inputValue()).toBe('ownown');
});
