/*
 * Checks that the list can show its true last row when it holds a million exchanges, at two pixel
 * ratios. The name at the lower edge of the view is read three times: after the list has followed
 * the traffic, after scrolling away and back to the end, and after one more exchange. The run
 * passes only if all three names are the expected ones.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { BareBrowser } from '../bare-browser.ts';
import type { Row } from '../scene.ts';
import { type Sender, summaryPainted, withList } from './bare-window.ts';

const captured = 1_000_000;
const perBatch = 50_000;

/** A list that is higher than any element can be. */
export default async function million(): Promise<Row[]> {
  // Nothing is timed here, so both may run at once.
  return Promise.all([1, 2].map(showAt));
}

async function showAt(pixelRatio: number): Promise<Row> {
  const seen = await withList(visitEnd, pixelRatio);
  // The names are item-1000000 twice, then item-1000001 for the exchange that is sent after the
  // scrolling.
  const expected = [captured, captured, captured + 1].map(count => `item-${count}`);
  return {
    what: `1,000,000 exchanges at pixel ratio ${pixelRatio}: last row followed, scrolled to, followed again`,
    measured: seen.join(', '),
    baseline: '',
    promise: 'the last row each time',
    kept: seen.join() === expected.join(),
  };
}

async function visitEnd(browser: BareBrowser, send: Sender): Promise<string[]> {
  let count = 0;
  const receive = async (more: number) => {
    // Counting starts at 1, so the number of the last row equals the count in the summary.
    await send(Array.from({ length: more }, () => startOf(++count)));
    await summaryPainted(browser, `${count} requests`);
  };
  while (count < captured) await receive(perBatch);
  const seen = [await lastNameInView(browser)];
  // Leaves the end first, so that the second scroll really has to find it again.
  for (const share of [0.3, 1]) {
    await browser.evaluate(share => {
      const scroller = document.querySelector('.panel.network .data-container')!;
      scroller.scrollTop = share * scroller.scrollHeight;
    }, share);
    await pause(300);
  }
  seen.push(await lastNameInView(browser));
  await receive(1);
  return [...seen, await lastNameInView(browser)];
}

/** A row needs no more than this message, and the socket takes its time for each. */
function startOf(number: number): string {
  const request = { url: `https://shop.test/item-${number}`, method: 'GET', headers: {} };
  const params = { requestId: String(number), request, timestamp: 1_750_000_000 + number / 50 };
  return JSON.stringify({ method: 'Network.requestWillBeSent', params });
}

function lastNameInView(browser: BareBrowser): Promise<string> {
  return browser.evaluate(() => {
    // Looks 5 pixels above the lower edge, inside the last visible row. A point without such a row
    // gives "none", which fails the comparison.
    const { left, bottom } = document
      .querySelector('.panel.network .data-container')!
      .getBoundingClientRect();
    const cell = document.elementFromPoint(left + 60, bottom - 5)?.closest('td');
    return /item-\d+/.exec(cell?.textContent ?? '')?.[0] ?? 'none';
  });
}
