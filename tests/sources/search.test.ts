/*
 * Follows two ways between the panels: from a search result to its place in the source, and from a
 * file to its network entry. Both tests wait for a network item first, so that the window has
 * received something before they act.
 */
import { expect } from 'vitest';
import { test } from '../browser.ts';

test('the key opens the search with the selected word, and closes it from the field', async ({ open }) => {
  const page = await open('scrutor.html?page=2');
  const field = page.getByPlaceholder('Search sources');
  await page.locator('.network-item').first().waitFor();
  await page.keyboard.press('Control+Shift+F');
  await field.fill('file:cart.ts RangeError');
  await field.press('Enter');
  const match = page.locator('.search-match-content');
  const { x, y, width, height } = (await match.boundingBox())!;
  // A drag from one pixel inside the left edge to one inside the right. It has to select the text,
  // while the plain click afterwards opens the file.
  await page.mouse.move(x + 1, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width - 1, y + height / 2);
  await page.mouse.up();
  expect(await page.evaluate(() => String(getSelection()))).toContain('RangeError');
  await match.click();

  await page.locator('.sources .cm-content').getByText('RangeError').waitFor();
  // The click has put the caret before the match, so this selects the word that the search field
  // then takes over.
  await page.locator('.sources .cm-content').press('Control+Shift+ArrowRight');
  await page.keyboard.press('Control+Shift+F');
  expect(await page.locator('input:focus').inputValue()).toBe('RangeError');
  await page.keyboard.press('Control+Shift+F');
  await field.waitFor({ state: 'detached' });
});

test('a file leads to the exchange that brought it', async ({ open }) => {
  const page = await open('scrutor.html?page=2');
  await page.locator('.network-item').first().waitFor();
  // What the page had loaded before the window was there has no exchange.
  await page.keyboard.press('F5');
  await page.locator('.network-red-divider').waitFor();
  await page.locator('#tab-sources').click();
  await page.locator('.navigator li').getByText('(index)').first().click({ button: 'right' });
  // Asked first: the row is lit for a moment only.
  const litRow = page.locator('.panel.network .highlighted-row').textContent();
  await page.getByText('Reveal in Network Panel').click();
  // The row's text begins with the name `en/`, followed directly by the method.
  expect(await litRow).toMatch(/^en\/GET/);
});
