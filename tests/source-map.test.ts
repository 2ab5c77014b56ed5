import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, type Rollup } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { SourceMap } from '../scrutor/debugger/mappings/source-map.ts';

/** Each text in quotes occurs once, and outlasts the compiler. */
const sources: Record<string, string> = {
  'main.ts': `import { price } from './price.ts';

interface Item { count: number }

export function total(items: Item[]): number {
  console.log("mark-begin");
${'  // A comment that takes the next entry far down.\n'.repeat(600)}
  return items.reduce((sum, item) => sum + price("mark-item") * item.count, 0);
}
console.log("mark-end", total([]), total);
`,
  'price.ts': `export function price(name: string): number {
        console.warn(name, "mark-price");
  return name.length;
}
Object.assign(globalThis, { price });
`,
};

async function compile(minify: boolean): Promise<Rollup.OutputChunk> {
  const root = await mkdtemp(join(tmpdir(), 'source-map-'));
  onTestFinished(() => rm(root, { recursive: true }));
  for (const [name, text] of Object.entries(sources)) await writeFile(join(root, name), text);
  const result = await build({
    root,
    configFile: false,
    logLevel: 'silent',
    build: { write: false, sourcemap: true, minify, rollupOptions: { input: join(root, 'main.ts') } },
  });
  return (result as Rollup.RollupOutput).output[0];
}

/** Of the quote before the mark. */
function positionOf(mark: string, text: string): [line: number, column: number] {
  const before = text.slice(0, text.indexOf(mark) - 1).split('\n');
  return [before.length - 1, before.at(-1)!.length];
}

test.for([true, false])("a compiler's map leads to the sources and back (minified: %s)", async minify => {
  const { code, map: written } = await compile(minify);
  const map = new SourceMap('http://shop.test/dist/assets/main.js.map', JSON.parse(written!.toString()));
  const marks = Object.entries(sources).flatMap(([name, text]) =>
    text.match(/mark-\w+/g)!.map(mark => ({ mark, name, text })),
  );
  expect(marks).toHaveLength(4);
  for (const { mark, name, text } of marks) {
    const sourceURL = `http://shop.test/${name}`;
    const [sourceLineNumber, sourceColumnNumber] = positionOf(mark, text);
    expect(map.findEntry(...positionOf(mark, code))).toMatchObject({
      sourceURL,
      sourceLineNumber,
      sourceColumnNumber,
    });
    expect(map.sourceContent(sourceURL)).toBe(text);

    const start = map.findEntryReversed(sourceURL, sourceLineNumber)!;
    expect(map.findEntry(start.lineNumber, start.columnNumber)).toMatchObject({
      sourceURL,
      sourceLineNumber,
    });
    expect(code.split('\n')[start.lineNumber].slice(start.columnNumber)).toContain(mark);
  }
});
