/*
 * Escaped quotes, braces in strings and a cut-off object are tried here.
 */
import { expect, test } from 'vitest';
import { findBalancedCurlyBrackets } from './balanced-braces.ts';

test('the end of the first whole object', () => {
  const record = String.raw`{"a":{"b":"}\"}"}}`;
  expect(findBalancedCurlyBrackets(`${record},{}`)).toBe(record.length);
  expect(findBalancedCurlyBrackets(`[${record}]`, 1)).toBe(record.length + 1);
  expect(findBalancedCurlyBrackets(record, 0, record.length - 1)).toBe(-1);
  // Depth goes -1, 0, -1: no closing brace brings it to 0.
  expect(findBalancedCurlyBrackets('}{}')).toBe(-1);
});
