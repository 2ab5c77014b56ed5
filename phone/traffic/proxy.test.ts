import { once } from 'node:events';
import { Agent, request } from 'node:http';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { Duplex } from 'node:stream';
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { Journal } from '../journal.ts';
import { askProxy, startPhone, startServer, TestWindow, until } from '../testing.ts';
import { LiveTraffic } from './live-traffic.ts';
import { openTunnel } from './tunnel.ts';

const text = 'Grüße! '.repeat(40_000);

test.for([
  { encoding: '', pack: (bytes: Buffer) => bytes },
  { encoding: 'gzip', pack: gzipSync },
  { encoding: 'deflate', pack: deflateSync },
  { encoding: 'deflate', pack: deflateRawSync },
  { encoding: 'br', pack: brotliCompressSync },
])('reports an exchange and its body, encoding "$encoding"', async ({ encoding, pack }) => {
  const phone = await startPhone();
  const packed = pack(Buffer.from(text));
  const { url } = await startServer((_request, response) => {
    response.writeHead(200, 'Fine', [
      ['Content-Type', 'text/html; charset=UTF-8'],
      ['Set-Cookie', 'a=1'],
      ['Set-Cookie', 'b=2'],
      ...(encoding ? [['Content-Encoding', encoding]] : []),
    ]);
    response.end(packed);
  });
  const window = await TestWindow.watching(phone);
  const { body } = await askProxy(phone, `${url}/a?b`, {
    headers: { Host: 'other.test', 'X-One': '1', 'Proxy-Connection': 'close' },
  }).answered;
  expect(body.equals(packed)).toBe(true);

  await window.wait('loadingFinished');
  const order = [...new Set(window.events.map(({ method }) => method))];
  expect(order).toEqual([
    'Network.corvaneConsoleMessages',
    'Network.requestWillBeSent',
    'Network.responseReceived',
    'Network.dataReceived',
    'Network.loadingFinished',
  ]);
  const [{ requestId, request, timestamp }] = window.all('requestWillBeSent');
  expect(request).toMatchObject({ url: `${url}/a?b`, method: 'GET', headers: { 'X-One': '1' } });
  expect(request.headers).not.toHaveProperty('Proxy-Connection');
  expect(request.headers.Host).toBe(new URL(url).host);
  expect(Math.abs(timestamp - Date.now() / 1000)).toBeLessThan(10);

  const [{ response, type }] = window.all('responseReceived');
  expect(type).toBe('Document');
  expect(response).toMatchObject({
    status: 200,
    statusText: 'Fine',
    mimeType: 'text/html',
    headers: { 'Set-Cookie': 'a=1\nb=2' },
  });
  expect(response.headersText).toMatch(
    /^HTTP\/1.1 200 Fine\r\nContent-Type: text\/html; charset=UTF-8\r\n[\s\S]*\r\n\r\n$/,
  );
  expect(response.requestHeadersText).toMatch(/^GET \/a\?b HTTP\/1.1\r\n[\s\S]*X-One: 1\r\n/);
  const { dnsStart, sslStart, connectStart, connectEnd, sendStart, sendEnd, receiveHeadersEnd } =
    response.timing!;
  expect([dnsStart, sslStart]).toEqual([-1, -1]);
  const phases = [0, connectStart, connectEnd, sendStart, sendEnd, receiveHeadersEnd];
  expect(phases).toEqual(phases.toSorted((a, b) => a - b));

  const sum = (name: 'dataLength' | 'encodedDataLength') =>
    window.all('dataReceived').reduce((total, data) => total + data[name], 0);
  expect(sum('dataLength')).toBe(Buffer.byteLength(text));
  expect(sum('encodedDataLength')).toBe(packed.length + response.headersText.length);
  const { result } = await window.send('Network.getResponseBody', { requestId });
  expect(result).toEqual({ body: text, base64Encoded: false });
});

