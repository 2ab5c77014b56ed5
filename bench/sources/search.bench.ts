/*
 * Runs the same search twice in the built page, for a word that a tenth of the files contain and
 * for one that none does, while a timer pushes new exchanges to the page. Each run gets its own
 * phone, which serves the files and does the matching, and its own page, in which an observer
 * collects long tasks. The run without a match is the baseline. The numbers of listed exchanges
 * before and after show whether the network panel kept up.
 */
import type { Browser } from 'playwright';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import type { Row, Stage } from '../scene.ts';
import { exchangeMessages } from '../traffic/traffic-load.ts';

const fileCount = 1000;
const hostCount = 10;
const exchangesPerSecond = 50;
const word = 'walnut';

const line = '  const shelf = shelves.find(({ price }) => price < 129);\n';
/**
 * A line has 58 characters and repeat() drops the fraction, so 20,000 / 58 gives 344 lines or
 * 19,952 characters.
 */
const plainText = line.repeat(20_000 / line.length);
/**
 * Puts a line with the word after every 50 lines. Of 344 lines that makes six matches, and the
 * last 44 lines stay as they are.
 */
const matchingText = plainText.replace(/(?:.*\n){50}/g, `$&  order('${word}');\n`);
/** A minified script in which the word comes again and again. */
const longLine = `a.push("${word}",b);`.repeat(2_000_000 / 19);

/** By URL. A tenth of the files match, in every host. */
const files = new Map([
  ...Array.from({ length: fileCount }, (_, index): [string, string] => [
    `http://host-${Math.floor((index * hostCount) / fileCount)}.test/js/module-${index}.js`,
    index % 10 ? plainText : matchingText,
  ]),
  ['http://host-0.test/bundle.js', longLine],
]);

/** A search through all sources in the built page, while the traffic goes on. */
export default async function search({ browser }: Stage): Promise<Row[]> {
  const found = await measure(browser, word);
  const baseline = await measure(browser, 'nowhere');
  return [
    {
      what: 'Search through 1,000 files of 20 KB, 100 matching, and a line of 2 MB',
      measured: `${found.time} ms, longest task ${found.longest || 'below 50'} ms, ${found.rows} new exchanges listed`,
      baseline: `${baseline.time} ms, longest task ${baseline.longest || 'below 50'} ms without a match`,
      promise: 'no task above 100 ms, exchanges go on becoming rows',
      kept: found.longest <= 100 && found.rows > 0,
    },
  ];
}

async function measure(browser: Browser, query: string) {
  const phone = phoneWithFiles();
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  let number = 0;
  // One exchange every 1000 / 50 = 20 ms. It starts before the page is opened, as the wait for the
  // first network item depends on it.
  const traffic = setInterval(() => {
    for (const { text } of exchangeMessages(number++)) phone.push(text);
  }, 1000 / exchangesPerSecond);
  try {
    await page.goto(`${phone.address}scrutor.html?page=1`);
    await page.locator('.network-item').first().waitFor();
    await page.keyboard.press('Control+Shift+F');
    await page.getByPlaceholder('Search sources').fill(query);
    // The query stays in its field while the network panel comes to the front. The second click
    // gives the focus back to the field, where Enter has to arrive.
    await page.locator('#tab-network').click();
    await page.getByPlaceholder('Search sources').click();
    await page.waitForTimeout(1500);

    const summary = page.locator('.panel.network .network-summary-bar');
    // parseInt takes the number that the text begins with and drops the rest: "312 requests" would
    // count as 312.
    const listed = async () => Number.parseInt((await summary.textContent())!, 10);
    // The handle refers to the array in the page, which the observer goes on filling. It is read
    // only at the end, and it holds no tasks from before this point.
    const tasks = await page.evaluateHandle(() => {
      const durations: number[] = [];
      const observer = new PerformanceObserver(list =>
        durations.push(...list.getEntries().map(task => task.duration)),
      );
      observer.observe({ type: 'longtask' });
      return durations;
    });
    const before = await listed();
    const start = Date.now();
    await page.keyboard.press('Enter');
    await page.getByText('Search finished.').waitFor();
    const time = Date.now() - start;
    // The one row that costs: it is built when its file is opened.
    const bundle = page.locator('.search-result:not(.expanded)', { hasText: 'bundle.js' });
    // Without a match there is no such row, and click() would wait for one until it times out.
    if (await bundle.count()) await bundle.click();
    await page.waitForTimeout(600);
    // No long task leaves the array empty. The 0 then stands for "below 50", where Math.max()
    // alone would give -Infinity.
    const longest = Math.round(Math.max(0, ...(await tasks.jsonValue())));
    return { time, longest, rows: (await listed()) - before };
  } finally {
    // The timer goes first, so that nothing is pushed to a stopped phone.
    clearInterval(traffic);
    await page.close();
    await phone.stop();
  }
}

function phoneWithFiles(): ScriptedPhone {
  const phone = new ScriptedPhone();
  const url = 'http://host-0.test/';
  const frame = { id: 'main', loaderId: 'load', url, securityOrigin: url, mimeType: 'text/html' };
  const resources = [...files.keys()].map(url => ({ url, type: 'Script', mimeType: 'text/javascript' }));
  phone.reply('Page.getResourceTree', { result: { frameTree: { frame, resources } } });
  const textAt = (url: unknown) => files.get(String(url)) ?? '';
  phone.reply('Page.getResourceContent', ({ params }) => ({
    result: { content: textAt(params.url), base64Encoded: false },
  }));
  phone.reply('Page.searchInResource', ({ params }) => {
    // Line numbers count from 0. The bundle is a single line, so its one match carries all 2 MB
    // back to the page.
    const lines = textAt(params.url)
      .split('\n')
      .map((lineContent, lineNumber) => ({ lineNumber, lineContent }));
    return {
      result: { result: lines.filter(({ lineContent }) => lineContent.includes(String(params.query))) },
    };
  });
  return phone;
}
