/*
 * Walks through the tree of the resources panel and checks what the chosen rows show, how links
 * lead there, and what survives a load. Most tests open the `stored` page, while others open a
 * bare one; the scripted phone replaces replies, pushes events or leaves commands unanswered.
 * `Resources` finds the way: `choose` opens the rows on a path and selects the last. Contents
 * arrive after the choice, so they are polled or waited for before anything is read at once.
 */
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { Resources } from './resources.ts';

const stored = 'scrutor.html?page=2';
const shop = 'https://shop.test';
/**
 * The start of a path for `choose`; the kind of resource and the file name are put behind it.
 */
const inShop = ['Frames', '(shop.test/)'];
/**
 * Kept in the order of the tree, since the whole list is compared with its rows.
 */
const categories = [
  'Frames',
  'Web SQL',
  'IndexedDB',
  'Local Storage',
  'Session Storage',
  'Cookies',
  'Application Cache',
];

test('a script shows as coloured text, an image with its size, a font with its letters', async ({ open }) => {
  const panel = await Resources.open(await open(stored));
  await panel.choose(...inShop, 'Scripts', 'cart.js');
  await panel.view.locator('.cm-line span[class]', { hasText: 'function' }).first().waitFor();
  await panel.page.keyboard.press('Control+g');
  // `press` waits for the field, so it fails if the shortcut opens no dialog; Esc clears the way
  // for the next choice.
  await panel.page.getByLabel('Go to line:').press('Escape');
  await panel.choose(...inShop, 'Fonts', 'dots.ttf');
  await panel.view.getByText('ABCDEFGHIJKLM').waitFor();
  await panel.choose(...inShop, 'Images', 'hero@2x.webp');
  await panel.view.getByText('96 × 64').waitFor();
  await panel.selectedRow.locator('img').waitFor();
});

test('a link in the console leads to its file, before the tab was ever opened', async ({ open }) => {
  // Uses the constructor and not `Resources.open`, which would click the tab and so spoil the
  // case.
  const panel = new Resources(await open(stored));
  const { page } = panel;
  await page.locator('.network-item').first().waitFor();
  await page.locator('#tab-console').click();
  await page.locator('.console-error-level a', { hasText: 'app.8f3a.js' }).first().click({ button: 'right' });
  await page.getByText('Open Link in Resources Panel').click();
  await expect.poll(() => panel.selectedRow.textContent()).toContain('app.8f3a.js');
  expect(await panel.selectedRow.locator('.bubble.error').allTextContents()).toEqual(['1']);

  await page.keyboard.press('F5');
  // After F5 the old tree may stand for a while, and a choice made in it would be lost. The wait
  // lets its selected row go first.
  await panel.selectedRow.filter({ hasText: 'app.8f3a.js' }).waitFor({ state: 'detached' });
  await panel.choose(...inShop, 'Scripts', 'app.8f3a.js');
  // Still one error after the load: the count starts afresh and does not add up to 2.
  await expect.poll(() => page.locator('.storage-tree .bubble.error').allTextContents()).toEqual(['1']);
});

test('a link to a file that no other panel takes is followed here', async ({ open, phone }) => {
  const panel = new Resources(await open(stored));
  await panel.page.locator('.network-item').first().waitFor();
  await panel.page.locator('#tab-console').click();
  const text = 'See https://img.shop.test/c/story.jpg';
  phone.push({
    method: 'Console.messageAdded',
    params: { message: { source: 'other', level: 'log', text } },
  });
  await panel.page.getByRole('link', { name: 'story.jpg' }).click();
  await expect.poll(() => panel.selectedRow.textContent()).toBe('story.jpg');
});

test('the chosen row is selected again after a load of the front-end, and of the page, and keys go on there', async ({
  open,
  phone,
}) => {
  const panel = await Resources.open(await open(stored));
  await panel.choose('Session Storage', shop);
  // This loads the front-end itself, whereas the F5 key further down has the inspected page
  // loaded.
  await panel.page.reload();
  await expect.poll(panel.rows).toContain('checkout-step|1');
  expect(await panel.selectedRow.textContent()).toBe(shop);

  // Counts the requests for items, so that one more than `before` shows that the load has reached
  // the storage view.
  const loads = () =>
    phone.received.filter(({ method }) => method === 'DOMStorage.getDOMStorageItems').length;
  const before = loads();
  await panel.cell('640').click();
  await panel.page.keyboard.press('F5');
  await expect.poll(loads).toBe(before + 1);
  await panel.view.locator('.data-grid:focus').waitFor();
  // The row of `640` was selected before the load, and `c41e07` is in the row below it. Arriving
  // there shows that both the selection and the keys were kept.
  await panel.page.keyboard.press('ArrowDown');
  await expect.poll(() => panel.view.locator('tr.selected').textContent()).toContain('c41e07');

  await panel.choose(...inShop, 'Scripts', 'cart.js');
  const line = panel.view.locator('.cm-line', { hasText: 'function' }).first();
  await line.click();
  // A handle stays with this one element, while a locator would find its successor too. Waiting
  // until it is hidden makes sure that the focus is then seen in the new editor.
  const shownFile = await panel.view.locator('.cm-content').elementHandle();
  await panel.page.keyboard.press('F5');
  await shownFile!.waitForElementState('hidden');
  await panel.view.locator('.cm-content:focus').waitFor();
});

