/*
 * Checks the address under which the front-end opens anew, given its parameters and dock side.
 */
import { expect, test } from 'vitest';
import { reloadAddress } from './reload.ts';

// In the second row, right gives way to bottom and d stays without a value; in the third, ?x goes
// with the fragment.
test.each<[string, Record<string, string | undefined>, string | undefined, string]>([
  ['http://p/s.html?ws=a:1', { ws: 'a:1' }, 'right', 'http://p/s.html?ws=a:1&dockSide=right'],
  [
    'http://p/s.html?dockSide=right&d',
    { dockSide: 'right', d: undefined },
    'bottom',
    'http://p/s.html?dockSide=bottom&d',
  ],
  ['http://p/s.html#top?x', {}, undefined, 'http://p/s.html'],
])('%s with %j, docked %s, opens anew as %s', (address, parameters, dockSide, expected) => {
  expect(reloadAddress(address, parameters, dockSide)).toBe(expected);
});
