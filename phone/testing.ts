import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestOptions, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { ConnectionEntry, EventName, LogEntry, RequestRecord, ResponseRecord } from './messages.ts';
import { Phone, type PhoneSettings } from './phone.ts';

interface Reply {
  result?: object;
  error?: { code: number; message: string; data?: object };
}

/** What tests read of the events. */
interface Events {
  requestWillBeSent: { requestId: string; request: RequestRecord; timestamp: number };
  responseReceived: { requestId: string; type: string; response: ResponseRecord };
  dataReceived: { requestId: string; dataLength: number; encodedDataLength: number };
  loadingFinished: { requestId: string };
  loadingFailed: { requestId: string; errorText: string; canceled: boolean };
  corvaneConsoleMessages: { messages: string[] };
  corvaneConnectionsSnapshot: { snapshot: { connections: ConnectionEntry[] } };
  corvaneLogsFetch: { logs: LogEntry[] };
}

/** Waits until the check passes. The limit only ends a test that has failed: a busy machine takes its time. */
export function until(check: () => void): Promise<void> {
  return vi.waitFor(check, 30_000);
}

export async function startPhone(settings?: PhoneSettings): Promise<Phone> {
  const phone = new Phone(settings);
  await phone.start();
  onTestFinished(() => phone.stop());
  return phone;
}

/** Asks for a window as a page of that origin would, and gives the status of the answer: 101 when it opens. */
export async function knock(port: number, path: string, host: string, origin?: string): Promise<number> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { origin, headers: { host } });
  const opened = once(socket, 'open').then(() => 101);
  const refused = once(socket, 'unexpected-response').then(([, response]) => response.statusCode);
  const status = await Promise.race([opened, refused]);
  socket.on('error', () => {});
  socket.terminate();
  return status;
}

/** A server behind the proxy. */
export async function startServer(
  answer: Parameters<typeof createServer>[1],
): Promise<{ server: Server; url: string }> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { server, url: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

/** One window without a browser. */
export class TestWindow {
  readonly events: { method: string; params: object }[] = [];
  readonly #replies = new Map<number, (reply: Reply) => void>();
  #commands = 0;

  private constructor(readonly socket: WebSocket) {
    socket.on('message', data => {
      const message = JSON.parse(String(data));
      if (message.id === undefined) this.events.push(message);
      else this.#replies.get(message.id)?.(message);
    });
  }

  static async open(phone: Phone, page = 1): Promise<TestWindow> {
    const origin = `http://127.0.0.1:${phone.port}`;
    const window = new TestWindow(
      new WebSocket(`ws://127.0.0.1:${phone.port}/mirvash/page/${page}`, { origin }),
    );
    await once(window.socket, 'open');
    return window;
  }

  /** A window whose traffic view has been built. */
  static async watching(phone: Phone, page = 1): Promise<TestWindow> {
    const window = await TestWindow.open(phone, page);
    await window.send('Network.canClearBrowserCache');
    await window.send('Network.canClearBrowserCookies');
    return window;
  }

  send(method: string, params?: object): Promise<Reply> {
    const id = ++this.#commands;
    this.socket.send(JSON.stringify({ method, params, id }));
    return new Promise(resolve => this.#replies.set(id, resolve));
  }

  /** The result of a command; a refusal throws its message. */
  async ask<Result = object>(method: string, params?: object): Promise<Result> {
    const { result, error } = await this.send(method, params);
    if (error) throw new Error(error.message);
    return result as Result;
  }

  /** The parameters of the events of any domain that have come under this name, such as "Page.frameNavigated". */
  heard<Params = Record<string, unknown>>(name: EventName): Params[] {
    return this.events.filter(({ method }) => method === name).map(({ params }) => params as Params);
  }

  /** The same, once there are as many as that. */
  async hear<Params = Record<string, unknown>>(name: EventName, count = 1): Promise<Params[]> {
    await until(() => {
      if (this.heard(name).length < count)
        throw new Error(`No ${name} yet: ${JSON.stringify(this.events).slice(0, 500)}`);
    });
    return this.heard(name);
  }

  /** The parameters of all network events of this name. */
  all<Name extends keyof Events>(name: Name): Events[Name][] {
    return this.heard(`Network.${name}`);
  }

  wait<Name extends keyof Events>(name: Name, count = 1): Promise<Events[Name][]> {
    return this.hear(`Network.${name}`, count);
  }
}

/** A window of its own on the shop's page, which has not asked for the recording. */
export async function openShop(): Promise<TestWindow> {
  return TestWindow.open(await startPhone(), 2);
}

/** Asks the proxy for an address, as a client does that has it in its settings. */
export function askProxy(
  phone: Phone,
  url: string,
  { body, ...options }: RequestOptions & { body?: string | Buffer } = {},
) {
  const asked = request({ host: '127.0.0.1', port: phone.proxyPort, path: url, agent: false, ...options });
  asked.end(body);
  const answered = once(asked, 'response').then(async ([response]: IncomingMessage[]) => {
    const chunks: Buffer[] = [];
    for await (const chunk of response) chunks.push(chunk);
    return { status: response.statusCode, headers: response.headers, body: Buffer.concat(chunks) };
  });
  return { asked, answered };
}
