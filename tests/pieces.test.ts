/*
 * Tests what the window does while parts of its code, fetched as separate scripts, are late or
 * fail to load. Most tests open a window, put a route handler on one script and reload, so that
 * the test decides when the request is answered and whether it succeeds. They then use the feature
 * too early, let the script come or fail, and check that the user's action was kept, or that a
 * message appears and a later click tries again. The last test reads the built files and checks
 * what the first load names.
 */
import { readdirSync, readFileSync } from 'node:fs';
import type { Page, Route } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';
import { savedBy } from './downloads.ts';

const tab = (page: Page, name: string) => page.locator('.tabbed-pane-header-tab', { hasText: name });
const row = (page: Page, name: string) => page.locator('.network-item', { hasText: name });
const logsPanel = (page: Page) => page.locator('.panel.logs.visible');

/** Loads the window anew, with the requests for a panel's piece in the test's hands. */
async function reloadWith(
  page: Page,
  serve: (route: Route) => Promise<void>,
  piece = 'logs-panel',
): Promise<void> {
  // The route must be in place before the reload, because the new load may ask for the script at
  // once. The star stands for the part of the file name that follows the piece's name.
  await page.route(`**/${piece}-*.js`, serve);
  await page.reload();
}

describe('a panel that comes after the traffic', () => {
  test('has its tab selected at once, and appears when its piece comes', async ({ phone, open }) => {
    const page = await open();
    await page.locator('.panel.network.visible').waitFor();
    // A promise runs its executor at once, so after the next line release is the real resolver;
    // the empty function only gives the variable a value until then.
    let release = () => {};
    const released = new Promise<void>(resolve => (release = resolve));
    await reloadWith(page, route => released.then(() => route.continue()));
    await page.locator('.panel.network.visible').waitFor();
    // Traffic is shown while the piece is still held back, which proves that the window does not
    // wait for it.
    await phone.show({ url: 'http://h/early', contentType: 'text/plain', body: 'x' });
    await row(page, 'early').waitFor();

    await tab(page, 'Logs').click();
    expect(await tab(page, 'Logs').getAttribute('class')).toContain('selected');
    // The network panel is gone although the logs panel has nothing to show yet: the area stays
    // empty and does not keep the old panel under the new tab.
    expect(await page.locator('.main-window-panels').innerText()).toBe('');
    release();
    await logsPanel(page).waitFor();
  });

  test('gets what is typed after its key, also when it comes late', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    let release = () => {};
    const released = new Promise<void>(resolve => (release = resolve));
    await reloadWith(page, route => released.then(() => route.continue()), 'sources-panel');
    await row(page, 'shop.test').first().waitFor();
    await page.keyboard.press('Control+P');
    // Typed while the script is held, so these letters have to be kept and handed to the dialog
    // once it exists.
    await page.keyboard.type('cart');
    release();
    await page.locator('.filtered-item-list-dialog-item', { hasText: 'cart.ts' }).waitFor();
    await page.keyboard.type('.ts:12');
    await page.keyboard.press('Enter');
    await page.getByText('Line 12, Column').waitFor();
  });

  test('has a search across its files that gets what is typed after its key, also when it comes late', async ({
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    let release = () => {};
    const released = new Promise<void>(resolve => (release = resolve));
    await reloadWith(page, route => released.then(() => route.continue()), 'sources-panel');
    await row(page, 'shop.test').first().waitFor();
    await page.keyboard.press('Control+Shift+F');
    await page.keyboard.type('cart');
    release();
    // Checks the focused field, as the text must land in the search input and not just somewhere
    // in the drawer.
    await expect.poll(() => page.locator('.drawer input:focus').inputValue()).toBe('cart');
  });

  test('says that it could not be loaded, and comes at the next click', async ({ open }) => {
    const page = await open();
    let isServed = false;
    // The flag is read for each request, so the same handler refuses the first one and lets the
    // retry through.
    await reloadWith(page, route => (isServed ? route.continue() : route.abort()));
    await tab(page, 'Logs').click();
    await page.getByText('This panel could not be loaded.').waitFor();
    isServed = true;
    await tab(page, 'Logs').click();
    await logsPanel(page).waitFor();
  });

  test('opens again after a reload, and no exchange is lost behind it', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    const summary = page.locator('.panel.network .network-summary-bar');
    await row(page, 'shop.test').first().waitFor();
    await tab(page, 'Logs').click();
    await logsPanel(page).waitFor();
    // The window comes back with Logs in front, so the network panel has to catch up with traffic
    // it was not there to show.
    await page.reload();
    await logsPanel(page).waitFor();
    await tab(page, 'Network').click();

    const other = await open('scrutor.html?page=2');
    // The summary begins with a number; parseInt gives NaN while there is none, and that counts as
    // 0.
    const count = async (bar: typeof summary) => Number.parseInt((await bar.textContent())!, 10) || 0;
    const otherSummary = other.locator('.panel.network .network-summary-bar');
    // Without this floor the comparison below could succeed at once with 0 and 0.
    await expect.poll(() => count(otherSummary)).toBeGreaterThan(50);
    // Both windows may still be receiving, so the difference is polled and not a fixed total.
    await expect.poll(async () => (await count(summary)) - (await count(otherSummary))).toBe(0);
  });
});

