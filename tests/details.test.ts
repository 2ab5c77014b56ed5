/*
 * Opens requests in the list and checks what their detail tabs show, how they keep their state and
 * how searching works in them. Exchanges come from the phone fixture, either complete through show
 * or as single protocol events through push, which leaves a request unfinished. What the page
 * asked of the phone is read from phone.received, so a test can tell whether a body was fetched
 * again. The small helpers find rows, tabs and the visible details afresh whenever they are used.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

/**
 * The name may be a part of the text in any case, and a click fails when several rows match, so
 * the names within a test must not contain one another.
 */
const rowOf = (window: Page, name: string) => window.locator('td.name-column', { hasText: name });
/**
 * Opening the details leaves one column of the list visible, so this count shows whether the list
 * is in its narrow or its wide form.
 */
const columnsOf = (window: Page) => window.locator('#network-container th:visible:not(.corner)').count();
const details = (window: Page) => window.locator('.network-item-view:visible');
const openTab = (window: Page, name: string) =>
  details(window).locator('.tabbed-pane-header-tab', { hasText: name }).click();

/** Milliseconds that the page's thread works during the step. What else runs on the machine does not count. */
async function workOf(window: Page, step: () => Promise<void>): Promise<number> {
  // Measuring has to be enabled before the step. The clock is the processor time of the thread, so
  // waiting for a frame costs next to nothing.
  const session = await window.context().newCDPSession(window);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  await step();
  const { metrics } = await session.send('Performance.getMetrics');
  // The metric is in seconds.
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
}

