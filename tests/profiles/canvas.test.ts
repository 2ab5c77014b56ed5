/*
 * Tests the canvas profiler on the shop page with experiments allowed. Each test first calls the
 * helper that switches the experiment on and enables capturing, then takes either one frame or
 * consecutive ones. The replayed picture is judged by the number of shapes in its markup, so the
 * tests need no comparison of pixels.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from '../browser.ts';
import { switchOn } from '../experiments.ts';

/** Switches the experiment on, and presses "Enable" in the launcher. */
async function enable(window: Page): Promise<void> {
  await window.locator('#tab-profiles').click();
  await window.getByText('Select profiling type').waitFor();
  // The launcher must be showing before the absence of the entry means anything, hence the wait
  // above.
  expect(await window.getByText('Capture Canvas Frame').count()).toBe(0);
  await switchOn(window, 'Canvas inspection');
  await window.locator('#tab-profiles').click();
  await window.getByRole('radio', { name: 'Capture Canvas Frame' }).check();
  await window.getByRole('button', { name: 'Enable', exact: true }).click();
}

async function shapesInPicture(window: Page): Promise<number> {
  const source = await window.locator('.canvas-replay-stage img').getAttribute('src');
  // The picture's address holds its markup in percent-encoding, so decoding it lets the opening
  // tags be counted. No source or no match gives 0.
  return decodeURIComponent(source ?? '').match(/<(rect|text|path)/g)?.length ?? 0;
}

const shop = 'scrutor.html?page=2&experiments';

describe('the canvas profiler', () => {
  test('replays a frame call by call: the picture grows, and the sidebar marks what changed', async ({
    open,
  }) => {
    const window = await open(shop);
    await enable(window);
    await window.getByRole('button', { name: 'Take Snapshot' }).click();
    await window.getByText('Captured 20 calls').waitFor();
    // After the capture the picture shows the whole frame: 11 shapes from 20 calls.
    await expect.poll(() => shapesInPicture(window)).toBe(11);

    const press = (title: string) => window.getByTitle(title, { exact: true }).click();
    const marked = () => window.locator('.canvas-grid-node-highlighted').allTextContents();
    await press('Show sidebar.');
    await press('First call.');
    await expect.poll(() => shapesInPicture(window)).toBe(0);
    // From the first call two steps lead to the one that sets the fill style, which draws nothing
    // but is marked in the sidebar.
    await press('Next call.');
    await press('Next call.');
    await expect.poll(marked).toEqual(['fillStyleCanvasGradient@2']);
    // Drawing adds the first shape and changes no state, so the mark goes away.
    await press('Next drawing call.');
    await expect.poll(() => shapesInPicture(window)).toBe(1);
    await expect.poll(marked).toEqual([]);

    const log = window.locator('.canvas-call-log');
    await log.getByText('CanvasGradient@2').hover();
    await window.locator('.object-popover').getByText('colorStops').waitFor();
    await press('Hide sidebar.');
    // With the sidebar hidden, a click on the same value must bring its state view up.
    await log.getByText('CanvasGradient@2').click();
    await window.locator('.canvas-replay-state-view').getByText('colorStops').waitFor();

    await log.getByText('widget.js:7').click();
    await window.getByText('function drawRatings').waitFor();
  });

  test('follows consecutive frames until Stop', async ({ open }) => {
    const window = await open(shop);
    await enable(window);
    await window.getByTitle('Canvas capture mode.').locator('select').selectOption('Consecutive Frames');
    await window.getByRole('button', { name: 'Start', exact: true }).click();
    // Two frames of 20 calls each, so the count and "Frame #2" agree.
    await window.getByText('Capturing… 40 calls').waitFor();
    await window.locator('.canvas-call-log tr.selected', { hasText: 'Frame #2' }).waitFor();
    await window.getByTitle('Stop capturing canvas frames.').click();
    await window.getByText('Captured 40 calls').waitFor();
  });
});
