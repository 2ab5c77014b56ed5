import type { BodyRecord, EventName, Report } from '../messages.ts';
import type { Source } from '../traffic/source.ts';

export interface RecordedEvent {
  method: EventName;
  params: { requestId?: string; timestamp?: number };
}

/**
 * A recording holds one protocol message a line: events, and among them each body as the command that asks for
 * it together with its result. A window gets all its events as soon as it can take them.
 */
export class Recording implements Source {
  #content?: { events: RecordedEvent[]; bodies: Map<string, BodyRecord> };

  /** The lines are made when the first window asks for them. */
  constructor(private readonly lines: () => Iterable<string>) {}

  /** In the order of time. */
  get events(): readonly RecordedEvent[] {
    return this.#read().events;
  }

  /** Seconds since 1970. */
  get endTime(): number {
    return this.events.findLast(({ params }) => params.timestamp)?.params.timestamp ?? 0;
  }

  open(report: Report): void {
    for (const { method, params } of this.events) report(method, params);
  }

  close(): void {}

  body(requestId: string): BodyRecord | undefined {
    return this.#read().bodies.get(requestId);
  }

  #read() {
    if (this.#content) return this.#content;
    this.#content = { events: [], bodies: new Map() };
    for (const line of this.lines()) {
      const { method, params, result } = JSON.parse(line);
      if (method === 'Network.getResponseBody') this.#content.bodies.set(params.requestId, result);
      else this.#content.events.push({ method, params });
    }
    return this.#content;
  }
}
