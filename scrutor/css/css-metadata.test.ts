/*
 * Checks CSSMetadata as lists built by hand, as the shared static list that backend replies
 * replace, and as a judge of property names.
 */
import { expect, test } from 'vitest';
import { TestBackend } from '../network/testing.ts';
import { CSSMetadata } from './css-metadata.ts';

test('words are found by prefix, case and all, and stepped through in a ring', () => {
  const words = new CSSMetadata(['bottom', 'border-top', 'Border', 'color', 'border', 'border']);
  expect(words.startsWith('bord')).toEqual(['border', 'border-top']);
  expect(words.startsWith('')).toHaveLength(5);
  expect(words.startsWith('d')).toEqual([]);
  // Capitals sort first, so the step after color, the last word, wraps to Border. Among border,
  // border-top and bottom, the step back from index 0 gives (0 - 1 + 3) % 3 = 2.
  expect([words.next('color', ''), words.previous('border', 'bo'), words.next('top', '')]).toEqual([
    'Border',
    'bottom',
    '',
  ]);
});

test('the supported properties are those of the last sound reply, also for whoever asked before it', () => {
  const backend = new TestBackend();
  expect(CSSMetadata.cssPropertiesMetainfoKeySet().has('margin')).toBe(false);
  const cssProperties = ['top', { name: 'margin', longhands: ['margin-top', 7] }, null, {}];
  // The two replies without an array of properties must leave the list of the first one standing.
  for (const reply of [{ cssProperties }, {}, 'No']) {
    CSSMetadata.requestCSSShorthandData();
    backend.answer('CSS.getSupportedCSSProperties', reply);
  }
  const { cssPropertiesMetainfo: supported } = CSSMetadata;
  expect([...CSSMetadata.cssPropertiesMetainfoKeySet()]).toEqual(['top', 'margin']);
  expect([supported.longhands('margin'), supported.shorthands('margin-top')]).toEqual([
    ['margin-top'],
    ['margin'],
  ]);
  expect(supported.longhands('top')).toBeUndefined();
});

// The prefix is matched in small letters, anywhere in a name that starts with a dash; when nothing
// follows it, the whole name stays.
test.each([
  ['Color', 'color', true],
  ['-gravik-color', 'color', true],
  ['-gravik-font-smoothing', 'font-smoothing', true],
  ['-GRAVIK-color', '-gravik-color', false],
  ['-x-gravik-top', 'top', false],
  ['-gravik-', '-gravik-', false],
])('%s is known as %s; inherited: %s', (name, canonical, isInherited) => {
  expect(CSSMetadata.canonicalPropertyName(name)).toBe(canonical);
  expect(CSSMetadata.isPropertyInherited(name)).toBe(isInherited);
});
