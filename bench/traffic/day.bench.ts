import { setTimeout as pause } from 'node:timers/promises';
import { png } from '../../phone/recording/images.ts';
import type { ScriptedPhone } from '../../tests/scripted-phone.ts';
import type { BareBrowser } from '../bare-browser.ts';
import type { Row } from '../scene.ts';
import { type Sender, summaryPainted, withList } from './bare-window.ts';
import { exchangeMessages } from './traffic-load.ts';

const megabyte = 1_000_000;

interface HeapUsage {
  usedSize: number;
  backingStorageSize: number;
}

/** The pictures come last, and the window shows that many rows: it fetches every one, and a day passes in minutes. */
const picturesPerBatch = 84;
const perBatch = 250;
const windowSize = { width: 1280, height: 4500, deviceScaleFactor: 1, mobile: false };

/** Some 300 KB, since noise cannot be packed. */
const picture = png(400, 250, () => [0, 0, 0].map(() => 255 * Math.random()) as [number, number, number]);

/** What a window holds that has followed the traffic of an app with many pictures, and what is left after "Clear". */
export default async function day(): Promise<Row[]> {
  return [
    ...(await spendDay('20,000 exchanges, a third of them pictures', 20_000, 0)),
    ...(await spendDay('1,500 more slowly, 1.5 s for each picture', 1500, 1500)),
  ];
}

function spendDay(what: string, count: number, duration: number): Promise<Row[]> {
  return withList(async (browser, send, phone) => {
    phone.reply('Network.getResponseBody', {
      result: { body: picture.toString('base64'), base64Encoded: true },
    });
    await browser.send('Emulation.setDeviceMetricsOverride', windowSize);
    const empty = await weigh(browser);
    await follow(browser, send, phone, count, duration);
    const full = await weigh(browser);
    await browser.evaluate(() =>
      document.querySelector<HTMLElement>('.panel.network .clear-status-bar-item')!.click(),
    );
    await summaryPainted(browser, '');
    const cleared = await weigh(browser);
    const baseline = `${inMegabytes(empty.heap)} in an empty window`;
    const limit = 30 * megabyte + 3000 * count;
    const nodes = cleared.nodes - empty.nodes;
    return [
      {
        what: `${what}: heap`,
        measured: inMegabytes(full.heap),
        baseline,
        promise: 'below 400 MB',
        kept: full.heap < 400 * megabyte,
      },
      {
        what: `${what}: heap after "Clear"`,
        measured: inMegabytes(cleared.heap),
        baseline,
        promise: `at most ${inMegabytes(limit)} more`,
        kept: cleared.heap - empty.heap <= limit,
      },
      {
        what: `${what}: nodes left after "Clear"`,
        measured: String(nodes),
        baseline: `${full.nodes - empty.nodes} before`,
        promise: 'at most 100',
        kept: nodes <= 100,
      },
    ];
  });
}

/** Each exchange ends so many milliseconds after its response has begun. */
async function follow(
  browser: BareBrowser,
  send: Sender,
  phone: ScriptedPhone,
  count: number,
  duration: number,
): Promise<void> {
  let pictures = 0;
  for (let first = 0; first < count; first += perBatch) {
    const texts = Array.from({ length: perBatch }, (_, index) => {
      const isPicture = index >= perBatch - picturesPerBatch;
      // Of five that follow each other the last is a picture.
      return exchangeMessages(5 * (first + index) + (isPicture ? 4 : index % 4)).map(({ text }) => text);
    });
    pictures += picturesPerBatch;
    await send(texts.flatMap(messages => messages.slice(0, -1)));
    await pause(duration);
    await send(texts.map(messages => messages.at(-1)!));
    await summaryPainted(browser, `${first + texts.length} requests`);
    while (phone.received.filter(({ method }) => method === 'Network.getResponseBody').length < pictures)
      await pause(50);
  }
}

/**
 * A browser ends a window when its heap reaches some 4 GB, or when the long texts do that have moved out of the heap
 * into the browser's own memory. Both count here.
 */
async function weigh(browser: BareBrowser): Promise<{ heap: number; nodes: number }> {
  // Elements and what refers to them go in turns.
  for (let turn = 0; turn < 3; turn++) await browser.send('HeapProfiler.collectGarbage');
  const { usedSize, backingStorageSize } = await browser.send<HeapUsage>('Runtime.getHeapUsage');
  const { nodes } = await browser.send<{ nodes: number }>('Memory.getDOMCounters');
  return { heap: usedSize + backingStorageSize, nodes };
}

function inMegabytes(bytes: number): string {
  return `${(bytes / megabyte).toFixed()} MB`;
}
