import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { extname, join } from 'node:path';

/** What the front-end consists of. */
const types = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
]);

/** Serves the built pages; the start page learns where its two buttons lead. */
export function createPageServer(folder: string, isOurs: (host: string | undefined) => boolean): Server {
  return createServer(async (request, response) => {
    const refuse = (status: number, text: string) =>
      response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8' }).end(`${text}\n`);

    if (!isOurs(request.headers.host)) return refuse(421, 'The phone does not answer to this host name.');
    if (request.method !== 'GET' && request.method !== 'HEAD')
      return refuse(405, 'There are only pages here.');
    // Behind a host and a slash every text is an address, also "//" and what no browser sends.
    const path = new URL(`http://phone/${request.url}`).pathname.slice(1).replace(/\/$/, '/index.html');
    const type = types.get(extname(path));
    // A parsed path has no ".." left, so it stays inside the folder.
    const file = type && (await readFile(join(folder, path)).catch(() => undefined));
    if (!file) return refuse(404, 'There is no such page.');
    response.writeHead(200, { 'content-type': type, 'cache-control': 'no-cache' });
    response.end(path === '/index.html' ? fillIn(file.toString()) : file);
  });
}

/** The start page's text with the addresses of the two windows. */
export function fillIn(startPage: string): string {
  return startPage
    .replace('<!-- REALTIME URL -->', 'scrutor.html?page=1')
    .replace('<!-- STORED URL -->', 'scrutor.html?page=2');
}
