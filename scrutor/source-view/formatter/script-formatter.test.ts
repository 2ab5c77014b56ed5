/*
 * Checks the formatter from request to callback with real workers, and the worker's outline of
 * functions by direct messages. The shared worker lives in the module and outlasts each test, so
 * the order counts: the test with broken workers has to come before one that starts a working
 * worker, or its stubs would never be constructed. It ends by starting a real one, which the later
 * tests use.
 */
import { parse } from 'acorn';
import { afterEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { FormatterSourceMapping } from '../../workspace/formatter-source-mapping.ts';
import { Formatter } from './formatter.ts';
import { createFormatterWorker, ScriptFormatter } from './script-formatter.ts';
import type { OutlineChunk } from './worker/messages.ts';

afterEach(() => vi.unstubAllGlobals());

function format(mimeType: string, text: string, formatter: Formatter = new ScriptFormatter()) {
  return new Promise<{ content: string; mapping: FormatterSourceMapping }>(resolve =>
    formatter.formatContent(mimeType, text, (content, mapping) => resolve({ content, mapping })),
  );
}

test('a worker that breaks, or cannot be fetched, says so and gives the texts back; the next request gets a new one', async () => {
  Velsor.showErrorMessage = vi.fn();
  const RealWorker = Worker;
  for (const [address, error] of [
    ['data:text/javascript,throw new Error("broken on purpose")', 'The formatter has failed: '],
    ['/missing.js', 'The formatter could not be loaded.'],
  ]) {
    // Ignores the address that it is given and loads the broken one. It extends the constructor
    // saved above, as the global name stands for the stub by then.
    class BrokenWorker extends RealWorker {
      constructor() {
        super(address);
      }
    }
    vi.stubGlobal('Worker', BrokenWorker);
    // Both requests are queued before the worker can report its error, so one failure has to
    // answer two tasks.
    const answers = await Promise.all([format('text/javascript', 'a;b'), format('text/css', 'c{}')]);
    expect(answers.map(({ content }) => content)).toEqual(['a;b', 'c{}']);
    expect(answers[0].mapping.originalToFormatted(0, 2)).toEqual([0, 2]);
    expect(Velsor.showErrorMessage).toHaveBeenLastCalledWith(expect.stringContaining(error));
  }
  // One message for each broken worker, not for each of the four requests.
  expect(Velsor.showErrorMessage).toHaveBeenCalledTimes(2);

  vi.unstubAllGlobals();
  expect((await format('text/javascript', 'a;b')).content).toBe('a;\nb\n');
});

test('a script on one line becomes several, and stays the same program', async () => {
  const text = 'const f=async a=>{await a?.b;return - -a};class X{#y=1}';
  const { content, mapping } = await format('text/javascript', text);
  expect(content).toBe(`const f = async a => {
    await a?.b;
    return - -a
};
class X {
    #y = 1
}
`);
  // Offsets differ once blanks are added, so the trees are compared without them.
  const program = (text: string) =>
    JSON.stringify(parse(text, { ecmaVersion: 'latest' }), (key, value) =>
      key === 'start' || key === 'end' ? undefined : value,
    );
  expect(program(content)).toBe(program(text));

  expect(mapping.originalToFormatted(0, text.indexOf('return'))).toEqual([2, 4]);
  expect(mapping.formattedToOriginal(5, 4)).toEqual([0, text.indexOf('#y')]);
  expect(mapping.formattedToOriginal(4)).toEqual([0, text.indexOf('class')]);
});

test('locations count in plain line feeds, whatever the text has', async () => {
  const { content, mapping } = await format('text/javascript', '\ufeffa;\r\n   b;\rc\u2028d');
  expect(content).toBe('a;\nb;\nc\nd\n');
  expect(mapping.originalToFormatted(1, 3)).toEqual([1, 0]);
  // What is gone leads to what comes next, what is beyond the text to its start.
  expect(mapping.originalToFormatted(1, 1)).toEqual([1, 0]);
  expect(mapping.originalToFormatted(2, 2)).toEqual([3, 0]);
  expect(mapping.originalToFormatted(5, 0)).toEqual([0, 0]);
});

test('a line separator stays inside a string, and ends a line of code', async () => {
  const { content } = await format('text/javascript', 'a="x\u2028y"//z\u2029b');
  expect(content).toBe('a = "x\u2028y" //z\nb\n');
});

test('all formatters share a worker, which answers in order', async () => {
  const RealWorker = Worker;
  const started = vi.fn();
  vi.stubGlobal(
    'Worker',
    class extends RealWorker {
      constructor(...values: ConstructorParameters<typeof Worker>) {
        super(...values);
        started();
      }
    },
  );
  const { Script, Stylesheet, Image } = resourceTypes;
  // Each text carries its number, so an answer handed to the wrong callback would show up below.
  const requests = Array.from({ length: 40 }, (_, i) =>
    i % 2
      ? format('text/javascript', `if(a)f(${i})`, Formatter.createFormatter(Script))
      : format('text/css', `a{order:${i}}`, Formatter.createFormatter(Stylesheet)),
  );
  const contents = (await Promise.all(requests)).map(({ content }) => content);
  expect(contents).toEqual(
    contents.map((_, i) => (i % 2 ? `if (a)\n    f(${i})\n` : `a {\n    order: ${i}\n}\n`)),
  );
  // None if an earlier test has left its worker running, one if this test runs alone.
  expect(started.mock.calls.length).toBeLessThanOrEqual(1);

  let atOnce = '';
  Formatter.createFormatter(Image).formatContent('text/javascript', 'a;b', content => {
    atOnce = content;
  });
  // Nothing is awaited before this: the identity formatter has called back already.
  expect(atOnce).toBe('a;b');
});

test("the worker lists a script's functions", async () => {
  // A worker of its own, as the handler set below would otherwise take the answers meant for the
  // shared one's tasks.
  const worker = createFormatterWorker();
  const outline = async (content: string | null) => {
    const chunks: OutlineChunk[] = [];
    await new Promise<void>(resolve => {
      worker.onmessage = ({ data }: MessageEvent<OutlineChunk>) => {
        chunks.push(data);
        // The index counts from 1, so the last chunk is the one whose index equals the total.
        if (data.index === data.total) resolve();
      };
      worker.postMessage({ method: 'outline', params: { content } });
    });
    return chunks;
  };
  const script = `function plain(a,
    b) {}
const shop = {};
shop.cart.add = function (item , count) {};
const named = function inner() {};
this.total = { sum: function () {}, 'text': function* () {} };`;
  const [{ chunk }] = await outline(script);
  // The column is that of the function's own name, or else of the word "function": 23 is where
  // `inner` starts, 16 is just after "shop.cart.add = ". A function's own name wins over the
  // variable's, and the one under a quoted key is not listed.
  expect(chunk.map(found => [found.line, found.column, found.name + found.arguments])).toEqual([
    [0, 9, 'plain(a, b)'],
    [3, 16, 'shop.cart.add(item, count)'],
    [4, 23, 'inner()'],
    [5, 20, 'sum()'],
  ]);
  const [{ chunk: withOtherEnds }] = await outline('/**/\r\r\nfunction f() {}\rfunction g() {}');
  expect(withOtherEnds.map(({ line, column }) => [line, column])).toEqual([
    [2, 9],
    [3, 9],
  ]);
  // Even without a text one chunk arrives; otherwise the promise would never resolve.
  expect(await outline(null)).toEqual([{ chunk: [], total: 1, index: 1 }]);

  const long = await outline('function f(){}\n'.repeat(20_000));
  expect(long.map(({ total, index }) => [total, index])).toEqual([
    [3, 1],
    [3, 2],
    [3, 3],
  ]);
  expect(long.flatMap(({ chunk }) => chunk)).toHaveLength(20_000);
  worker.terminate();
});
