/*
 * Runs templates through the text variant first, then through the general function with its own
 * append step, which keeps pieces as they are.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { format, sprintf, standardFormatters } from './format.ts';

afterEach(() => vi.restoreAllMocks());

// In "%2$s %1$s %s" the last specifier goes on after place 1 and so takes "b" again. An empty list
// returns the template before any specifier is read, so nothing is reported.
test.each([
  ['%s (%d)', ['a', 3], 'a (3)'],
  ['%2$s %1$s %s', ['a', 'b'], 'b a b'],
  ['%d %d %d', [1.5, '7', 'x'], '1.5 7 0'],
  ['%.2f %.0f %f %.1f', [0, 2.5, 1.25, 'x'], '0.00 3 1.25 0.0'],
  ['%12s|%.f', ['a', 1.6], 'a|2'],
  ['%d%%', [5], '5%%'],
  ['hsl(%d, %d%, %d%)', [300, 80, 90], 'hsl(300, 80%, 90%)'],
  ['%q %0$ %s %', ['a'], '%q %0$ a %'],
  ['%.1f', [], '%.1f'],
])('%j with %j', (template, substitutions, expected) => {
  expect(sprintf(template, ...substitutions)).toBe(expected);
});

test('a missing substitution is reported and its specifier written back', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(sprintf('%s %.2f', 'a')).toBe('a %.2f');
  expect(error).toHaveBeenCalledExactlyOnceWith(
    'String.format("%s %.2f", "a"): not enough substitution arguments. ' +
      'Had 1 but needed 2, so substitution was skipped.',
  );
});

test('the append step decides what is built, and what nobody took comes back', () => {
  const append = (pieces: unknown[], piece: unknown) => [...pieces, piece];
  const node = document.createElement('b');
  const result = format('x%2$s%😀', ['a', node, 'c'], standardFormatters, [] as unknown[], append);
  // The empty strings are the text between neighbouring specifiers and after the last one. The
  // emoji takes two code units and must stay whole.
  expect(result).toEqual({ formattedResult: ['x', node, '', '%😀', ''], unusedSubstitutions: ['a', 'c'] });
});
