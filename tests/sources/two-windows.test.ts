/*
 * Opens the stored data in two windows that share one localStorage and checks how their work in
 * the sources panel comes together there. The first test lets both windows write before either
 * reloads, so a window that stored its whole list from memory would drop the entry of the other.
 * The second saves a snippet from one window while the other has it open, first without and then
 * with unsaved text.
 */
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
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.insertText(`from window ${index}`);
    await page.keyboard.press('Enter');
  }
  // The reloads wait until both windows have written, so what follows is read from storage and not
  // from memory.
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

test('a snippet shows what another window has saved, and is not saved over that unasked', async ({
  open,
}) => {
  const one = new SourcesDesk(await open(storedData));
  const showSnippet = async ({ page, editor }: SourcesDesk, text: string) => {
    await page.locator('#tab-snippets').click();
    await page.locator('.navigator:visible li', { hasText: 'Snippet 1' }).click();
    await editor.getByText(text).waitFor();
    await editor.click();
  };
  // Reads through window one whichever window saved.
  const stored = () => one.page.evaluate(() => JSON.parse(localStorage.snippets)[0].content);
  await one.openFile('cart.ts');
  await one.page.locator('#tab-snippets').click();
  await one.choose(one.page.locator('.navigator:visible'), 'New');
  await one.page.keyboard.press('Enter');
  await one.page.keyboard.insertText('first();');
  await one.page.keyboard.press('Control+S');
  await expect.poll(stored).toBe('first();');
  await one.openFile('cart.ts');

  const two = new SourcesDesk(await open(storedData));
  await two.openFile('cart.ts');
  const saveInTwo = async (text: string) => {
    await two.page.bringToFront();
    // Each saved text ends in a semicolon, so this waits for whatever content is there.
    await showSnippet(two, ';');
    await two.page.keyboard.press('Control+A');
    await two.page.keyboard.insertText(text);
    await two.page.keyboard.press('Control+S');
    await expect.poll(stored).toBe(text);
    await one.page.bringToFront();
  };
  await saveInTwo('second();');
  await showSnippet(one, 'second();');
  await one.page.keyboard.insertText('mine();');
  const questions: string[] = [];
  one.page.on('dialog', question => {
    questions.push(question.message());
    // An open dialog holds up the page until it is answered, and dismissing it refuses the
    // overwriting.
    void question.dismiss();
  });
  await saveInTwo('third();');
  await one.page.keyboard.press('Control+S');
  await one.page.getByText('was not saved: it was changed externally').waitFor();
  expect([await stored(), questions.at(-1)]).toEqual(['third();', expect.stringContaining('overwrite')]);
  await one.editor.getByText('mine();').waitFor();
});
