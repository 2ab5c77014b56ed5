import type { Browser } from 'playwright';

/** One line of the table. Absolute times differ between machines, so a figure goes with its baseline. */
export interface Row {
  what: string;
  measured: string;
  baseline: string;
  promise?: string;
  /** Whether the promise is kept. */
  kept?: boolean;
}

/** A scene is the default export of `<name>.bench.ts`. */
export type Scene = (stage: Stage) => Promise<Row[]>;

export interface Stage {
  /** For scenes that open the built pages. */
  browser: Browser;
  /**
   * A module of the project in a new, empty page of the browser: its exported functions can be called from
   * here, with values and results that JSON can carry. It may import any source, and `gc` and exact heap sizes
   * are at its disposal.
   *
   *     const page = inPage<typeof import('./ground/lists.page.ts')>('bench/ground/lists.page.ts');
   *     const milliseconds = await page.sortRange(1_000_000);
   */
  inPage<Module extends object>(path: string): Remote<Module>;
}

export type Remote<Module> = {
  [Name in keyof Module]: Module[Name] extends (...values: infer Values) => infer Result
    ? (...values: Values) => Promise<Awaited<Result>>
    : never;
};

/** For a promise that something takes no longer than so many milliseconds. */
export function timeRow(what: string, time: number, limit: number, baseline = ''): Row {
  return {
    what,
    measured: `${time.toFixed()} ms`,
    baseline,
    promise: `within ${limit} ms`,
    kept: time <= limit,
  };
}
