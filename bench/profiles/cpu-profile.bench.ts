/*
 * Collects the figures of two charts, a tree and a search into rows. Each run gets a browser page
 * of its own, so that the large profile of one does not weigh on the next, and they run one after
 * another. The small chart is the baseline for both redraws.
 */
import { type Row, type Stage, timeRow } from '../scene.ts';

/** The flame chart and the bottom-up tree of large CPU profiles. */
export default async function cpuProfile({ inPage }: Stage): Promise<Row[]> {
  const newPage = () => inPage<typeof import('./cpu-profile.page.ts')>('bench/profiles/cpu-profile.page.ts');
  // The large chart has 800 times as many samples, so the two redraw times show how far drawing
  // depends on the size of the profile.
  const small = await newPage().chart(5250);
  const large = await newPage().chart(4_200_000);
  const tree = await newPage().bottomUpTree(100_000, 2000);
  const search = await newPage().search(10_000);
  const count = (number: number) => number.toLocaleString('en');
  const ofSmall = (time: number) => `${time.toFixed(1)} ms for ${count(small.entries)}`;
  return [
    timeRow(
      `Making the ${count(large.entries)} entries of a flame chart: longest task (0 is below 50 ms)`,
      large.building,
      100,
    ),
    timeRow('A redraw of that chart', large.whole, 10, ofSmall(small.whole)),
    timeRow('The same for its last twentieth', large.twentieth, 10, ofSmall(small.twentieth)),
    {
      what: 'Finding the entry under the pointer',
      measured: `${large.finding.toFixed(4)} ms`,
      baseline: '',
      promise: 'below 1 ms',
      kept: large.finding < 1,
    },
    timeRow(
      `Bottom-up tree of ${count(tree.nodes)} nodes, one stack 2,000 deep, until it is painted`,
      tree.showing,
      500,
      `${tree.parsing.toFixed()} ms for JSON.parse`,
    ),
    timeRow(
      'Search in the bottom-up tree of 10,000 nodes: longest task (0 is below 50 ms)',
      search.longestTask,
      100,
      `${count(search.rows)} rows in ${search.time.toFixed()} ms`,
    ),
  ];
}
