/*
 * Measures the Layers panel with 10 and with 500 layers in the same page and makes rows of the
 * larger result, with the smaller beside it. Besides time it checks counts that do not depend on
 * the machine: elements made by a report, and changes made by a move.
 */
import { type Row, type Stage, timeRow } from '../scene.ts';

/** The Layers panel with 500 layers. */
export default async function layers({ inPage }: Stage): Promise<Row[]> {
  const page = inPage<typeof import('./layers.page.ts')>('bench/emulation/layers.page.ts');
  const few = await page.measure(10);
  const { reports, moves } = await page.measure(500);
  return [
    timeRow(
      '500 layers: a report that changes one',
      reports.time,
      16,
      `${few.reports.time.toFixed(1)} ms for 10`,
    ),
    {
      what: 'Elements that such reports make',
      measured: String(reports.elements),
      baseline: '',
      promise: 'none',
      kept: !reports.elements,
    },
    {
      what: 'A move of the drag: changes to the page, and script',
      measured: `${moves.changesEach}, ${moves.time.toFixed(1)} ms`,
      baseline: `${few.moves.time.toFixed(1)} ms for 10`,
      promise: 'one change',
      kept: moves.changesEach === 1,
    },
  ];
}
