/*
 * Copies in the built pages with real keys and menus, then pastes into a bare `textarea` that the
 * test has added, since its value shows the clipboard as plain text. The field is new or emptied
 * before a paste wherever old text could be mistaken for the pasted one. Other tests stop at the
 * selection itself: what "Select all" and repeated clicks take in, and what they leave out.
 */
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
  // The blank line, the markup and the spaces at the end could be lost or changed if the text went
  // through rendered HTML.
  const value = 'GET / HTTP/1.1\n\n<b>ä</b>  ';
  const report = (event: string, params: object) =>
    phone.push({ method: `Network.${event}`, params: { requestId: '1', timestamp: 1, ...params } });
  report('requestWillBeSent', { request: { url: 'http://h/article', method: 'GET', headers: {} } });
  report('responseReceived', { type: 'Other', response: { status: 200, headers: {}, headersText: value } });
  // The status comes with the second message, so the headers are known when the menu opens.
  await page.locator('.network-item', { hasText: '200' }).click({ button: 'right' });
  await page.locator('.soft-context-menu').getByText('Copy Response Headers').click();
  await field.focus();
  // What the program copies must not look like a copy by the user to other listeners.
  expect(await pageCopies.evaluate(seen => seen.length)).toBe(0);
  await page.keyboard.press('ControlOrMeta+V');
  expect(await field.inputValue()).toBe(value);

  await field.fill('own');
  // ArrowRight drops the selection and puts the caret behind `own`. Without it the paste would
  // replace the text, and `own` would hide whether anything was pasted.
  for (const key of ['ControlOrMeta+A', 'ControlOrMeta+C', 'ArrowRight', 'ControlOrMeta+V'])
    await page.keyboard.press(key);
  expect(await pageCopies.evaluate(seen => seen.length)).toBe(1);
  expect(await field.inputValue()).toBe('ownown');
});

test('what the browser has refused to copy is copied by the button that then has the focus', async ({
  phone,
  open,
}) => {
  const page = await open();
  await phone.show({ url: 'http://h/one' }, { url: 'http://h/two' }, { url: 'http://h/three' });
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  const field = page.locator('body > textarea');
  // Enter and Space press the focused button. Escape copies nothing, so the third round still
  // finds the address of the second.
  for (const [name, key, copied] of [
    ['one', 'Enter', 'http://h/one'],
    ['two', 'Space', 'http://h/two'],
    ['three', 'Escape', 'http://h/two'],
  ]) {
    // As Safari does with a text that comes later than the click.
    await page.evaluate(() => {
      // Fails once: `delete` gives true, so the call returns false, and the browser's own method
      // shows through again for the button.
      document.execCommand = () => !delete (document as Partial<Document>).execCommand;
    });
    await page.locator('td.name-column', { hasText: name }).click({ button: 'right' });
    await page.locator('.soft-context-menu').getByText('Copy Link Address').click();
    await page.getByText('Nothing was copied yet').waitFor();
    await page.keyboard.press(key);
    expect(await page.locator('.help-window-main').count()).toBe(0);
    await field.fill('');
    await field.press('ControlOrMeta+V');
    expect(await field.inputValue()).toBe(copied);
  }
});

test('copying out of an empty table leaves the clipboard as it was', async ({ phone, open }) => {
  const page = await open();
  await phone.command('Network.canClearBrowserCookies');
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  const field = page.locator('body > textarea');
  // Puts a known text on the clipboard, so that an empty copy over it would be noticed.
  await field.fill('kept');
  await field.press('ControlOrMeta+A');
  await field.press('ControlOrMeta+C');
  await page.locator('#tab-logs').click();
  const panel = page.locator('.panel.logs');
  // From the focus on its button, "Select all" means the whole panel.
  for (const part of [panel.locator('.data-grid'), panel.getByTitle('Clear')]) {
    await part.click();
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.press('ControlOrMeta+C');
    // Emptied first, so `kept` can only come from the clipboard.
    await field.fill('');
    await field.press('ControlOrMeta+V');
    expect(await field.inputValue()).toBe('kept');
  }
});

