/*
 * Runs the list measurements of one page module in turn and sets each beside a cheaper or more
 * obvious way to do the work. Two of the four rows carry a promise; the others are there for
 * comparison.
 */
import type { Row, Stage } from '../scene.ts';

/** Long lists of which only a part is ever seen. */
export default async function lists({ inPage }: Stage): Promise<Row[]> {
  const page = inPage<typeof import('./lists.page.ts')>('bench/ground/lists.page.ts');
  const sort = await page.sortWindow(1_000_000, 100);
  const paths = await page.scorePaths(10_000, 'itemview');
  const quickOpen = await page.quickOpen(50_000, 'chkfeat9');
  const fewWords = await page.suggest(50);
  const manyWords = await page.suggest(2000);
  // The filter was timed over 10,000 paths, so the baseline for 50,000 files is five times that: 4
  // ms become 20 ms. In the first row the slower of window and median has to beat the full sort.
  return [
    {
      what: '100 places of 1,000,000 numbers sorted',
      measured: `${sort.window.toFixed()} ms, the median alone ${sort.median.toFixed()} ms`,
      baseline: `${sort.full.toFixed()} ms for all`,
      promise: 'less than a full sort',
      kept: Math.max(sort.window, sort.median) < sort.full,
    },
    {
      what: '10,000 paths scored for 8 letters',
      measured: `${paths.score.toFixed()} ms`,
      baseline: `${paths.filter.toFixed()} ms to filter them`,
    },
    {
      what: 'Quick open: a query over 50,000 files',
      measured: `${quickOpen.time.toFixed()} ms, longest block ${quickOpen.longest.toFixed()} ms`,
      baseline: `${(5 * paths.filter).toFixed()} ms to filter them`,
      promise: 'no block above 50 ms',
      kept: quickOpen.longest < 50,
    },
    {
      what: 'A key press with 2000 completions',
      measured: `${manyWords.toFixed(1)} ms`,
      baseline: `${fewWords.toFixed(1)} ms with 50`,
    },
  ];
}
