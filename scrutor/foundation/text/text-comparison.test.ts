/*
 * Follows lines through edits: in short pairs of texts, in long texts that have to be halved, and
 * in random ones. The random walk gives each line a name, so it knows where a line went and can
 * hold `lineFollower` against that. It also applies what `changesBetween` returns to the old text.
 * The seed is fixed, so a failure can be repeated.
 */
import { describe, expect, test } from 'vitest';
import { changesBetween, lineFollower, sameLines } from './text-comparison.ts';

// Of new lines that are equally alike the first wins: `add(2);` and `add(3);` each share 6 of 7
// characters with `add(1);`, and the way back through the table steps left while the sum stays the
// same.
test.for([
  ['lines come and go around it', 'a();\nadd(1);\nb();', 'x();\ny();\na();\nadd(1);', 3],
  ['there are changes above and below', 'a();\nadd(1);\nb();', 'x();\na();\nadd(1);\ny();\nb();', 2],
  ['it goes in with a new block', 'add(1);\nb();', 'if (x) {\n  add(1);\n}\nb();', 1],
  ['it is changed between new lines', 'a();\nadd(1);\nb();', 'a();\nx();\nadd(2);\ny();\nb();', 2],
  ['it is copied and changed', 'a();\nadd(1);\nb();', 'a();\nadd(2);\nadd(3);\nb();', 1],
  ['blank lines come instead of one', 'a();\nadd(1);\n', 'a();\n\n\nadd(1);', 3],
  ['it goes', 'a();\nadd(1);\nb();', 'a();\nb();', undefined],
  ['something else takes its place', 'a();\nadd(1);\nb();', 'a();\nreturn;\nb();', undefined],
  ['it is the last', 'add(1);', 'a();\nadd(1);\n', 1],
  ['lines get other ends', 'a();\nadd(1);\nb();', 'a();\rx();\r\nadd(1);\rb();', 2],
] as const)('a line is followed when %s', ([, oldText, newText, line]) => {
  expect(lineFollower(oldText, newText)(oldText.split('\n').indexOf('add(1);'))).toBe(line);
});

describe('long texts', () => {
  // Held each against each, so many lines would make 2.5 billion pairs; one passage takes at most
  // 2500.
  const count = 50_000;
  const lines = (line: (index: number) => string) => Array.from({ length: count }, (_, index) => line(index));

  test.for([
    ['without a common line', (index: number) => `a${index}`, (index: number) => `${index}b`],
    [
      'with a change in every line',
      (index: number) => `f(${index}, 'a')`,
      (index: number) => `f(${index}, "a")`,
    ],
    [
      'whose lines are in another order',
      (index: number) => `${(index * index) % 199}`,
      (index: number) => `${(index * index) % 211}`,
    ],
  ] as const)('%s keep what is above and below, and the time limit', ([, oldLine, newLine]) => {
    const [old, now] = [oldLine, newLine].map(line => ['first', 'second', ...lines(line), 'last'].join('\n'));
    const follow = lineFollower(old, `new\n${now}`.replace('new\nfirst', 'first'));
    // Two lines stand above the block, which puts "last" at count + 2.
    expect([follow(1), follow(count + 2)]).toEqual([1, count + 2]);
  });
});

test('after any edits the changes make the new text, and lines that both have are followed', () => {
  const random = randomNumbers(36);
  const pick = (count: number) => Math.floor(random() * count);
  const word = () =>
    pick(2 ** 30)
      .toString(36)
      .padStart(6, '-');
  /** The second one may be changed, the first one tells which line it is. */
  type Line = { name: string; text: string };
  const newLine = (): Line => {
    const name = `${word()}${word()}`;
    return { name, text: pick(5) ? name : '' };
  };
  for (let walk = 0; walk < 500; walk++) {
    const old = Array.from({ length: 1 + pick(12) }, newLine);
    const now = [...old];
    for (let step = pick(6); step > 0; step--) {
      const [line, count] = [pick(now.length + 1), pick(3)];
      // A line is edited at most once, while its text still equals its name. With `();` behind it,
      // 12 of 15 characters are the same, more than half. The edit puts in a new record, because
      // `old` shares the present ones.
      const edit = pick(4);
      if (edit === 0) now.splice(line, 0, ...Array.from({ length: count }, newLine));
      else if (edit === 1) now.splice(line, count);
      else if (now[line]?.text === now[line]?.name && now[line])
        now[line] = { ...now[line], text: edit === 2 ? `  ${now[line].text}` : `${now[line].text}();` };
    }
    // An empty list would join to the same text as one blank line.
    if (!now.length) now.push(newLine());
    const [oldLines, newLines] = [old, now].map(lines => lines.map(({ text }) => text));
    const [oldText, newText] = [oldLines.join('\n'), newLines.join('\n')];
    const sketch = `${JSON.stringify(oldText)} to ${JSON.stringify(newText)}`;

    const changes = changesBetween(oldLines, newLines, sameLines(oldLines, newLines));
    let made = oldText;
    // Offsets count in the old text, so the last change is made first and shifts none that are
    // still to come.
    for (const { from, to, insert } of changes.toReversed())
      made = made.slice(0, from) + insert + made.slice(to);
    expect(made, sketch).toBe(newText);

    const follow = lineFollower(oldText, newText);
    for (const [line, { name, text }] of old.entries()) {
      const place = now.findIndex(other => other.name === name);
      // Blank lines are left out, as nothing in the text tells one from another.
      if (text) expect(follow(line), `line ${line} of ${sketch}`).toBe(place < 0 ? undefined : place);
    }
  }
});

/** The same ones for the same seed, from 0 to below 1. */
function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    // `>>> 0` keeps the state from 0 to 2 ** 32 - 1, so the quotient stays below 1. Seed 36 first
    // gives 1,073,827,123, about 0.25, and so the first old text has 1 + 3 lines.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
