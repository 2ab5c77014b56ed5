/*
 * Checks how the traffic list copes with exchanges that are not one plain request with one answer.
 * Whole exchanges are described to phone.show, while odd sequences of events are sent one at a
 * time with phone.push. Each test waits for the row that comes last before it counts or compares.
 */
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

describe('an exchange', () => {
  test('that is redirected has a row for each hop, and each its own body', async ({ phone, open }) => {
    const window = await open();
    const hop = (url: string, location: string) => ({ url, location, status: 302 });
    await phone.show({
      url: 'http://h/c',
      redirects: [hop('http://h/a', '/b'), hop('http://h/b', '/c')],
      contentType: 'text/html',
      body: 'there',
    });
    const rows = window.locator('.network-item');
    await rows.locator('td.status-column', { hasText: '200' }).waitFor();
    const cells = (column: string) => rows.locator(`td.${column}-column`).allInnerTexts();
    // Only the first line of each cell is compared, as a cell may hold a second line of details.
    expect((await cells('name')).map(text => text.split('\n')[0])).toEqual(['a', 'b', 'c']);
    expect((await cells('status')).map(text => text.split('\n')[0])).toEqual(['302', '302', '200']);

    await rows.nth(1).locator('td.name-column').click();
    await window.locator('.network-item-view:visible').getByText('Response', { exact: true }).click();
    await window.getByText('<a href="/c">Moved</a>').waitFor();
    // The second row is the hop to b. Its body is asked for under an id of its own, not under that
    // of the final answer.
    expect((await phone.command('Network.getResponseBody')).params).toEqual({ requestId: 'redirected:1.1' });
  });

  test('of an unknown kind, with odd headers or without a beginning stops no other', async ({
    phone,
    open,
  }) => {
    const window = await open();
    // Events sent by hand wait until the window has asked the phone something.
    await phone.command('Network.canClearBrowserCookies');
    const report = (event: string, requestId: string, params: object) =>
      phone.push({ method: `Network.${event}`, params: { requestId, timestamp: 100, ...params } });
    // JSON.parse makes __proto__ an ordinary property of the object. In an object literal the same
    // name would address the prototype, and the header would be lost.
    const headers = JSON.parse('{"constructor":"one","__proto__":"two"}');
    const response = { status: 200, mimeType: 'video/mp4', headers };
    report('requestWillBeSent', 'film', { request: { url: 'http://h/film', method: 'GET', headers } });
    report('responseReceived', 'film', { type: 'Media', response });
    // Nothing has announced this request, so it gets no row: the two counted below are film and
    // after.
    report('responseReceived', 'never', { type: 'Image', response });
    report('loadingFinished', 'film', {});
    await phone.show({ url: 'http://h/after', contentType: 'text/plain', body: 'x' });

    await window.locator('td.name-column', { hasText: 'after' }).waitFor();
    expect(await window.locator('.network-item').count()).toBe(2);
    await window.locator('td.name-column', { hasText: 'film' }).click();
    const details = window.locator('.network-item-view:visible');
    await details.getByText('Headers', { exact: true }).click();
    const named = (name: string) => details.locator('.header-name', { hasText: name }).count();
    // Each name appears twice, once among the request headers and once among the response headers.
    // Waiting for the second one makes sure that both lists are drawn.
    await details.locator('.header-name', { hasText: '__proto__:' }).nth(1).waitFor();
    expect([await named('constructor:'), await named('__proto__:')]).toEqual([2, 2]);
  });
});
