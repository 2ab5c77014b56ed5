/*
 * Checks the phone mainly from outside, over real local connections: plain HTTP, the proxy and a
 * window's WebSocket. The helpers start a phone, open a window and collect what it is sent.
 * Messages arrive in their own time, so a test waits for a certain event or answer before it looks
 * at what has come. That something did not come is shown by waiting for a later message that it
 * would have preceded.
 */
import { once } from 'node:events';
import { createServer as createHttpServer, type ServerResponse } from 'node:http';
import { type AddressInfo, connect, createServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { registry } from '../scrutor/protocol/registry.ts';
import { listen } from './listen.ts';
import { Phone } from './phone.ts';
import { askProxy, knock, startPhone, startServer, TestWindow, until } from './testing.ts';
import { refusedCommands } from './window/answers.ts';

test('only a page of ours, under a name of ours, gets a window', async () => {
  const phone = await startPhone();
  const own = `127.0.0.1:${phone.port}`;
  const rebound = `evil.example:${phone.port}`;
  expect(await knock(phone.port, '/mirvash/page/1', own, `http://${own}`)).toBe(101);
  expect(await knock(phone.port, '/mirvash/page/1', own, 'http://evil.example')).toBe(403);
  // Browsers send this text as the origin of pages without a usable one, such as sandboxed frames.
  expect(await knock(phone.port, '/mirvash/page/1', own, 'null')).toBe(403);
  expect(await knock(phone.port, '/mirvash/page/1', own)).toBe(403);
  // Host and origin agree here, so comparing the two is not enough: the host must also be one of
  // the phone's own names.
  expect(await knock(phone.port, '/mirvash/page/1', rebound, `http://${rebound}`)).toBe(403);
  expect(await knock(phone.port, '/mirvash/page/4', own, `http://${own}`)).toBe(404);
});

test('traffic begins when the traffic view is there, and never in the middle of an exchange', async () => {
  const phone = await startPhone();
  const asked: ServerResponse[] = [];
  const { url } = await startServer((_request, response) => asked.push(response));
  const answer = async () => {
    await until(() => expect(asked).toHaveLength(1));
    // Taking the response out empties the list, so the next call can wait for a length of one
    // again.
    asked.pop()!.end('late');
  };
  const window = await TestWindow.open(phone);
  const first = askProxy(phone, `${url}/first`);
  // The first request has to be under way before the window asks for traffic, or it would not be
  // caught in the middle.
  await until(() => expect(asked).toHaveLength(1));
  await window.send('Network.canClearBrowserCookies');
  expect(window.events).toEqual([]);
  await window.send('Network.canClearBrowserCache');
  await answer();
  await first.answered;

  const second = askProxy(phone, `${url}/second`);
  await answer();
  await second.answered;
  // Once the second exchange is complete, events of the first would have come too, so their
  // absence counts.
  await window.wait('loadingFinished');
  expect(window.all('requestWillBeSent').map(({ request }) => request.url)).toEqual([`${url}/second`]);
  expect(window.all('responseReceived')).toHaveLength(1);
  expect(window.all('corvaneConsoleMessages')).toEqual([
    { messages: [expect.stringContaining(phone.proxyAddress)] },
  ]);
});

test('answers every command that the front-end knows', async () => {
  const phone = await startPhone();
  const window = await TestWindow.open(phone);
  const questions = [
    'Page.canScreencast',
    'Worker.canInspectWorkers',
    'Network.canClearBrowserCache',
    'Network.canClearBrowserCookies',
  ];
  for (const method of questions) expect((await window.send(method)).result).toEqual({ result: false });
  for (const [domain, { commands }] of Object.entries(registry)) {
    for (const [name, signature] of Object.entries<string>(commands)) {
      const { result, error } = await window.send(`${domain}.${name}`);
      // Without reply fields an empty answer is right; with them it would be taken for data.
      if (signature.endsWith(')') && !refusedCommands.has(`${domain}.${name}`)) expect(result).toEqual({});
      else if (error) expect(error.code).toBe(-32000);
      else expect(Object.keys(result!)).not.toHaveLength(0);
    }
  }
  expect((await window.send('Network.getResponseBody', null as never)).error?.code).toBe(-32000);
  // Every object inherits `constructor`, so a plain lookup by name could find something; the phone
  // has to answer as for an unknown command.
  expect((await window.send('constructor.name')).error?.code).toBe(-32601);
});

test('pushes connections and new log entries while they are asked for', async () => {
  const phone = await startPhone();
  const window = await TestWindow.open(phone);
  await window.send('Network.corvaneStartSendingConnSnapshots', { interval: '60' });
  await window.send('Network.corvaneStartSendingLogs', { interval: '60' });
  const [, { snapshot }] = await window.wait('corvaneConnectionsSnapshot', 2);
  expect(snapshot.connections).toContainEqual(
    expect.objectContaining({ statecode: 1, lport: phone.port, laddress: '127.0.0.1' }),
  );
  await window.wait('corvaneLogsFetch');
  // Written only after the first batch has come, so the second must hold this entry and nothing
  // older.
  phone.journal.write('W', 'Test', 'something new');
  const batches = await window.wait('corvaneLogsFetch', 2);
  expect(batches[1].logs).toEqual([
    expect.objectContaining({ level: 'W', tag: 'Test', text: 'something new' }),
  ]);

  await window.send('Network.corvaneStopSendingConnSnapshots');
  const { length } = window.all('corvaneConnectionsSnapshot');
  // By the second push to a window that began later, the next one for this window would have come.
  const later = await TestWindow.open(phone);
  await later.send('Network.corvaneStartSendingConnSnapshots', { interval: '60' });
  await later.wait('corvaneConnectionsSnapshot', 3);
  expect(window.all('corvaneConnectionsSnapshot')).toHaveLength(length);
});

test('with a latency, answers and events come that much later, in their order', async () => {
  const latency = 100;
  const order = async (phone: Phone) => {
    const window = await TestWindow.open(phone, 2);
    const messages: string[] = [];
    window.socket.on('message', data => {
      const { id, method } = JSON.parse(String(data));
      // Events and answers share one list, for example a method name and then `answer 2`, so one
      // overtaking the other changes it.
      messages.push(method ?? `answer ${id}`);
    });
    const begin = performance.now();
    await Promise.all(['Runtime.enable', 'Debugger.enable', 'CSS.enable'].map(name => window.send(name)));
    return { messages, time: performance.now() - begin };
  };
  const { messages, time } = await order(await startPhone({ latency }));
  expect(messages).toEqual((await order(await startPhone())).messages);
  expect(messages).toContain('Debugger.scriptParsed');
  // A timer may ring a little early by another clock.
  expect(time).toBeGreaterThan(latency - 5);
});

test('takes the next free port', async () => {
  const first = await startPhone();
  const second = new Phone({ port: first.port });
  await second.start();
  // Not exactly one higher, as the neighbouring port may be taken too.
  expect(second.port).toBeGreaterThan(first.port);
  await second.stop();
});

test('takes the next port where Windows keeps one for itself', async () => {
  const server = createHttpServer();
  onTestFinished(() => void server.close());
  // Only the first attempt fails; the next one reaches the real `listen`. The error comes after
  // the call has returned, as Node reports it too, so the caller has time to add its listener.
  vi.spyOn(server, 'listen').mockImplementationOnce(() => {
    process.nextTick(() => server.emit('error', Object.assign(new Error(), { code: 'EACCES' })));
    return server;
  });
  expect(await listen(server, 50_000)).toBeGreaterThan(50_000);
});

test('survives odd addresses, answers and farewells', async () => {
  const phone = await startPhone();
  // Node's server refuses to send a status below 100, so the proxy cannot pass 099 on and has to
  // answer 502 itself.
  const odd = createServer(socket =>
    socket.on('error', () => {}).end('HTTP/1.1 099 Odd\r\nContent-Length: 0\r\n\r\n'),
  ).listen(0);
  onTestFinished(() => void odd.close());
  const { port } = odd.address() as AddressInfo;
  expect((await askProxy(phone, `http://127.0.0.1:${port}/`).answered).status).toBe(502);

  const refused = connect(phone.port, '127.0.0.1');
  refused.write('GET / HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  await once(refused, 'data');
  // Resets the connection instead of closing it, which can raise an error on the phone's socket;
  // without a listener there, that would end the process.
  refused.resetAndDestroy();
  // The address already ends with a slash, so this asks for "//" and also shows that the phone is
  // still running.
  expect((await fetch(`${phone.address}/`)).status).toBe(200);
});