test.for<[type: string, headers: Record<string, string>, status: number, answered: string]>([
  ['XHR', { Accept: 'application/json' }, 500, 'text/html'],
  ['XHR', { 'sec-fetch-dest': 'empty', Accept: '*/*' }, 403, 'image/png'],
  ['Image', { 'Sec-Fetch-Dest': 'empty', Accept: '*/*' }, 200, 'image/png'],
  ['Script', { 'Sec-Fetch-Dest': 'script', Accept: '*/*' }, 404, 'text/html'],
  ['Image', { 'Sec-Fetch-Dest': 'document', Accept: 'text/html,*/*' }, 200, 'image/png'],
  ['Document', { 'Sec-Fetch-Dest': 'iframe', Accept: 'text/html,*/*' }, 304, ''],
  ['Other', { 'Sec-Fetch-Dest': 'document', Accept: 'text/html,*/*' }, 200, 'application/pdf'],
  ['Image', { Accept: 'image/webp,*/*;q=0.8' }, 404, 'text/plain'],
  ['Document', { Accept: 'text/html,*/*' }, 500, 'text/html'],
])('tells by request and answer that it was for: %s %o %i %s', async ([type, headers, status, answered]) => {
  const phone = await startPhone();
  const { url } = await startServer((_request, response) =>
    response.writeHead(status, { 'content-type': answered }).end('{}'),
  );
  const window = await TestWindow.watching(phone);
  await askProxy(phone, url, { headers }).answered;
  expect((await window.wait('responseReceived'))[0].type).toBe(type);
});

test('reports headers in the encoding that they came in and a body with its byte order mark', async () => {
  const phone = await startPhone();
  const inUTF8 = (value: string) => Buffer.from(value).toString('latin1');
  const { url } = await startServer((request, response) => {
    response.writeHead(200, { 'X-Echo': request.headers['x-town'], 'X-Old': 'Köln' });
    response.end(Buffer.from('\ufeffid;name'));
  });
  const window = await TestWindow.watching(phone);
  const { headers } = await askProxy(phone, url, { headers: { 'X-Town': inUTF8('京都') } }).answered;
  expect(headers).toMatchObject({ 'x-echo': inUTF8('京都'), 'x-old': 'Köln' });

  const [{ requestId }] = await window.wait('loadingFinished');
  const [{ response }] = window.all('responseReceived');
  expect(window.all('requestWillBeSent')[0].request.headers['X-Town']).toBe('京都');
  expect(response.headers).toMatchObject({ 'X-Echo': '京都', 'X-Old': 'Köln' });
  expect(response.headersText).toContain('X-Echo: 京都\r\nX-Old: Köln\r\n');
  const { result } = await window.send('Network.getResponseBody', { requestId });
  expect(result).toEqual({ body: '\ufeffid;name', base64Encoded: false });
});

test.for<[encoding: string, sent: string | Buffer, shown: string]>([
  ['gzip', text, text],
  ['gzip', '1', '1'],
  ['deflate', '{"bags":1}', '{"bags":1}'],
  ['br', text, text],
  ['br', '75 bags', '75 bags'],
  ['gzip, gzip', text, text],
  ['gzip', gzipSync(''), ''],
  ['deflate', deflateRawSync(''), ''],
  ['br', brotliCompressSync(''), ''],
])('a body that is not in its encoding, "%s", is shown as it came, an empty one as empty', async row => {
  const [encoding, sent, shown] = row;
  const phone = await startPhone();
  const { url } = await startServer((_request, response) =>
    response.writeHead(200, { 'content-encoding': encoding }).end(sent),
  );
  const window = await TestWindow.watching(phone);
  expect((await askProxy(phone, url).answered).body.equals(Buffer.from(sent))).toBe(true);
  const [{ requestId }] = await window.wait('loadingFinished');
  const { result } = await window.send('Network.getResponseBody', { requestId });
  expect(result).toEqual({ body: shown, base64Encoded: false });
  const sizes = window.all('dataReceived').map(({ dataLength }) => dataLength);
  expect(sizes.reduce((sum, size) => sum + size)).toBe(Buffer.byteLength(shown));
});

