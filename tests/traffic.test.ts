/*
 * Checks the list of exchanges and the details that open beside it, in a browser that talks to a
 * scripted phone. Exchanges arrive in two ways: `pass` pushes the protocol's events with exact
 * times and sizes, for tests that compare texts or need many rows, and `phone.show` delivers the
 * fixtures below, for tests that open, search or follow an exchange. The small helpers return
 * locators, which look the page up anew at each use, so they stay valid while rows and details
 * come and go. The last two tests cover a lost phone and narrow columns.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { registry } from '../scrutor/protocol/registry.ts';
import { test } from './browser.ts';
import { savedBy } from './downloads.ts';
import type { ScriptedPhone } from './scripted-phone.ts';

/**
 * The addresses of the three fixtures each contain `test`, which is where the searches below get
 * their three matches.
 */
const page = { url: 'http://shop.test/', contentType: 'text/html', body: '<p>Bags</p>' };
const script = {
  url: 'http://cdn.test/app.js',
  contentType: 'text/javascript',
  body: '// One bag\nlet bag;\n',
};
/**
 * The calls are listed from the innermost outwards, and the popover keeps that order. The empty
 * name is there to be shown as "(anonymous function)".
 */
const data = {
  url: 'http://api.test/bags?id=7',
  contentType: 'application/json',
  body: '{"bags":1}',
  initiator: {
    type: 'script' as const,
    stackTrace: [
      { functionName: 'load', url: 'http://cdn.test/app.js', lineNumber: 2, columnNumber: 5 },
      { functionName: '', url: 'http://shop.test/', lineNumber: 1, columnNumber: 1 },
    ],
  },
};

const nameOf = (window: Page, text: string) => window.locator('td.name-column', { hasText: text });
/**
 * Tells the two layouts apart: the full list has 8 columns, and beside open details the one with
 * the names remains.
 */
const columnsOf = (window: Page) => window.locator('#network-container th:visible:not(.corner)').count();
const details = (window: Page) => window.locator('.network-item-view:visible');
const found = (window: Page) => window.locator('.search-results-matches').first();

/** One exchange, as exact as the texts in the list are. */
async function pass(phone: ScriptedPhone, requestId: string, url: string, size: number): Promise<void> {
  // Nothing is pushed before the window has asked this, which is its sign that traffic may come.
  await phone.command('Network.canClearBrowserCookies');
  const report = (event: string, timestamp: number, params: object) =>
    phone.push({ method: `Network.${event}`, params: { requestId, timestamp, ...params } });
  const response = { url, status: 200, statusText: 'OK', mimeType: 'application/json', headers: {} };
  // Times are in seconds. The answer comes at 100.2 and the end at 100.25, which the row shows as
  // a latency of 200 ms and a total of 250 ms.
  report('requestWillBeSent', 100, { request: { url, method: 'GET', headers: {} } });
  report('responseReceived', 100.2, { type: 'XHR', response });
  // The content is twice as long as what was transferred, so the two sizes in a row cannot be
  // confused: 1024 gives 1.0 KB above 2.0 KB.
  report('dataReceived', 100.2, { dataLength: 2 * size, encodedDataLength: size });
  report('loadingFinished', 100.25, {});
}

