/*
 * Checks that the cost of the DOM model grows in step with the document, without fixed limits in
 * milliseconds. Building is compared with reading the same message, and a long series of
 * insertions with a short one.
 */
import type { Stage } from '../scene.ts';

/** The model of a large document, without anything that draws it. */
export default async function domModel({ inPage }: Stage) {
  const page = inPage<typeof import('./dom-model.page.ts')>('bench/elements/dom-model.page.ts');
  const { parse, build } = await page.buildDocument(50_000);
  const many = await page.append(20_000);
  // A tenth of the nodes: steady cost per node gives a ratio near 10 and quadratic cost one near
  // 100, so a limit of 15 tells them apart.
  const few = await page.append(2000);
  return [
    {
      what: 'A document of 50,000 nodes is built',
      measured: `${build.toFixed()} ms`,
      baseline: `${parse.toFixed()} ms to read its message`,
      promise: 'at most 3 times the baseline',
      kept: build <= 3 * parse,
    },
    {
      what: '20,000 nodes are appended to one list',
      measured: `${many.toFixed()} ms`,
      baseline: `${few.toFixed(1)} ms for 2,000`,
      promise: 'at most 15 times the baseline',
      kept: many <= 15 * few,
    },
  ];
}