test('the backend has a database or a storage shown', async ({ open, phone }) => {
  const panel = new Resources(await open(stored));
  await panel.page.locator('.network-item').first().waitFor();
  // Plays the backend's request to show an object; the hints say which one. The first such request
  // comes while the tab is still unopened.
  const inspect = (hints: object) =>
    phone.push({ method: 'Scrutor.inspect', params: { object: { type: 'object' }, hints } });
  inspect({ databaseId: 'catalogue' });
  await panel.view.locator('.database-query-prompt').waitFor();
  inspect({ domStorageId: { isLocalStorage: true, securityOrigin: shop } });
  await expect.poll(panel.rows).toContain('theme|light');
  expect(await panel.selectedRow.isVisible()).toBe(true);
});

test.for(['refuses', 'never answers'])(
  'a backend that %s leaves seven empty categories',
  async (kind, { open, phone }) => {
    if (kind === 'never answers') {
      // Without an answer to these the panel must still be usable, and not wait for a tree, a
      // database or a storage.
      for (const method of ['Page.getResourceTree', 'Database.enable', 'DOMStorage.enable'])
        phone.ignore(method);
    }
    const page = await open();
    const errors: string[] = [];
    page.on('console', message => message.type() === 'error' && errors.push(message.text()));
    const panel = await Resources.open(page);
    for (const category of categories) {
      await panel.choose(category);
      // The view holds nothing but the name of the category, so no content and no leftover of the
      // previous choice.
      expect(await panel.view.textContent()).toBe(category);
    }
    // Rows without children are leaves, so a category that had received any content would be
    // absent from this list.
    expect(await page.locator('.storage-tree li:not(.parent)').allTextContents()).toEqual(categories);
    expect([errors, await page.locator('#error-warning-count').textContent()]).toEqual([[], '']);
  },
);

test('a link in the traffic stays with the traffic', async ({ open, phone }) => {
  const page = await open();
  const url = 'http://app.test/start';
  // The second request names the first as its initiator, which gives the traffic a link to click.
  await phone.show(
    { url },
    { url: 'http://app.test/next', initiator: { type: 'parser', url, lineNumber: 1 } },
  );
  await page.locator('.initiator-column a').click();
  await page.locator('.highlighted-row, .network-item-view').first().waitFor();
  expect(await page.locator('.panel.resources').count()).toBe(0);
});

test('any name of a frame, a table or a key is a text, and can be selected', async ({ open, phone }) => {
  // A property that objects inherit, a piece of markup, and half of a surrogate pair: names that
  // break a lookup by plain key, an insertion as HTML, or a conversion of the text.
  const names = ['__proto__', '<img src=x onerror=alert(1)>', '\ud83d'];
  const frame = (id: string, name = '') => ({ frame: { id, name, url: `${shop}/`, securityOrigin: shop } });
  const frameTree = { ...frame('main'), childFrames: names.map(name => frame(name, name)) };
  phone.reply('Page.getResourceTree', { result: { frameTree } });
  phone.reply('Database.getDatabaseTableNames', { result: { tableNames: names } });
  const panel = await Resources.open(await open(stored));
  const { page } = panel;
  /** The next three rows down. The names are compared in the page: half a pair would not survive the way here. */
  const walk = async (selected: string) => {
    const found: number[] = [];
    for (const _ of names) {
      await page.keyboard.press('ArrowDown');
      // Runs in the page. The names travel as JSON, which writes the lone half as an escape in
      // plain letters, and are parsed only there.
      const find = (row: Element, json: string) =>
        JSON.parse(json).findIndex((name: string) => row.textContent.startsWith(name));
      found.push(await page.locator(selected).evaluate(find, JSON.stringify(names)));
    }
    // Each name must turn up once, in whatever order the rows stand. A row that matches none gives
    // -1 and fails the comparison.
    expect(found.sort()).toEqual([0, 1, 2]);
  };

  await panel.choose(...inShop);
  // Opens the chosen row, so that the next three rows down are its children.
  await page.keyboard.press('ArrowRight');
  await walk('.storage-tree li.selected');
  await panel.choose('Web SQL', 'catalogue');
  await page.keyboard.press('ArrowRight');
  await page.locator('.database-table-storage-tree-item').first().waitFor();
  await walk('.storage-tree li.selected');
  // `first` gives the walk a row to start from above the three names. Each name also serves as its
  // own value.
  phone.reply('DOMStorage.getDOMStorageItems', {
    result: { entries: ['first', ...names].map(name => [name, name]) },
  });
  await panel.choose('Local Storage', shop);
  // The text stands in both the key and the value cell, so the first of them is taken.
  await panel.cell('first').first().click();
  await walk('.resources-main tr.selected');
  // Had the markup been inserted as HTML, there would be an image with this source.
  expect(await page.locator('.panel.resources img[src="x"]').count()).toBe(0);
});