describe('the traffic list', () => {
  test('shows an exchange in a row, and sums up', async ({ phone, open }) => {
    const window = await open();
    const row = window.locator('.network-item');
    const summary = window.locator('.panel.network .network-summary-bar');
    await pass(phone, '1', 'http://api.test/v1/users?id=7', 1024);
    const contents = row.locator('td:not(.timeline-column) > div');
    // Splits each cell into its child nodes, so that the upper and the lower line of a cell are
    // compared separately.
    const texts = () =>
      contents.evaluateAll(cells => cells.map(cell => Array.from(cell.childNodes, line => line.textContent)));
    await expect
      .poll(texts)
      .toEqual([
        ['', 'users?id=7', 'api.test/v1'],
        ['GET'],
        ['200', 'OK'],
        ['application/json'],
        ['Other'],
        ['1.0\u2009KB', '2.0\u2009KB'],
        ['250\u2009ms', '200\u2009ms'],
      ]);
    expect(await summary.textContent()).toBe('1 requests  \u2758  1.0\u2009KB transferred');

    // With the list empty, the ids can start at 1 again without meeting the exchange from above.
    await window.getByTitle('Clear', { exact: true }).click();
    // Ids 8, 9 and 10 go to `img` and the other seven to `doc`, so the filter has to leave 3 of 10
    // rows, and 3 KB of 10.
    for (let id = 1; id <= 10; ++id)
      await pass(phone, `${id}`, `http://api.test/${id > 7 ? 'img' : 'doc'}/${id}`, 1024);
    await expect.poll(() => row.count()).toBe(10);
    await window.getByTitle('Filter').click();
    // The capitals show that the filter ignores case, while the marked text keeps the case of the
    // address.
    await window.keyboard.type('IMG');
    await expect.poll(() => row.count()).toBe(3);
    expect(await window.locator('.highlighted-search-result').allTextContents()).toEqual([
      'img',
      'img',
      'img',
    ]);
    await expect
      .poll(() => summary.textContent())
      .toBe('3 / 10 requests  \u2758  3.0\u2009KB / 10.0\u2009KB transferred');
  });

  test('lets a name be marked, and a search go on in another order', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    await window.locator('.network-item', { hasText: /bags.*200/ }).waitFor();
    const name = (await nameOf(window, 'app.js').boundingBox())!;
    // The press and the release lie on the same row, 43 pixels apart. That must mark the name, and
    // not pass for the click that opens the details.
    await window.mouse.move(name.x + 37, name.y + 12);
    await window.mouse.down();
    await window.mouse.move(name.x + 80, name.y + 12);
    await window.mouse.up();
    expect(await window.evaluate(() => String(getSelection()))).toBe('app.js');
    expect(await details(window).count()).toBe(0);

    await window.keyboard.press('Control+f');
    await window.keyboard.type('test');
    await expect.poll(() => found(window).textContent()).toBe('1 of 3');
    await window.locator('th.name-column').click();
    // Sorting changes which match comes first, so the old place means nothing any more. The next
    // Enter has to search the new order from its start.
    expect(await found(window).textContent()).toBe('');
    await window.getByPlaceholder('Find').press('Enter');
    expect(await found(window).textContent()).toBe('1 of 3');
  });

  test('is moved by keys as soon as it is there', async ({ phone, open }) => {
    const window = await open();
    // The dot at the end keeps names apart, since `hasText` looks for a part of the text: without
    // it, `no-1` would also be found in `no-10` and `no-100`.
    for (let id = 1; id <= 100; ++id) await pass(phone, `${id}`, `http://api.test/no-${id}.`, 1024);
    // The list follows its end.
    await nameOf(window, 'no-100.').waitFor();
    // No click has come before, so the list must have the keys by itself. A row far out of view is
    // not in the page, and waiting for its name therefore proves that the list has scrolled.
    await window.keyboard.press('Home');
    await nameOf(window, 'no-1.').waitFor();
    await window.keyboard.press('End');
    await nameOf(window, 'no-100.').waitFor();
  });

  test('has its menu key work on the selected row, wherever that is', async ({ phone, open }) => {
    const window = await open();
    for (let id = 1; id <= 100; ++id) await pass(phone, `${id}`, `http://api.test/no-${id}.`, 1024);
    const last = nameOf(window, 'no-100.');
    await last.click();
    await window.mouse.wheel(0, -9999);
    // Waits until the selected row has no element left. The menu key then cannot rely on one, and
    // the list has to bring the row back into view.
    await last.waitFor({ state: 'detached' });
    await window.keyboard.press('ContextMenu');
    await window.locator('.soft-context-menu').getByText('Copy Link Address').waitFor();
    expect(await last.isVisible()).toBe(true);
  });

  test('gives way to the details of a request, and comes back', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    await nameOf(window, 'bags').waitFor();
    await nameOf(window, 'app.js').click();
    await details(window).waitFor();
    expect(await columnsOf(window)).toBe(1);

    // With the details open, the arrow still moves through the list: the next request is `bags`,
    // whose address must now appear in the details.
    await window.keyboard.press('ArrowDown');
    await details(window).getByText('Headers', { exact: true }).click();
    await details(window).getByText('http://api.test/bags?id=7').first().waitFor();
    // The view of the request before must no longer be visible beside the new one.
    expect(await details(window).count()).toBe(1);
    await window.keyboard.press('Escape');
    expect([await details(window).count(), await columnsOf(window)]).toEqual([0, 8]);

    // The details can be closed by the key, by the button and, further down, by clearing the list;
    // after each the eight columns have to be back.
    await nameOf(window, 'bags').click();
    await window.locator('#network-close-button').click();
    expect([await details(window).count(), await columnsOf(window)]).toEqual([0, 8]);

    await nameOf(window, 'bags').click();
    await window.getByTitle('Clear', { exact: true }).click();
    // Hiding would not be enough here: the views of requests that are gone must have left the
    // container.
    expect(await window.locator('#network-views > *').count()).toBe(1);
    expect(await columnsOf(window)).toBe(8);
  });

  test('has the keys again when the details go, by their button or with the page', async ({ open }) => {
    const window = await open('scrutor.html?page=2');
    // `closest` starts with the element itself, so this holds when the list or something inside it
    // has the focus.
    const hasKeys = () =>
      window.evaluate(() => document.activeElement!.closest('.network-log-grid') !== null);
    const read = async () => {
      await nameOf(window, 'changes').click();
      await details(window).getByText('Response', { exact: true }).click();
      // The focus must really have left the list first, or the checks after `read` would hold
      // without anything having been given back.
      await expect.poll(hasKeys).toBe(false);
    };
    await read();
    await window.locator('#network-close-button').click();
    expect(await hasKeys()).toBe(true);

    await read();
    await window.keyboard.press('Control+r');
    // The focus is looked at after the old details have gone, as the reload takes them away with a
    // delay.
    await details(window).waitFor({ state: 'detached' });
    expect(await hasKeys()).toBe(true);
  });

  test('is searched until an exchange is open, and goes on where it was when that has been closed', async ({
    phone,
    open,
  }) => {
    const window = await open();
    await phone.show(page, script, data);
    await nameOf(window, 'app.js').waitFor();
    await window.keyboard.press('Control+f');
    await window.keyboard.type('test');
    await window.keyboard.press('Enter');
    await expect.poll(() => found(window).textContent()).toBe('2 of 3');

    await nameOf(window, 'app.js').click();
    await details(window).getByText('Headers', { exact: true }).click();
    // While details are open, the search counts in the tab on show and names no current match. The
    // list's own place, 2 of 3, has to be kept meanwhile.
    await expect.poll(() => found(window).textContent()).toBe('2 matches');
    await details(window).getByText('Timing', { exact: true }).click();
    await expect.poll(() => found(window).textContent()).toBe('0 of 0');
    await window.keyboard.press('Escape');
    await expect.poll(() => found(window).textContent()).toBe('2 of 3');
    // One more step shows that the place itself was kept, and not just its text.
    await window.getByPlaceholder('Find').press('Enter');
    await expect.poll(() => found(window).textContent()).toBe('3 of 3');
  });

  test('leaves the search to a text that comes while the find bar waits for it', async ({ phone, open }) => {
    const window = await open();
    let answer = () => {};
    // The function given to a promise runs at once, so `answer` already ends the wait when the
    // phone is first asked for a body.
    const content = new Promise<void>(resolve => {
      answer = resolve;
    });
    phone.reply('Network.getResponseBody', async () => {
      await content;
      return { result: { body: 'one bag, two bags', base64Encoded: false } };
    });
    await phone.show(page, script, data);
    await nameOf(window, 'app.js').click();
    await details(window).getByText('Response', { exact: true }).click();
    await details(window).getByText('still on its way').waitFor();
    await window.keyboard.press('Control+f');
    await window.keyboard.type('bag');
    // Nobody knows yet whether it is in there.
    expect(await found(window).textContent()).toBe('');
    // From here on the body arrives. It holds `bag` twice, the second time within `bags`, and the
    // count must appear without another key.
    answer();
    await expect.poll(() => found(window).textContent()).toBe('1 of 2');
    await window.keyboard.press('Enter');
    await expect.poll(() => found(window).textContent()).toBe('2 of 2');
  });

  test('tells which calls led to a request, and goes to where they are', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    const initiator = window.locator('.network-script-initiated');
    await initiator.hover();
    await expect
      .poll(() => window.locator('.popover tr').allTextContents())
      .toEqual(['load @ cdn.test/app.js:2', '(anonymous function) @ shop.test/:1']);
    // The link leads to the exchange that delivered the calling script, so the selected row is
    // `app.js` and not the request that was hovered.
    await initiator.locator('a').click();
    await details(window).waitFor();
    expect(await window.locator('.network-item.selected').innerText()).toContain('app.js');
  });

  test('tells where the time of a request went', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page);
    await window.locator('.network-graph-bar').first().hover();
    await window.locator('.popover td', { hasText: 'Waiting' }).waitFor();
  });
});

