import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import type { ProxyServices } from './proxy.ts';

/** Joins the client with the server it names. What they say is encrypted, and passes unread. */
export function openTunnel(
  { journal, connected }: ProxyServices,
  client: Duplex,
  head: Buffer,
  target: { host: string; port: number },
): void {
  const host = target.host.includes(':') ? `[${target.host}]` : target.host;
  const name = `${host}:${target.port}`;
  const server = connect(target);
  connected(server);
  let open = false;
  server.on('connect', () => {
    open = true;
    journal.write('I', 'Tunnel', `${name} opened`);
    client.write('HTTP/1.1 200 Connection established\r\n\r\n');
    server.write(head);
    server.pipe(client);
    client.pipe(server);
  });
  server.on('error', error => {
    journal.write('W', 'Tunnel', `${name} failed: ${error.message}`);
    if (!open) client.end('HTTP/1.1 502 Bad gateway\r\nContent-Length: 0\r\n\r\n');
  });
  server.on('close', () => {
    if (!open) return;
    // A slow client has not got everything yet.
    client.end(() => client.destroy());
    journal.write(
      'I',
      'Tunnel',
      `${name} closed: ${server.bytesWritten} bytes sent, ${server.bytesRead} received`,
    );
  });
  client.on('error', () => server.destroy());
  client.on('close', () => server.destroy());
}
