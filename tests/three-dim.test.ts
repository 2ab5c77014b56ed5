/*
 * Fills the 3-D view with 21 exchanges and checks that a tile opens its details on a click, while
 * a drag turns the scene. `watchFrames` goes in before the view is opened and counts outstanding
 * animation frames; the wait it returns lets movements end before a tile is clicked or the scene
 * is measured.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

const square =
  '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><rect width="90" height="90"/></svg>';
/**
 * The number in an address and its answer is the index plus one, so tile 20 shows `Answer 21`.
 * Index 10 is a picture.
 */
const exchanges = Array.from({ length: 21 }, (_, index) =>
  index === 10
    ? { url: 'http://shop.test/square.svg', contentType: 'image/svg+xml', body: square }
    : { url: `http://shop.test/page-${index + 1}`, contentType: 'text/plain', body: `Answer ${index + 1}` },
);

const tile = (page: Page, index: number) => page.locator(`[id="${index}"].request`);
const details = (page: Page) => page.locator('.three-network-item-view');
const sceneTransform = (page: Page) =>
  page.locator('#three-view-container > div > div > div').evaluate(element => element.style.transform);

/** Returns the wait for the end of all flights and turns: the page asks for frames while something moves. */
async function watchFrames(page: Page): Promise<() => Promise<unknown>> {
  // The handle refers to the set inside the page, so later waits see its current content.
  const asked = await page.evaluateHandle(() => {
    const ids = new Set<number>();
    const { requestAnimationFrame: request, cancelAnimationFrame: cancel } = window;
    window.requestAnimationFrame = callback => {
      const id = request(time => {
        // Removed before the callback runs: if that asks for another frame, the new id is already
        // in the set when the wait next looks.
        ids.delete(id);
        callback(time);
      });
      ids.add(id);
      return id;
    };
    window.cancelAnimationFrame = id => {
      ids.delete(id);
      cancel(id);
    };
    return ids;
  });
  // Looks every 50 ms and not at each frame, so that the wait asks for no frames itself.
  return () => page.waitForFunction(ids => ids.size === 0, asked, { polling: 50 });
}

/** Presses the button over the tile, and lets go of it elsewhere. */
async function drag(page: Page, index: number, distance: number): Promise<void> {
  const { x, y, width, height } = (await tile(page, index).boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + distance, y + height / 2, { steps: 5 });
  await page.mouse.up();
}

describe('the 3-D view', () => {
  test('shows requests as tiles that can be turned and opened', async ({ phone, open }) => {
    const page = await open();
    await phone.show(...exchanges.slice(0, 20));
    await page.getByText('20 requests').waitFor();
    const standstill = await watchFrames(page);
    await page.locator('.tabbed-pane-header-tab', { hasText: '3-D' }).click();
    await tile(page, 19).waitFor();
    // The last request arrives with the view already open, to test that a tile is added then too.
    await phone.show(exchanges[20]);
    await tile(page, 20).waitFor();
    await standstill();
    await tile(page, 20).click();
    await details(page).getByText('Answer 21').waitFor();
    const numbers = await page.locator('.request .data').allTextContents();
    // Sorted as numbers, since as texts 10 would come before 2.
    expect(numbers.map(Number).sort((a, b) => a - b)).toEqual(exchanges.map((_, index) => index + 1));
    await page.locator('#network-item-details-close-button').click();
    expect(await details(page).count()).toBe(0);
    expect(await page.locator('.panel.visible:focus').count()).toBe(1);

    // By its picture, which browsers like to drag away.
    const before = await sceneTransform(page);
    // Moving by 15 pixels turns the scene and opens nothing; the 3 pixels further down still count
    // as a click.
    await drag(page, 10, 15);
    await standstill();
    expect(await sceneTransform(page)).not.toBe(before);
    expect(await details(page).count()).toBe(0);

    await drag(page, 10, 3);
    await details(page).getByText('square.svg', { exact: true }).waitFor();
  });
});
