/*
 * Has a page build, parse and decode one large source map, and turns the figures of that single
 * call into three rows. The look-up has no promise and is only reported.
 */
import type { Stage } from '../scene.ts';

/**
 * The page spreads them over 200 sources at eight to a line: 10,000 entries, or 1,250 lines, for
 * each source.
 */
const entries = 2_000_000;

/** The source map of a big application, with a breakpoint in each of its sources. */
export default async function sourceMap({ inPage }: Stage) {
  const page = inPage<typeof import('./source-map.page.ts')>('bench/sources/source-map.page.ts');
  const { parsing, decoding, firstLookUp, bytes, characters } = await page.decode(entries);
  return [
    {
      what: 'Source map of 2,000,000 entries decoded',
      measured: `${decoding.toFixed()} ms`,
      baseline: `${parsing.toFixed()} ms for JSON.parse`,
      promise: 'within 500 ms',
      kept: decoding <= 500,
    },
    {
      what: 'Source map: memory for each entry, with the way back from every source',
      measured: `${(bytes / entries).toFixed(1)} bytes`,
      baseline: `${(characters / entries).toFixed(1)} characters in its text`,
      promise: 'at most 40 bytes',
      kept: bytes / entries <= 40,
    },
    {
      what: 'Source map: first breakpoint in a source',
      measured: `${firstLookUp.toFixed(1)} ms`,
      baseline: '',
    },
  ];
}