test('shows what was posted, and a redirect as an exchange of its own', async () => {
  const phone = await startPhone();
  const { url } = await startServer((request, response) => {
    request.resume();
    if (request.url === '/form') response.writeHead(302, { location: '/done' }).end();
    else response.writeHead(200, { 'content-type': 'image/png' }).end(Buffer.from([0x89, 0x50]));
  });
  const window = await TestWindow.watching(phone);
  const post = async (body: string | Buffer) =>
    (await askProxy(phone, `${url}/form`, { method: 'POST', body }).answered).status;
  expect(await post('name=Zoë')).toBe(302);
  expect(await post(Buffer.from([0xff, 0xfe, 0]))).toBe(302);
  await askProxy(phone, `${url}/done`).answered;

  const finished = await window.wait('loadingFinished', 3);
  expect(new Set(finished.map(({ requestId }) => requestId)).size).toBe(3);
  expect(window.all('requestWillBeSent').map(({ request }) => request.postData)).toEqual([
    'name=Zoë',
    undefined,
    undefined,
  ]);
  expect(window.all('responseReceived').map(({ response }) => response.status)).toEqual([302, 302, 200]);
  const { result } = await window.send('Network.getResponseBody', { requestId: finished[2].requestId });
  expect(result).toEqual({ body: 'iVA=', base64Encoded: true });
});

test('texts in windows-1252 keep the signs that ISO-8859-1 does not have, in both directions', async () => {
  const phone = await startPhone();
  const type = 'text/plain; charset=windows-1252';
  const body = Buffer.from([0x80, 0x20, 0x93, 0xfc, 0x94]);
  const { url } = await startServer((request, response) =>
    request.resume().on('end', () => response.writeHead(200, { 'content-type': type }).end(body)),
  );
  const window = await TestWindow.watching(phone);
  await askProxy(phone, url, { method: 'POST', headers: { 'content-type': type }, body }).answered;
  const [{ requestId }] = await window.wait('loadingFinished');
  const { result } = await window.send('Network.getResponseBody', { requestId });
  expect(result).toEqual({ body: '€ “ü”', base64Encoded: false });
  expect(window.all('requestWillBeSent')[0].request.postData).toBe('€ “ü”');
});

test('a slow upload shows while it lasts', async () => {
  const phone = await startPhone();
  const { url } = await startServer((request, response) => request.resume().on('end', () => response.end()));
  const window = await TestWindow.watching(phone);
  const asked = request({
    host: '127.0.0.1',
    port: phone.proxyPort,
    path: url,
    method: 'POST',
    agent: false,
  });
  asked.write('half');
  const [{ request: shown }] = await window.wait('requestWillBeSent');
  expect(shown).toMatchObject({ url, method: 'POST' });
  expect(shown).not.toHaveProperty('postData');
  asked.end();
  await window.wait('loadingFinished');
  expect(window.all('requestWillBeSent')).toHaveLength(1);
});

test('a server that does not answer, one that breaks off, and a client that leaves are failures', async () => {
  const phone = await startPhone();
  const { url } = await startServer((request, response) => {
    response.writeHead(200, { 'content-length': 100 }).write('half', () => {
      if (request.url === '/broken') response.destroy();
    });
  });
  const window = await TestWindow.watching(phone);

  await expect(askProxy(phone, `${url}/broken`).answered).rejects.toThrow();
  const leaving = askProxy(phone, `${url}/slow`);
  await once(leaving.asked, 'response');
  leaving.answered.catch(() => {});
  leaving.asked.destroy();
  await window.wait('loadingFailed', 2);
  // Not a port that has just become free: another test may get that one.
  expect((await askProxy(phone, 'http://127.0.0.1:1/gone').answered).status).toBe(502);

  const failures = await window.wait('loadingFailed', 3);
  expect(failures.map(({ canceled }) => canceled)).toEqual([false, true, false]);
  expect(failures[0].errorText).toBe('The server closed the connection too early');
  expect(failures[2].errorText).toContain('ECONNREFUSED');
  expect(window.all('requestWillBeSent')).toHaveLength(3);
  expect(window.all('loadingFinished')).toHaveLength(0);
});

