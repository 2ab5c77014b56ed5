import { DebuggerModel } from '../debugger/debugger-model.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { isRecord } from '../protocol/foreign.ts';
import { ConsoleMessage } from '../runtime/console/console-message.ts';
import { ConsoleModel } from '../runtime/console/console-model.ts';
import { NetworkLog } from './network-log.ts';
import { NetworkManager } from './network-manager.ts';
import { ResourceTreeModel } from './page/resource-tree-model.ts';

interface Command {
  id: number;
  method: string;
  params?: Record<string, unknown>;
}

/** Stands in for the backend in tests: keeps what is sent to it, reports and answers when it is told to. */
export class TestBackend {
  /** Commands that wait for an answer. */
  readonly commands: Command[] = [];

  constructor() {
    ScrutorFrontendHost.sendMessageToBackend = message => this.commands.push(JSON.parse(message));
  }

  sent(method: string): Command[] {
    return this.commands.filter(command => command.method === method);
  }

  report(method: string, params: object = {}): void {
    ScrutorBackend.dispatch(JSON.stringify({ method, params }));
  }

  /** Answers the oldest command of that name; a text is an error. */
  answer(method: string, result: object | string = {}): void {
    if (typeof result === 'string') this.refuse(method, result);
    else this._reply(method, { result });
  }

  /** `data` is what an error says beyond its text. */
  refuse(method: string, message: string, data?: unknown): void {
    this._reply(method, { error: { code: -32000, message, data } });
  }

  /** All commands of that name, also those that an answer brings about. */
  answerAll(method: string, result: object | string = {}): void {
    while (this.sent(method).length) this.answer(method, result);
  }

  private _reply(method: string, reply: object): void {
    const index = this.commands.findIndex(command => command.method === method);
    const [{ id }] = this.commands.splice(index, 1);
    ScrutorBackend.dispatch(JSON.stringify({ id, ...reply }));
  }
}

/** A console entry that is nothing but its text. */
class PlainMessage extends ConsoleMessage {
  readonly message = '';
  requestId?: string;

  clone(): ConsoleMessage {
    const { source, level, url, line, column, repeatCount } = this;
    return Object.assign(new PlainMessage(source, level, url, line, column, repeatCount), {
      message: this.message,
    });
  }

  isEqual(other: ConsoleMessage | undefined): boolean {
    return other?.message === this.message && other.level === this.level && other.line === this.line;
  }
}

/** A fresh backend with the models of console and traffic, made in the order of start-up. */
export function startModels(): TestBackend {
  const backend = new TestBackend();
  ConsoleMessage.create = (...[source, level, text, type, url, line, column, count, , , requestId]) =>
    Object.assign(new PlainMessage(source, level, url, line, column, count), {
      message: text,
      type,
      requestId,
    });
  Velsor.inspectedPageURL = undefined;
  Velsor.inspectedPageDomain = undefined;
  Velsor.console = new ConsoleModel();
  Velsor.networkManager = new NetworkManager();
  Velsor.resourceTreeModel = new ResourceTreeModel(Velsor.networkManager);
  Velsor.debuggerModel = new DebuggerModel();
  // What the debugger's model sends when it is made concerns its own tests alone.
  backend.commands.splice(-2);
  Velsor.networkLog = new NetworkLog();
  return backend;
}

/** Throws wherever it is made a text or a number without care. */
export const hostile = { toString: 0 };

/** The JSON value once for each of its members and each thing that a backend might send in that member's place. */
export function* mutationsOf(sound: unknown): Generator<unknown> {
  yield* [undefined, null, 1, 'a b', {}, [], [null], [0], hostile];
  if (!isRecord(sound)) return;
  for (const [name, member] of Object.entries(sound)) {
    for (const mutated of mutationsOf(member)) {
      yield Object.assign(Array.isArray(sound) ? [] : {}, sound, { [name]: mutated });
    }
  }
}
