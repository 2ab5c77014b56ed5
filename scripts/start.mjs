// Everything from a fresh clone to a phone that serves the pages. Settings: PORT, PROXY_PORT and LATENCY.
import { build, installPackages } from './prepare.mjs';

installPackages();
build();
// Packages can be imported only now.
const { register } = await import('tsx/esm/api');
register();
await import('../phone/main.ts');
