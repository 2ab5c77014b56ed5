import type { Row, Stage } from '../scene.ts';

const texts = [
  { name: '5 MB on 100,000 lines, 20 breakpoints', size: 5_000_000, lines: 100_000 },
  { name: '400 KB on one line', size: 400_000, lines: 1 },
];
const runs = 3;

/** What a key costs in the frame of a script, on top of what it costs in a bare frame with the same text. */
export default async function typing({ inPage }: Stage): Promise<Row[]> {
  const rows: Row[] = [];
  for (const { name, size, lines } of texts) {
    /** For each key, the least of some runs: what lies above it is the machine's other work. */
    const measure = async (isBare: boolean) => {
      const results: number[][] = [];
      for (let run = 0; run < runs; run++) {
        const page = inPage<typeof import('./typing.page.ts')>('bench/sources/typing.page.ts');
        results.push(await page.typeInScript(size, lines, isBare));
      }
      const [first, ...others] = results[0].map((_, key) => Math.min(...results.map(times => times[key])));
      return { first, slowest: Math.max(...others) };
    };
    const [bare, script] = [await measure(true), await measure(false)];
    rows.push(
      row(`${name}: the first key, which mutes`, script.first, bare.first, 50),
      row(`${name}: the slowest other key`, script.slowest, bare.slowest, 16),
    );
  }
  return rows;
}

function row(what: string, time: number, baseline: number, limit: number): Row {
  return {
    what,
    measured: `${time.toFixed(1)} ms`,
    baseline: `${baseline.toFixed(1)} ms in a bare frame`,
    promise: `at most ${limit} ms more`,
    kept: time - baseline <= limit,
  };
}
