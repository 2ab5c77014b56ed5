/*
 * Finds the scenes, runs them one after another against one Vite server and one browser, and
 * prints their rows as a table. Each scene gets the browser and inPage, which makes the functions
 * of a page module callable from Node. A scene that throws adds a missed row and lets the others
 * go on. The exit code is 1 if a row was missed.
 */
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright';
import { createServer } from 'vite';
import { findChromium } from '../scripts/chromium.mjs';
import type { Remote, Row, Scene, Stage } from './scene.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const suffix = '.bench.ts';

/**
 * Scenes are named without their suffix, as in 'console tiles'. Without a name all of them run.
 */
const wanted = process.argv.slice(2);
const files = readdirSync(`${root}/bench`, { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith(suffix))
  .filter(file => !wanted.length || wanted.includes(basename(file, suffix)))
  .sort();

const server = await createServer({
  root,
  configFile: false,
  logLevel: 'warn',
  // Scenes come and go while it runs: a page must not be reloaded under a measurement.
  server: { port: 0, hmr: false, watch: null },
  optimizeDeps: { entries: ['scrutor/startup/main.ts', 'bench/**/*.page.ts'] },
});
await server.listen();
/**
 * The address is known only once the server listens, since port 0 lets the system choose a free
 * one.
 */
const address = server.resolvedUrls!.local[0];
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--js-flags=--expose-gc', '--enable-precise-memory-info'],
});

const rows: Row[] = [];
try {
  for (const file of files) {
    console.log(`Measuring: ${basename(file, suffix)} …`);
    const start = performance.now();
    try {
      const { default: scene } = (await import(`./${file}`)) as { default: Scene };
      rows.push(...(await scene({ browser, inPage: path => inPage(browser, path) })));
    } catch (error) {
      // The others took long: theirs is still worth printing.
      console.error(error);
      rows.push({ what: file, measured: 'nothing: it failed', baseline: '', kept: false });
    }
    // The pages of one scene would cost the next one time and memory.
    await Promise.all(browser.contexts().map(context => context.close()));
    console.log(`  ${((performance.now() - start) / 1000).toFixed()} s`);
  }
} finally {
  await browser.close();
  await server.close();
}
print(rows);
// Rows without a promise leave kept undefined and do not count here.
process.exitCode = rows.some(row => row.kept === false) ? 1 : 0;

function inPage<Module extends object>(
  browser: Browser,
  path: string,
): ReturnType<Stage['inPage']> & Remote<Module> {
  // Opened once for each inPage, so the calls on one proxy share a page, and the module keeps its
  // state between them.
  const opened = open(browser);
  // Arguments and results are serialized on their way, so functions and elements cannot cross.
  const call =
    (name: string) =>
    async (...values: unknown[]) =>
      (await opened).evaluate(async ([url, name, values]) => (await import(url))[name](...values), [
        `/${path}`,
        name,
        values,
      ] as const);
  // Each name gives a function, even 'then', so the proxy itself must not be awaited.
  return new Proxy({} as Remote<Module>, { get: (_, name) => call(String(name)) });
}

async function open(browser: Browser) {
  const page = await browser.newPage();
  // The page gets an empty document in place of the app, yet with the server's origin, so that
  // imports by path still reach Vite.
  await page.route(address, route => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await page.goto(address);
  return page;
}

function print(rows: Row[]): void {
  const table = [
    ['', 'Measured', 'Baseline', 'Promise', ''],
    ...rows.map(({ what, measured, baseline, promise = '', kept }) => [
      what,
      measured,
      baseline,
      promise,
      kept === undefined ? '' : kept ? 'kept' : 'MISSED',
    ]),
  ];
  const widths = table[0].map((_, column) => Math.max(...table.map(line => line[column].length)));
  console.log();
  for (const line of table) {
    console.log(
      line
        .map((text, column) => text.padEnd(widths[column]))
        .join('   ')
        .trimEnd(),
    );
  }
}
