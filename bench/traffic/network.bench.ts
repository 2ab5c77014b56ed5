/*
 * Collects what the traffic models cost in time and memory and reports each figure beside a plain
 * operation on the same data, such as JSON.parse or a look-up. The measurements run strictly in
 * turn, the archives in growing size, and the rows are put together at the end. Only the heap for
 * each request has a limit to keep.
 */
import type { Row, Stage } from '../scene.ts';

const megabyte = 1_000_000;

/** The models of the traffic, without anything that shows it. */
export default async function network({ inPage }: Stage) {
  // A function, so that inPage is called again for each measurement instead of one handle serving
  // them all.
  const page = () => inPage<typeof import('./network.page.ts')>('bench/traffic/network.page.ts');
  const burst = await page().takeBurst(10_000);
  const weight = await page().weigh(50_000);
  const archives: Row[] = [];
  for (const [count, size] of [
    [1000, 100],
    [2000, 200],
    [5000, 300],
  ]) {
    // The size is that of all bodies together, so it is divided among them: 100 MB over 1000
    // exchanges are 100,000 characters each, 300 MB over 5000 are 60,000.
    const { save, longest, peak, parse } = await page().saveArchive(count, (size * megabyte) / count);
    archives.push({
      what: `Archive of ${count} exchanges with ${size} MB of bodies`,
      measured: `${ms(save)}, longest block ${ms(longest)}, heap up to ${(peak / megabyte).toFixed()} MB`,
      baseline: `${ms(parse)} JSON.parse of the bodies`,
    });
  }
  const links = await page().findLinks(megabyte);
  const names = await page().nameResources(5000);
  const lines = await page().searchLines(10 * megabyte);
  return [
    {
      what: '10,000 exchanges in one burst, without a list',
      measured: `${ms(burst.dispatch)}, slowest message ${ms(burst.slowest)}`,
      baseline: `${ms(burst.parse)} JSON.parse`,
    },
    {
      what: 'Heap for each of 50,000 exchanges',
      measured: `${weight.request.toFixed()} bytes`,
      baseline: `${weight.messages.toFixed()} bytes for the messages as they came`,
      promise: 'less than 3000 bytes',
      kept: weight.request < 3000,
    },
    ...archives,
    {
      what: 'Links in 1 MB without a blank',
      measured: ms(links.find),
      baseline: `${ms(links.match)} for its words`,
    },
    {
      what: 'Short names of 5000 addresses among as many resources',
      measured: ms(names.name),
      baseline: `${ms(names.lookup)} look-up alone`,
    },
    {
      what: 'A word in the lines of 10 MB',
      measured: ms(lines.search),
      baseline: `${ms(lines.split)} to split them`,
    },
  ];
}

function ms(time: number): string {
  return `${time.toFixed(1)} ms`;
}
