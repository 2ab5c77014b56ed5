/*
 * Loads three generated snapshots into one page, then works on the last one as a user would:
 * sorts, filters, opens a class and switches to the comparison. The small snapshot is loaded
 * between the two large ones, and its count of elements is the baseline for theirs. The meters
 * start after the loading, so that it does not count.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { GeneratedHeap } from '../../phone/page/heap/generated-heap.ts';
import { Phone } from '../../phone/phone.ts';
import { longestOf, observe } from '../page-meters.ts';
import { type Row, type Stage, timeRow } from '../scene.ts';
import { timeUntilPainted } from '../time-until-painted.ts';
import { median } from '../timing.ts';

const big = { seed: 1, size: 1_000_000, classCount: 20_000 };
const small = { seed: 1, size: 20_000, classCount: 200 };
const rows = '.views-container tr.revealed';

/** The summary and the comparison of snapshots with a million objects in 20,000 classes, in the built window. */
export default async function heapViews({ browser }: Stage): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'scrutor-bench-'));
  const phone = new Phone();
  await phone.start();
  const page = await browser.newPage();
  const show = async (name: string, text: string) => {
    const path = join(folder, `${name}.heapsnapshot`);
    writeFileSync(path, text);
    await page.setInputFiles('.panel.profiles input[type=file]', path);
    await page.locator('.sidebar-tree-item', { hasText: name }).click();
    // An item is ready when it no longer waits and shows a size such as 12.3MB. Only then is the
    // first row awaited.
    await page
      .locator('.sidebar-tree-item.selected:not(.wait)', { hasText: /\d.[KM]B/ })
      .waitFor({ timeout: 120_000 });
    await page.locator(rows).first().waitFor();
  };
  try {
    await page.goto(`${phone.address}scrutor.html?page=1`);
    await page.click('#tab-profiles');
    // Another seed gives the ids to other classes, so that every class has changed.
    await show('before', new GeneratedHeap({ ...big, seed: 2 }).builder.text());
    await show('small', new GeneratedHeap(small).builder.text());
    const fewElements = await elementsAtRest(page);
    await show('after', new GeneratedHeap(big).builder.text());
    const elements = await elementsAtRest(page);
    await observe(page);

    const sorts: number[] = [];
    // retainedSize comes twice, so that a second click on the same header is timed too.
    for (const column of ['object', 'count', 'distance', 'shallowSize', 'retainedSize', 'retainedSize']) {
      await page.click(`.views-container th.${column}-column`);
      sorts.push(await inputTime(page));
    }
    const letters: number[] = [];
    await page.focus('.class-name-filter');
    // Three letters and three erasures leave the filter empty again for the click on Product.
    for (const key of ['p', 'r', 'o', 'Backspace', 'Backspace', 'Backspace']) {
      await page.keyboard.press(key);
      letters.push(await inputTime(page));
    }
    await page.locator(rows).getByText('Product', { exact: true }).click();
    const opening = await timeUntilPainted(page, `${rows} .console-formatted-id`, () =>
      page.keyboard.press('ArrowRight'),
    );

    // The result is dropped: long tasks of the sorting, typing and opening are not to count for
    // the comparison.
    await longestOf(page, 'longtask');
    const comparing = await timeUntilPainted(page, `${rows} .sizeDelta-column`, async () => {
      // With the select in focus, ArrowDown takes its next entry.
      await page.focus('.heap-view-select');
      await page.keyboard.press('ArrowDown');
    });
    // Tasks after the first rows count as well, so the grid comes to rest before the reading.
    await elementsAtRest(page);
    const longestTask = await longestOf(page, 'longtask');

    // The worst time is the one measured, with the median beside it: 40, 45 and 130 ms are
    // reported as 130, with 45 in the middle.
    const slowest = (what: string, times: number[]) =>
      timeRow(what, Math.max(...times), 100, `${median(times).toFixed()} ms in the middle`);
    return [
      timeRow('Heap summary: a class of 500,000 objects shows its first 100', opening, 500),
      slowest('Heap summary of 20,000 classes: slowest click on a header', sorts),
      slowest('Heap summary of 20,000 classes: slowest letter in the class filter', letters),
      {
        what: 'Heap summary of 20,000 classes: elements in the view',
        measured: String(elements),
        baseline: `${fewElements} for 200 classes`,
        promise: 'no more',
        kept: elements <= fewElements,
      },
      timeRow('Two such snapshots compared: first rows', comparing, 3000),
      {
        what: 'Two such snapshots compared: longest task',
        measured: `${longestTask || 'below 50'} ms`,
        baseline: '',
        promise: 'at most 100 ms',
        kept: longestTask <= 100,
      },
    ];
  } finally {
    await page.close();
    await phone.stop();
    rmSync(folder, { recursive: true });
  }
}

/** The grid adds rows beyond its edges when it has come to rest. */
async function elementsAtRest(page: Page): Promise<number> {
  await page.waitForTimeout(1500);
  return page.locator('.heap-snapshot-view *').count();
}

/** From the last input to the frame after it. The browser reports that a little later. */
async function inputTime(page: Page): Promise<number> {
  // The pause also lets one input settle before the next is sent.
  await page.waitForTimeout(400);
  return longestOf(page, 'event');
}
