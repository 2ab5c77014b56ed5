/*
 * Drives a window in a browser to test where its links lead. One test puts plain anchors on the
 * page and counts the tabs after middle clicks. The other has a scripted phone send two exchanges
 * and two console messages, then follows the same two links while the list is filtered, cleared
 * and at last left behind by a navigation. Its steps build on each other, so their order matters.
 */
import { expect } from 'vitest';
import { until } from '../phone/testing.ts';
import { test } from './browser.ts';

test('the middle button opens web addresses only', async ({ open }) => {
  const page = await open();
  await page.locator('.panel.network').waitFor();
  const address = new URL('index.html', page.url()).href;
  // Of the other schemes this one shows as a tab; most would go to a program outside the browser.
  await page.evaluate(
    addresses => {
      for (const href of addresses) {
        const link = Object.assign(document.createElement('a'), { href, textContent: href });
        document.querySelector('.toolbar')!.append(link);
      }
    },
    ['about:blank', address],
  );
  // The link that must do nothing is clicked first: once the second address shows as a tab, a tab
  // for this one would be among those counted below.
  await page.getByRole('link', { name: 'about:blank' }).click({ button: 'middle' });
  await page.getByRole('link', { name: address }).click({ button: 'middle' });
  const tabs = () => page.context().pages();
  await until(() => expect(tabs().map(tab => tab.url())).toContain(address));
  expect(tabs()).toHaveLength(2);
});

test('a link to an exchange opens it, whatever the list shows, and never a tab', async ({ phone, open }) => {
  const frame = { id: 'main', url: 'http://h/', loaderId: 'old', securityOrigin: 'http://h' };
  phone.reply('Page.getResourceTree', { result: { frameTree: { frame } } });
  const page = await open();
  const url = 'http://h/sign-in?once=1';
  await phone.show({ url, status: 404 }, { url: 'http://h/other' });
  // The text holds no address, so the first link has to come from the request id; the message
  // after it carries the address in its text.
  const message = { source: 'network', level: 'error', text: 'Failed', networkRequestId: '1' };
  phone.push({ method: 'Console.messageAdded', params: { message } });
  phone.push({ method: 'Network.corvaneConsoleMessages', params: { messages: [`Twice: ${url}`] } });
  await page.keyboard.press('Escape');
  const links = page.locator('.drawer').getByText(url, { exact: true });
  await expect.poll(() => links.count()).toBe(2);
  const details = page.locator('.network-item-view:visible');
  const opens = async () => {
    for (const link of await links.all()) {
      await link.click();
      await details.getByText('Headers', { exact: true }).click();
      await details.getByText(url).first().waitFor();
      await page.locator('#network-close-button').click();
    }
  };
  await opens();
  // Typing "other" hides the sign-in row and Clear then empties the list, yet both links must
  // still open the details.
  await page.locator('.panel.network').getByTitle('Filter', { exact: true }).click();
  await page.keyboard.type('other');
  await opens();
  await page.locator('.panel.network').getByTitle('Clear', { exact: true }).click();
  await opens();

  // Same frame id, new loaderId: the phone reports another page load, which the links do not
  // outlive.
  phone.push({ method: 'Page.frameNavigated', params: { frame: { ...frame, loaderId: 'new' } } });
  phone.push({ method: 'Network.corvaneConsoleMessages', params: { messages: ['The page has changed'] } });
  await page.locator('.drawer').getByText('The page has changed').waitFor();
  for (const [index, link] of (await links.all()).entries()) {
    // Index 0 gets the middle button and index 1 the left one. Notices add up, so the count goes
    // from 1 to 2.
    await link.click({ button: index ? 'left' : 'middle' });
    const notice = page.getByText('is not among the captured requests any more');
    await expect.poll(() => notice.count()).toBe(index + 1);
  }
  expect([await details.count(), page.context().pages().length]).toEqual([0, 1]);
});
