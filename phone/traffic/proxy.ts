import { createServer, type Server } from 'node:http';
import type { Socket } from 'node:net';
import type { Journal } from '../journal.ts';
import { Forwarding, maxHeaderSize } from './forwarding.ts';
import type { LiveTraffic } from './live-traffic.ts';
import { openTunnel } from './tunnel.ts';

const notForUs =
  'This is an HTTP proxy: name it in the settings of a client, and the client asks it for whole addresses.\n';

export interface ProxyServices {
  traffic: LiveTraffic;
  journal: Journal;
  /** Hears of every connection to a server. */
  connected(socket: Socket): void;
}

/** Plain HTTP is forwarded and reported, CONNECT opens a tunnel. */
export function createProxy(services: ProxyServices): Server {
  // Without its usual limit of five minutes, Node would cut off a slow upload.
  const proxy = createServer({ maxHeaderSize, requestTimeout: 0 }, (request, response) => {
    const target = parseAddress(request.url!);
    if (target) new Forwarding(services, request, response, target);
    else response.writeHead(400, { 'content-type': 'text/plain; charset=utf-8' }).end(notForUs);
  });
  proxy.on('connect', (request, client, head) => {
    const target = parseAuthority(request.url!, 443);
    if (target) openTunnel(services, client, head, target);
    else client.end('HTTP/1.1 400 Bad request\r\nContent-Length: 0\r\n\r\n');
  });
  return proxy;
}

/** The path stays as the client wrote it. */
function parseAddress(url: string) {
  const [, authority, rest] = /^http:\/\/([^/?#]+)(.*)$/i.exec(url) ?? [];
  const target = authority && parseAuthority(authority, 80);
  return target ? { ...target, path: rest.startsWith('/') ? rest : `/${rest}` } : undefined;
}

function parseAuthority(authority: string, defaultPort: number): { host: string; port: number } | undefined {
  if (!URL.canParse(`http://${authority}`)) return undefined;
  const { hostname, port } = new URL(`http://${authority}`);
  // The port 80 is dropped from a parsed address, even where the default is another.
  const impliedPort = /:0*80$/.test(authority) ? 80 : defaultPort;
  return { host: hostname.replace(/^\[|\]$/g, ''), port: port ? Number(port) : impliedPort };
}
