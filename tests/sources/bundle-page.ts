import { SourceMap } from 'node:module';
import { build } from 'vite';
import type { ScriptedPhone } from '../scripted-phone.ts';

const site = 'http://site.test/';

export const sourceNames = ['cart', 'list', 'menu', 'price', 'user'];

/** Four statements, each on a line of its own. */
const sourceOf = (name: string) => `export function ${name}(input) {
  const first = input.${name}One();
  const second = first.${name}Two();
  console.log(first, second, '${name}');
  return second.${name}Three();
}
`;

export interface Bundle {
  code: string;
  map: string;
}

/** The bundle and its map, by a real bundler. In it, the text comes before all the sources. */
export async function bundle(firstText: string, minify = false): Promise<Bundle> {
  const texts = new Map(sourceNames.map(name => [`/src/${name}.js`, sourceOf(name)]));
  const imports = sourceNames.map(name => `import { ${name} } from '/src/${name}.js';\n`).join('');
  const calls = sourceNames.map(name => `${name}(input)`);
  const entry = '/src/main.js';
  texts.set(entry, `import '/src/first.js';\n${imports}export default input => [${calls}];\n`);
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
      minify,
      lib: { entry, formats: [minify ? 'iife' : 'es'], name: 'app', fileName: 'app' },
      // On Windows the library's entry alone becomes a path with a drive, under which no text is kept.
      rolldownOptions: { input: entry },
    },
  });
  const [output] = [built].flat();
  if (!('output' in output)) throw new Error('The bundler has only begun to watch');
  const [{ code, map }] = output.output;
  const sources = map!.sources.map(source => `src/${source!.split('/').at(-1)}`);
  return { code, map: JSON.stringify({ ...map, sources }) };
}

/** A page that runs nothing but the bundle. It keeps its breakpoints over loads, at their old places. */
export class BundlePage {
  readonly held = new Map<string, { lineNumber: number; columnNumber: number }>();
  /** Whether the code of the sources runs while the page loads: then it stops at the first breakpoint. */
  runsAtLoad = false;
  #loads = 0;
  #bundle: Bundle = { code: '', map: '' };
  #isMapFree = Promise.resolve();

  constructor(readonly phone: ScriptedPhone) {
    phone.reply('Page.getResourceTree', () => ({
      result: { frameTree: { frame: this.#frame(), resources: [] } },
    }));
    phone.reply('Page.reload', { result: {} });
    phone.reply('Debugger.setBreakpointByUrl', ({ params }) => {
      const { lineNumber, columnNumber } = params as { lineNumber: number; columnNumber: number };
      const breakpointId = `${params.url}:${lineNumber}:${columnNumber}`;
      if (this.held.has(breakpointId)) return { error: { code: -32000, message: 'The place is taken' } };
      this.held.set(breakpointId, { lineNumber, columnNumber });
      const locations = [{ scriptId: String(this.#loads), lineNumber, columnNumber }];
      return { result: { breakpointId, locations } };
    });
    phone.reply('Debugger.removeBreakpoint', ({ params }) => {
      this.held.delete(String(params.breakpointId));
      return { result: {} };
    });
    phone.reply('Debugger.getScriptSource', () => ({ result: { scriptSource: this.#bundle.code } }));
    phone.reply('Network.loadResourceForFrontend', async () => {
      await this.#isMapFree;
      return { result: { statusCode: 200, content: this.#bundle.map } };
    });
  }

  /** From now on the server keeps the map back, until the answer is called. */
  holdMap(): () => void {
    let release = () => {};
    this.#isMapFree = new Promise(resolve => {
      release = resolve;
    });
    return release;
  }

  async load(bundle: Bundle): Promise<void> {
    await this.phone.command('Runtime.enable');
    this.phone.push({ method: 'Debugger.globalObjectCleared' });
    this.phone.push({ method: 'Page.frameNavigated', params: { frame: this.#frame() } });
    const scriptId = this.run(bundle);
    for (const [breakpointId, place] of this.held) {
      const params = { breakpointId, location: { scriptId, ...place } };
      this.phone.push({ method: 'Debugger.breakpointResolved', params });
    }
    const [place] = this.held.values();
    if (!this.runsAtLoad || !place) return;
    const callFrames = [{ callFrameId: '1', functionName: 'run', location: { scriptId, ...place } }];
    this.phone.push({ method: 'Debugger.paused', params: { callFrames, reason: 'other' } });
  }

  /** With a query, in place of what runs. The bundler names the map, and knows no query. */
  run(bundle: Bundle, query = ''): string {
    this.#bundle = bundle;
    const scriptId = String(++this.#loads);
    const range = { startLine: 0, startColumn: 0, endLine: bundle.code.split('\n').length, endColumn: 0 };
    const script = { scriptId, url: `${site}app.js${query}`, sourceMapURL: 'app.js.map', ...range };
    this.phone.push({ method: 'Debugger.scriptParsed', params: script });
    return scriptId;
  }

  #frame(): object {
    return { id: 'main', loaderId: `load-${this.#loads}`, url: site, mimeType: 'text/html' };
  }

  /** By the map of the present bundle, as another reader understands it. */
  stops(): string[] {
    const map = new SourceMap(JSON.parse(this.#bundle.map));
    return [...this.held.values()]
      .map(({ lineNumber, columnNumber }) => {
        const entry = map.findEntry(lineNumber, columnNumber);
        return 'originalSource' in entry ? `${entry.originalSource}:${entry.originalLine + 1}` : 'nowhere';
      })
      .sort();
  }
}
