// Runs before anything is installed, so plain JavaScript with Node's own modules only.
import { execFileSync, execSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

// It is meant for other programs: "production" keeps packages away, and any other value changes what is built.
delete process.env.NODE_ENV;

/** Where the commands remember what they have done already. */
const stamps = join(root, 'node_modules', '.scrutor');

/** Runs a command in the project's folder; its output is the user's to see. */
export function run(command, ...args) {
  execFileSync(command, args, { cwd: root, stdio: 'inherit' });
}

/** Runs a tool of one of the installed packages. */
export function runTool(name, ...args) {
  run(process.execPath, join(root, 'node_modules', ...tools[name]), ...args);
}

const tools = {
  biome: ['@biomejs', 'biome', 'bin', 'biome'],
  tsc: ['typescript', 'bin', 'tsc'],
  tsx: ['tsx', 'dist', 'cli.mjs'],
  vite: ['vite', 'bin', 'vite.js'],
  vitest: ['vitest', 'vitest.mjs'],
};

/** Installs the packages of the lock file, unless they are there. */
export function installPackages() {
  if (!isNodeFit(process.versions.node)) {
    console.error(`Scrutor needs Node.js 20.19, 22.12 or newer. This is ${process.version}.`);
    process.exit(1);
  }
  once('packages', ['package-lock.json'], () => {
    console.log('Installing the packages …');
    // In a shell: on Windows, npm is a script. The user's settings may leave packages out that are needed here.
    const command = 'npm ci --include=dev --include=optional --no-fund --no-audit --loglevel=error';
    execSync(command, { cwd: root, stdio: 'inherit' });
  });
}

/** As `engines` in package.json says it: npm only warns, and leaves out the packages that do not fit. */
export function isNodeFit(version) {
  const [major, minor] = version.split('.').map(Number);
  return major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19);
}

/** Builds `dist/`, unless nothing that it is made of has changed. */
export function build() {
  const sources = ['scrutor', 'package-lock.json', 'vite.config.ts', 'scripts/bundled-text.mjs'];
  if (!existsSync(join(root, 'dist', 'scrutor.html'))) forget('build');
  once('build', sources, () => {
    console.log('Building the pages …');
    runTool('vite', 'build', '--logLevel', 'warn');
  });
}

function once(name, paths, work) {
  // Another system may share the folder, such as a container; packages for this one do not run there.
  const hash = createHash('sha256').update(`${process.platform} ${process.arch}\0`);
  for (const path of paths) addTo(hash, path);
  const digest = hash.digest('hex');
  const stamp = join(stamps, name);
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return;
  work();
  mkdirSync(stamps, { recursive: true });
  writeFileSync(stamp, digest);
}

/** Has the work done again the next time. */
export function forget(name) {
  if (existsSync(join(stamps, name))) writeFileSync(join(stamps, name), '');
}

function addTo(hash, path) {
  const full = join(root, path);
  if (statSync(full).isDirectory()) {
    for (const name of readdirSync(full).sort()) addTo(hash, join(path, name));
  } else if (!path.endsWith('.test.ts')) {
    hash.update(`${path}\0`).update(readFileSync(full));
  }
}
