/*
 * Holds the tree of markup against plain elements and plain text that show the same content, so
 * that the limits move with the speed of the machine. Each scene asks for its page anew and
 * returns raw times, which become rows here; only the busy branch has a fixed limit, a tenth of
 * the thread.
 */
import type { Row, Stage } from '../scene.ts';
import type { ManyRows } from './markup-tree.page.ts';

const nodes = 20_000;

const ms = (time: number) => `${time.toFixed()} ms`;

/** The tree of markup with very many rows, under a busy page, and with a huge script. */
export default async function markupTree({ inPage }: Stage): Promise<Row[]> {
  const fresh = () => inPage<typeof import('./markup-tree.page.ts')>('bench/elements/markup-tree.page.ts');
  const shown = await fresh().showAll(nodes);
  const expanded = await fresh().expandRecursively(nodes);
  const busy = await fresh().busyBranch(2000);
  // The fastest of each counts: the others have waited for something else.
  const script = { tree: Infinity, plain: Infinity };
  // The two kinds take turns, so that a slow spell of the machine does not hit just one of them.
  // Each opening uses a fresh page, since the first huge text of a page costs more than later
  // ones.
  for (const as of ['tree', 'plain', 'tree', 'plain', 'tree', 'plain'] as const) {
    script[as] = Math.min(script[as], await fresh().openScript(1_000_000, as));
  }
  return [
    ...rowsOf('"Show All Nodes" on 20,000 children', shown),
    ...rowsOf('20,000 nodes expanded recursively', expanded),
    {
      what: '2,000 changes a second in a collapsed branch',
      measured: `${(busy.share * 100).toFixed(1)} % busy, ${busy.rows} rows made`,
      baseline: '0',
      promise: 'less than 10 %, no row',
      kept: busy.share < 0.1 && !busy.rows,
    },
    {
      what: 'A script of 1 MB in one line is opened',
      measured: ms(script.tree),
      baseline: `${ms(script.plain)} as plain text`,
      promise: 'at most twice',
      kept: script.tree <= 2 * script.plain,
    },
  ];
}

/**
 * If the plain elements take 500 ms, the tree may take 1500 ms in all, 100 ms in its longest task
 * and 50 ms for the batch. A longestTask of 0 means that none was long enough to be noted, and is
 * kept.
 */
function rowsOf(what: string, { total, longestTask, batch, plain }: ManyRows): Row[] {
  const baseline = `${ms(plain)} as plain elements`;
  return [
    { what, measured: ms(total), baseline, promise: 'at most 3 times', kept: total <= 3 * plain },
    {
      what: '… its longest task',
      measured: longestTask ? ms(longestTask) : 'under 50 ms',
      baseline,
      promise: 'at most a fifth',
      kept: longestTask <= plain / 5,
    },
    {
      what: '… then a batch of 50 changes',
      measured: ms(batch),
      baseline,
      promise: 'at most a tenth',
      kept: batch <= plain / 10,
    },
  ];
}