test('the details of a request that is opened before their code has come appear with it, or say that they cannot', async ({
  phone,
  open,
}) => {
  const page = await open();
  const nameOf = (name: string) => row(page, name).locator('.name-column');
  let isServed = false;
  let release = () => {};
  let released: Promise<void>;
  // Each call puts up a new gate. The handler looks at the variable when a request arrives, so
  // later requests wait for the newest gate, while isServed is read only after the gate opens.
  const hold = () => (released = new Promise(resolve => (release = resolve)));
  hold();
  const serve = (route: Route) => released.then(() => (isServed ? route.continue() : route.abort()));
  await reloadWith(page, serve, 'network-item-view');
  await page.locator('.panel.network.visible').waitFor();
  await phone.show({ url: 'http://h/first', contentType: 'text/plain', body: 'one' });
  await phone.show({ url: 'http://h/second', contentType: 'text/plain', body: 'two' });
  await nameOf('first').click();
  release();
  await page.getByText('The details could not be loaded.').waitFor();

  // The flag is set before the new gate opens, so the next request for the details succeeds.
  isServed = true;
  hold();
  // Three clicks during one wait: the last row chosen must win, and the earlier choices must not
  // leave views of their own behind.
  await nameOf('second').click();
  await nameOf('first').click();
  await nameOf('second').click();
  release();
  await page.locator('.network-item-view').getByText('two').waitFor();
  expect(await page.locator('.network-item-view').count()).toBe(1);
});

test('a response whose code view could not be loaded comes at the next click on its row', async ({
  phone,
  open,
}) => {
  const page = await open();
  let isServed = false;
  await reloadWith(page, route => (isServed ? route.continue() : route.abort()), 'multiline-editor');
  await page.locator('.panel.network.visible').waitFor();
  await phone.show({ url: 'http://h/first', contentType: 'text/plain', body: 'one' });
  await row(page, 'first').locator('.name-column').click();
  await page.locator('#tab-response').click();
  await page.getByText('The code view could not be loaded.').waitFor();
  // The details are already open at the response. A click on the same row has to fetch the editor
  // again, though the selection does not change.
  isServed = true;
  await row(page, 'first').locator('.name-column').click();
  await page.locator('.network-item-view').getByText('one').waitFor();
});

test('traffic that is saved before the code for it has come is saved with it, and once, or the list says that it cannot', async ({
  phone,
  open,
}) => {
  const page = await open();
  let isServed = false;
  let release = () => {};
  let released = new Promise<void>(resolve => (release = resolve));
  const serve = (route: Route) => released.then(() => (isServed ? route.continue() : route.abort()));
  await reloadWith(page, serve, 'har-export');
  await page.locator('.panel.network.visible').waitFor();
  await phone.show({ url: 'http://h/first', contentType: 'text/plain', body: 'one' });
  const save = async () => {
    await row(page, 'first').click({ button: 'right' });
    await page.getByText('Save as HAR with Content').click();
  };
  await save();
  // isServed is still false, so opening the gate makes the first attempt fail.
  release();
  await page.getByText('The export could not be loaded.').waitFor();

  isServed = true;
  // A fresh gate for the second attempt; the old one is open for good and would let the script
  // through before both saves are made.
  released = new Promise<void>(resolve => (release = resolve));
  const names: string[] = [];
  // Listens before the saves, so that a surplus download is counted as well.
  page.on('download', download => names.push(download.suggestedFilename()));
  // Two saves while the code is held must give one file, with one entry for the one exchange.
  await save();
  await save();
  const { text } = await savedBy(page, async () => release());
  expect(JSON.parse(text).log.entries).toHaveLength(1);
  // A save with the code present, which also gives a surplus file from the held saves time to show
  // up: the total must be 2, not 3.
  await savedBy(page, save);
  expect(names).toHaveLength(2);
});

