import { build, forget, installPackages } from './prepare.mjs';

installPackages();
// Somebody may have changed a file in `dist/`, or deleted it.
forget('build');
build();
