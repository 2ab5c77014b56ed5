import type { BodyRecord, NetworkEvent, Report } from '../messages.ts';
import type { Source } from '../traffic/source.ts';

/**
 * A recording holds one protocol message a line: events, and among them each body as the command that asks for
 * it together with its result. A window gets all its events as soon as it can take them.
 */
export class Recording implements Source {
  #events: { method: NetworkEvent; params: object }[] | undefined;
  readonly #bodies = new Map<string, BodyRecord>();

  /** The lines are made when the first window asks for them. */
  constructor(private readonly lines: () => Iterable<string>) {}

  open(report: Report): void {
    for (const { method, params } of this.#read()) report(method, params);
  }

  close(): void {}

  body(requestId: string): BodyRecord | undefined {
    this.#read();
    return this.#bodies.get(requestId);
  }

  #read() {
    if (this.#events) return this.#events;
    this.#events = [];
    for (const line of this.lines()) {
      const { method, params, result } = JSON.parse(line);
      if (method === 'Network.getResponseBody') this.#bodies.set(params.requestId, result);
      else this.#events.push({ method, params });
    }
    return this.#events;
  }
}
