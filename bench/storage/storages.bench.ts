/*
 * Collects the times of two large tables and one large storage and sets each first painting
 * against JSON.parse of the same reply. A longest task of 0 means that none was noticed, and is
 * shown as "below 50 ms".
 */
import { type Row, type Stage, timeRow } from '../scene.ts';

/** Large tables and storages, from the text of the reply to the painted grid. */
export default async function storages({ inPage }: Stage): Promise<Row[]> {
  // Each measurement gets a page of its own, so that the grid and heap of one do not slow down the
  // next.
  const newPage = () => inPage<typeof import('./storages.page.ts')>('bench/storage/storages.page.ts');
  const table = await newPage().largeTable('view');
  const result = await newPage().largeTable('console');
  const items = await newPage().largeStorage();
  const parsing = (time: number) => `JSON.parse: ${time.toFixed()} ms`;
  return [
    timeRow(
      'A table of 20,000 rows and 10 columns until it is painted',
      table.painted,
      300,
      parsing(table.parsed),
    ),
    timeRow('The same in the SQL console', result.painted, 300, parsing(result.parsed)),
    timeRow('Sorting it, by the slower of a number and a text', table.sorted, 300),
    timeRow(
      'A storage of 10,000 items, one of 5 MB, until it is painted',
      items.painted,
      200,
      parsing(items.parsed),
    ),
    {
      what: 'Longest task with 200 updates a second',
      measured: items.longestTask ? `${items.longestTask.toFixed()} ms` : 'below 50 ms',
      baseline: '',
      promise: 'at most 50 ms',
      kept: items.longestTask <= 50,
    },
  ];
}
