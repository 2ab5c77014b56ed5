/*
 * Proves by garbage collection that nothing holds on to cleared rows and details, even while
 * answers are outstanding. The test opens them in several waiting states, clears the list and
 * counts which elements are left.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { test } from './browser.ts';

const names = (page: Page) => page.locator('.panel.network td.name-column');

test('"Clear" lets go of rows and details, whatever they wait for', async ({ phone, open }) => {
  const page = await open();
  const session = await page.context().newCDPSession(page);
  // This question never gets an answer, so the finished picture waits for its body as the open
  // exchanges wait for their end.
  phone.ignore('Network.getResponseBody');
  const picture = { contentType: 'image/png', body: 'picture' };
  await phone.show(
    ...[1, 2, 3].map(number => ({ ...picture, url: `http://h/${number}.png`, end: 'open' as const })),
    { url: 'http://h/text', contentType: 'text/plain', body: 'text', end: 'open' },
    { ...picture, url: 'http://h/last.png' },
  );
  // The others have been in view for as long by now.
  await phone.command('Network.getResponseBody');
  for (const tab of ['response', 'preview']) {
    for (const name of ['1.png', 'text', 'last.png']) {
      await names(page).getByText(name).click();
      await page.locator(`#tab-${tab}`).click();
      await page.getByText('The response is still on its way.').waitFor();
    }
  }
  // Weak references let the elements go; plain ones in this array would keep them alive
  // themselves. Five rows and one details view make the six.
  const held = await page.evaluateHandle(() =>
    Array.from(
      document.querySelectorAll('.network-item, .network-item-view'),
      element => new WeakRef(element),
    ),
  );
  expect(await held.evaluate(references => references.length)).toBe(6);
  await page.getByTitle('Clear', { exact: true }).click();
  // Until the focus moves on, the way back to where it was is kept.
  await page.getByTitle('Filter').click();
  // `deref` gives nothing for a collected element. One collection may not reach them all, hence
  // the poll that repeats it.
  const countHeld = async () => {
    await session.send('HeapProfiler.collectGarbage');
    return held.evaluate(references => references.filter(reference => reference.deref()).length);
  };
  await expect.poll(countHeld).toBe(0);
});
