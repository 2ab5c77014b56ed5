/*
 * Holds the second editor against bare editable blocks with the same text, for opening and for a
 * key, and then checks its highlighter, its rows and its heap against fixed limits. The work is
 * done in the page; here the runs are repeated, reduced to their least figures and turned into
 * rows.
 */
import { type Row, type Stage, timeRow } from '../scene.ts';

const texts = [
  { name: '10,000 lines', lines: 10_000, lineLength: 60 },
  { name: '100,000 lines', lines: 100_000, lineLength: 60 },
  { name: 'one line of 100,000 characters', lines: 1, lineLength: 100_000 },
];

/** The browser's own cost of a key grows with an editable text, so the editor is held against that. */
const factor = 2.5;
const runs = 3;

export default async function secondEditor({ inPage }: Stage): Promise<Row[]> {
  const page = () => inPage<typeof import('./second-editor.page.ts')>('bench/texts/second-editor.page.ts');
  const rows: Row[] = [];
  for (const { name, lines, lineLength } of texts) {
    const bare = await leastOf(() => page().openAndType(lines, lineLength, true));
    const editor = await leastOf(() => page().openAndType(lines, lineLength, false));
    rows.push(
      ratioRow(`Second editor, ${name}: opening`, editor.opening, bare.opening),
      ratioRow(`Second editor, ${name}: a key`, editor.key, bare.key),
    );
  }

  const { time, longestPass } = await leastOf(() => page().colorTheEnd(10_000));
  // The rows and the heap are measured once, not as the least of several runs, unlike the times.
  const rowsLeft = await page().rowsAfterScrolling(10_000);
  const growth = await page().growthByRepaints(10_000);
  return [
    ...rows,
    timeRow('Second editor: colours at the end of 10,000 lines', time, 1500),
    timeRow('Second editor: the longest pass of the highlighter', longestPass, 30),
    {
      what: 'Second editor: rows after a scroll through 10,000 lines',
      measured: String(rowsLeft),
      baseline: '200 blocks of 50 lines',
      promise: 'at most 450',
      kept: rowsLeft <= 450,
    },
    {
      what: 'Second editor: heap after 10,000 repaints of a row',
      measured: `${(growth / 1000).toFixed()} KB more`,
      baseline: '',
      promise: 'within 1 MB',
      kept: growth <= 1_000_000,
    },
  ];
}

/** For each figure, the least of some runs: what lies above it is the machine's other work. */
async function leastOf<Name extends string>(measure: () => Promise<Record<Name, number>>) {
  const least = await measure();
  for (let run = 1; run < runs; run++) {
    const figures = await measure();
    // Each figure is reduced by itself, in the object of the first run. Openings of 120, 100 and
    // 110 ms give 100, even if the quickest key came in another run.
    for (const name in figures) least[name] = Math.min(least[name], figures[name]);
  }
  return least;
}

function ratioRow(what: string, time: number, baseline: number): Row {
  return {
    what,
    measured: `${time.toFixed(1)} ms`,
    baseline: `${baseline.toFixed(1)} ms in bare blocks`,
    promise: `at most ${factor} times that`,
    kept: time <= factor * baseline,
  };
}
