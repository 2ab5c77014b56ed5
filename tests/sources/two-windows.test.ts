import { expect } from 'vitest';
import { test } from '../browser.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

test('what two windows have stored side by side is there in both after a reload', async ({ open }) => {
  const desks = [new SourcesDesk(await open(storedData)), new SourcesDesk(await open(storedData))];
  for (const [index, desk] of desks.entries()) {
    const { page } = desk;
    await page.bringToFront();
    await desk.openFile(`cart.ts:${3 + index}`);
    await desk.lineNumber(3 + index).click();
    await page.locator('#tab-snippets').click();
    await desk.choose(page.locator('.navigator:visible'), 'New');
    await page.keyboard.press('Control+A');
    await page.keyboard.insertText(`from window ${index}`);
    await page.keyboard.press('Enter');
  }
  for (const { page } of desks) await page.reload();
  for (const desk of desks) {
    await desk.page.bringToFront();
    await desk.openFile('cart.ts');
    await expect.poll(() => desk.marks()).toEqual(['3', '4']);
    await desk.page.locator('#tab-snippets').click();
    const names = desk.page.locator('.navigator:visible li');
    await expect.poll(() => names.allInnerTexts()).toEqual(['from window 0', 'from window 1']);
  }
});
