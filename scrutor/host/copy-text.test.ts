/*
 * Answers four copy requests out of order to see which late texts still count.
 */
import { expect, test } from 'vitest';
import { copyWhenItComes } from './copy-text.ts';

test('a text that comes late leaves what was copied after it was asked for', () => {
  const copied: string[] = [];
  const ask = () => copyWhenItComes(text => copied.push(text));
  const [first, second, third, fourth] = [ask(), ask(), ask(), ask()];
  first('1');
  third('3');
  second('2');
  // Counts as wish 5, so wish 4 is dropped.
  window.dispatchEvent(new Event('copy'));
  fourth('4');
  ask()('5');
  expect(copied).toEqual(['1', '3', '5']);
});
