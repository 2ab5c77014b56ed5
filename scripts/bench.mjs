// What the front-end promises about speed, measured in one run. `npm run bench protocol` runs one scene.
import { build, installPackages, runTool } from './prepare.mjs';

installPackages();
// Some scenes open the built pages.
build();
try {
  runTool('tsx', 'bench/run.ts', ...process.argv.slice(2));
} catch {
  process.exit(1);
}
