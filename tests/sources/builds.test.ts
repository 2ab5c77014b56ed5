import { SourceMap } from 'node:module';
import { setTimeout as wait } from 'node:timers/promises';
import { build } from 'vite';
import { expect } from 'vitest';
import { test } from '../browser.ts';
import type { ScriptedPhone } from '../scripted-phone.ts';
import { SourcesDesk } from './sources-desk.ts';

const site = 'http://site.test/';

/** How long the phone takes for an answer, in ms. */
const delay = 150;

const sourceNames = ['cart', 'list', 'menu', 'price', 'user'];

/** Four statements, each on a line of its own. */
const sourceOf = (name: string) => `export function ${name}(input) {
  const first = input.${name}One();
  const second = first.${name}Two();
  console.log(first, second, '${name}');
  return second.${name}Three();
}
`;

/** The bundle and its map, by a real bundler. In it, the text comes before all the sources. */
async function bundle(firstText: string): Promise<{ code: string; map: string }> {
  const texts = new Map(sourceNames.map(name => [`/src/${name}.js`, sourceOf(name)]));
  const imports = sourceNames.map(name => `import { ${name} } from '/src/${name}.js';\n`).join('');
  const calls = sourceNames.map(name => `${name}(input)`);
  texts.set('/src/main.js', `import '/src/first.js';\n${imports}export default input => [${calls}];\n`);
  texts.set('/src/first.js', firstText);
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    root: import.meta.dirname,
    plugins: [
      {
        name: 'texts-in-memory',
        enforce: 'pre',
        resolveId: id => (texts.has(id) ? id : undefined),
        load: id => texts.get(id),
      },
    ],
    build: {
      write: false,
      sourcemap: true,
      minify: false,
      lib: { entry: '/src/main.js', formats: ['es'], fileName: 'app' },
    },
  });
  const [output] = [built].flat();
  if (!('output' in output)) throw new Error('The bundler has only begun to watch');
  const [{ code, map }] = output.output;
  const sources = map!.sources.map(source => `src/${source!.split('/').at(-1)}`);
  return { code, map: JSON.stringify({ ...map, sources }) };
}

/** A page that runs nothing but the bundle. It keeps its breakpoints over loads, at their old places. */
class BundlePage {
  readonly held = new Map<string, { lineNumber: number; columnNumber: number }>();
  #loads = 0;
  #map = '';

  constructor(readonly phone: ScriptedPhone) {
    phone.reply('Page.getResourceTree', () => ({
      result: { frameTree: { frame: this.#frame(), resources: [] } },
    }));
    phone.reply('Debugger.setBreakpointByUrl', async ({ params }) => {
      const { lineNumber, columnNumber } = params as { lineNumber: number; columnNumber: number };
      const breakpointId = `${params.url}:${lineNumber}:${columnNumber}`;
      const isTaken = this.held.has(breakpointId);
      this.held.set(breakpointId, { lineNumber, columnNumber });
      const locations = [{ scriptId: String(this.#loads), lineNumber, columnNumber }];
      await wait(delay);
      return isTaken
        ? { error: { code: -32000, message: 'The place is taken' } }
        : { result: { breakpointId, locations } };
    });
    phone.reply('Debugger.removeBreakpoint', async ({ params }) => {
      this.held.delete(String(params.breakpointId));
      await wait(delay);
      return { result: {} };
    });
    phone.reply('Network.loadResourceForFrontend', async () => {
      await wait(delay);
      return { result: { statusCode: 200, content: this.#map } };
    });
  }

  async load(bundle: { code: string; map: string }): Promise<void> {
    await this.phone.command('Runtime.enable');
    this.phone.push({ method: 'Debugger.globalObjectCleared' });
    this.phone.push({ method: 'Page.frameNavigated', params: { frame: this.#frame() } });
    const scriptId = this.run(bundle);
    for (const [breakpointId, place] of this.held) {
      const params = { breakpointId, location: { scriptId, ...place } };
      this.phone.push({ method: 'Debugger.breakpointResolved', params });
    }
  }

  /** With a query, in place of what runs. */
  run({ code, map }: { code: string; map: string }, query = ''): string {
    this.#map = map;
    const scriptId = String(++this.#loads);
    const range = { startLine: 0, startColumn: 0, endLine: code.split('\n').length, endColumn: 0 };
    const script = { scriptId, url: `${site}app.js${query}`, sourceMapURL: `app.js.map${query}`, ...range };
    this.phone.push({ method: 'Debugger.scriptParsed', params: script });
    return scriptId;
  }

  #frame(): object {
    return { id: 'main', loaderId: `load-${this.#loads}`, url: site, mimeType: 'text/html' };
  }

  /** By the map of the present bundle, as another reader understands it. */
  stops(): string[] {
    const map = new SourceMap(JSON.parse(this.#map));
    return [...this.held.values()]
      .map(({ lineNumber, columnNumber }) => {
        const entry = map.findEntry(lineNumber, columnNumber);
        return 'originalSource' in entry ? `${entry.originalSource}:${entry.originalLine + 1}` : 'nowhere';
      })
      .sort();
  }
}

test('twenty breakpoints in five sources outlast ten builds', async ({ phone, open }) => {
  const site = new BundlePage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await site.load(await bundle(''));
  const lines = [2, 3, 4, 5];
  for (const name of sourceNames) {
    await desk.openFile(`${name}.js`);
    for (const line of lines) await desk.lineNumber(line).click();
    await expect.poll(() => desk.marks()).toEqual(lines.map(String));
  }
  const chosen = sourceNames.flatMap(name => lines.map(line => `src/${name}.js:${line}`));
  await expect.poll(() => site.stops()).toEqual(chosen);

  let text = '';
  for (let count = 1; count <= 10; count++) {
    text += `console.log('change ${count}');\n`;
    await site.load(await bundle(text));
    await expect.poll(() => site.stops()).toEqual(chosen);
    await expect.poll(() => desk.marks()).toEqual(lines.map(String));
  }
  expect(await page.evaluate(() => JSON.parse(localStorage.breakpoints).length)).toBe(chosen.length);
  await page.reload();
  await site.load(await bundle(text));
  await expect.poll(() => site.stops()).toEqual(chosen);
});

test('marks are pale while the page runs another text of their source, which it has replaced', async ({
  phone,
  open,
}) => {
  const site = new BundlePage(phone);
  const desk = new SourcesDesk(await open());
  const texts = ["console.log('walnut');\n", "console.log('oak');\nconsole.log('ash');\n"];
  const [first, other] = await Promise.all(texts.map(bundle));
  await site.load(first);
  await desk.openFile('first.js');
  await desk.lineNumber(1).click();
  for (const [index, marks] of ['(1)', '1', '(1)'].entries()) {
    site.run(index % 2 ? first : other, `?t=${index}`);
    await expect.poll(() => desk.marks()).toEqual([marks]);
  }
  await site.load(other);
  await expect.poll(() => desk.marks()).toEqual(['1']);
});
