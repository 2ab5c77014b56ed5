/*
 * Runs each long text ten times through the code view and reports the median of four figures
 * against fixed limits. The first is a time until text appears, compared with a short text; the
 * others are longest tasks.
 */
import type { Row, Stage } from '../scene.ts';
import { median } from '../timing.ts';

const runs = 10;
const texts = [
  { name: '5 MB on one line', lines: 1 },
  { name: '5 MB on 100,000 lines', lines: 100_000 },
];

/** Long scripts, as proxies see them: opened, scrolled to the end, and searched for a letter that is everywhere. */
export default async function codeView({ inPage }: Stage) {
  // A single page serves all runs of both texts, which follow one another.
  const page = inPage<typeof import('./code-view.page.ts')>('bench/texts/code-view.page.ts');
  const rows: Row[] = [];
  for (const { name, lines } of texts) {
    const results: Awaited<ReturnType<typeof page.openScrollAndSearch>>[] = [];
    for (let run = 0; run < runs; run++) results.push(await page.openScrollAndSearch(lines));
    const timeOf = (key: keyof (typeof results)[number]) => median(results.map(result => result[key]));
    const row = (what: string, key: keyof (typeof results)[number], limit: number) => {
      const time = timeOf(key);
      // For a longest task, 0 means that no long one was seen, so it reads "below 50 ms". A first
      // text of 0 would be a real time and stays a number.
      rows.push({
        what: `${name}: ${what}`,
        measured: key !== 'firstText' && time === 0 ? 'below 50 ms' : `${time.toFixed()} ms`,
        baseline: key === 'firstText' ? `${timeOf('shortText').toFixed()} ms for a short text` : '',
        promise: `at most ${limit} ms`,
        kept: time <= limit,
      });
    };
    row('first text', 'firstText', 150);
    row('longest task while opening', 'opening', 100);
    row('longest task while scrolling to the end', 'scrolling', 100);
    row('longest task with every "e" marked', 'searching', 200);
  }
  return rows;
}
