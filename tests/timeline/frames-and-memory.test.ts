/*
 * Records a visit of the shop in a browser and judges the graphs that the timeline draws from it,
 * by reading canvas pixels and comparing screenshots. `recordVisit` comes first in each test,
 * because it ends the recording, chooses the mode and opens the window to the whole of it.
 * `densityOf` and `runsOf` then work in the canvas's own pixels, while the mouse works in those of
 * the page, so a position must be divided by the pixel ratio on its way from one to the other.
 */
import type { Locator, Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from '../browser.ts';
import { switchOn } from '../experiments.ts';

/** Records one round of the shop's visit, and gives the overview in the mode. */
async function recordVisit(window: Page, mode: 'frames' | 'memory'): Promise<Locator> {
  await window.locator('#tab-timeline').click();
  const record = window.locator('.panel.timeline .record-profile-status-bar-item');
  await record.click();
  const overview = window.locator('#timeline-overview-container');
  // Each round begins with a stamp.
  await overview.locator('.resources-orange-divider').nth(1).waitFor();
  // `nth(1)` is the second divider, so by now one whole round lies between two stamps.
  await record.click();
  // The click does not end the recording at once; the mode is chosen after the title has turned
  // back.
  await expect.poll(() => record.getAttribute('title')).toBe('Record');
  await window.locator(`.timeline-overview-sidebar-${mode}`).click();
  await overview.dblclick();
  return overview;
}

/** Where the runs of pixels begin that are at least so opaque, along one row or one column of a canvas. */
function runsOf(
  canvas: Locator,
  line: { x: number } | { y: number },
  leastOpacity: number,
): Promise<number[]> {
  // The function runs inside the page and cannot see the variables out here, so both values travel
  // as its argument.
  return canvas.evaluate(
    (element: HTMLCanvasElement, { line, leastOpacity }) => {
      const context = element.getContext('2d')!;
      const { data } =
        'x' in line
          ? context.getImageData(line.x, 0, 1, element.height)
          : context.getImageData(0, line.y, element.width, 1);
      // A pixel takes four bytes, red, green, blue and opacity, so each fourth one is kept.
      const painted = [...data.filter((_, index) => index % 4 === 3)].map(opacity => opacity >= leastOpacity);
      // A run that touches the edge counts too, since `painted[-1]` is undefined. Opacities of 0,
      // 255, 255, 0, 255 give [1, 4] for a least opacity of 255.
      return [...painted.keys()].filter(at => painted[at] && !painted[at - 1]);
    },
    { line, leastOpacity },
  );
}

function densityOf(canvas: Locator): Promise<number> {
  return canvas.evaluate((element: HTMLCanvasElement) => element.width / element.clientWidth);
}

describe.each([1, 2])('the timeline at a pixel ratio of %d', ratio => {
  test.override('pixelRatio', ratio);

  test('shows the slow frames above the line of 30 fps, and closes in on one', async ({ open }) => {
    const window = await open('scrutor.html?page=2');
    const overview = await recordVisit(window, 'frames');
    const canvas = overview.locator('canvas');
    expect(await densityOf(canvas)).toBe(ratio);

    // Left of the first bar there are lines alone: the one under the band of other threads, then those of the rates.
    const [, line30, line60] = await runsOf(canvas, { x: 0 }, 90);
    // Rows are counted from the top, so the higher line has the smaller number.
    expect(line60).toBeGreaterThan(line30);
    // Two pixels above the line of 30 fps, just the bars that rise beyond it are met.
    const slowBars = await runsOf(canvas, { y: line30 - 2 }, 255);
    expect(slowBars.length).toBeGreaterThanOrEqual(3);
    // Close below the line of 60 fps many more bars are crossed, and the slow ones must be fewer
    // than a tenth of them.
    expect(slowBars.length).toBeLessThan((await runsOf(canvas, { y: line60 + 3 }, 1)).length / 10);

    const box = (await overview.boundingBox())!;
    // At a ratio of 2, a bar at canvas pixel 300 lies 150 pixels from the left of the box.
    const x = box.x + slowBars[1] / ratio;
    await window.mouse.move(x - 10, box.y + 50);
    await window.mouse.down();
    await window.mouse.move(x + 12, box.y + 50, { steps: 3 });
    await window.mouse.up();
    const strips = window.locator('.timeline-frame-strip');
    await expect
      .poll(() => strips.allTextContents())
      .toContainEqual(expect.stringMatching(/^16\.\d{3}\u2009ms$/));

    // Takes the first frame of 40 to 69 ms. Ordinary ones of 16 ms stand beside it, so the double
    // click has something to shut out.
    const slow = strips.filter({ hasText: /^[456]\d\./ }).first();
    const duration = await slow.textContent();
    await slow.dblclick();
    await expect.poll(() => strips.allTextContents()).toEqual([duration]);
    const bars = (await window.locator('.timeline-frame-container').boundingBox())!;
    expect((await strips.boundingBox())!.width).toBeGreaterThan(bars.width - 25);
  });

  test('shows three counters, over which the pointer leaves no trail', async ({ open }) => {
    const window = await open('scrutor.html?page=2');
    await recordVisit(window, 'memory');
    const counters = window.locator('.memory-graphs');
    expect(await counters.getByRole('checkbox').allTextContents()).toEqual([
      'Documents[2:3]',
      expect.stringMatching(/^Nodes\[2620:3\d{3}]$/),
      expect.stringMatching(/^Listeners\[14:2\d]$/),
    ]);
    expect(await densityOf(counters.locator('canvas').first())).toBe(ratio);

    const surface = counters.locator('.memory-graphs-surface');
    const box = (await surface.boundingBox())!;
    expect(box.height).toBeGreaterThanOrEqual(100);
    expect(box.x).toBe((await window.locator('#timeline-overview-container').boundingBox())!.x);
    // Taken before the pointer arrives: the picture has to change under it, and be the same to the
    // byte once it has left.
    const untouched = await surface.screenshot();
    await window.mouse.move(box.x + 10, box.y + 40);
    await window.mouse.move(box.x + 300, box.y + 40, { steps: 30 });
    expect(await counters.locator('.memory-counter-value').first().textContent()).toMatch(
      /^Documents: [23]$/,
    );
    expect((await surface.screenshot()).equals(untouched)).toBe(false);
    await window.mouse.move(box.x + 300, box.y - 5);
    expect((await surface.screenshot()).equals(untouched)).toBe(true);
  });
});

test('the memory of the GPU is a fourth counter, as an experiment', async ({ open }) => {
  const window = await open('scrutor.html?page=2&experiments');
  await switchOn(window, 'Show GPU data on timeline');
  await recordVisit(window, 'memory');
  const counters = await window.locator('.memory-graphs').getByRole('checkbox').allTextContents();
  expect(counters).toHaveLength(4);
  expect(counters[3]).toBe('GPU Memory[23438:24718]');
});
