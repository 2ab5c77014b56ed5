import { expect, test } from 'vitest';
import { workerFrontendAddress } from './worker-manager.ts';

test.each([
  ['http://p/s.html', false, 'http://p/s.html?dedicatedWorkerId=3'],
  ['http://p/s.html#F', true, 'http://p/s.html?dedicatedWorkerId=3&workerPaused=true#F'],
  ['http://p/s.html?docked=true&can_dock=true&ws=A#F', false, 'http://p/s.html?ws=A&dedicatedWorkerId=3#F'],
])("the worker's window for %s, paused %s, opens at %s", (address, isPaused, expected) => {
  expect(workerFrontendAddress(address, 3, isPaused)).toBe(expected);
});
