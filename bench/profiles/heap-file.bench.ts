/*
 * Writes a heap snapshot to a temporary folder, loads it in the built page and times the steps
 * that the sidebar shows. A bare JSON.parse of the same file sets the limit for that load, and the
 * load's time in turn sets the limit for two chain-shaped snapshots. timeLoad does one load with a
 * phone and a page of its own, while watchSteps splits the time from inside the page.
 */
import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright';
import { GeneratedHeap } from '../../phone/page/heap/generated-heap.ts';
import { HeapBuilder } from '../../phone/page/heap/heap-builder.ts';
import { Profiles } from '../../tests/profiles/testing.ts';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { longestOf, observe } from '../page-meters.ts';
import { type Row, type Stage, timeRow } from '../scene.ts';

/**
 * The row titles spell this number out, so they change with it.
 */
const nodeCount = 1_000_000;

/** What the item's subtitle said, without its figures, and for how many milliseconds. */
type Steps = [subtitle: string, time: number][];

/** From the choice of a large snapshot's file to the first rows of its summary, in the built page. */
export default async function heapFile({ browser }: Stage): Promise<Row[]> {
  const folder = await mkdtemp(join(tmpdir(), 'scrutor-bench-'));
  const path = join(folder, 'large.heapsnapshot');
  try {
    await writeFile(path, new GeneratedHeap({ seed: 1, size: nodeCount }).builder.text());
    const megabytes = Math.round((await stat(path)).size / 1e6);
    const parseTime = await timeBareParse(browser, path);
    const { time, steps, longestTask } = await timeLoad(browser, path);
    // The limit follows the machine: a parse of 1,200 ms allows 6,000 ms for the first rows. The
    // indented steps split the measured time and carry no promise.
    const rows: Row[] = [
      timeRow(
        `1,000,000 nodes, 5,000,000 edges, ${megabytes} MB: first rows`,
        time,
        Math.round(5 * parseTime),
        `${parseTime.toFixed()} ms JSON.parse`,
      ),
      ...steps.map(([what, time]) => ({ what: `  ${what}`, measured: `${time.toFixed()} ms`, baseline: '' })),
      timeRow('  longest task of the page (0: none of 50 ms)', longestTask, 100),
    ];
    for (const order of ['first', 'last'] as const) {
      // The file keeps its name, since timeLoad looks for the item 'large'.
      await writeFile(path, chainText(order));
      const chain = await timeLoad(browser, path);
      rows.push(
        timeRow(`a chain of 1,000,000 that point at one more ${order}`, chain.time, Math.round(time)),
      );
    }
    return rows;
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** The worst case of simpler ways to find dominators. The order is that of each link's two edges. */
function chainText(order: 'first' | 'last'): string {
  const builder = new HeapBuilder();
  const root = builder.add('synthetic', '', 0);
  builder.append(root, builder.add('synthetic', '(GC roots)', 0));
  const shared = builder.add('object', 'Shared', 16);
  let link = builder.add('object', 'Window', 16);
  builder.link(root, 'shortcut', 'global', link);
  // Window points at Shared directly, so Shared stays right below Window in the dominator tree,
  // however many later links point at it too.
  for (let count = 0; count < nodeCount; count++) {
    const next = builder.add('object', 'Link', 16);
    for (const target of order === 'first' ? [shared, next] : [next, shared]) builder.append(link, target);
    link = next;
  }
  return builder.text();
}

async function timeBareParse(browser: Browser, path: string): Promise<number> {
  const page = await browser.newPage();
  await page.setContent('<input type="file">');
  await page.setInputFiles('input', path);
  const time = await page.evaluate(async () => {
    // The file is read before the clock starts, so only the parse is timed.
    const text = await document.querySelector('input')!.files![0].text();
    const start = performance.now();
    JSON.parse(text);
    return performance.now() - start;
  });
  await page.close();
  return time;
}

async function timeLoad(
  browser: Browser,
  path: string,
): Promise<{ time: number; steps: Steps; longestTask: number }> {
  const phone = new ScriptedPhone();
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`);
    const profiles = await Profiles.show(page);
    await observe(page);
    // The watcher is asked for first, so that its listener is in place when the file is chosen.
    const [steps] = await Promise.all([
      watchSteps(page),
      profiles.find('> input[type=file]').setInputFiles(path),
      profiles.item('large').click(),
    ]);
    // Each step ends where the next begins, so their sum is the whole time.
    const time = steps.reduce((sum, [, time]) => sum + time, 0);
    return { time, steps, longestTask: await longestOf(page, 'longtask') };
  } finally {
    await page.close();
    await phone.stop();
  }
}

/** From the choice of a file until its rows are painted. The snapshot's size is the last subtitle. */
function watchSteps(page: Page): Promise<Steps> {
  return page.evaluate(
    () =>
      new Promise<Steps>(resolve => {
        const starts = new Map<string, number>();
        // Capturing on the window comes before the page's own handlers on the input, so their work
        // is counted.
        addEventListener('change', () => starts.set('Loading…', performance.now()), true);
        const observer = new MutationObserver(() => {
          const subtitle = document.querySelector('.heap-snapshot-sidebar-tree-item .subtitle')?.textContent;
          // 'Loading… 45%' becomes 'Loading…', so that progress starts no new step. A text that
          // begins with a digit, such as a size, becomes the name of the last step.
          const step = subtitle?.replace(/ \d+%$/, '').replace(/^\d.*/, 'Classes and rows');
          if (step && !starts.has(step)) starts.set(step, performance.now());
          if (!document.querySelector('.heap-snapshot-view td.count-column span')) return;
          observer.disconnect();
          // The timeout is set within the frame and runs after it, so the painting of the rows is
          // included.
          requestAnimationFrame(() =>
            setTimeout(() => {
              // Starts at 0, 300 and 900 with the end at 1,000 give the ends 300, 900 and 1,000,
              // thus steps of 300, 600 and 100 ms.
              const ends = [...starts.values(), performance.now()].slice(1);
              resolve([...starts].map(([name, start], index) => [name, ends[index] - start]));
            }),
          );
        });
        observer.observe(document.body, { subtree: true, childList: true, characterData: true });
      }),
  );
}
