// The stand-in phone behind a server that hands each change of the front-end to the open pages.
// Settings: PORT, PROXY_PORT and LATENCY.
import { installPackages } from './prepare.mjs';

installPackages();
// Packages can be imported only now.
const { createServer } = await import('vite');
const { register } = await import('tsx/esm/api');
register();
const { Phone } = await import('../phone/phone.ts');
const { fillIn } = await import('../phone/pages.ts');

const phone = new Phone({
  proxyPort: Number(process.env.PROXY_PORT ?? 8888),
  latency: Number(process.env.LATENCY ?? 0),
});
await phone.start();

const server = await createServer({
  plugins: [{ name: 'start-page', transformIndexHtml: fillIn }],
  server: {
    host: '127.0.0.1',
    port: Number(process.env.PORT ?? 8080),
  },
});
// The phone refuses the windows of strangers here too.
server.httpServer.on('upgrade', (request, socket, head) => {
  if (!request.url.startsWith('/mirvash')) return;
  // A window may close at any time.
  socket.on('error', () => {});
  phone.openWindow(request, socket, head);
});
await server.listen();

console.log(`
  Start page  ${server.resolvedUrls.local[0]}
  Proxy       ${phone.proxyAddress}

  A changed style shows in the open pages, changed code reloads them. Ctrl+C ends it.
`);
