/*
 * Compares the list holding 100,000 exchanges with one holding 100, scene by scene, and turns each
 * pair of timings into a row. The short list only gives the reader a comparison for the timings;
 * the promise there is an absolute limit. The element count at the end is the exception, as it is
 * judged against the short list.
 */
import type { Row, Stage } from '../scene.ts';
import type { SceneName } from './traffic-list.page.ts';

/** One frame, in milliseconds. */
const frame = 16;
/** What feels like at once when another part of the list comes into view. */
const jump = 50;

const steps: [string, SceneName, number][] = [
  ['50 more exchanges, in the middle of the list', 'refresh', frame],
  ['One turn of the wheel', 'wheel', frame],
  ['Dragged scroll bar', 'jump', jump],
  ['Typed filter', 'filter', jump],
  ['Sorted by size', 'sortBySize', jump],
  ['Sorted by time', 'sortByTime', jump],
  ['Sorted by name', 'sortByName', jump],
];

/** The list with its default columns, against one that is nearly empty. */
export default async function trafficList({ inPage }: Stage) {
  const short = inPage<typeof import('./traffic-list.page.ts')>('bench/traffic/traffic-list.page.ts');
  await short.show(100);
  const long = inPage<typeof import('./traffic-list.page.ts')>('bench/traffic/traffic-list.page.ts');
  await long.show(100_000);

  const rows: Row[] = [];
  // The limit is tested before rounding: 15.96 ms is printed as 16.0 and still keeps a promise of
  // less than 16.
  const add = async (what: string, name: SceneName, limit: number) => {
    const baseline = await short.measure(name);
    const measured = await long.measure(name);
    rows.push({
      what: `100,000 exchanges: ${what}`,
      measured: `${measured.toFixed(1)} ms`,
      baseline: `${baseline.toFixed(1)} ms with 100`,
      promise: `less than ${limit} ms`,
      kept: measured < limit,
    });
  };
  for (const page of [short, long]) await page.follow(true);
  await add('50 more, following the end', 'refresh', frame);
  // The first of the steps is to add its exchanges in the middle, so both lists leave the end
  // first.
  for (const page of [short, long]) await page.follow(false);
  for (const step of steps) await add(...step);

  // The wheel and the jumps have moved both lists, so they return to the middle before their
  // elements are compared.
  for (const page of [short, long]) await page.follow(false);
  const elements = await long.countElements();
  const few = await short.countElements();
  rows.push({
    what: 'Elements in the page with 100,000 exchanges',
    measured: String(elements),
    baseline: `${few} with some hundred`,
    promise: 'no more than with some hundred',
    kept: elements < 1.1 * few,
  });
  return rows;
}
