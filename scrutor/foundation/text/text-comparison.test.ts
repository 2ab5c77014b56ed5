import { expect, test } from 'vitest';
import { lineFollower } from './text-comparison.ts';

test.for([
  ['lines come and go around it', 'a();\nadd(1);\nb();', 'x();\ny();\na();\nadd(1);', 3],
  ['it goes in with a new block', 'add(1);\nb();', 'if (x) {\n  add(1);\n}\nb();', 1],
  ['it is changed between new lines', 'a();\nadd(1);\nb();', 'a();\nx();\nadd(2);\ny();\nb();', 2],
  ['it goes', 'a();\nadd(1);\nb();', 'a();\nb();', undefined],
  ['something else takes its place', 'a();\nadd(1);\nb();', 'a();\nreturn;\nb();', undefined],
  ['it is the last', 'add(1);', 'a();\nadd(1);\n', 1],
] as const)('a line is followed when %s', ([, oldText, newText, line]) => {
  expect(lineFollower(oldText, newText)(oldText.split('\n').indexOf('add(1);'))).toBe(line);
});
