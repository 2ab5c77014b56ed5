/** Runs once before the tests of the built pages, so that they drive those of today's code. */
export { build as setup } from '../scripts/prepare.mjs';
