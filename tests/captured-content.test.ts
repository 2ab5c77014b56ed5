/*
 * Looks at captured exchanges as a user would and expects that no server hears of it. The first
 * two tests take the origin of a local server from `listen`, put it into the addresses and markup
 * of exchanges, and open these in the details, the preview or the 3D view. At the end `askedBy`
 * sends a marker request and gives what came before it, which has to be nothing. The last test
 * turns to keys that are pressed inside a previewed page.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Frame, Locator, Page } from 'playwright';
import { describe, expect, onTestFinished } from 'vitest';
import { test } from './browser.ts';

const rowOf = (page: Page, name: string) => page.locator('td.name-column', { hasText: name });
/**
 * `naturalWidth` is 0 until the picture itself is loaded, whatever size the styles give the
 * element.
 */
const widthOf = (image: Locator) => image.evaluate((element: HTMLImageElement) => element.naturalWidth);

/** The server that the captured traffic names. */
async function listen() {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url!);
    response.end();
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose, and the address is known only once the server listens.
  await once(server, 'listening');
  // `close` alone would wait for connections that are still in use. As the hook belongs to the
  // running test, `listen` can only be called inside one.
  onTestFinished(() => void server.close().closeAllConnections());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    origin,
    /** What it was asked for, up to a request that the page makes now and that comes after all earlier ones. */
    async askedBy(page: Page): Promise<string[]> {
      // The server sends no CORS headers, so a plain `fetch` would reject; `no-cors` lets it
      // resolve.
      await page.evaluate(url => fetch(url, { mode: 'no-cors' }).then(() => {}), `${origin}/last`);
      return asked.filter(path => path !== '/last');
    },
  };
}

/** A JPEG of 3 MB, 40 px wide: decoders ignore what follows the picture. */
async function largeJPEG(page: Page): Promise<Buffer> {
  const picture = await page.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 40, height: 30 } });
  return Buffer.concat([picture, Buffer.alloc(3_000_000)]);
}

/** What the preview of a request has in its frame. */
async function previewOf(page: Page, name: string): Promise<Frame> {
  // The tabs belong to the details, which the click on the row has to open first.
  await rowOf(page, name).click();
  await page.locator('#tab-preview').click();
  const frame = await page.locator('.request-html-view iframe').elementHandle();
  return (await frame!.contentFrame())!;
}