test('settings that could not be loaded say so, and open at the next click', async ({ open }) => {
  const page = await open();
  let isServed = false;
  await reloadWith(page, route => (isServed ? route.continue() : route.abort()), 'settings-screen');
  await page.locator('.panel.network.visible').waitFor();
  await page.getByTitle('Settings').click();
  await page.getByText('The settings could not be loaded.').waitFor();
  isServed = true;
  await page.getByTitle('Settings').click();
  await page.getByLabel('Disable cache').waitFor();
});

test('what is logged before the code of trees has come opens with it, or says that it cannot and has it fetched again', async ({
  phone,
  open,
}) => {
  const page = await open();
  let isServed = false;
  let release = () => {};
  const released = new Promise<void>(resolve => (release = resolve));
  // There is one gate here and it stays open once released, so the later retry depends on isServed
  // alone.
  const serve = (route: Route) => released.then(() => (isServed ? route.continue() : route.abort()));
  await reloadWith(page, serve, 'trees');
  await page.locator('.panel.network.visible').waitFor();
  await tab(page, 'Console').click();
  const frame = { functionName: 'checkout', url: 'http://shop.test/a.js', lineNumber: 1, columnNumber: 1 };
  const bag = { type: 'object', objectId: '1', description: 'Bag' };
  // Two things that need the tree code: a stack trace under an error, and an object that can be
  // opened.
  for (const message of [
    { source: 'javascript', level: 'error', text: 'broken', stackTrace: [frame] },
    { source: 'console-api', text: '', parameters: [bag] },
  ])
    phone.push({ method: 'Console.messageAdded', params: { message } });
  phone.reply('Runtime.getProperties', {
    result: { result: [{ name: 'total', value: { type: 'number', value: 7 } }] },
  });
  await page.getByText('Bag').waitFor();
  release();
  const unopenable = page.getByTitle('What this holds could not be loaded.');
  // One mark on the error and one on the object.
  await expect.poll(() => unopenable.count()).toBe(2);

  isServed = true;
  // The first click on each has the code fetched again and takes the mark away; the second pair of
  // clicks below opens them. Waiting for 0 marks in between keeps the two apart.
  await page.getByText('broken').click();
  await page.getByText('Bag').click();
  await expect.poll(() => unopenable.count()).toBe(0);
  await page.getByText('broken').click();
  await page.getByText('Bag').click();
  await page.getByText('checkout').waitFor();
  await page.getByText('total').first().waitFor();
});

// Reads the output of a build, so dist must exist before the test runs.
test('the first load holds neither the editor, nor the details, nor the panels that come later', () => {
  const dist = new URL('../dist/', import.meta.url);
  const page = readFileSync(new URL('scrutor.html', dist), 'utf8');
  const scripts = readdirSync(new URL('assets/', dist)).filter(name => name.endsWith('.js'));
  // Each text is a probe for code that should come later; it has to be a string that survives the
  // build unchanged.
  for (const text of [
    'cm-content',
    'Query String Parameters',
    'Not Paused',
    'No matches found.',
    'records shown',
    'Timer Fired',
    'Aggregated self time',
    'Collecting content…',
    'lightgoldenrodyellow',
  ]) {
    const holders = scripts.filter(name =>
      readFileSync(new URL(`assets/${name}`, dist), 'utf8').includes(text),
    );
    // A probe that no script holds would pass the next check without proving anything, so it fails
    // here.
    expect(holders).not.toEqual([]);
    // Looks for the script names anywhere in the HTML, which covers preload links as well as
    // script tags.
    expect(holders.filter(name => page.includes(name))).toEqual([]);
  }
});
