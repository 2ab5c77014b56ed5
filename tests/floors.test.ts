/*
 * Hands findBreaches one small made-up source at a time, as a path and its text, and checks which
 * imports it reports. The first table holds what must be reported, the second what must pass.
 */
import { expect, test } from 'vitest';
import { findBreaches } from '../scripts/floors.mjs';

// The last row has no text at all: its folder alone is the breach.
test.for([
  ['a value from above', 'network/a.ts', "import { View } from '../ui/view.ts';"],
  ['a value among types', 'network/a.ts', "import {\n  type Factory,\n  View,\n} from '../ui/view.ts';"],
  ['a value that is passed on', 'network/page/a.ts', "export { View } from '../../ui/view.ts';"],
  ['a style sheet', 'network/a.ts', "import '../ui/view.css';"],
  ['a piece', 'shell/a.ts', "const load = () => import('../console/panel.ts');"],
  ['a worker', 'shell/a.ts', "new Worker(new URL('../heap/worker.ts', import.meta.url));"],
  ['what no page loads, from the roof', 'startup/a.ts', "import { Bar } from '../spare/bar.ts';"],
  ['a folder that the table lacks', 'attic/a.ts', ''],
])('%s is a breach that names its file', ([, path, text]) => {
  // Exactly one report is expected, even where an import spans several lines and mixes a type with
  // a value.
  expect(findBreaches([[path, text]])).toEqual([expect.stringContaining(path)]);
});

// The same import of View that is a breach in network/a.ts passes here as a type, or in a test's
// file.
test.for([
  ['a value from below', 'ui/a.ts', "import { Velsor } from '../foundation/velsor.ts';"],
  ['a type from above', 'network/a.ts', "import type { View } from '../ui/view.ts';"],
  ['the type of a piece', 'shell/a.ts', "type Code = typeof import('../console/panel.ts');"],
  ['a test', 'network/a.test.ts', "import { View } from '../ui/view.ts';"],
  ['what tests share', 'network/testing.ts', "import { View } from '../ui/view.ts';"],
])('%s is none', ([, path, text]) => {
  expect(findBreaches([[path, text]])).toEqual([]);
});
