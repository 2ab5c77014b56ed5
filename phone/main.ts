/*
 * Starts a phone with ports and latency from the environment, and prints its addresses once it is
 * up.
 */
import { Phone } from './phone.ts';

const phone = new Phone({
  port: Number(process.env.PORT ?? 8080),
  proxyPort: Number(process.env.PROXY_PORT ?? 8888),
  latency: Number(process.env.LATENCY ?? 0),
});
await phone.start();

console.log(`
  Start page  ${phone.address}
  Proxy       ${phone.proxyAddress}
  On a device ${phone.address}scrutor.html?page=3

  Try it:     curl -x ${phone.proxyAddress} http://example.com/
  Ctrl+C ends it.
`);
