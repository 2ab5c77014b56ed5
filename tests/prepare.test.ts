/*
 * Checks which Node.js versions isNodeFit accepts: 20.19.0 passes, while 20.18.3, 21.7.3 and
 * 22.11.0 do not.
 */
import { expect, test } from 'vitest';
import { isNodeFit } from '../scripts/prepare.mjs';

test('knows the versions of Node.js that the tools run on', () => {
  const fit = ['20.19.0', '20.20.2', '22.12.0', '23.0.0', '26.1.0'];
  const unfit = ['18.19.1', '20.18.3', '21.7.3', '22.5.1', '22.11.0'];
  expect([...fit, ...unfit].filter(isNodeFit)).toEqual(fit);
});
