import { expect } from 'vitest';
import { test } from './browser.ts';

test('settings open by key, last over a reload, and leave everything else as it was', async ({
  phone,
  open,
}) => {
  const page = await open();
  await page.locator('.panel.visible').waitFor();
  const screen = page.locator('#settings-screen');

  await page.keyboard.press('Control+F');
  await page.keyboard.type('users');
  await page.keyboard.press('F1');
  await page.getByLabel('Disable cache').waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  expect((await phone.command('Network.setCacheDisabled')).params).toEqual({ cacheDisabled: true });
  await page.keyboard.press('Escape');
  expect(await screen.count()).toBe(0);
  expect(await page.locator(':focus').inputValue()).toBe('users');

  await page.reload();
  // The first panel takes the focus when it comes.
  await page.locator('.panel.visible').waitFor();
  const button = page.getByTitle('Settings');
  await button.press('Enter');
  expect(await page.getByLabel('Disable cache').isChecked()).toBe(true);
  await page.keyboard.press('Enter');
  expect(await screen.count()).toBe(0);
});

test('the shortcuts fit a narrow window, scroll by key, and lead to their full list', async ({ open }) => {
  const page = await open();
  await page.setViewportSize({ width: 400, height: 600 });
  await page.getByTitle('Settings').click();
  await page.locator('#tab-shortcuts').click();
  const scroller = page.locator('.help-container-wrapper');
  expect(await scroller.evaluate(list => list.scrollWidth - list.clientWidth)).toBe(0);
  await scroller.getByText('Toggle drawer').click();
  await page.keyboard.press('End');
  await expect.poll(() => scroller.evaluate(list => list.scrollTop)).toBeGreaterThan(0);

  const [list] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByRole('link', { name: 'Full list of keyboard shortcuts and gestures' }).click(),
  ]);
  await list.getByRole('heading', { name: 'Keyboard shortcuts and gestures' }).waitFor();
  expect(await list.evaluate(() => opener)).toBeNull();
});