test('a phone that has no page, or has gone, reloads nothing, and the capture stays', async ({
  phone,
  open,
}) => {
  // Answers each command of the registry with an empty result: nothing is refused, but nothing
  // tells of a page either. This has to stand before `open`, since the window asks its first
  // questions then.
  for (const [domain, { commands }] of Object.entries(registry))
    for (const name of Object.keys(commands)) phone.reply(`${domain}.${name}`, { result: {} });
  const window = await open();
  for (let id = 1; id <= 50; ++id) await pass(phone, `${id}`, `http://api.test/no-${id}.`, 1024);
  const summary = window.locator('.panel.network .network-summary-bar');
  await summary.getByText('50 requests').waitFor();
  for (const key of ['F5', 'Control+r']) await window.keyboard.press(key);
  // Both keys must have reached the phone. The fifty exchanges may not be cleared for it, because
  // no page follows.
  await expect.poll(() => phone.received.filter(({ method }) => method === 'Page.reload').length).toBe(2);
  phone.disconnect();
  await window.locator('.help-window-main').waitFor();
  // Pressed once with the notice open and once after it has been closed. Neither may reload the
  // window itself, which would throw the capture away.
  await window.keyboard.press('F5');
  await window.keyboard.press('Escape');
  await window.keyboard.press('F5');
  expect(await summary.textContent()).toMatch(/^The connection is closed.*50 requests/);
  await nameOf(window, 'no-50.').click({ button: 'right' });
  // The phone is gone by now, so the file has to be made from what the window holds.
  const saved = await savedBy(window, () => window.getByText('Save as HAR with Content').click());
  expect(JSON.parse(saved.text).log.entries).toHaveLength(50);
});