test('a selection of thousands of lines is copied whole', async ({ phone, open }) => {
  const page = await open();
  await phone.command('Network.canClearBrowserCookies');
  await page.locator('.toolbar #tab-console').click();
  const lines = Array.from({ length: 5000 }, (_, index) => `line ${index};`);
  phone.push({ method: 'Network.corvaneConsoleMessages', params: { messages: lines } });
  const row = (index: number) => page.locator('.console-message', { hasText: lines[index] });
  const list = page.locator('#console-messages');
  await row(4999).waitFor();
  await list.evaluate(element => element.scrollTo(0, 0));
  await row(9).dblclick({ position: { x: 32, y: 8 } });
  await expect
    .poll(async () => {
      await list.evaluate(element => element.scrollTo(0, element.scrollHeight * 0.8 - 200));
      return row(3999).isVisible();
    })
    .toBe(true);
  await row(3999).click({ position: { x: 500, y: 8 }, modifiers: ['Shift'] });

  const copyAndPaste = async () => {
    await page.keyboard.press('ControlOrMeta+C');
    await page.evaluate(() => document.body.append(document.createElement('textarea')));
    const field = page.locator('body > textarea').last();
    await field.focus();
    await page.keyboard.press('ControlOrMeta+V');
    return (await field.inputValue()).split('\n');
  };
  expect(await copyAndPaste()).toEqual(lines.slice(9, 4000));
  await row(3998).dblclick({ position: { x: 32, y: 8 } });
  await page.keyboard.press('ControlOrMeta+A');
  // The proxy's own line stands before the 5000 others.
  expect(await copyAndPaste()).toEqual([expect.stringContaining('The proxy listens on'), ...lines]);
});

test('"Select all" in a request\'s headers leaves the list beside them out', async ({ phone, open }) => {
  const page = await open();
  await phone.show({ url: 'http://h/one', headers: ['X-One', '1'] }, { url: 'http://h/other' });
  await page.locator('td.name-column', { hasText: 'one' }).click();
  await page.locator('#tab-headers').click();
  const header = page.locator('.network-item-view').getByText('X-One');
  const selectAll = async () => {
    await page.keyboard.press('ControlOrMeta+A');
    return page.evaluate(() => String(getSelection()));
  };
  await header.click();
  const selected = await selectAll();
  expect(selected).toContain('http://h/one');
  expect(selected).toContain('X-One');
  expect(selected).not.toContain('other');
  // Pressing the keys again must not widen the selection to the list.
  expect(await selectAll()).toBe(selected);
  expect(await selectAll()).toBe(selected);
  await header.click();
  expect(await selectAll()).toBe(selected);
});

test('a double click in a long request body selects its word, a triple click its line, as far as they go', async ({
  phone,
  open,
}) => {
  const page = await open();
  const word = 'x'.repeat(40_000);
  await phone.show({ url: 'http://h/upload', method: 'POST', postData: `one ${word}\nnext line` });
  await page.locator('td.name-column', { hasText: 'upload' }).click();
  await page.locator('#tab-headers').click();
  const body = page.locator('.header-value', { hasText: 'next line' });
  // The point 200 px to the right is inside the long word. Two clicks must stop at the space
  // before it and three at the line break, without cutting the 40,000 letters short.
  for (const [clickCount, expected] of [
    [2, word],
    [3, `one ${word}`],
  ] as const) {
    await body.click({ clickCount, position: { x: 200, y: 8 } });
    expect((await page.evaluate(() => String(getSelection()))).trim()).toBe(expected);
  }
});

test('what was pasted into the console comes back with the caret behind it', async ({ open }) => {
  const page = await open();
  await page.locator('.toolbar #tab-console').click();
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  await page.locator('body > textarea').fill('one\n');
  for (const key of ['A', 'C']) await page.keyboard.press(`ControlOrMeta+${key}`);
  const prompt = page.locator('#console-prompt');
  await prompt.click();
  await page.keyboard.type('typed before');
  // The paste is undone and redone, and the `!` then shows where the caret is: behind the pasted
  // line break, not at the start.
  for (const key of ['ControlOrMeta+A', 'Delete', 'ControlOrMeta+V', 'Control+Z', 'Control+Shift+Z'])
    await page.keyboard.press(key);
  await page.keyboard.type('!');
  expect(await prompt.textContent()).toBe('one\n!');
});
