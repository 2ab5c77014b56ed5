// Everything from a fresh clone to a phone that serves the pages. Settings: PORT and PROXY_PORT.
import { build, installPackages } from './prepare.mjs';

installPackages();
build();
// Packages can be imported only now.
const { register } = await import('tsx/esm/api');
register();
await import('../phone/main.ts');
