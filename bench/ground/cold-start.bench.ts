/*
 * Measures a start of the front-end in three ways: the bytes needed for a first row, the time to a
 * visible panel over a slow link, and the tasks of the files that load afterwards. Each
 * measurement gets a new page from `inNewPage`, and with it an empty cache, but they share one
 * phone and run in turn. The byte count of the first also gives the baseline of the second.
 */
import { statSync } from 'node:fs';
import type { Browser, Page } from 'playwright';
import { Phone } from '../../phone/phone.ts';
import type { Row, Stage } from '../scene.ts';

/** A phone on a crowded wireless network: 8 Mbit/s, and 20 ms until an answer begins. */
const link = { bytesPerSecond: 1_000_000, latency: 20 };

/** In bytes, uncompressed. */
const firstLoadLimit = 660_000;

/** What a user waits for who opens the window for the first time, and what follows in the background. */
export default async function coldStart({ browser }: Stage): Promise<Row[]> {
  const phone = new Phone();
  await phone.start();
  try {
    const { files, bytes } = await inNewPage(browser, page => firstLoad(page, phone));
    const time = await inNewPage(browser, page => timeToFirstPanel(page, phone));
    const { pieces, longest } = await inNewPage(browser, page => backgroundWork(page, phone));
    // The baseline leaves latency out: 600,000 bytes at 1,000,000 bytes a second are 600 ms. A
    // longest task of 0 means that none was reported, hence the words "below 50".
    return [
      {
        what: 'First load: all that the first row needs',
        measured: `${(bytes / 1000).toFixed()} KB in ${files} files`,
        baseline: '',
        promise: `at most ${firstLoadLimit / 1000} KB`,
        kept: bytes <= firstLoadLimit,
      },
      {
        what: 'Cold start over 8 Mbit/s, until the first panel shows',
        measured: `${time.toFixed()} ms`,
        baseline: `${((bytes / link.bytesPerSecond) * 1000).toFixed()} ms for the bytes alone`,
      },
      {
        what: 'The later pieces, fetched and run in the background',
        measured: `${pieces} files, longest task ${longest || 'below 50'} ms`,
        baseline: '',
        promise: 'no task above 50 ms',
        kept: longest <= 50,
      },
    ];
  } finally {
    await phone.stop();
  }
}

async function inNewPage<Result>(browser: Browser, work: (page: Page) => Promise<Result>): Promise<Result> {
  const page = await browser.newPage();
  try {
    return await work(page);
  } finally {
    await page.close();
  }
}

/** What is asked for once the socket is open is refused: the row has to do without it. */
async function firstLoad(page: Page, phone: Phone) {
  // A set of paths without their queries, so a file that is asked for twice counts once.
  const paths = new Set<string>();
  await page.context().route(`${phone.address}**`, route => {
    // This asks for any session at all, so the function has to run before another page connects to
    // the same phone.
    if (phone.sessions.size) return route.abort();
    paths.add(new URL(route.request().url()).pathname);
    return route.continue();
  });
  await page.goto(`${phone.address}scrutor.html?page=2`);
  await page.waitForSelector('.network-item');
  // The sizes come from the built files on disk, so they are the same however the phone sends
  // them. A path begins with a slash and can follow `dist` directly.
  const sizes = [...paths].map(path => statSync(new URL(`../../dist${path}`, import.meta.url)).size);
  return { files: paths.size, bytes: sizes.reduce((sum, size) => sum + size) };
}

async function timeToFirstPanel(page: Page, phone: Phone): Promise<number> {
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  // The limits have to be in force before the navigation, or the first bytes would arrive at full
  // speed.
  await network.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: link.latency,
    downloadThroughput: link.bytesPerSecond,
    uploadThroughput: link.bytesPerSecond,
  });
  const start = performance.now();
  // The clock already runs. With `commit` the wait for the panel begins as soon as the document
  // arrives, not after its load event.
  await page.goto(`${phone.address}scrutor.html?page=1`, { waitUntil: 'commit' });
  await page.waitForSelector('.panel.visible');
  return performance.now() - start;
}

/** The pieces are held back until the window stands, so that only their own tasks count. */
async function backgroundWork(page: Page, phone: Phone) {
  let release = () => {};
  const released = new Promise<void>(resolve => (release = resolve));
  // Sessions of earlier pages may still be listed. A session outside this set shows that the page
  // measured here has opened its socket, and requests from then on count as later pieces.
  const known = new Set(phone.sessions);
  let pieces = 0;
  let latest = 0;
  await page.route(`${phone.address}**`, async route => {
    if ([...phone.sessions].some(session => !known.has(session))) {
      pieces++;
      await released;
    }
    // Set after the wait, so that the quiet second below is counted from when a piece is let go,
    // not from when it was asked for.
    latest = performance.now();
    await route.continue();
  });
  await page.goto(`${phone.address}scrutor.html?page=1`, { waitUntil: 'commit' });
  await page.waitForSelector('.panel.visible');
  // Lets the tasks of the start itself run out before the observer begins.
  await page.waitForTimeout(500);
  const durations = await page.evaluateHandle(() => {
    // The zero keeps `Math.max` from giving -Infinity when no long task comes. The observer goes
    // on filling this array in the page, and the handle reads it at the end.
    const durations = [0];
    const observer = new PerformanceObserver(list =>
      durations.push(...list.getEntries().map(task => task.duration)),
    );
    observer.observe({ type: 'longtask' });
    return durations;
  });
  release();
  // A piece may ask for further ones, so this ends after a second without a request. If the last
  // one left 0.4 s after the release, the check at 1 s finds 0.6 s and waits again, and the one at
  // 2 s ends it.
  do await page.waitForTimeout(1000);
  while (performance.now() - latest < 1000);
  return { pieces, longest: Math.max(...(await durations.jsonValue())) };
}
