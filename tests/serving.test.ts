import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { createServer as createSecureServer } from 'node:tls';
import { expect, onTestFinished } from 'vitest';
import { test } from './browser.ts';
import type { ScriptedPhone } from './scripted-phone.ts';

type Rewrite = (head: string) => string;

/** Stands before the phone as another server would, which changes what passes. */
async function serve(
  phone: ScriptedPhone,
  create: (connected: (client: Socket) => void) => ReturnType<typeof createServer>,
  toPhone: Rewrite,
  toBrowser: Rewrite,
): Promise<string> {
  const server = create(client => {
    const behind = connect(phone.port, '127.0.0.1');
    const pass = (from: Socket, to: Socket, rewrite: Rewrite) => {
      from.on('data', data => to.write(rewrite(data.toString('latin1')), 'latin1'));
      from.on('error', () => {});
      from.on('close', () => to.destroy());
    };
    pass(client, behind, toPhone);
    pass(behind, client, toBrowser);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  return `phone.test:${(server.address() as AddressInfo).port}/scrutor.html?page=1`;
}

/** Made up for this test; nobody trusts it. */
const identity = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgl2o/5dkVJ6dA+D6i
mPfc8dtgpR26dOnGj0UfyGMgPxuhRANCAAQocPUi59U/3paOvrbL23SD8MLGZKdj
gaAj4yRNqWjynW+2kWkIukwPJUdeLqJwvLMXwlFjy01q/ALK5X9HvGQp
-----END PRIVATE KEY-----
`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBgTCCASegAwIBAgIUAWhHYPs+EzL/9DOKsXkBole/q2kwCgYIKoZIzj0EAwIw
FTETMBEGA1UEAwwKcGhvbmUudGVzdDAgFw0yNjEyMjgxMDE4MzFaGA8yMTI2MTIw
NDEwMTgzMVowFTETMBEGA1UEAwwKcGhvbmUudGVzdDBZMBMGByqGSM49AgEGCCqG
SM49AwEHA0IABChw9SLn1T/elo6+tsvbdIPwwsZkp2OBoCPjJE2paPKdb7aRaQi6
TA8lR14uonC8sxfCUWPLTWr8Asrlf0e8ZCmjUzBRMB0GA1UdDgQWBBSXUZfch/Kp
s100m5t7/cF3HEuO5TAfBgNVHSMEGDAWgBSXUZfch/Kps100m5t7/cF3HEuO5TAP
BgNVHRMBAf8EBTADAQH/MAoGCCqGSM49BAMCA0gAMEUCIGlMosujaiZQm5Vx1P19
M2CnjAEiokDB2ORrcLLrNo8ZAiEA/iu9EV8BC0GUCUzKb5MEHC7mvFz1bmgEW9w6
96D7wzc=
-----END CERTIFICATE-----
`,
};

test('a page that came by https connects as safely', async ({ phone, browser }) => {
  const address = await serve(
    phone,
    connected => createSecureServer(identity, connected),
    // The phone behind knows nothing of https.
    request => request.replace('\r\nOrigin: https:', '\r\nOrigin: http:'),
    response => response,
  );
  const context = await browser.newContext({ ignoreHTTPSErrors: true });
  onTestFinished(() => context.close());
  const page = await context.newPage();
  await page.goto(`https://${address}`);
  await phone.show({ url: 'http://h/article' });
  await page.locator('.network-item', { hasText: 'article' }).waitFor();
});

test('Alt+R asks for the page anew, also where the browser may keep it', async ({ phone, open }) => {
  let requests = 0;
  const address = await serve(
    phone,
    createServer,
    request => {
      if (request.startsWith('GET /scrutor.html')) requests++;
      return request;
    },
    response => response.replace('cache-control: no-cache', 'cache-control: max-age=3600'),
  );
  const page = await open();
  await page.goto(`http://${address}`);
  await page.locator('.panel.network').waitFor();
  phone.received.length = 0;
  await page.keyboard.press('Alt+R');
  await phone.command('Scrutor.enable');
  expect(requests).toBe(2);
});
