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
  await page.getByRole('link', { name: 'about:blank' }).click({ button: 'middle' });
  await page.getByRole('link', { name: address }).click({ button: 'middle' });
  const tabs = () => page.context().pages();
  await until(() => expect(tabs().map(tab => tab.url())).toContain(address));
  expect(tabs()).toHaveLength(2);
});