test('narrow columns keep what tells their values apart', async ({ phone, open }) => {
  const page = await open();
  await phone.show(
    { url: 'http://h/list', contentType: 'application/json', body: '[]' },
    { url: 'http://h/error', contentType: 'application/problem+json', body: '{}' },
  );
  /** Of each type the parts that have room, and whether its end is in view. */
  const shown = () =>
    page.locator('.network-item .type-column').evaluateAll(cells =>
      cells.map(cell => {
        // A part that has been squeezed out has a width of 0 and is dropped.
        const parts = [...cell.querySelectorAll<HTMLElement>('span span')].filter(part => part.offsetWidth);
        // A range measures the text itself. The box of an element could fit into the cell while
        // its text is cut off.
        const end = document.createRange();
        end.selectNodeContents(parts.at(-1) ?? cell);
        const [text, room] = [end, cell].map(part => part.getBoundingClientRect());
        return [...parts.map(part => part.textContent), text.left >= room.left && text.right <= room.right];
      }),
    );
  const whole = ['application/', 'json', true];
  await expect.poll(shown).toEqual([whole, ['application/', 'problem+json', true]]);
  await page.getByTitle('Use small resource rows.').click();
  // In small rows the longer type gives up `application/`, which tells least, and keeps its end in
  // view; the shorter one still fits whole.
  expect(await shown()).toEqual([whole, ['problem+json', true]]);
});
