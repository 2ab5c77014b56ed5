/*
 * Runs expressions over small and very long texts and compares the findings, the unsearched places
 * and the order of the answers. Most tests go through one shared search, which queues them and can
 * keep its worker from test to test; `run` turns its callback into a promise. The last test
 * replaces `Worker`, so it needs a search of its own that has no worker yet.
 */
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
/**
 * Longer than 1000 characters, so what the shorter texts gave is reported before this one is
 * begun.
 */
const trap = 'a'.repeat(2000);

// In the first row the text is cut at 1002, 1000 characters after the first match, so the `b` at
// 1003 is not marked. In the second, the rest from 1, `aab`, matches `^aa` again, while `ab` gives
// an empty match, which is left out.
test.each([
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

test.each([/.*err/i, /\w+Error/, /[a-z0-9]+;/, /\s*\w+?\.err/])(
  '%s is quick with a megabyte',
  async regex => {
    const texts = ['x'.repeat(1e6), 'ERR an.err aError;'];
    // `marks` moves on by `lastIndex`, which needs the global flag; without it the same match
    // would come for ever.
    const { found, unsearched } = await run('marks', new RegExp(regex, `${regex.flags}g`), texts);
    expect([found[0], found[1]?.length, unsearched]).toEqual([undefined, expect.any(Number), []]);
  },
);

test('how an expression begins changes nothing about what matches', async () => {
  const sources = [
    'a*b',
    'a+b',
    'a+?|b',
    '.+$',
    '[^\\]]*\\]',
    'a*',
    '\\++a',
    '(a)+\\1',
    '^a*b',
    'a*(?<!a)b',
    '\\u0061+b',
  ];
  const texts = ['', 'a', 'b', 'ab', 'aab', 'cb', ']', '+a', 'aa', 'ca'];
  for (const source of sources) {
    // For `matches` the expression with its beginning shortened decides alone: `a+b` is run as
    // `ab`, while `^a*b` stays as it is.
    const { found } = await run('matches', new RegExp(source), texts);
    expect(
      texts.filter((_, text) => found[text]),
      source,
    ).toEqual(texts.filter(text => new RegExp(source).test(text)));
  }
});

test('a text that takes too long is given up: the others have been searched, and the next search runs', async () => {
  const { found, unsearched } = await run('matches', endless, [trap, 'ab', '', 'aab']);
  expect([found, unsearched]).toEqual([[undefined, [true], undefined, [true]], [0]]);
  expect((await run('matches', /b/, ['ab'])).found).toEqual([[true]]);
});

test('a search that was cancelled holds up no other, and the answers keep their order', async () => {
  const answers: string[] = [];
  const ask = (name: string, regex: RegExp) =>
    search.run('matches', regex, [trap], () => {
      answers.push(name);
    });
  const cancelFirst = ask('cancelled while it ran', endless);
  ask('a', /a/);
  const cancelThird = ask('cancelled while it waited', /a/);
  ask('b', /a/);
  cancelThird();
  cancelFirst();
  // Finds its search gone and does nothing; stopping again would hit `a`, which is running by now.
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
    // Cut to 10,000 characters, the first text loses its `b` and the last keeps it; both count as
    // unsearched.
    const texts = [`${'-'.repeat(20_000)}b`, 'ab', `b${'-'.repeat(20_000)}`];
    new ExpressionSearch().run('matches', /b/, texts, answered);
    expect(answered).not.toHaveBeenCalled();
    await expect
      .poll(() => answered.mock.calls)
      .toEqual([[{ found: [undefined, [true], [true]], unsearched: [0, 2] }]]);
  },
);
