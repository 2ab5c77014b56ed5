import { parse } from 'acorn';
import { ScriptFormatter } from '../../scrutor/source-view/formatter/script-formatter.ts';
import { LongestTask } from '../longest-task.ts';
import { timeOf } from '../timing.ts';

const statement = 'function t(e,n){if(null==e)return[];const r=e.map((e=>e.id));return r.concat(n||"x")}';

function script(size: number): string {
  return statement.repeat(Math.ceil(size / statement.length));
}

/** Times in ms, the longest task among them, of that many scripts of one size, formatted at once. */
export async function formatScripts(count: number, size: number) {
  const text = script(size);
  let workers = 0;
  const RealWorker = Worker;
  globalThis.Worker = class extends RealWorker {
    constructor(...values: ConstructorParameters<typeof Worker>) {
      super(...values);
      workers++;
    }
  };
  const tasks = new LongestTask();

  const start = performance.now();
  const contents = await Promise.all(
    Array.from(
      { length: count },
      () =>
        new Promise<string>(resolve => new ScriptFormatter().formatContent('text/javascript', text, resolve)),
    ),
  );
  const time = performance.now() - start;
  // The browser reports a task after its end.
  await new Promise(resolve => setTimeout(resolve, 200));
  const longestTask = tasks.take();
  tasks.stop();
  globalThis.Worker = RealWorker;
  if (!contents.every(content => content.startsWith('function t(e, n) {\n')))
    throw new Error('Not formatted');
  return { time, longestTask, workers };
}

/** The time in ms that the page would stand still for the parser alone. */
export function parseOnPage(size: number): number {
  const text = script(size);
  return timeOf(() => parse(text, { ecmaVersion: 'latest' }));
}
