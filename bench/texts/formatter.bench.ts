/*
 * Has scripts formatted in the page, first 300 of 20,000 characters at once, then one of
 * 3,000,000, and parses a text of that length for comparison. The figures become three rows, two
 * of them with a promise.
 */
import type { Stage } from '../scene.ts';

const size = 3_000_000;
const files = 300;

/** Pretty-printing goes on in the background: of one long script, and of all that a page has loaded. */
export default async function formatter({ inPage }: Stage) {
  const page = inPage<typeof import('./formatter.page.ts')>('bench/texts/formatter.page.ts');
  // The page counts the workers made during a call, so the run whose workers are reported goes
  // first.
  const first = await page.formatScripts(files, 20_000);
  const long = await page.formatScripts(1, size);
  const parser = await page.parseOnPage(size);
  const task = (time: number) => (time ? `${time.toFixed()} ms` : 'below 50 ms');
  return [
    {
      what: '3 MB script pretty-printed',
      measured: `${long.time.toFixed()} ms`,
      baseline: `${parser.toFixed()} ms to parse it`,
    },
    {
      what: '3 MB script pretty-printed: longest task of the page',
      measured: task(long.longestTask),
      baseline: '',
      promise: 'at most 100 ms',
      kept: long.longestTask <= 100,
    },
    {
      what: `${files} scripts pretty-printed at once: workers`,
      measured: `${first.workers}, for ${first.time.toFixed()} ms`,
      baseline: '',
      promise: '1',
      kept: first.workers === 1,
    },
  ];
}
