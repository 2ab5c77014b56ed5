import { installPackages, runTool } from './prepare.mjs';

installPackages();
runTool('vite', 'build');
