/*
 * Turns times taken inside the page into report rows. The page module first opens a large JSON
 * body and then two uploads, in sequence, so no measurement overlaps another. Only the Headers row
 * carries a promise, and the other rows just set their time beside a baseline.
 */
import type { Row, Stage } from '../scene.ts';

/** The details of an exchange with a body of megabytes, from the click until they are painted. */
export default async function details({ inPage }: Stage): Promise<Row[]> {
  const page = inPage<typeof import('./details.page.ts')>('bench/traffic/details.page.ts');
  const { parse, headers, preview, expand } = await page.openArray(1_000_000);
  const upload = await page.openUpload(5_000_000);
  // The same view with almost no text shows the fixed cost of opening the tab, so the difference
  // to the long upload is the price of its length.
  const shortUpload = await page.openUpload(100);
  const baseline = `${parse.toFixed()} ms JSON.parse`;
  return [
    {
      what: '10 MB of JSON, a million items: the Headers tab',
      measured: `${headers.toFixed()} ms`,
      baseline,
      promise: 'less than the parsing',
      kept: headers < parse,
    },
    {
      what: '10 MB of JSON, a million items: the tree in Preview',
      measured: `${preview.toFixed()} ms`,
      baseline,
    },
    {
      what: '10 MB of JSON, a million items: down to the last one',
      measured: `${expand.toFixed()} ms for the slowest click`,
      baseline,
    },
    {
      what: 'An upload of 5 million characters in the Headers tab',
      measured: `${upload.toFixed()} ms`,
      baseline: `${shortUpload.toFixed()} ms for 100`,
    },
  ];
}
