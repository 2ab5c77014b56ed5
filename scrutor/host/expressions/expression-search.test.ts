import { expect, onTestFinished, test, vi } from 'vitest';
import { type ExpressionResult, ExpressionSearch } from './expression-search.ts';
import type { Findings, TaskName } from './expression-work.ts';

const search = new ExpressionSearch();

function run<Name extends TaskName>(task: Name, regex: RegExp, texts: string[], replacement?: string) {
  return new Promise<ExpressionResult<Findings[Name]>>(resolve =>
    search.run(task, regex, texts, resolve, replacement),
  );
}

/** No engine finds out in this life that it does not match. */
const endless = /(a+)+b/;
const trap = 'a'.repeat(2000);

test.each([
  ['first', /b*/, 'abbab', [[0, 0]]],
  [
    'marks',
    /b*/g,
    `bb${'-'.repeat(500)}b${'-'.repeat(500)}b`,
    [
      [0, 2],
      [502, 1],
    ],
  ],
  [
    'overlapping',
    /^aa|b*/,
    'aaab',
    [
      [0, 2],
      [1, 2],
      [3, 1],
    ],
  ],
  ['replaced', /(b)/g, 'abab', ['a<b>a<b>']],
  ['replaced', /x/g, 'abab', undefined],
] as const)('%s, %s', async (task, regex, text, findings) => {
  const { found, unsearched } = await run(task, regex, [text, ''], '<$1>');
  expect([found[0], unsearched]).toEqual([findings, []]);
});

test('a text that takes too long is given up: the others have been searched, and the next search runs', async () => {
  const { found, unsearched } = await run('first', endless, [trap, 'ab', '', 'aab']);
  expect([found.length, found[1], found[3], unsearched]).toEqual([4, [[0, 2]], [[0, 3]], [0]]);
  expect((await run('first', /b/, ['ab'])).found).toEqual([[[1, 1]]]);
});

test('a search that was cancelled holds up no other, and the answers keep their order', async () => {
  const answers: string[] = [];
  const ask = (name: string, regex: RegExp) =>
    search.run('first', regex, [trap], () => {
      answers.push(name);
    });
  const cancelFirst = ask('cancelled while it ran', endless);
  ask('a', /a/);
  const cancelThird = ask('cancelled while it waited', /a/);
  ask('b', /a/);
  cancelThird();
  cancelFirst();
  cancelFirst();
  expect(answers).toEqual([]);
  await expect.poll(() => answers).toEqual(['a', 'b']);
});

test.each(['throws', 'reports an error'])(
  'a browser that blocks workers and %s sees less of long texts',
  async way => {
    const blocked = vi.fn(function (this: Worker) {
      if (way === 'throws') throw new Error('blocked');
      return Object.assign(new EventTarget(), {
        terminate() {},
        postMessage(this: Worker) {
          queueMicrotask(() => this.onerror!(new ErrorEvent('error')));
        },
      });
    });
    vi.stubGlobal('Worker', blocked);
    onTestFinished(() => {
      vi.unstubAllGlobals();
    });
    const answered = vi.fn();
    const texts = [`${'-'.repeat(20_000)}b`, 'ab', `b${'-'.repeat(20_000)}`];
    new ExpressionSearch().run('first', /b/, texts, answered);
    expect(answered).not.toHaveBeenCalled();
    await expect
      .poll(() => answered.mock.calls)
      .toEqual([[{ found: [undefined, [[1, 1]], [[0, 1]]], unsearched: [0, 2] }]]);
  },
);
