import { Phone } from '../phone/phone.ts';
import { type RecordedExchange, Recorder } from '../phone/recording/recorder.ts';
import type { Command, Reply } from '../phone/window/answers.ts';
import type { Session } from '../phone/window/session.ts';

type Script = (command: Command) => Reply | Promise<Reply>;

/** The script of a backend that never answers. */
export const never = () => new Promise<Reply>(() => {});

/** The phone, with a test at its controls. It takes free ports, and answers as ever where no script says otherwise. */
export class ScriptedPhone extends Phone {
  /** Every command of every window, in order. */
  readonly received: Command[] = [];
  readonly #scripts = new Map<string, Script>();
  readonly #recorder = new Recorder(1, new Date());
  /** Of the exchanges that were shown, by request. */
  readonly #bodies = new Map<unknown, object>();
  readonly #waiting = new Set<() => void>();

  override answer(session: Session, command: Command): Reply | Promise<Reply> {
    this.received.push(command);
    for (const check of this.#waiting) check();
    const script = this.#scripts.get(command.method);
    if (script) return script(command);
    const body = command.method === 'Network.getResponseBody' && this.#bodies.get(command.params.requestId);
    return body ? { result: body } : super.answer(session, command);
  }

  /** From now on the command is answered like this; a promise makes its reply late. */
  reply(method: string, reply: Reply | Script): void {
    this.#scripts.set(method, typeof reply === 'function' ? reply : () => reply);
  }

  refuse(method: string, message: string, code = -32000): void {
    this.reply(method, { error: { code, message } });
  }

  /** From now on the command gets no reply at all. */
  ignore(method: string): void {
    this.reply(method, never);
  }

  /** The first command of this name, as soon as it has come. */
  command(method: string): Promise<Command> {
    return new Promise(resolve => {
      const check = () => {
        const found = this.received.find(command => command.method === method);
        if (!found) return;
        this.#waiting.delete(check);
        resolve(found);
      };
      this.#waiting.add(check);
      check();
    });
  }

  /** Sends an event to every window; one that is malformed goes as text. */
  push(event: { method: string; params?: object } | string): void {
    const text = typeof event === 'string' ? event : JSON.stringify(event);
    for (const session of this.sessions) session.sendText(text);
  }

  /** Shows exchanges as if they had just passed, once a window is there to see them. */
  async show(...exchanges: RecordedExchange[]): Promise<void> {
    await Promise.all(
      ['Network.canClearBrowserCache', 'Network.canClearBrowserCookies'].map(method => this.command(method)),
    );
    for (const exchange of exchanges) this.#recorder.exchange(exchange);
    for (const line of this.#recorder.takeLines()) {
      const { method, params, result } = JSON.parse(line);
      if (method !== 'Network.getResponseBody') this.push(line);
      else this.#bodies.set(params.requestId, result);
    }
  }

  /** Ends the windows' sockets as a phone does that goes away. */
  disconnect(): void {
    for (const session of this.sessions) session.close();
  }
}
