import type { BodyRecord, Report } from '../messages.ts';
import { BodyStore } from './body-store.ts';
import { bodyRecord } from './content-type.ts';
import { ExchangeEvents } from './exchange-events.ts';
import type { Source } from './source.ts';

/** What passes through the proxy, told to every window that watches. */
export class LiveTraffic implements Source {
  readonly bodies = new BodyStore();
  readonly #watchers = new Set<Report>();
  #exchanges = 0;

  open(report: Report): void {
    this.#watchers.add(report);
  }

  close(report: Report): void {
    this.#watchers.delete(report);
  }

  body(requestId: string): BodyRecord | undefined {
    const body = this.bodies.get(requestId);
    return body && bodyRecord(body.bytes, body.contentType);
  }

  /** Those who watch now hear the exchange to its end; a window that opens in between never hears half of one. */
  beginExchange(): ExchangeEvents {
    const watchers = [...this.#watchers];
    return new ExchangeEvents(String(++this.#exchanges), (method, params) => {
      for (const report of watchers) report(method, params);
    });
  }
}
