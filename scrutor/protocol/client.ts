import { safely } from '../foundation/safely.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { postTask } from '../host/post-task.ts';
import { isRecord, numberOf, textOf } from './foreign.ts';
import type { DomainName } from './registry.ts';
import { type CommandDescription, generateCommands, type Registration, type Schema } from './schema.ts';
import type { Dispatcher, ReplyCallback } from './signatures.ts';

/** An operation of an agent, before its types are known. */
export interface SendingOperation {
  (...values: unknown[]): void;
  invoke(parameters: object, callback?: ReplyCallback): void;
}

/** A domain's commands and enumerations by name. */
export type AgentRecord = Record<string, SendingOperation | Readonly<Record<string, string>>>;

/** A command on its way to the backend. */
export interface CommandMessage {
  method: string;
  params?: object;
  id: number;
}

interface ReplyMessage {
  id: number;
  result?: Record<string, never> | null;
  error?: { code?: number; message?: string; data?: unknown } | null;
}

interface EventMessage {
  method: string;
  params?: Record<string, unknown> | null;
}

interface WaitingCommand {
  command: CommandDescription;
  callback: ReplyCallback | undefined;
  /** Milliseconds; only while time statistics are written. */
  sentAt: number;
}

interface RegisteredEvent {
  domain: string;
  name: string;
  parameters: readonly string[];
}

type Operations = Record<string, ((...parameters: unknown[]) => void) | undefined>;

/** The error code of a refusal, as opposed to a failure: not worth a line in the log. */
const refusal = -32000;

/** What commands are answered with once nobody is left to answer them. */
const closedError = { message: 'websocket_closed' };

/**
 * The one object that talks to the backend. Commands go out through the agents, each reply finds its callback
 * by the command's id, and events reach the dispatcher of their domain. Everything is handled in the order of
 * arrival, each message completely before the next.
 */
export class ScrutorBackendClass {
  /** Write every message to the browser's log. */
  dumpScrutorProtocolMessages = false;
  /** Write to the browser's log how long replies and events take. */
  dumpScrutorTimeStats = false;

  private _lastCallbackId = 1;
  private _initialized = false;
  /** In ms as of `performance.now()`; nothing while the connection is open. */
  private _closedAt?: number;
  private readonly _agents = new Map<string, AgentRecord>();
  private readonly _events = new Map<string, RegisteredEvent>();
  private readonly _domainDispatchers = new Map<string, Operations>();
  /** Every command whose reply has not been handled yet, with or without a callback. */
  private readonly _callbacks = new Map<number, WaitingCommand>();
  private _scripts: (() => void)[] = [];
  private _closeListeners: (() => void)[] = [];

  /** The domain's commands and enumerations; they appear in it as they are registered. */
  agent(domain: string): AgentRecord {
    let agent = this._agents.get(domain);
    if (!agent) {
      agent = {};
      this._agents.set(domain, agent);
    }
    return agent;
  }

  register(registrations: Iterable<Registration>): void {
    for (const registration of registrations) {
      const { domain, name } = registration;
      if (registration.kind === 'enumeration') this.agent(domain)[name] = registration.members;
      else if (registration.kind === 'command')
        this.agent(domain)[name] = this._sendingOperation(registration);
      else this._events.set(`${domain}.${name}`, registration);
      this._initialized = true;
    }
  }

  /** A later dispatcher replaces an earlier one; what comes before the first is dropped. */
  registerDomainDispatcher<Domain extends DomainName>(domain: Domain, dispatcher: Dispatcher<Domain>): void {
    this._domainDispatchers.set(domain, dispatcher as Operations);
  }

  /** Reads a protocol description from the address, if nothing has been registered by then. */
  async loadFromJSONIfNeeded(url: string): Promise<void> {
    if (this._initialized) return;
    const response = await fetch(url);
    if (!response.ok) throw new Error(`${url}: ${response.status} ${response.statusText}`);
    this.register(generateCommands((await response.json()) as Schema));
  }

  nextCallbackId(): number {
    return this._lastCallbackId++;
  }

  /** Replaced in windows that reach the backend through another window. */
  sendMessageObjectToBackend(message: CommandMessage): void {
    ScrutorFrontendHost.sendMessageToBackend(JSON.stringify(message));
  }

  /** Handles one reply or event, as text or already read. */
  dispatch(message: string | object): void {
    if (this.dumpScrutorProtocolMessages) {
      console.log(`backend: ${typeof message === 'string' ? message : JSON.stringify(message)}`);
    }
    const record: Partial<ReplyMessage & EventMessage> | undefined = read(message);
    // Some backends write an id into events, too: null, or 0, which no command has.
    if (record && 'method' in record && !record.id) this._dispatchEvent(record as EventMessage);
    else if (record && 'id' in record) this._dispatchReply(record as ReplyMessage);
    else console.error('Protocol Error: the message is neither a reply nor an event');
  }

  /**
   * Calls the function as soon as no command waits for its reply, which may be at once. Functions run in the
   * order in which they were given.
   */
  runAfterPendingDispatches(script?: () => void): void {
    if (script) this._scripts.push(script);
    if (this._callbacks.size || !this._scripts.length) return;
    const scripts = this._scripts;
    this._scripts = [];
    for (const queued of scripts) queued.call(this);
  }

  reportProtocolError(message: { id: number; error?: unknown }): void {
    console.error(`Request with id = ${textOf(message.id)} failed. ${JSON.stringify(message.error)}`);
  }

  get isConnectionClosed(): boolean {
    return this._closedAt !== undefined;
  }

