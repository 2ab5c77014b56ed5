/*
 * Edits and deletes what the storages hold, through the same panel a user has, and checks the grid
 * after each step. `Resources` supplies the clicks and reads the grid as one string per row, its
 * cells joined by bars. Rows are polled, because a change shows only once the backend has
 * answered. Where a failure or the commands matter, a test replaces the answer of the phone or
 * searches what it has received.
 */
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { switchOn } from '../experiments.ts';
import { Resources } from './resources.ts';

const stored = 'scrutor.html?page=2';
const session = ['Session Storage', 'https://shop.test'];
const items = ['checkout-step|1', 'scroll:/en/|640', 'tab|c41e07'];

test('an item is added, renamed and deleted, and a refresh shows the same each time', async ({ open }) => {
  const panel = await Resources.open(await open(stored));
  // Compares twice: first what the grid shows after the edit, then what a refresh fetches again.
  // The closing `|` is the empty last row, two blank cells in which a new item is begun.
  const expectItems = async (...added: string[]) => {
    await expect.poll(panel.rows).toEqual([...items, ...added, '|']);
    await panel.button('Refresh').click();
    await expect.poll(panel.rows).toEqual([...items, ...added, '|']);
  };
  await panel.choose(...session);
  await expectItems();
  // Typing into the empty row begins an item; Tab leads on to its value, where `olive` is typed
  // and Enter confirms it.
  await panel.edit(panel.view.locator('tr.revealed').last(), 'colour', 'Tab');
  await panel.page.keyboard.type('olive\n');
  await expectItems('colour|olive');
  await panel.edit(panel.cell('colour'), 'leather');
  await expectItems('leather|olive');
  await panel.cell('leather').click();
  await panel.page.keyboard.press('Delete');
  await expectItems();
});

test('an item whose new name is refused stands under its old one; the console says why, and takes no key', async ({
  open,
  phone,
}) => {
  // Taken before the replacement below and bound to the phone, so that other commands still get
  // their usual answer and do not call the replacement again.
  const answer = phone.answer.bind(phone);
  phone.answer = (window, command) =>
    command.params.key === 'forbidden'
      ? { error: { code: -32000, message: 'Not that name' } }
      : answer(window, command);
  const panel = await Resources.open(await open(stored));
  await panel.choose(...session);
  await panel.edit(panel.cell('tab'), 'forbidden');
  await panel.page.locator('.console-error-level', { hasText: 'Not that name' }).waitFor();
  await expect.poll(panel.rows).toEqual([...items, '|']);
  // The drawer is open.
  await expect.poll(async () => (await panel.page.locator('.drawer').boundingBox())?.height).toBe(200);
  // The first line break is Enter, which opens the selected name for editing, so `label` replaces
  // it. This works only if the opening console has left the focus in the grid.
  await panel.page.keyboard.type('\nlabel\n');
  // `slice` drops the `tab` item, whose value now stands under the new name.
  await expect.poll(panel.rows).toEqual([...items.slice(0, -1), 'label|c41e07', '|']);
});

test('cookies are deleted one by one, or all at once', async ({ open }) => {
  const panel = await Resources.open(await open(stored));
  await panel.choose('Cookies', 'shop.test');
  await panel.cell('currency').click();
  await panel.button('Delete').click();
  // The bracket pins the number down: without it, 14 cookies would match as well.
  await expect.poll(() => panel.selectedRow.textContent()).toContain('(4 cookies');
  await panel.button('Clear').click();
  await panel.view.getByText('No cookies for this host.').waitFor();
});

