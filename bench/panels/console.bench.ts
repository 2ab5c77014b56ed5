/*
 * Runs the console page's measurements small and large, one after the other in one page, and sets
 * the small run beside the large one as its baseline. Only the filter row carries a promise, so
 * only that one can be missed.
 */
import type { Stage } from '../scene.ts';

/**
 * The row titles spell this number out, so the two change together.
 */
const lines = 20_000;
const completions = 2_000;

/** The console of a proxy that has much to say. */
export default async function consoleLines({ inPage }: Stage) {
  const page = inPage<typeof import('./console.page.ts')>('bench/panels/console.page.ts');
  const empty = await page.fillAndFilter(1);
  const full = await page.fillAndFilter(lines);
  // This result is dropped. The call takes the cost of first use, so that the next one with two
  // completions compares fairly with 2,000.
  await page.complete(2);
  const few = await page.complete(2);
  const many = await page.complete(completions);
  const longestList = await page.openObject(1_000);
  const table = await page.openObject(100_000);
  const ms = (duration: number) => `${duration.toFixed(1)} ms`;
  return [
    {
      what: '20,000 console lines in one push, shown',
      measured: ms(full.fill),
      baseline: `${ms(empty.fill)} for one line`,
    },
    {
      what: 'A letter in the filter of 20,000 console lines, the slowest of nine',
      measured: ms(full.slowestLetter),
      baseline: `${ms(empty.slowestLetter)} with one line`,
      promise: 'less than 50 ms',
      kept: full.slowestLetter < 50,
    },
    {
      what: 'A step to the next match among 20,000 console lines',
      measured: ms(full.searchStep),
      baseline: `${ms(empty.searchStep)} with one line`,
    },
    {
      what: 'The tree of a JSON object with 100,000 members',
      measured: ms(table),
      baseline: `${ms(longestList)} with 1,000`,
    },
    {
      what: 'A list of 2,000 completions, shown',
      measured: ms(many),
      baseline: `${ms(few)} for two`,
    },
  ];
}
