/*
 * Compares a page that has captured 100,000 exchanges with one that has captured 100, both put
 * through the same run. Each run fills the list, weighs the heap, watches the thread under steady
 * traffic, and then times filter keys and sort clicks with the traffic stopped. Last it scrolls
 * through requests begun by scripts and counts the debugger objects still alive. The order
 * matters: the heap is weighed before meters and traffic start, and request numbers go on from one
 * phase to the next so that none is used twice.
 */
import type { Browser, CDPSession, Page } from 'playwright';
import { refreshDelay } from '../../scrutor/network-view/list/pace.ts';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { longestOf, observe, taskTime } from '../page-meters.ts';
import type { Row, Stage } from '../scene.ts';
import { countDebuggerObjects } from './debugger-objects.ts';
import { exchangeMessages } from './traffic-load.ts';

const captured = 100_000;
/** A list that is nearly empty, for comparison. */
const few = 100;
const perSecond = 50;
/** How long each situation is watched, in milliseconds. */
const watched = 5000;

/**
 * They run in this order. Typing comes last because it may stop in the middle of a word, and the
 * filter it leaves would shorten the list for a situation after it.
 */
const situations: Record<string, (page: Page, step: number) => Promise<void>> = {
  idle: async () => {},
  // Ten steps up, then ten down, so the list keeps moving and returns to where it began.
  scrolling: (page, step) => page.mouse.wheel(0, step % 20 < 10 ? -100 : 100),
  typing: async (page, step) => {
    const word = 'item-12';
    // The word has 7 letters, so a cycle has 14 steps: 0 to 6 type it, 7 to 13 delete it, and step
    // 14 begins with an empty field.
    const at = step % (2 * word.length);
    await page.keyboard.press(at < word.length ? word[at] : 'Backspace');
  },
};

/** The built window while traffic goes on: how much of the page's thread it takes, and how soon it answers. */
export default async function liveTraffic({ browser }: Stage): Promise<Row[]> {
  // One after the other, so that the two pages do not compete for the processor.
  const short = await measure(browser, few);
  const long = await measure(browser, captured);
  const rows: Row[] = Object.keys(situations).map(name => {
    // Browsers report long tasks only from 50 ms, so a longest of 0 means that there was none, and
    // the row says "below 50".
    const { busy, longest } = long.busy[name];
    const baseline = short.busy[name];
    return {
      what: `100,000 exchanges and ${perSecond} more a second, ${name}`,
      measured: `${busy.toFixed(1)} % busy, longest task ${longest || 'below 50'} ms`,
      baseline: `${baseline.busy.toFixed(1)} % with ${few}`,
      promise: 'less than 10 %, no task above 50 ms',
      kept: busy < 10 && longest <= 50,
    };
  });
  for (const [what, limit, name] of [
    ['filter letter until it is painted', 50, 'letter'],
    ['click on a column header until it is painted', 100, 'sort'],
  ] as const) {
    rows.push({
      what: `100,000 exchanges: slowest ${what}`,
      measured: `${long[name]} ms`,
      baseline: `${short[name]} ms with ${few}`,
      promise: `within ${limit} ms`,
      kept: long[name] <= limit,
    });
  }
  // The growth of the heap, spread over the exchanges: 250 MB would be 2500 bytes for each.
  const size = long.heap / captured;
  rows.push({
    what: 'Memory of the page for each exchange',
    measured: `${size.toFixed()} bytes`,
    baseline: `${messageSize()} characters in its messages`,
    promise: 'less than 3 KB',
    kept: size < 3072,
  });
  const { files, linkifiers, liveLocations, scriptRows } = long.leftovers;
  rows.push({
    what: '100,000 exchanges: objects of the debugger at the end',
    measured: `${files} files, ${liveLocations} live locations, ${linkifiers} linkifiers`,
    baseline: `${scriptRows} rows with a link to a script in the page`,
    promise: 'nothing but a linkifier for each of these rows',
    kept: !files && !liveLocations && linkifiers === scriptRows,
  });
  return rows;
}

