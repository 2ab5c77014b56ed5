/*
 * Checks that words are counted per exact spelling, and that removing an unknown one changes
 * nothing.
 */
import { expect, test } from 'vitest';
import { SampleCompletionDictionary } from './completion-dictionary.ts';

test('a word stays until it was removed as often as it was added', () => {
  const dictionary = new SampleCompletionDictionary();
  for (const word of ['proto', 'proto', 'Proto', 'protocol', '__proto__']) dictionary.addWord(word);
  dictionary.removeWord('proto');
  dictionary.removeWord('unknown');
  expect(dictionary.wordCount('proto')).toBe(1);
  expect(dictionary.wordsWithPrefix('proto').sort()).toEqual(['proto', 'protocol']);
  dictionary.removeWord('proto');
  expect(dictionary.hasWord('proto')).toBe(false);
  // "Proto", "protocol" and "__proto__" are left; the last is a plain key in a Map.
  expect(dictionary.wordsWithPrefix('')).toHaveLength(3);
});