  /** Up to when the backend can have told something, in ms as of `performance.now()`. */
  get heardUntil(): number {
    return this._closedAt ?? performance.now();
  }

  /**
   * No reply will come any more: every command that waits for one fails with "websocket_closed", and so does
   * each later one, in a task of its own.
   */
  connectionClosed(): void {
    this._closedAt ??= performance.now();
    for (const id of [...this._callbacks.keys()]) safely(() => this._settle({ id, error: closedError }));
    for (const listener of this._closeListeners.splice(0)) safely(listener);
  }

  /** Calls back when the connection closes, or at once if it has. It is not opened again. */
  whenClosed(listener: () => void): void {
    if (this.isConnectionClosed) listener();
    else this._closeListeners.push(listener);
  }

  private _sendingOperation(command: CommandDescription): SendingOperation {
    const send = (...values: unknown[]) => this._sendPositional(command, values);
    return Object.assign(send, {
      invoke: (parameters: object, callback?: ReplyCallback) => this._send(command, parameters, callback),
    });
  }

  private _sendPositional(command: CommandDescription, values: unknown[]): void {
    const method = `${command.domain}.${command.name}`;
    const callback = typeof values.at(-1) === 'function' ? (values.pop() as ReplyCallback) : undefined;
    const params: Record<string, unknown> = {};
    let given = 0;
    for (const { name, type, optional } of command.parameters) {
      if (given >= values.length && !optional) {
        const signature = JSON.stringify(command.parameters);
        console.error(
          `Protocol Error: Invalid number of arguments for method '${method}' call. ` +
            `It must have the following arguments '${signature}'.`,
        );
        return;
      }
      const value = values[given++];
      if (optional && value === undefined) continue;
      if (typeof value !== type) {
        console.error(
          `Protocol Error: Invalid type of argument '${name}' for method '${method}' call. ` +
            `It must be '${type}' but it is '${typeof value}'.`,
        );
        return;
      }
      params[name] = value;
    }
    const surplus = values[given];
    if (values.length === given + 1 && !callback && surplus !== undefined) {
      console.error(
        `Protocol Error: Optional callback argument for method '${method}' call ` +
          `must be a function but its type is '${typeof surplus}'.`,
      );
      return;
    }
    this._send(command, Object.keys(params).length ? params : undefined, callback);
  }

  private _send(command: CommandDescription, params?: object, callback?: ReplyCallback): void {
    const id = this.nextCallbackId();
    this._callbacks.set(id, { command, callback, sentAt: this.dumpScrutorTimeStats ? performance.now() : 0 });
    if (this.isConnectionClosed) {
      postTask(() => this._settle({ id, error: closedError }));
      return;
    }
    const method = `${command.domain}.${command.name}`;
    const message: CommandMessage = params ? { method, params, id } : { method, id };
    if (this.dumpScrutorProtocolMessages) console.log(`frontend: ${JSON.stringify(message)}`);
    this.sendMessageObjectToBackend(message);
  }

  private _dispatchReply(reply: ReplyMessage): void {
    if (reply.error && reply.error.code !== refusal) this.reportProtocolError(reply);
    // Some backends read the id as a text, and send it back as one.
    this._settle({ ...reply, id: numberOf(reply.id, 0) });
  }

  /** Whatever the callback does, its command has been answered afterwards. */
  private _settle({ id, error, result }: ReplyMessage): void {
    const waiting = this._callbacks.get(id);
    if (!waiting) return;
    const { command, callback, sentAt } = waiting;
    const startedAt = sentAt && performance.now();
    try {
      if (callback) {
        const fields: unknown[] = command.errorData ? [error ? error.data : null] : [];
        if (result) for (const name of command.reply) fields.push(result[name]);
        // An error without a text must not pass for a success.
        callback(error ? textOf(error.message || error) : null, ...(fields as never[]));
      }
    } finally {
      this._callbacks.delete(id);
      if (sentAt) {
        const wait = startedAt - sentAt;
        const work = performance.now() - startedAt;
        console.log(`time-stats: ${command.domain}.${command.name} = ${wait} + ${work}`);
      }
      this.runAfterPendingDispatches();
    }
  }

  private _dispatchEvent({ method, params }: EventMessage): void {
    const event = this._events.get(method);
    const dispatcher = event && this._domainDispatchers.get(event.domain);
    const operation = dispatcher?.[event!.name];
    if (!operation) {
      this._reportUndeliverable(method);
      return;
    }
    const startedAt = this.dumpScrutorTimeStats ? performance.now() : 0;
    const values: unknown[] = [];
    if (params) for (const name of event!.parameters) values.push(params[name]);
    operation.apply(dispatcher, values);
    if (startedAt) console.log(`time-stats: ${method} = ${performance.now() - startedAt}`);
  }

  private _reportUndeliverable(method: string): void {
    const [domain, name] = textOf(method).split('.');
    const dispatcher = this._domainDispatchers.get(domain);
    if (!dispatcher) {
      console.error(`Protocol Error: the message is for non-existing domain '${domain}'`);
    } else if (!dispatcher[name]) {
      console.error(`Protocol Error: Attempted to dispatch an unimplemented method '${method}'`);
    } else {
      console.error(`Protocol Error: Attempted to dispatch an unspecified method '${method}'`);
    }
  }
}

function read(message: unknown): object | undefined {
  try {
    const value: unknown = typeof message === 'string' ? JSON.parse(message) : message;
    return isRecord(value) ? value : undefined;
  } catch (error) {
    console.error(`Protocol Error: ${error}`);
    return undefined;
  }
}

export const ScrutorBackend = new ScrutorBackendClass();
