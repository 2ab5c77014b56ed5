import { SourceMap } from '../../scrutor/debugger/mappings/source-map.ts';

declare const gc: () => void;

const sourceCount = 200;

/** A minified bundle: one line, eight entries for each line of a source, every third with a name. */
function mapText(entries: number): string {
  const sourceLine = 'GAAI,MAAMA,CAAC,kBAAkB,EAAEC,IAAI,QAAQD,';
  const source = `${`${sourceLine}CACtC,`.repeat(entries / sourceCount / 8 - 1)}${sourceLine}CCAtC`;
  const sources = Array.from({ length: sourceCount + 1 }, (_, index) => `src/module-${index}.ts`);
  return JSON.stringify({ version: 3, sources, mappings: Array(sourceCount).fill(source).join(',') });
}

/** The browser counts the contents of typed arrays with the heap. */
function memory(): number {
  gc();
  return (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize;
}

/** Times in ms, memory in bytes. */
export function decode(entries: number) {
  const text = mapText(entries);
  const start = performance.now();
  const payload = JSON.parse(text);
  const parsing = performance.now() - start;

  const before = memory();
  const decodingStart = performance.now();
  const map = new SourceMap('http://shop.test/app.js.map', payload);
  const decoding = performance.now() - decodingStart;

  const sources = map.sources().slice(0, sourceCount);
  const lookUpStart = performance.now();
  const found = sources.filter(url => map.findEntryReversed(url, 0)?.sourceURL === url);
  const firstLookUp = (performance.now() - lookUpStart) / sourceCount;
  const bytes = memory() - before;
  if (found.length !== sourceCount || !map.findEntry(1, 0) || !payload.mappings)
    throw new Error('Not decoded');
  return { parsing, decoding, firstLookUp, bytes, characters: text.length };
}
