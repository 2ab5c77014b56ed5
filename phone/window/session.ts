import type { WebSocket } from 'ws';
import type { Report } from '../messages.ts';
import type { Phone } from '../phone.ts';
import type { Source } from '../traffic/source.ts';
import type { Command, Reply } from './answers.ts';
import { Feed } from './feed.ts';

/** Gives a new window its source, which may be one that all windows share. */
export type OpenSource = (send: Report) => Source;

/** The traffic view asks these when it is built: it can take traffic once both have come. */
const signsOfTrafficView = ['Network.canClearBrowserCache', 'Network.canClearBrowserCookies'];

/** One window of the front-end, from its socket's opening to its end. */
export class Session {
  readonly source: Source;
  readonly connections = new Feed(() => this.#pushConnections());
  readonly logs = new Feed(() => this.#pushLogs());
  readonly #awaited = new Set(signsOfTrafficView);
  #logPosition = 0;

  constructor(
    private readonly phone: Phone,
    readonly socket: WebSocket,
    openSource: OpenSource,
  ) {
    this.source = openSource(this.send);
    socket.on('message', data => this.#receive(String(data)));
    socket.on('close', () => this.#closed());
    // What follows an error is the close.
    socket.on('error', () => {});
  }

  readonly send: Report = (method, params) => {
    this.sendText(JSON.stringify({ method, params }));
  };

  /** Answers and events keep their order, however late the phone lets them come. */
  sendText(text: string): void {
    const { latency } = this.phone;
    if (latency) setTimeout(() => this.#sendNow(text), latency);
    else this.#sendNow(text);
  }

  /** A socket that is closing takes nothing more, and says nothing. */
  #sendNow(text: string): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(text);
  }

  close(): void {
    this.socket.close();
  }

  async #receive(text: string): Promise<void> {
    const command = parseCommand(text);
    if (!command) return;
    const answer = this.phone.answer(this, command);
    // Replies leave in the order of their commands, unless one is made to wait.
    const reply: Reply = answer instanceof Promise ? await answer : answer;
    this.sendText(JSON.stringify({ id: command.id, ...reply }));
    if (this.#awaited.delete(command.method) && !this.#awaited.size) this.#open();
  }

  #open(): void {
    this.send('Network.corvaneConsoleMessages', {
      messages: [`The proxy listens on ${this.phone.proxyAddress}`],
    });
    this.source.open(this.send);
  }

  #closed(): void {
    this.connections.stop();
    this.logs.stop();
    this.source.close(this.send);
    this.phone.sessions.delete(this);
  }

  async #pushConnections(): Promise<void> {
    const snapshot = await this.phone.connections.snapshot();
    if (this.connections.isOn) this.send('Network.corvaneConnectionsSnapshot', { snapshot });
  }

  #pushLogs(): void {
    const { entries, next } = this.phone.journal.since(this.#logPosition);
    this.#logPosition = next;
    if (entries.length) this.send('Network.corvaneLogsFetch', { logs: entries });
  }
}

function parseCommand(text: string): Command | undefined {
  try {
    const { id, method, params } = JSON.parse(text);
    return typeof method === 'string' ? { id, method, params: params ?? {} } : undefined;
  } catch {
    return undefined;
  }
}