describe('the details of a request', () => {
  // The id is beyond what a JavaScript number holds exactly: parsed and printed it would read
  // 12345678901234567000. Finding all its digits in the tree shows that they were taken from the
  // text.
  test('show a JSON answer as a tree and as text, and ask for it once', async ({ phone, open }) => {
    const window = await open();
    await phone.show({
      url: 'http://api.test/bags',
      contentType: 'application/json; charset=utf-8',
      body: '{"bags":[{"id":12345678901234567890}]}',
    });
    await rowOf(window, 'bags').waitFor();
    const columns = await columnsOf(window);
    await rowOf(window, 'bags').click();
    await details(window).getByText('bags: [{id:12345678901234567890}]').waitFor();
    expect(await columnsOf(window)).toBe(1);
    await openTab(window, 'Response');
    await details(window).getByText('{"bags":[{"id":12345678901234567890}]}').waitFor();
    await openTab(window, 'Preview');
    await details(window).getByText('bags: [').waitFor();
    // Three changes between the tabs led to a single request for the body.
    expect(phone.received.filter(({ method }) => method === 'Network.getResponseBody')).toHaveLength(1);
    await window.keyboard.press('Escape');
    expect([await details(window).count(), await columnsOf(window)]).toEqual([0, columns]);
  });

  // The row '0: {id:7}' appears only after its parent has been opened. If a click on the selected
  // row built the details anew, the tree would be closed again.
  test('stay as the user has left them when their row is clicked again', async ({ phone, open }) => {
    const window = await open();
    await phone.show({
      url: 'http://api.test/bags',
      contentType: 'application/json',
      body: '{"bags":[{"id":7}]}',
    });
    await rowOf(window, 'bags').click();
    await openTab(window, 'Preview');
    await details(window).getByText('bags: [').click();
    const opened = details(window).getByText('0: {id:7}');
    await opened.waitFor();
    await rowOf(window, 'bags').click();
    // isVisible answers at once and does not wait for the row to come back.
    expect(await opened.isVisible()).toBe(true);
    await rowOf(window, 'bags').click({ button: 'right' });
    await window.getByText('Copy as cURL').first().click();
    expect(await opened.isVisible()).toBe(true);
  });

  test('scroll by key where their text was clicked', async ({ phone, open }) => {
    const window = await open();
    // So low a window cannot hold the 50 entries, which gives PageDown something to scroll.
    await window.setViewportSize({ width: 800, height: 300 });
    const body = JSON.stringify(Array(50).fill(0));
    await phone.show({ url: 'http://api.test/bags', contentType: 'application/json', body });
    await rowOf(window, 'bags').click();
    for (const [tab, text] of [
      ['Headers', 'Request URL'],
      ['Preview', '1: 0'],
    ]) {
      await openTab(window, tab);
      // The click on the text is the only thing that directs the key here; nothing is focused by
      // script.
      await details(window).getByText(text).first().click();
      await window.keyboard.press('PageDown');
      const scrolled = () =>
        details(window)
          .locator('.request-headers-view:visible, .request-json-view:visible')
          .evaluate(view => view.scrollTop);
      await expect.poll(scrolled, { message: tab }).toBeGreaterThan(0);
    }
  });

  test('keep their room in a narrow window', async ({ phone, open }) => {
    const window = await open();
    await window.setViewportSize({ width: 420, height: 600 });
    await phone.show({ url: 'http://api.test/bags' });
    await rowOf(window, 'bags').click();
    // More than 210 of the 420 pixels must be left to the details.
    expect((await details(window).boundingBox())!.width).toBeGreaterThan(420 / 2);
  });

  test('reach the end of a script of 2 MB on one line, by scrolling and by searching', async ({
    phone,
    open,
  }) => {
    const window = await open();
    // One copy has 26 characters, so 80,000 of them and the closing comment make 2,080,013,
    // without a line break.
    const body = `${'function f(a){return"x"+a}'.repeat(80_000)}/* the end */`;
    await phone.show({ url: 'http://cdn.test/app.min.js', contentType: 'text/javascript', body });
    await rowOf(window, 'app.min.js').click();
    await openTab(window, 'Response');
    const text = details(window).locator('.cm-content');
    await text.locator('.cm-javascript-keyword', { hasText: 'function' }).first().waitFor();
    // A single number in the gutter shows that the text was not broken up into several lines.
    expect(await details(window).locator('.cm-gutterElement:visible').allInnerTexts()).toEqual(['1']);

    const time = await workOf(window, () =>
      details(window)
        .locator('.cm-scroller')
        .evaluate(async scroller => {
          // The editor draws only the part near the window, and its height may change once that
          // part is measured. So the loop goes to the bottom again in each frame until the end of
          // the text is really drawn.
          while (!scroller.textContent.endsWith('/* the end */')) {
            scroller.scrollTop = scroller.scrollHeight;
            await new Promise(requestAnimationFrame);
          }
        }),
    );
    // The limit is one second of work by the page's thread, however long the scrolling took by the
    // clock.
    expect(time).toBeLessThan(1000);

    // Leaving the tab and coming back must keep the place in the text and must not fetch the body
    // again.
    await openTab(window, 'Headers');
    await openTab(window, 'Response');
    await text.getByText('/* the end */').waitFor();
    expect(phone.received.filter(({ method }) => method === 'Network.getResponseBody')).toHaveLength(1);

    const found = () => window.locator('.search-results-matches').first().textContent();
    await window.keyboard.press('Control+f');
    // Capitals find the lower-case comment, so the search ignores case.
    await window.keyboard.type('THE END');
    await expect.poll(found).toBe('1 of 1');
    // Selects the old query in the field, so that typing replaces it. There is one 'return' in
    // each copy, hence 80,000 matches.
    await window.keyboard.press('ControlOrMeta+a');
    await window.keyboard.type('return');
    await expect.poll(found).toContain(' of 80000');
    // Moves on from the first match to the second while the total stays the same.
    await window.keyboard.press('Control+g');
    await expect.poll(found).toBe('2 of 80000');
  });

  test('are searched in the tab that is shown, closed rows included, wherever the keys are', async ({
    phone,
    open,
  }) => {
    const window = await open();
    // Makes an object such as {no0: 0, no1: 1}. With 300 or 1,300 members, what is sought lies far
    // behind the entries that come first.
    const members = (length: number) =>
      Object.fromEntries(Array.from({ length }, (_, index) => [`no${index}`, index]));
    // The note is the last member of the last entry, so the search has to reach into rows that
    // nobody has opened.
    const list = [...Array(200).fill(0), { ...members(300), note: 'Grüße/7' }];
    await phone.show({
      url: 'http://api.test/orders?a=1',
      method: 'POST',
      requestHeaders: ['Cookie', 'sid=Spring'],
      postData: JSON.stringify({ cart: { codes: [members(1300), 'SPRING'] } }),
      contentType: 'application/json',
      // Servers escape what is no ASCII, and slashes.
      body: JSON.stringify({ list }).replace('Grüße/', 'Gr\\u00fc\\u00dfe\\/'),
    });
    // The shared requestId ties the frames to their socket, which has to be announced before them.
    const socket = { requestId: 'ws', timestamp: 1 };
    const frame = (payloadData: string) => ({ ...socket, response: { opcode: 1, mask: false, payloadData } });
    phone.push({ method: 'Network.webSocketCreated', params: { ...socket, url: 'ws://api.test/live' } });
    // The frame that is sought comes first, and the 90 after it push it away from the end of the
    // list.
    for (const text of ['spring', ...Array(90).fill('tick')])
      phone.push({ method: 'Network.webSocketFrameReceived', params: frame(text) });

    const focused = () => window.evaluate(() => document.activeElement!.className);
    const field = window.getByPlaceholder('Find').first();
    const found = window.locator('.search-results-matches').first();
    const marked = details(window).locator('.highlighted-search-result');
    // In the headers 'spring' is found twice: in the cookie and, in capitals, in the posted JSON.
    // The first is marked, in the spelling of the page and not of the query. For Response no mark
    // is given, so only the count is checked there.
    for (const [name, tab, query, count, mark] of [
      ['orders', 'Headers', 'spring', '1 of 2', 'Spring'],
      ['orders', 'Headers', 'no1299: 1299', '1 of 1', 'no1299: 1299'],
      ['orders', 'Preview', 'grüße/7', '1 of 1', 'Grüße/7'],
      ['orders', 'Response', 'note', '1 of 1', undefined],
      ['orders', 'Cookies', 'spring', '1 of 1', 'Spring'],
      ['orders', 'Timing', 'wait', '1 of 1', 'Wait'],
      ['live', 'Frames', 'spring', '1 of 1', 'spring'],
    ] as const) {
      await rowOf(window, name).click();
      await openTab(window, tab);
      await window.keyboard.press('Escape');
      // The details come anew, in the same tab.
      await rowOf(window, name).click();
      if (tab === 'Headers') await details(window).getByText('Request Headers').click();
      // Noted before the search opens, to be compared once it has closed.
      const before = await focused();
      await window.keyboard.press('Control+f');
      await field.fill(query);
      await expect.poll(() => found.textContent(), { message: tab }).toBe(count);
      if (mark) {
        // Exactly one mark may exist, and the line after it makes sure that the mark can be seen,
        // not merely that it is in the document.
        await expect.poll(() => marked.allTextContents(), { message: tab }).toEqual([mark]);
        expect(await marked.isVisible()).toBe(true);
      }
      // This Escape may close only the search: its field and marks go, while the details stay open
      // and the focus returns to where it was.
      await window.keyboard.press('Escape');
      expect([await field.isVisible(), await marked.count()]).toEqual([false, 0]);
      expect([await details(window).count(), await focused()]).toEqual([1, before]);
    }
  });

  test('lead to the first match, also when it was typed before the answer came', async ({ phone, open }) => {
    const window = await open();
    let answer = () => {};
    // A promise runs its function at once, so answer already holds the resolver when the test
    // calls it. The reply to the page waits for that call.
    const typed = new Promise<void>(resolve => {
      answer = resolve;
    });
    phone.reply('Network.getResponseBody', async () => {
      await typed;
      return { result: { body: '{"cart":{"code":"SPRING"}}', base64Encoded: false } };
    });
    await phone.show({ url: 'http://api.test/cart', contentType: 'application/json' });
    await rowOf(window, 'cart').click();
    await openTab(window, 'Preview');
    await details(window).getByText('still on its way').waitFor();
    await window.keyboard.press('Control+f');
    // The query is complete before the body is released, so the match can only come from a search
    // made when the answer arrives.
    await window.getByPlaceholder('Find').first().fill('spring');
    answer();
    await details(window).locator('.highlighted-search-result', { hasText: 'SPRING' }).waitFor();
  });

  test('await no answer from a phone that has gone', async ({ phone, open }) => {
    const window = await open();
    await phone.command('Network.canClearBrowserCookies');
    const request = { url: 'http://api.test/stalled', method: 'GET', headers: {} };
    const response = { status: 200, headers: {}, mimeType: 'application/json' };
    const told = { requestId: 's', timestamp: 1 };
    // A request and the head of its response are told, but never that loading has finished, so the
    // details keep waiting.
    phone.push({ method: 'Network.requestWillBeSent', params: { ...told, request } });
    phone.push({ method: 'Network.responseReceived', params: { ...told, type: 'XHR', response } });
    await rowOf(window, 'stalled').click();
    await openTab(window, 'Response');
    await details(window).getByText('The response is still on its way.').waitFor();
    // Once the connection is gone, the waiting text has to give way to a message of failure. The
    // window that appears is closed first.
    phone.disconnect();
    await window.locator('.help-window-main').waitFor();
    await window.keyboard.press('Escape');
    await details(window).getByText('The content could not be loaded').waitFor();
  });

  // In the tree, 'bag' is found as a key and as a value. In the page a tag splits the word,
  // 'ba</b>g', so its one match can come only from the text as it is displayed. The query is typed
  // once and must outlast each change of the row.
  test('are searched again, with the same query, as soon as another exchange is shown', async ({
    phone,
    open,
  }) => {
    const window = await open();
    await phone.show(
      { url: 'http://api.test/tree', contentType: 'application/json', body: '{"bag":["bag"]}' },
      {
        url: 'http://api.test/page',
        contentType: 'text/html',
        status: 404,
        body: '<p>No <b>ba</b>g &quot;7&quot;',
      },
      { url: 'http://api.test/text', contentType: 'text/plain', body: 'bag\nbag\nbag' },
    );
    await rowOf(window, 'text').click();
    await openTab(window, 'Preview');
    await window.keyboard.press('Control+f');
    await window.keyboard.type('bag');
    const found = window.locator('.search-results-matches').first();
    // Only the start of this request is told, so it has no body to search yet.
    phone.push({
      method: 'Network.requestWillBeSent',
      params: {
        requestId: 's',
        timestamp: 1,
        request: { url: 'http://api.test/slow', method: 'GET', headers: {} },
      },
    });
    await rowOf(window, 'slow').click();
    await details(window).getByText('still on its way').waitFor();
    // Nobody knows yet whether it is in there.
    expect(await found.textContent()).toBe('');
    // The second time their bodies are there at once.
    for (const _ of ['first', 'second'])
      for (const [name, count] of [
        ['tree', '2 matches'],
        ['page', '1 match'],
        ['text', '3 matches'],
      ]) {
        await rowOf(window, name).click();
        // The counts name no current match, as in '1 of 2': moving to another exchange searches it
        // without leading to a match.
        await expect.poll(() => found.textContent(), { message: name }).toBe(count);
      }
  });
});
