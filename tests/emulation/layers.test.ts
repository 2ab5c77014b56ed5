/*
 * Tests the Layers panel, from the picture of stacked slabs to the paint profiler, against a
 * scripted phone. openLayers switches on the experiment that brings the tab and opens it; the
 * tests then use the mouse at places measured on the screen, and count the LayerTree commands the
 * phone has received.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { type Open, test } from '../browser.ts';
import { switchOn } from '../experiments.ts';

async function openLayers(open: Open, number: number): Promise<Page> {
  const page = await open(`scrutor.html?page=${number}&experiments`);
  await page.locator('.panel.network').waitFor();
  expect(await page.locator('#tab-layers').count()).toBe(0);
  // Written before the panel is opened; the first test later looks for the paint marks this
  // setting asks for.
  await page.evaluate(() => localStorage.setItem('showPaintRects', 'true'));
  await switchOn(page, 'Show Layers panel');
  await page.click('#tab-layers');
  return page;
}

async function drag(page: Page, [x, y]: number[], dx: number, dy = 0): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The way is split into three moves, so the page sees a drag in progress and not one jump.
  await page.mouse.move(x + dx, y + dy, { steps: 3 });
  await page.mouse.up();
}

test('the layers are turned, selected, painted and profiled', async ({ open, phone }) => {
  const page = await openLayers(open, 2);
  const slabs = page.locator('.layer-container');
  // Measured anew at each use, because turning the picture moves the slabs on the screen. A box at
  // x 100 with a width of 40 gives 120.
  const middleOf = async (index: number) => {
    const { x, y, width, height } = (await slabs.nth(index).boundingBox())!;
    return [x + width / 2, y + height / 2] as [number, number];
  };
  await expect.poll(() => slabs.count()).toBe(8);
  expect(await page.locator('.layer-tree li:visible').count()).toBe(4);

  await page.mouse.click(...(await middleOf(4)));
  // 120 px across and 60 px up end at 30 degrees about both axes.
  await drag(page, [300, 300], 120, -60);
  expect(await page.getAttribute('.rotating-container', 'style')).toContain('rotateX(30deg) rotateY(30deg)');
  await expect.poll(() => page.textContent('.layer-details-table')).toContain('transform3D,animation');
  expect(await page.textContent('.layer-tree li.selected')).toBe('ul#products > li:nth-child(4) (160 × 204)');

  const markColor = () => page.locator('.paint-rect:not(.hidden)').evaluate(mark => mark.style.borderColor);
  // The colour is read once for comparison and then polled until it differs, so the mark has to
  // change while the test watches.
  await expect.poll(markColor).not.toBe(await markColor());

  // The length of the picture's address stands for how much is drawn: less than half of it must
  // remain when a part of the chart is chosen.
  const pictureSize = async () => (await page.getAttribute('.layer-container > img[src]', 'src'))!.length;
  await page.mouse.dblclick(...(await middleOf(3)));
  const whole = await pictureSize();
  const chart = page.locator('.paint-profiler-view canvas');
  await expect
    .poll(() =>
      chart.evaluate(
        (canvas: HTMLCanvasElement) =>
          canvas.getContext('2d')!.getImageData(20, canvas.height - 1, 1, 1).data[3],
      ),
    )
    .toBeGreaterThan(0);
  await drag(page, [230, 750], 200);
  await expect.poll(pictureSize).toBeLessThan(whole / 2);

  await page.click('#tab-console');
  await phone.command('LayerTree.disable');
  expect(phone.received.filter(({ method }) => method === 'LayerTree.enable')).toHaveLength(1);
});

test('the layers come again with a new document', async ({ open, phone }) => {
  const page = await openLayers(open, 2);
  const top = () => page.locator('.layer-tree li').first().textContent();
  await expect.poll(top).toBe('html (360 × 1060)');
  await page.keyboard.press('F5');
  // The second enable command shows that the reload has got through; before it, the old document's
  // rows could be taken for the new ones.
  await expect
    .poll(() => phone.received.filter(({ method }) => method === 'LayerTree.enable'))
    .toHaveLength(2);
  await page.locator('.layer-tree li').first().click();
  await expect.poll(() => page.textContent('.layer-details-table')).toContain('root');
  expect(await top()).toBe('html (360 × 1060)');
});

test.for(['refuses', 'never answers'])('a backend that %s has no layers', async (manner, { open, phone }) => {
  // Set before the page is opened, so that the first request already goes unanswered. For
  // 'refuses' nothing is arranged, and page 1 is used as it is.
  if (manner === 'never answers') phone.ignore('DOM.getDocument');
  const page = await openLayers(open, 1);
  await phone.command('DOM.getDocument');
  await expect
    .poll(() => page.locator('.panel.layers .empty-view').allTextContents())
    .toEqual(['No layers.', 'Select a layer to see its details.']);
});