describe('looking at what was captured asks no server', () => {
  test('for a picture, however large, nor for one whose body is gone', async ({ phone, open }) => {
    const { origin, askedBy } = await listen();
    const page = await open();
    const body = await largeJPEG(page);
    // Set before anything is shown. The first exchange gets its picture, the other one an error.
    phone.reply('Network.getResponseBody', ({ params }) =>
      params.requestId === '1'
        ? { result: { body: body.toString('base64'), base64Encoded: true } }
        : { error: { code: -32000, message: 'gone' } },
    );
    await phone.show(
      ...['large', 'gone'].map(name => ({ url: `${origin}/${name}.jpg`, contentType: 'image/jpeg', body })),
    );
    const thumbnail = rowOf(page, 'large.jpg').locator('img');
    // Read once and not polled: the picture has to be loaded when its row is there.
    expect(await widthOf(thumbnail)).toBe(40);

    await rowOf(page, 'large.jpg').click();
    // The rows are drawn anew for the details; the picture is back with them, not a while later.
    expect(await thumbnail.count()).toBe(1);
    await page.locator('#tab-preview').click();
    await page.getByText('40 × 30').waitFor();
    expect(await widthOf(page.locator('.resource-image-view'))).toBe(40);

    await rowOf(page, 'gone.jpg').click();
    await page.getByText('The content could not be loaded: gone').waitFor();
    await page.locator('#tab-threeDimPanel').click();
    await page.locator('#three-view-container .request .icon').waitFor();
    expect(await askedBy(page)).toEqual([]);
  });

  test('for what a page refers to, and for nothing that one does in there', async ({ phone, open }) => {
    const { origin, askedBy } = await listen();
    const page = await open();
    // The paths differ, so that a failure names the element that asked: `/ground` is the
    // background of the heading, `/inner` the picture in the inner frame. Scripts and handlers
    // that ran would leave `hasRun` on the page around.
    const markup = `<base href="${origin}/base/" target="_blank">
      <meta http-equiv="refresh" content="0; url=${origin}/refresh">
      <link rel="stylesheet" href="${origin}/sheet"><link rel="prefetch" href="${origin}/ahead">
      <link rel="preconnect" href="${origin}">
      <style>@import "${origin}/import"; h1 { color: rgb(1, 2, 3); background: url(${origin}/ground) }</style>
      <body onload="parent.hasRun = true"><script>parent.hasRun = true</script>
      <h1 onclick="parent.hasRun = true">Not föund</h1><img src="${origin}/image" onerror="parent.hasRun = true">
      <a href="${origin}/link">one</a> <a href="here" target="_self">two</a> <a href="javascript:hasRun = 1">three</a>
      <svg width="99" height="20"><image href="${origin}/drawn"/><a href="${origin}/sign"><text y="15">four</text></a></svg>
      <form action="${origin}/form"><input name="field"><button>five</button></form>
      <iframe src="${origin}/frame"></iframe><iframe srcdoc="<img src='${origin}/inner'>"></iframe>
      <object data="${origin}/object"></object><embed src="${origin}/embedded">`;
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><image href="${origin}/drawn"/></svg>`;
    const answer = { status: 404, contentType: 'text/html' };
    await phone.show(
      { ...answer, url: `${origin}/new`, body: `<!-- a --><!DOCTYPE html>${markup}` },
      { ...answer, url: `${origin}/old`, body: markup },
      { ...answer, url: `${origin}/drawing`, contentType: 'application/xml', body: drawing },
    );
    // A comment ahead of the doctype still leaves standards mode, `CSS1Compat`; without a doctype
    // the page is in quirks mode, `BackCompat`. The preview has to keep this difference.
    for (const [name, mode] of [
      ['new', 'CSS1Compat'],
      ['old', 'BackCompat'],
    ]) {
      const content = await previewOf(page, name);
      const title = content.getByText('Not föund');
      // The colour shows that the page's own styles apply although its scripts must not run.
      const seen = await title.evaluate(element => [document.compatMode, getComputedStyle(element).color]);
      expect(seen).toEqual([mode, 'rgb(1, 2, 3)']);
      // The browser of the tests follows no hints to connect early; others do.
      expect(await content.locator('link').count()).toBe(0);
      await title.click();
      for (const text of ['one', 'two', 'three', 'four', 'five']) await content.getByText(text).click();
      // These two clicks would open a new tab, even where the link names its own frame.
      await content.getByText('one').click({ button: 'middle' });
      await content.getByText('two').click({ modifiers: ['ControlOrMeta'] });
      await content.locator('input').press('Enter');
      await title.waitFor();
    }
    // This XML is shown as text, with its tag in view, and the image it names stays unasked for.
    await (await previewOf(page, 'drawing')).getByText('<svg').waitFor();
    expect(await askedBy(page)).toEqual([]);
    expect(page.context().pages()).toHaveLength(1);
    expect(await page.evaluate(() => 'hasRun' in window)).toBe(false);
  });
});

test('keys mean in a previewed page what they mean around it', async ({ phone, open }) => {
  const page = await open();
  await phone.show({
    url: 'http://h/page',
    status: 404,
    contentType: 'text/html',
    body: '<h1>Gone</h1><input>',
  });
  const content = await previewOf(page, 'page');
  // The focus has to be inside the frame, or the keys would go to the page around it anyway.
  await content.locator('input').click();
  await page.keyboard.press('F5');
  await page.keyboard.press('Control+Shift+r');
  const reloads = () => phone.received.filter(({ method }) => method === 'Page.reload');
  // F5 may use the cache and the second key must not; the order of the messages tells them apart.
  await expect.poll(() => reloads().map(({ params }) => params.ignoreCache)).toEqual([false, true]);

  await page.keyboard.press('Control+f');
  await page.keyboard.type('gone');
  await expect.poll(() => page.locator('.search-results-matches').first().textContent()).toBe('1 of 1');
  expect(await content.locator('.highlighted-search-result').textContent()).toBe('Gone');
  // Puts the focus back into the frame, so that Escape is pressed there. It has to close the
  // details and leave the list.
  await content.getByText('Gone').click();
  await page.keyboard.press('Escape');
  await page.locator('.request-html-view').waitFor({ state: 'hidden' });
  await rowOf(page, 'page').waitFor();
});
