// Holds the imports of scrutor/ against the order of its folders. Prints what breaks it, and fails then.
import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { fileURLToPath } from 'node:url';

/** From the ground up. A folder imports values from those before it, and types from anywhere. */
const floors = [
  // The ground
  'foundation',
  'host',
  'protocol',
  // Models
  'runtime',
  'network',
  'workspace',
  'debugger',
  'dom',
  'css',
  // The window
  'ui',
  'grids',
  'shell',
  // Shown by several panels
  'source-view',
  'objects',
  'nodes',
  'styles',
  // Panels
  'console',
  'network-view',
  'corvane',
  'sources',
  'elements',
  'storage',
  'timeline',
  'profiles',
  'heap',
  'emulation',
  'audits',
  // Guests
  'extensions',
  // What no page loads
  'alt-editor',
  'spare',
  // The roof
  'startup',
];

/** Nobody stands on these, not even a folder above them. */
const closed = ['alt-editor', 'spare', 'startup'];

/** A statement that imports or passes on more than types, an `import()` that is no type, a worker, a sheet. */
const valueImport =
  /(?:^(?:import|export)\s+(?!type\s)(?:[^;'"]*\sfrom\s+)?|(?<!typeof )\bimport\(\s*|\bnew URL\(\s*|^@import )['"](\.[^'"]*)['"]/gm;

/**
 * @param {Iterable<[path: string, text: string]>} files Their paths begin at the folders of the table.
 * @returns {string[]} One line for each breach.
 */
export function findBreaches(files) {
  const breaches = [];
  for (const [path, text] of files) {
    const folder = folderOf(path);
    if (!folder) continue;
    if (!floors.includes(folder)) breaches.push(`${path}: ${folder}/ is not in the table of floors`);
    else if (!/(\.test|\/testing)\.ts$/.test(path)) breaches.push(...breachesOf(path, text));
  }
  return breaches;
}

function* breachesOf(path, text) {
  const own = folderOf(path);
  for (const [, address] of text.matchAll(valueImport)) {
    const target = posix.join(posix.dirname(path), address);
    const other = folderOf(target);
    if (other === own) continue;
    if (closed.includes(other)) yield `${path} imports ${target}, but nobody imports ${other}/`;
    else if (!floors.slice(0, floors.indexOf(own)).includes(other))
      yield `${path} imports ${target}, which does not lie below ${own}/`;
  }
}

function folderOf(path) {
  return path.slice(0, Math.max(path.indexOf('/'), 0));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const root = new URL('../scrutor/', import.meta.url);
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter(path => /\.(ts|css)$/.test(path))
    .map(path => path.replaceAll('\\', '/'))
    .map(path => [path, readFileSync(new URL(path, root), 'utf8')]);
  const breaches = findBreaches(files);
  for (const breach of breaches) console.error(`scrutor/${breach}`);
  process.exitCode = breaches.length ? 1 : 0;
}