test('an order opens inside its row, and clearing the store empties its index too', async ({
  open,
  phone,
}) => {
  const panel = await Resources.open(await open(stored));
  const orders = ['IndexedDB', 'shop', 'orders'];
  const rows = panel.view.locator('tr.revealed');
  await panel.choose(...orders, 'customer');
  await panel.view.getByText('Primary key (Key path: "id")').waitFor();
  await expect.poll(() => rows.count()).toBe(50);
  // An index cannot be cleared by itself, so the button is off here, though it works further down
  // with the store chosen.
  expect(await panel.button('Clear object store').isDisabled()).toBe(true);

  await panel.choose(...orders);
  await rows.first().getByText('Object').click();
  const total = (await rows.first().getByText('total').boundingBox())!;
  // The opened object makes its row taller: the second row must begin at or below the lower edge
  // of the `total` line, not be covered by it.
  expect((await rows.nth(1).boundingBox())!.y).toBeGreaterThanOrEqual(total.y + total.height);
  await panel.page.keyboard.press('ControlOrMeta+A');
  // Sends a copy event with a clipboard of its own. The handlers run during `dispatchEvent`, so
  // the text can be read right after it, without touching the system's clipboard.
  const copied = await panel.page.evaluate(() => {
    const clipboardData = new DataTransfer();
    document.activeElement!.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
    return clipboardData.getData('text/plain');
  });
  expect(copied.split('\n')[0]).toMatch(/^0\t1\tObject customer: ".*" id: 1 /);

  const field = panel.page.getByPlaceholder('Start from key');
  // Takes the latest request, as earlier pages and keys have sent some too.
  const lowerBound = () =>
    phone.received.findLast(({ method }) => method === 'IndexedDB.requestData')!.params.keyRange;
  // `{` is no complete JSON, and `true` is JSON but no valid key for IndexedDB; both have to be
  // searched for as plain strings.
  for (const string of ['{', 'true']) {
    await field.fill(string);
    await expect.poll(lowerBound).toMatchObject({ lower: { type: 'string', string } });
  }
  // Read as a number, 70 becomes the first key. A page holds 50 rows, keys 70 to 119, so the next
  // one starts at row 50 with key 120, the last order.
  await field.fill('70');
  await expect.poll(async () => (await panel.rows())[0]).toBe('0|70|Object');
  await panel.button('Show next page.').click();
  await expect.poll(panel.rows).toEqual(['50|120|Object']);

  await panel.button('Clear object store').click();
  await expect.poll(panel.rows).toEqual([]);
  await panel.choose(...orders, 'customer');
  // An empty grid could also mean that the answer is still on its way, so the rows are read only
  // when the button is ready again.
  await expect.poll(() => panel.button('Refresh').isEnabled()).toBe(true);
  expect(await panel.rows()).toEqual([]);
});

test('a wrong statement shows its error, and Up brings it back', async ({ open }) => {
  const panel = await Resources.open(await open(stored));
  const { keyboard } = panel.page;
  await panel.choose('Web SQL', 'catalogue', 'wishes');
  await panel.view.getByText('table is empty.').waitFor();
  await panel.choose('Web SQL', 'catalogue');
  await panel.view.click();
  // Each line break sends a statement: the first gives a table, the second an error, and both
  // results must be shown.
  await keyboard.type('select * from products\nSELEC 1\n');
  await expect
    .poll(() => panel.view.locator('.database-user-query:has(.error)').textContent())
    .toMatch(/^SELEC 1This page has no SQL engine/);
  await expect.poll(async () => (await panel.rows())[0]).toMatch(/^1041\|/);
  await keyboard.press('ArrowUp');
  expect(await panel.view.locator('.database-query-prompt').textContent()).toBe('SELEC 1');
});

test('the application cache lists its files, and says how it stands', async ({ open }) => {
  const panel = await Resources.open(await open(stored));
  await panel.choose('Application Cache', 'offline.appcache', 'shop.test');
  // The state is read without waiting, so the list of files has to be there first.
  await panel.cell('https://cdn.shop.test/assets/main.css').waitFor();
  expect(await panel.page.locator('.application-cache-state').allTextContents()).toEqual(['Online', 'IDLE']);
});

test('with the experiment on, a file is read and, after the question, deleted', async ({ open }) => {
  // `stored` already has a query, so the switch is added with an ampersand.
  const page = await open(`${stored}&experiments`);
  await switchOn(page, 'FileSystem inspection');
  const panel = await Resources.open(page);
  const row = (name: string) => panel.view.locator('li', { hasText: name });
  await panel.choose('FileSystem', 'persistent');
  await row('pictures').dblclick();
  await row('waiting.gif').click();
  await panel.view.getByText('Binary File').waitFor();
  await row('receipts').dblclick();
  await row('order-118.txt').click();
  await panel.view.getByText('1 × Olive Tote').waitFor();

  // Set up before the click, because the dialog holds up the page until it is answered. The
  // promise passes on the message, to be compared once the click is through.
  const question = page.waitForEvent('dialog').then(async dialog => {
    await dialog.accept();
    return dialog.message();
  });
  await panel.button('Delete').click();
  expect(await question).toBe('Are you sure you want to delete the selected entry?');
  await row('order-118.txt').waitFor({ state: 'detached' });
  // With the file gone, the selection falls back to the folder that held it.
  expect(await panel.view.locator('li.selected').textContent()).toBe('receipts');
});
