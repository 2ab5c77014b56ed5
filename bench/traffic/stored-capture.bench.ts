/*
 * Times how long the traffic window takes to show a large stored capture, and sets that against a
 * page whose worker merely counts the same messages. Each run measures the bare socket first and
 * the list after it, over one shared array of message texts, and medians over the runs become the
 * rows. Within a run of the list, the capture must be fully painted before the filter is touched,
 * because the wait for the filtered summary names the full count. Long tasks and input delays are
 * gathered inside the page and fetched afterwards.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { refreshDelay } from '../../scrutor/network-view/list/pace.ts';
import type { BareBrowser } from '../bare-browser.ts';
import type { Row } from '../scene.ts';
import { median } from '../timing.ts';
import { type Sender, summaryPainted, withList, withPage } from './bare-window.ts';
import { exchangeMessages, stored } from './traffic-load.ts';

const captured = 100_000;
const runs = 3;

/** A capture that the phone sends as fast as the socket takes it, and the first look into it. */
export default async function storedCapture(): Promise<Row[]> {
  // The times in `after` are dropped, since nothing here is paced. With `stored`, 100,000
  // exchanges of four messages each make 400,000 texts.
  const messages = Array.from({ length: captured }, (_, number) =>
    exchangeMessages(number, stored).map(({ text }) => text),
  ).flat();
  const counted: number[] = [];
  const shown: Awaited<ReturnType<typeof show>>[] = [];
  for (let run = 0; run < runs; run++) {
    counted.push(await count(messages));
    shown.push(await withList((browser, send) => show(browser, send, messages)));
  }
  // With three runs the median is the middle value, so one slow outlier does not decide the row.
  const baseline = median(counted);
  const time = median(shown.map(({ time }) => time));
  const task = median(shown.map(({ task }) => task));
  const letter = median(shown.map(({ letter }) => letter));
  const megabytes = messages.reduce((sum, { length }) => sum + length, 0) / 1e6;
  // A 0 means that the observer reported nothing, which is why it is printed as "below" the
  // reporting threshold. A baseline of 2000 ms allows 2400 ms for the list.
  return [
    {
      what: `Stored capture of 100,000 (${megabytes.toFixed()} MB), from the first byte to the last row`,
      measured: `${(time / 1000).toFixed(1)} s, longest task ${task || 'below 50'} ms`,
      baseline: `${(baseline / 1000).toFixed(1)} s to count the messages`,
      promise: 'within 1.2 times that, no task above 50 ms',
      kept: time <= 1.2 * baseline && task <= 50,
    },
    {
      what: '100,000 different addresses: first letter of a filter until it is painted',
      measured: `${letter || 'below 16'} ms`,
      baseline: '',
      promise: 'within 50 ms',
      kept: letter <= 50,
    },
  ];
}

/** What the socket alone costs: a page whose worker counts the messages. */
function count(messages: string[]): Promise<number> {
  return withPage('index.html', async (browser, send, phone) => {
    // The reply to `Network.enable` begins with its id, so the prefix test keeps it out of the
    // count. The time is taken in the worker itself, at the last message.
    const script = `
      const socket = new WebSocket('ws://127.0.0.1:${phone.port}/mirvash/page/1');
      let count = 0;
      socket.onopen = () => socket.send('{"id":1,"method":"Network.enable"}');
      socket.onmessage = ({ data }) => {
        if (data.startsWith('{"method"') && ++count === ${messages.length}) postMessage(Date.now());
      };`;
    // Not awaited yet: the worker has to be listening before the messages go out, and the promise
    // settles only after the last one.
    const end = browser.evaluate(
      script =>
        new Promise<number>(resolve => {
          const worker = new Worker(URL.createObjectURL(new Blob([script])));
          worker.addEventListener('message', ({ data }) => resolve(data));
        }),
      script,
    );
    // Sending waits for this. The count must reach exactly `messages.length`, so a message that
    // went out before the worker listened would leave `end` pending.
    await phone.command('Network.enable');
    const start = await send(messages);
    return (await end) - start;
  });
}

async function show(browser: BareBrowser, send: Sender, messages: string[]) {
  const longestTask = await observe(browser, 'longtask');
  // The wait for the summary begins before the sending, so that the last paint cannot slip by
  // unnoticed.
  const end = summaryPainted(browser, `${captured} requests`);
  const start = await send(messages);
  const time = (await end) - start;
  await pause(2 * refreshDelay);
  const task = await longestTask();

  for (const selector of ['.panel.network [title="Filter"]', '#filter-input-field'])
    await click(browser, selector);
  await pause(2 * refreshDelay);
  // Observed only now, so that the two clicks on the filter are not taken for the letter.
  const longestInput = await observe(browser, 'event');
  // Half of the rows go.
  await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', key: '7', text: '7' });
  // The key stays down for a while, which keeps the work of its release apart from the paint that
  // follows the press.
  await pause(500);
  await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', key: '7' });
  await summaryPainted(browser, ` / ${captured} requests`);
  await pause(500);
  return { time, task, letter: await longestInput() };
}

/** With the mouse: what the window does at a user's first input is no part of the letter. */
async function click(browser: BareBrowser, selector: string): Promise<void> {
  const place = await browser.evaluate(selector => {
    const { x, y, width, height } = document.querySelector(selector)!.getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  }, selector);
  for (const type of ['mousePressed', 'mouseReleased'])
    await browser.send('Input.dispatchMouseEvent', { type, ...place, button: 'left', clickCount: 1 });
}

/** Watches tasks, or inputs until they are painted. Returns how to ask for the longest, in milliseconds. */
async function observe(browser: BareBrowser, type: 'longtask' | 'event'): Promise<() => Promise<number>> {
  await browser.evaluate(type => {
    sessionStorage[type] = 0;
    new PerformanceObserver(list => {
      // Storage holds strings, and `Math.max` turns them back into numbers: a stored "56" with new
      // entries of 40 and 72 becomes "72". Starting from 0 keeps the result a number when no entry
      // comes.
      sessionStorage[type] = Math.max(
        sessionStorage[type],
        ...list.getEntries().map(entry => entry.duration),
      );
    }).observe({ type, durationThreshold: 16 } as PerformanceObserverInit);
  }, type);
  return () => browser.evaluate(type => Math.round(sessionStorage[type]), type);
}
