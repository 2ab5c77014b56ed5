/*
 * Compares a tree of 20,000 children with a plain list of the same length, and checks that
 * removing the tree gives its memory back.
 */
import type { Stage } from '../scene.ts';

const rows = 20_000;

/** A tree of one long list, such as the elements of a large array. */
export default async function tree({ inPage }: Stage) {
  const page = inPage<typeof import('./tree.page.ts')>('bench/ground/tree.page.ts');
  const list = await page.plainList(rows);
  const { append, expand, retained } = await page.treeOfChildren(rows);
  // The allowance scales with the rows: below 8 bytes each means less than 160,000 bytes in total.
  return [
    {
      what: '20,000 tree elements: append, then expand and lay out',
      measured: `${append.toFixed()} ms, ${expand.toFixed()} ms`,
      baseline: `${list.append.toFixed()} ms, ${list.layout.toFixed()} ms for a plain list`,
    },
    {
      what: 'Heap left over after their removal',
      measured: `${(retained / rows).toFixed(1)} bytes each`,
      baseline: '0',
      promise: 'less than 8 bytes each',
      kept: retained / rows < 8,
    },
  ];
}
