/*
 * Writes a timeline recording of about 100 MB to a temporary folder and takes it through the
 * panel: loading, saving, selecting a record and clearing. The loading time is held against a bare
 * JSON.parse of the same file in the same page, and the heap after Clear against the heap before
 * loading. The panel's counter tells when a step is done. Page, phone and folder are given up at
 * the end, also after a failure.
 */
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { Phone } from '../../phone/phone.ts';
import type { Row, Stage } from '../scene.ts';
import { bigTask, recordCount, recordingText } from './big-recording.ts';

/**
 * Called in the page, not in Node. It exists there only if the browser was started with garbage
 * collection exposed to scripts.
 */
declare const gc: () => void;

const fileSize = 100_000_000;
const fileInput = '.panel.timeline input[type=file]';

/** A recording of 100 MB in the built window: loaded, saved and cleared. */
export default async function timelineFiles({ browser }: Stage): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'scrutor-bench-'));
  const path = join(folder, 'recording.json');
  const phone = new Phone();
  await phone.start();
  const page = await browser.newPage();
  try {
    // The count comes from the length of one sample task, so the file is near the size and not
    // exactly of it. The sample has no frame start, as 50,001 % 4 is 1; every fourth task has one
    // and is longer.
    const taskCount = Math.ceil(fileSize / JSON.stringify(bigTask(50_001)).length);
    writeFileSync(path, recordingText(Array.from({ length: taskCount }, (_, index) => bigTask(index))));
    const parsing = await bareParse(page, path);

    await page.goto(`${phone.address}scrutor.html?page=1`);
    await page.click('#tab-timeline');
    await counterReads(page, '0 of 0');
    // Read with the panel open and empty, so that the panel's own memory is not taken for that of
    // the recording.
    const heapBefore = await heapSize(page);
    const loading = await watched(page, async () => {
      // The space after the number keeps a longer number that begins with the same digits from
      // matching.
      await page.setInputFiles(fileInput, path);
      await counterReads(page, `of ${recordCount(taskCount)} `);
    });
    const heapFull = await heapSize(page);
    const saving = await watched(page, async () => {
      // The wait for the download begins before the keys are pressed; otherwise a quick download
      // could be missed.
      const [download] = await Promise.all([
        page.waitForEvent('download'),
        page.keyboard.press('ControlOrMeta+s'),
      ]);
      // The path is there once the download has finished, so the saving is watched to its end. One
      // percent less than the original is let through.
      if (statSync(await download.path()).size < 0.99 * statSync(path).size)
        throw new Error('Not all was saved');
    });
    // With a record selected, Clear also has to let go of whatever the selection holds on to.
    await page.locator('.timeline-tree-item .type').first().click();
    await page.click('.panel.timeline .clear-status-bar-item');
    await counterReads(page, '0 of 0');
    const left = (await heapSize(page)) - heapBefore;

    return [
      {
        what: `Timeline file of 100 MB (${taskCount} tasks) loaded`,
        measured: `${loading.time.toFixed()} ms`,
        baseline: `${parsing.toFixed()} ms for JSON.parse`,
        promise: 'within 5 times that',
        kept: loading.time <= 5 * parsing,
      },
      longestTaskRow('loaded', loading.longestTask),
      longestTaskRow('saved', saving.longestTask),
      {
        what: 'Timeline: heap that stays after Clear, with a record selected before',
        measured: `${(left / 1e6).toFixed(1)} MB`,
        baseline: `${((heapFull - heapBefore) / 1e6).toFixed()} MB while it is loaded`,
        promise: 'at most 10 MB',
        kept: left <= 10e6,
      },
    ];
  } finally {
    await page.close();
    await phone.stop();
    rmSync(folder, { recursive: true });
  }
}

function longestTaskRow(verb: string, milliseconds: number): Row {
  return {
    what: `Timeline file: longest task while it is ${verb}`,
    measured: `${milliseconds || 'below 50'} ms`,
    baseline: '',
    promise: 'at most 200 ms',
    kept: milliseconds <= 200,
  };
}

async function bareParse(page: Page, path: string): Promise<number> {
  await page.setContent('<input type="file">');
  await page.setInputFiles('input', path);
  return page.evaluate(async () => {
    // Reading the file comes before the clock starts, so that the baseline is the parser alone.
    const text = await document.querySelector('input')!.files![0].text();
    const start = performance.now();
    JSON.parse(text);
    return performance.now() - start;
  });
}

async function counterReads(page: Page, text: string): Promise<void> {
  // While the counter is absent or hidden, the result is undefined and the wait goes on. After two
  // minutes it throws, which ends the benchmark.
  await page.waitForFunction(
    text => document.querySelector('.timeline-records-counter:not(.hidden)')?.textContent.includes(text),
    text,
    { timeout: 120_000 },
  );
}

function heapSize(page: Page): Promise<number> {
  return page.evaluate(() => {
    // The heap size counts garbage that is not yet collected, so collecting comes first.
    for (let turn = 0; turn < 4; turn++) gc();
    return performance.memory.usedJSHeapSize;
  });
}

/** Times in ms. */
async function watched(page: Page, work: () => Promise<void>) {
  // The handle keeps the observer and its list alive in the page while the work is driven from
  // outside.
  const watch = await page.evaluateHandle(() => {
    const tasks: PerformanceEntry[] = [];
    const observer = new PerformanceObserver(list => tasks.push(...list.getEntries()));
    observer.observe({ type: 'longtask' });
    return { tasks, observer, start: performance.now() };
  });
  await work();
  return watch.evaluate(({ tasks, observer, start }) => {
    // Entries the observer has not yet delivered are fetched before it is disconnected, as they
    // would be lost. The 0 covers an empty list, for which Math.max would give -Infinity.
    const durations = [...tasks, ...observer.takeRecords()].map(({ duration }) => duration);
    observer.disconnect();
    return { time: performance.now() - start, longestTask: Math.round(Math.max(0, ...durations)) };
  });
}
