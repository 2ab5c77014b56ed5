import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Locator, Page } from 'playwright';
import { describe, expect, onTestFinished } from 'vitest';
import { test } from './browser.ts';

const rowOf = (page: Page, name: string) => page.locator('td.name-column', { hasText: name });
const widthOf = (image: Locator) => image.evaluate((element: HTMLImageElement) => element.naturalWidth);

/** The server that the captured traffic names. */
async function listen() {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url!);
    response.end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close().closeAllConnections());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    origin,
    /** What it was asked for, up to a request that the page makes now and that comes after all earlier ones. */
    async askedBy(page: Page): Promise<string[]> {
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

describe('looking at what was captured asks no server', () => {
  test('for a picture, however large, nor for one whose body is gone', async ({ phone, open }) => {
    const { origin, askedBy } = await listen();
    const page = await open();
    const body = await largeJPEG(page);
    phone.reply('Network.getResponseBody', ({ params }) =>
      params.requestId === '1'
        ? { result: { body: body.toString('base64'), base64Encoded: true } }
        : { error: { code: -32000, message: 'gone' } },
    );
    await phone.show(
      ...['large', 'gone'].map(name => ({ url: `${origin}/${name}.jpg`, contentType: 'image/jpeg', body })),
    );
    const thumbnail = rowOf(page, 'large.jpg').locator('img');
    expect(await widthOf(thumbnail)).toBe(40);

    await rowOf(page, 'large.jpg').click();
    // The rows are drawn anew for the details; the picture is back with them, not a while later.
    expect(await thumbnail.count()).toBe(1);
    await page.locator('#tab-preview').click();
    await page.getByText('40 × 30').waitFor();
    expect(await widthOf(page.locator('.resource-image-view'))).toBe(40);

    await rowOf(page, 'gone.jpg').click();
    await page.getByText('This request has no preview available.').waitFor();
    await page.locator('#tab-threeDimPanel').click();
    await page.locator('#three-view-container .request .icon').waitFor();
    expect(await askedBy(page)).toEqual([]);
  });

  test('for what a page refers to, and the page stays as it is', async ({ phone, open }) => {
    const { origin, askedBy } = await listen();
    const page = await open();
    const markup = `<meta http-equiv="refresh" content="0; url=${origin}/refresh">
      <link rel="stylesheet" href="${origin}/sheet"><link rel="prefetch" href="${origin}/ahead">
      <style>@import "${origin}/import"; h1 { color: rgb(1, 2, 3); background: url(${origin}/ground) }</style>
      <h1>Not föund</h1><img src="${origin}/image"><iframe src="${origin}/frame"></iframe>
      <iframe src="data:text/html,<img src=${origin}/inner>"></iframe>`;
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><image href="${origin}/drawn"/></svg>`;
    await phone.show(
      {
        url: `${origin}/new`,
        status: 404,
        contentType: 'text/html',
        body: `<!-- a --><!DOCTYPE html>${markup}`,
      },
      { url: `${origin}/old`, status: 404, contentType: 'text/html', body: markup },
      { url: `${origin}/drawing`, status: 404, contentType: 'application/xml', body: drawing },
    );
    const preview = async (name: string) => {
      await rowOf(page, name).click();
      await page.locator('#tab-preview').click();
      const frame = await page.locator('.request-html-view iframe').elementHandle();
      const content = (await frame.contentFrame())!;
      await content.waitForURL(/^data:/);
      return content;
    };
    for (const [name, mode] of [
      ['new', 'CSS1Compat'],
      ['old', 'BackCompat'],
    ]) {
      const title = (await preview(name)).getByText('Not föund');
      const seen = await title.evaluate(element => [document.compatMode, getComputedStyle(element).color]);
      expect(seen).toEqual([mode, 'rgb(1, 2, 3)']);
    }
    await (await preview('drawing')).getByText('<svg').waitFor();
    expect(await askedBy(page)).toEqual([]);
  });
});
