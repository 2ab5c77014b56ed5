import type { Socket } from 'node:net';
import type { ResourceTiming } from '../../scrutor/network/request/request-payloads.ts';
import { now } from '../clock.ts';

/** Takes the times of one request's phases on a connection of its own. */
export class Stopwatch {
  readonly timing: ResourceTiming = {
    requestTime: now(),
    proxyStart: -1,
    proxyEnd: -1,
    dnsStart: -1,
    dnsEnd: -1,
    connectStart: -1,
    connectEnd: -1,
    sslStart: -1,
    sslEnd: -1,
    sendStart: -1,
    sendEnd: -1,
    receiveHeadersEnd: -1,
  };

  connecting(socket: Socket): void {
    const begun = this.#elapsed();
    this.timing.connectStart = begun;
    // Comes for host names only, and once for each of their addresses.
    socket.once('lookup', () => {
      this.timing.dnsStart = begun;
      this.timing.dnsEnd = this.timing.connectStart = this.#elapsed();
    });
    socket.once('connect', () => {
      this.timing.connectEnd = this.timing.sendStart = this.#elapsed();
    });
  }

  sent(): void {
    this.timing.sendEnd = this.#elapsed();
  }

  /** An answer may come before the request has been sent in full. */
  headersReceived(): void {
    this.timing.receiveHeadersEnd = this.#elapsed();
    if (this.timing.sendEnd < 0) this.timing.sendEnd = this.timing.receiveHeadersEnd;
  }

  #elapsed(): number {
    return (now() - this.timing.requestTime) * 1000;
  }
}
