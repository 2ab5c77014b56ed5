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
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  expect((await phone.command('Network.setCacheDisabled')).params).toEqual({ cacheDisabled: true });
  await page.keyboard.press('Escape');
  expect(await screen.count()).toBe(0);
  expect(await page.locator(':focus').inputValue()).toBe('users');

  await page.reload();
  const button = page.getByTitle('Settings');
  await button.press('Enter');
  expect(await page.getByLabel('Disable cache').isChecked()).toBe(true);
  await page.keyboard.press('Enter');
  expect(await screen.count()).toBe(0);
});