async function measure(browser: Browser, count: number) {
  const phone = new ScriptedPhone();
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`);
    await phone.command('Network.canClearBrowserCookies');
    const session = await page.context().newCDPSession(page);
    // Counts the time in which the thread really ran, so that waiting for a busy processor does
    // not pass for work.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    // The window has linkifiers of its own before any traffic. They are subtracted at the end, so
    // that only those of the rows remain.
    const { linkifiers: ownLinkifiers } = await countDebuggerObjects(session);
    const before = await heapSize(session);
    const next = await capture(phone, page, count);
    const heap = (await heapSize(session)) - before;
    await observe(page);
    await page.getByTitle('Filter').click();

    const busy: Record<string, { busy: number; longest: number }> = {};
    let number = next;
    // A new exchange begins every 20 ms. Its messages are spread out by their own delays in
    // seconds, so several exchanges are under way at the same time.
    const traffic = setInterval(() => {
      for (const { after, text } of exchangeMessages(number++))
        setTimeout(() => phone.push(text), after * 1000);
    }, 1000 / perSecond);
    for (const [name, act] of Object.entries(situations)) {
      // Typing needs the focus in the filter field, and the wheel needs the pointer above the
      // list.
      if (name === 'typing') await page.getByPlaceholder('Filter').click();
      else await page.mouse.move(600, 400);
      await page.waitForTimeout(3 * refreshDelay);
      // The answer is dropped: the call is there so that long tasks from the click and the wait do
      // not count in the reading after the loop.
      await longestOf(page, 'longtask');
      const start = await taskTime(session);
      const end = Date.now() + watched;
      // With a pause of 250 ms after each act, 5 seconds hold at most 20 steps.
      for (let step = 0; Date.now() < end; step++) {
        await act(page, step);
        await page.waitForTimeout(250);
      }
      const { task, time } = await taskTime(session);
      busy[name] = {
        busy: (100 * (task - start.task)) / (time - start.time),
        longest: await longestOf(page, 'longtask'),
      };
    }
    // From here on no new exchange begins, so the keys and clicks below are timed without fresh
    // traffic.
    clearInterval(traffic);
    await page.getByPlaceholder('Filter').fill('');
    await page.waitForTimeout(3 * refreshDelay);

    await longestOf(page, 'event');
    await page.getByPlaceholder('Filter').click();
    // Seven letters and seven Backspaces leave the filter empty, so the clicks on the headers sort
    // the whole list.
    for (const key of [...'item-12', ...Array(7).fill('Backspace')]) {
      await page.keyboard.press(key);
      await page.waitForTimeout(400);
    }
    const letter = await longestOf(page, 'event');
    for (const column of ['name', 'method', 'status', 'type', 'initiator', 'size', 'time']) {
      await page.click(`.panel.network th.${column}-column`, { position: { x: 10, y: 6 } });
      await page.waitForTimeout(500);
    }
    const sort = await longestOf(page, 'event');
    const scriptRows = await browseScriptInitiated(phone, page, number);
    const objects = await countDebuggerObjects(session);
    // Counted after the scrolling, so that linkifiers of rows that have left the page would show
    // as a surplus over scriptRows.
    const leftovers = { ...objects, linkifiers: objects.linkifiers - ownLinkifiers, scriptRows };
    return { busy, letter, sort, heap, leftovers };
  } finally {
    await page.close();
    await phone.stop();
  }
}

/** Sends exchanges as fast as the page takes them, and returns the number of the next. */
async function capture(phone: ScriptedPhone, page: Page, count: number): Promise<number> {
  const summary = page.locator('.panel.network .network-summary-bar');
  for (let number = 0; number < count; number++) {
    for (const { text } of exchangeMessages(number)) phone.push(text);
    // Waits after every 5000 exchanges, first at number 4999 when the summary must say 5000, so
    // the page never falls further behind than that.
    if (number % 5000 === 4999)
      await summary.getByText(`${number + 1} requests`).waitFor({ timeout: 60_000 });
  }
  // For a count below 5000, such as 100, this is the only wait.
  await summary.getByText(`${count} requests`).waitFor({ timeout: 60_000 });
  return count;
}

/** Scrolls through a thousand exchanges that scripts have begun, and answers how many are in the page then. */
async function browseScriptInitiated(phone: ScriptedPhone, page: Page, firstNumber: number): Promise<number> {
  const url = 'https://shop.test/app.js';
  const initiator = { type: 'script', stackTrace: [{ scriptId: '1', url, lineNumber: 1, columnNumber: 1 }] };
  // Request ids continue after the live traffic, since an id that was used before would not stand
  // for a new request.
  for (let number = firstNumber; number < firstNumber + 1000; number++) {
    const request = { url: `https://shop.test/scripted-${number}`, method: 'GET', headers: {} };
    const params = { requestId: String(number), request, timestamp: Date.now() / 1000, initiator };
    phone.push({ method: 'Network.requestWillBeSent', params });
  }
  await page.getByPlaceholder('Filter').fill('scripted');
  const rows = page.locator('.network-script-initiated');
  await rows.first().waitFor();
  await page.mouse.move(600, 400);
  // Two turns up and three down make rows leave the page and others take their place, which is
  // when objects of old rows could stay behind.
  for (const distance of [-2000, -2000, 2000, 2000, 2000]) {
    await page.mouse.wheel(0, distance);
    await page.waitForTimeout(250);
  }
  return rows.count();
}

async function heapSize(session: CDPSession): Promise<number> {
  // Without this, garbage that has not been collected yet would count as memory of the exchanges.
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

function messageSize(): number {
  return exchangeMessages(0).reduce((sum, { text }) => sum + text.length, 0);
}
