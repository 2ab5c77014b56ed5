/*
 * Measures how the Audits panel copes with 100,000 exchanges, by calling the functions of one page
 * in turn and making rows of their times. The calls build on each other: the traffic goes in
 * first, and the largest rule is opened in the report of the run just before. The cookies and
 * selectors come last, because they change what the page answers from then on. Parsing the same
 * messages on the same machine is the yardstick for the two full runs.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { type Row, type Stage, timeRow } from '../scene.ts';
import { exchangeMessages, stored } from '../traffic/traffic-load.ts';

/**
 * Folds the hosts of the traffic and also makes the cookie domains, so that the cookies belong to
 * hosts that were asked.
 */
const hostCount = 30;

/** A day's traffic and a large style sheet, in the Audits panel. */
export default async function audits({ inPage }: Stage): Promise<Row[]> {
  const page = inPage<typeof import('./audits.page.ts')>('bench/audits/audits.page.ts');
  let parsing = 0;
  for (let first = 0; first < 100_000; first += 10_000)
    parsing += await page.capture(messages(first, 10_000));
  await pause(1000);
  const plain = await page.runOverTraffic();
  const opening = await page.openLargestRule();
  const stop = await page.stopRun();
  const memory = await page.memoryOfRun();
  await page.addPageWithCookies(
    Array.from({ length: hostCount }, (_, host) => `shop-${host}.test`),
    10,
  );
  const cookies = await page.runOverTraffic();
  const selectors = await page.runOverSelectors(5000, 50);

  // With 900 ms of parsing and 2 for times, a run may take 1800 ms. A longestTask of 0 is shown as
  // below 50, and a run during which nothing arrived is not kept.
  const runRow = (what: string, { time, longestTask, arrived }: typeof plain, times: number): Row => ({
    what,
    measured: `${time.toFixed()} ms, longest task ${Math.round(longestTask) || 'below 50'} ms, ${arrived} exchanges came meanwhile`,
    baseline: `${parsing.toFixed()} ms to parse their messages`,
    promise: `within ${times} times that, no task above 50 ms`,
    kept: time <= times * parsing && longestTask <= 50 && arrived > 0,
  });
  return [
    runRow('Audit of 100,000 addresses, from the click until it is painted', plain, 2),
    runRow('The same with ten cookies on each of 30 hosts', cookies, 4),
    timeRow('"Stop" in its middle, until the launcher is painted', stop, 100),
    {
      what: 'Elements of its report',
      measured: String(plain.elements),
      baseline: '',
      promise: 'fewer than 300',
      kept: plain.elements < 300,
    },
    timeRow('Opening a rule with 100,000 findings', opening, 50),
    {
      what: 'Memory that "Clear" leaves of the findings',
      measured: `${memory.left.toFixed(1)} MB`,
      baseline: `${memory.held.toFixed(1)} MB before`,
      promise: 'given back',
      kept: memory.left < memory.held / 20,
    },
    timeRow('5,000 selectors, replies 50 ms late', selectors.time, 8000),
    timeRow('A body asked for meanwhile', selectors.body, 300),
  ];
}

/** Those of the stored capture, one a line, with something to find in each: uncompressed, and fresh for an hour. */
function messages(first: number, count: number): string {
  // The replacements work on the joined text of the batch; shop-47, for example, becomes shop-17.
  return Array.from({ length: count }, (_, index) => exchangeMessages(first + index, stored))
    .flat()
    .map(({ text }) => text)
    .join('\n')
    .replaceAll(/shop-(\d+)/g, (_, host) => `shop-${host % hostCount}`)
    .replaceAll('"method":"POST"', '"method":"GET"')
    .replaceAll('"status":503', '"status":200')
    .replaceAll('"Content-Encoding":"br"', '"Vary":"Cookie"');
}