test.for([
  ['closes', (server: Socket) => server.end()],
  ['stops reading', (server: Socket) => server.pause()],
] as const)('a server that answers in the middle of an upload and %s is heard', async ([, andThen]) => {
  const phone = await startPhone();
  const url = await startRawServer(server =>
    server.once('data', () => {
      server.write('HTTP/1.1 413 Too much\r\nContent-Length: 4\r\n\r\nstop');
      andThen(server);
    }),
  );
  const window = await TestWindow.watching(phone);
  const agent = new Agent({ keepAlive: true });
  onTestFinished(() => agent.destroy());
  const body = Buffer.alloc(30_000_000);
  const { asked, answered } = askProxy(phone, url, { method: 'POST', body, agent });
  const sent = once(asked, 'finish');
  expect(await answered).toMatchObject({ status: 413, body: Buffer.from('stop') });
  await window.wait('loadingFinished');
  // The client gets rid of the rest, and can go on to its next request.
  await sent;
});

test('a server that changes the protocol unasked is a failure', async () => {
  const phone = await startPhone();
  const url = await startRawServer(server =>
    server.end('HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n'),
  );
  const window = await TestWindow.watching(phone);
  expect((await askProxy(phone, url).answered).status).toBe(502);
  await window.wait('loadingFailed');
});

test('an answer is whole although its server says more than it has announced', async () => {
  const phone = await startPhone();
  const url = await startRawServer(server =>
    server.once('data', () => server.end('HTTP/1.1 204 Nothing\r\nContent-Length: 4\r\n\r\nmore')),
  );
  const window = await TestWindow.watching(phone);
  expect((await askProxy(phone, url).answered).status).toBe(204);
  await window.wait('loadingFinished');
});

test('a tunnel passes everything, and shows in the log only', async () => {
  const phone = await startPhone();
  const { url } = await startServer((_request, response) => response.end('through'));
  const { host } = new URL(url);
  const window = await TestWindow.watching(phone);
  const client = connect(phone.proxyPort, '127.0.0.1');
  client.write(`CONNECT ${host} HTTP/1.1\r\nHost: ${host}\r\n\r\n`);
  expect(String((await once(client, 'data'))[0])).toMatch(/^HTTP\/1.1 200 /);
  client.write(`GET / HTTP/1.1\r\nHost: ${host}\r\nConnection: close\r\n\r\n`);
  let received = '';
  for await (const chunk of client) received += chunk;
  expect(received).toMatch(/through$/);

  await window.send('Network.corvaneStartSendingLogs', { interval: '50' });
  await until(() => {
    const texts = window.all('corvaneLogsFetch').flatMap(({ logs }) => logs.map(({ text }) => text));
    expect(texts).toContain(`${host} opened`);
    expect(texts.join()).toMatch(/closed: \d+ bytes sent, \d+ received/);
  });
  expect(window.all('requestWillBeSent')).toHaveLength(0);
});

test('a tunnel that the server closes still delivers what a slow client has not taken', async () => {
  const server = createServer(socket => socket.end('last words')).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  let serverHasClosed: Promise<unknown>;
  let received = '';
  const client = new Duplex({
    read() {},
    write(chunk, _encoding, done) {
      received += chunk;
      serverHasClosed.then(() => done());
    },
  });
  openTunnel(
    {
      traffic: new LiveTraffic(),
      journal: new Journal(),
      connected: socket => (serverHasClosed = once(socket, 'close')),
    },
    client,
    Buffer.alloc(0),
    { host: '127.0.0.1', port: (server.address() as AddressInfo).port },
  );
  await once(client, 'close');
  expect(received).toMatch(/last words$/);
});

/** A server that need not keep to HTTP. */
async function startRawServer(serve: (client: Socket) => void): Promise<string> {
  const clients = new Set<Socket>();
  const server = createServer(client => {
    clients.add(client.on('error', () => {}));
    serve(client);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => {
    for (const client of clients) client.destroy();
    server.close();
  });
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}
