import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { WebSocketServer } from 'ws';
import { Journal } from './journal.ts';
import { listen } from './listen.ts';
import { Connections } from './machine/connections.ts';
import { ShopPage } from './page/shop-page.ts';
import { createPageServer } from './pages.ts';
import { Recording } from './recording/recording.ts';
import { recordShop } from './recording/shop.ts';
import { LiveTraffic } from './traffic/live-traffic.ts';
import { createProxy } from './traffic/proxy.ts';
import { answer, type Command, type Reply } from './window/answers.ts';
import { type OpenSource, Session } from './window/session.ts';

export interface PhoneSettings {
  /** Port of the pages; the next free one is taken. */
  port?: number;
  proxyPort?: number;
  /** How much later each message of the phone reaches a window, in ms. */
  latency?: number;
  /** Host names under which the pages are asked for, besides this machine's own. */
  hostNames?: string[];
}

const builtPages = fileURLToPath(new URL('../dist', import.meta.url));

const shopRecording = new Recording(recordShop);

/** Stands in for the proxy app: serves the pages, answers their windows, and reports the traffic. */
export class Phone {
  readonly journal = new Journal();
  readonly connections = new Connections();
  readonly sessions = new Set<Session>();
  readonly traffic = new LiveTraffic();
  readonly #hostNames: Set<string>;
  readonly #pages: Server;
  readonly #proxy: Server;
  readonly #sockets = new WebSocketServer({ noServer: true });
  /** By the number in the window's address. */
  readonly #sources = new Map<string, OpenSource>([
    ['1', () => this.traffic],
    ['2', send => new ShopPage(send, shopRecording)],
    ['3', send => new ShopPage(send, shopRecording, { isOnDevice: true })],
  ]);
  /** The ports in use, once the phone has started. */
  port = 0;
  proxyPort = 0;

  constructor(private readonly settings: PhoneSettings = {}) {
    this.#hostNames = new Set(['127.0.0.1', 'localhost', ...(settings.hostNames ?? [])]);
    this.#pages = createPageServer(builtPages, host => this.#isOurs(host));
    this.#pages.on('upgrade', (request, socket, head) => this.openWindow(request, socket, head));
    this.#proxy = createProxy({
      traffic: this.traffic,
      journal: this.journal,
      connected: socket => this.connections.add(socket),
    });
    for (const server of [this.#pages, this.#proxy]) {
      server.on('connection', socket => {
        this.connections.add(socket);
        // A client may leave at any time; after CONNECT and Upgrade the server no longer minds that itself.
        socket.on('error', () => {});
      });
    }
  }

  async start(): Promise<void> {
    this.port = await listen(this.#pages, this.settings.port ?? 0);
    this.proxyPort = await listen(this.#proxy, this.settings.proxyPort ?? 0);
    this.journal.write('I', 'Phone', `Pages on port ${this.port}, proxy on port ${this.proxyPort}`);
  }

  async stop(): Promise<void> {
    const closed = [this.#pages, this.#proxy].map(server => new Promise(resolve => server.close(resolve)));
    // Windows and tunnels would keep them open.
    this.connections.end();
    await Promise.all(closed);
  }

  get latency(): number {
    return this.settings.latency ?? 0;
  }

  get address(): string {
    return `http://127.0.0.1:${this.port}/`;
  }

  get proxyAddress(): string {
    return `http://127.0.0.1:${this.proxyPort}`;
  }

  /** The reply to a command, now or later. */
  answer(session: Session, command: Command): Reply | Promise<Reply> {
    return session.source.answer?.(command) ?? answer(session, command);
  }

  /**
   * A page of any other site may open a socket to this machine, and its name may even lead here: only a page
   * that came from us, under a name of ours, sees the traffic.
   */
  openWindow(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const { host, origin } = request.headers;
    const page = /^\/mirvash\/page\/([^/?]+)$/.exec(request.url!)?.[1];
    const source = page && this.#sources.get(page);
    const isOurPage = this.#isOurs(host) && origin === `http://${host}`;
    if (!isOurPage || !source) {
      const status = isOurPage ? '404 Not Found' : '403 Forbidden';
      socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, opened => {
      this.sessions.add(new Session(this, opened, source));
      this.journal.write('I', 'Phone', `A window shows page ${page}`);
    });
  }

  #isOurs(host = ''): boolean {
    return this.#hostNames.has(host.replace(/:\d+$/, ''));
  }
}
