// What the front-end promises about speed, measured in one run. `npm run bench protocol` runs one scene.
import { installPackages, runTool } from './prepare.mjs';

installPackages();
try {
  runTool('tsx', 'bench/run.ts', ...process.argv.slice(2));
} catch {
  process.exit(1);
}
