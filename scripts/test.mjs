// Every check there is: types, lint and format, floors, unit tests, build, tests of the built pages.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { build, installPackages, root, run, runTool } from './prepare.mjs';

installPackages();
const { findChromium } = await import('./chromium.mjs');
if (!findChromium() && !(install('chromium-headless-shell') && findChromium())) {
  console.error(
    'The tests need Chromium: install it, or name its path in the environment variable CHROMIUM.',
  );
  process.exit(1);
}
if (!runs('curl') && !(install('curl') && runs('curl'))) {
  console.error('The tests need cURL, to which the front-end hands requests: install it.');
  process.exit(1);
}

let passed = 0;
let failed = 0;

check('Types', () => runTool('tsc'));
check('Lint and format', () => runTool('biome', 'check'));
check('Floors', () => run(process.execPath, join('scripts', 'floors.mjs')));
tests('unit');
if (check('Build', build)) tests('pages');

console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);

function runs(tool) {
  return spawnSync(tool, ['--version']).status === 0;
}

/** Only as root of a Debian system; false elsewhere. */
function install(name) {
  if (process.platform !== 'linux' || process.getuid() !== 0 || !existsSync('/usr/bin/apt-get')) return false;
  console.log(`Installing ${name} …`);
  const quiet = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  spawnSync('apt-get', ['update'], quiet);
  return spawnSync('apt-get', ['install', '-y', '--no-install-recommends', name], quiet).status === 0;
}

/** A check without tests of its own counts only when it fails. */
function check(title, work) {
  console.log(`\n${title}`);
  try {
    work();
    return true;
  } catch {
    failed++;
    return false;
  }
}

function tests(project) {
  const report = join(root, 'node_modules', '.scrutor', `${project}.json`);
  rmSync(report, { force: true });
  const ran = check(`Tests: ${project}`, () =>
    runTool(
      'vitest',
      'run',
      `--project=${project}`,
      '--passWithNoTests',
      '--reporter=dot',
      '--reporter=json',
      `--outputFile.json=${report}`,
    ),
  );
  if (!existsSync(report)) return;
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
  passed += numPassedTests;
  // The run itself was counted as one failure; the failed tests say it better.
  if (!ran && numFailedTests) failed += numFailedTests - 1;
}
