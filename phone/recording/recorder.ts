import { STATUS_CODES } from 'node:http';
import { brotliCompressSync, deflateSync, gzipSync } from 'node:zlib';
import type { ResourceTiming } from '../../scrutor/network/request/request-payloads.ts';
import type { EventName, RequestRecord, ResponseRecord } from '../messages.ts';
import { bodyRecord, mimeTypeOf, type ResourceTypeName } from '../traffic/content-type.ts';
import { ExchangeEvents, type Origin } from '../traffic/exchange-events.ts';
import { headersRecord, headersText } from '../traffic/headers.ts';
import { Random } from './random.ts';

export interface RecordedExchange extends Origin {
  url: string;
  method?: string;
  /** Names and values in turn, besides those that every client sends. */
  requestHeaders?: string[];
  postData?: string;
  status?: number;
  statusText?: string;
  headers?: string[];
  contentType?: string;
  body?: string | Buffer;
  encoding?: 'gzip' | 'br' | 'deflate';
  /** What the client loaded it as, where that differs from what its MIME type says. */
  type?: ResourceTypeName;
  /** Earlier addresses of this request: the first is asked for first. */
  redirects?: { url: string; status: number; location: string }[];
  /** Milliseconds until the answer begins. */
  wait?: number;
  /** How it ends, if not in the ordinary way. */
  end?: 'cached' | 'no answer' | 'open' | { failed: string; afterAnswer?: boolean } | 'canceled';
}

/** Bytes that arrive in one go. */
const pieceSize = 32 * 1024;

const pack = { gzip: gzipSync, deflate: deflateSync, br: brotliCompressSync };

/** Writes down exchanges as the proxy would have reported them. */
export class Recorder {
  readonly random: Random;
  /** Seconds since 1970: when the next exchange begins. */
  time: number;
  client: string[] = [];
  readonly #messages: { time: number; text: string }[] = [];
  readonly #connections = new Map<string, number>();
  #requests = 0;
  /** Where the exchange that is being written has got to; it may run on while the next one begins. */
  #clock = 0;

  /** Recorders that write for the same window keep their requests apart by a prefix. */
  constructor(
    seed: number,
    begin: Date,
    private readonly requestIdPrefix = '',
  ) {
    this.random = new Random(seed);
    this.time = begin.getTime() / 1000;
  }

  /** What has been written since the last call, one message a line, in the order of time. */
  takeLines(): string[] {
    const messages = this.#messages.splice(0);
    return messages.sort((a, b) => a.time - b.time).map(({ text }) => text);
  }

  pause(milliseconds: number): void {
    this.time += milliseconds / 1000;
  }

  /** Notes one event at a time of its own; the order of equal times stays. */
  note(time: number, method: EventName | 'Network.getResponseBody', params: object, result?: object): void {
    this.#messages.push({ time, text: JSON.stringify({ method, params, result }) });
  }

  nextRequestId(): string {
    return `${this.requestIdPrefix}${++this.#requests}`;
  }

  /** Gives the time of the last thing that happens to it. */
  exchange(exchange: RecordedExchange): number {
    this.#clock = this.time;
    const events = new ExchangeEvents(
      this.nextRequestId(),
      (method, params) => this.note(this.#clock, method, params),
      exchange,
    );
    let redirect: ResponseRecord | undefined;
    for (const [hop, { url, status, location }] of (exchange.redirects ?? []).entries()) {
      const request = this.#request(exchange, url);
      events.requestWillBeSent(this.#clock, request, redirect);
      const body = `<a href="${location}">Moved</a>\n`;
      const headers = [
        'Location',
        location,
        'Content-Type',
        'text/html',
        'Content-Length',
        String(body.length),
      ];
      redirect = this.#response(request, this.random.between(20, 60), {
        status,
        headers,
        contentType: 'text/html',
      });
      this.#clock += redirect.timing!.receiveHeadersEnd / 1000;
      // The front-end gives an earlier hop this id once the next one begins.
      this.#keepBody(`redirected:${events.requestId}.${hop}`, Buffer.from(body), 'text/html');
    }
    const request = this.#request(exchange, exchange.url);
    events.requestWillBeSent(this.#clock, request, redirect);

    const { end, wait = 30 } = exchange;
    if (end === 'no answer') return this.#clock;
    if (typeof end === 'object' && !end.afterAnswer) {
      this.#clock += wait / 1000;
      events.loadingFailed(this.#clock, end.failed, false);
    } else {
      this.#answer(events, request, exchange);
    }
    return this.#clock;
  }

  #answer(events: ExchangeEvents, request: RequestRecord, exchange: RecordedExchange): void {
    const { end, contentType, encoding } = exchange;
    const body = Buffer.from(exchange.body ?? '');
    const encoded = encoding ? pack[encoding](body) : body;
    const headers = [...(exchange.headers ?? [])];
    if (contentType) headers.push('Content-Type', contentType);
    if (encoding) headers.push('Content-Encoding', encoding);
    if (end !== 'open') headers.push('Content-Length', String(encoded.length));
    const wait = exchange.wait ?? this.random.between(25, 180);
    const response = this.#response(request, wait, { ...exchange, headers });
    if (end === 'cached') {
      events.servedFromCache();
      response.fromDiskCache = true;
      response.timing = undefined;
    }
    this.#clock += (response.timing?.receiveHeadersEnd ?? 1) / 1000;
    events.responseReceived(this.#clock, response, exchange.type);

    const pieces = Math.ceil(encoded.length / pieceSize) || 1;
    const isCut = end === 'canceled' || typeof end === 'object';
    for (let piece = 0; piece < (isCut ? pieces / 2 : pieces); piece++) {
      this.#clock += this.random.between(1, 9) / 1000;
      const share = (length: number) =>
        Math.floor((length * (piece + 1)) / pieces) - Math.floor((length * piece) / pieces);
      // The headers are part of what was transferred.
      const onWire = share(encoded.length) + (piece ? 0 : response.headersText.length);
      events.dataReceived(this.#clock, share(body.length), end === 'cached' ? 0 : onWire);
    }
    if (isCut) {
      events.loadingFailed(this.#clock, typeof end === 'object' ? end.failed : '', end === 'canceled');
    } else if (end !== 'open') {
      this.#keepBody(events.requestId, body, contentType);
      events.loadingFinished(this.#clock);
    }
  }

  #keepBody(requestId: string, body: Buffer, contentType?: string): void {
    this.note(this.#clock, 'Network.getResponseBody', { requestId }, bodyRecord(body, contentType));
  }

  #request({ method = 'GET', requestHeaders = [], postData }: RecordedExchange, url: string): RequestRecord {
    const headers = ['Host', hostOf(url), ...this.client, ...requestHeaders];
    if (postData !== undefined) headers.push('Content-Length', String(Buffer.byteLength(postData)));
    return { url, method, headers: headersRecord(headers), postData };
  }

  #response(
    request: RequestRecord,
    wait: number,
    {
      status = 200,
      statusText = STATUS_CODES[status] ?? '',
      headers = [],
      contentType,
    }: Partial<RecordedExchange>,
  ): ResponseRecord {
    const { connectionId, timing } = this.#connect(request.url, wait);
    const raw = ['Date', new Date(this.#clock * 1000).toUTCString(), ...headers];
    const path = request.url.replace(/^\w+:\/\/[^/]*/, '') || '/';
    const sent = Object.entries(request.headers).flat();
    return {
      url: request.url,
      status,
      statusText,
      headers: headersRecord(raw),
      headersText: headersText(`HTTP/1.1 ${status} ${statusText}`, raw),
      mimeType: mimeTypeOf(contentType),
      requestHeaders: request.headers,
      requestHeadersText: headersText(`${request.method} ${path} HTTP/1.1`, sent),
      connectionId,
      fromDiskCache: false,
      timing,
    };
  }

  /** A client keeps up to six connections to a host; only the first request on each has to connect. */
  #connect(url: string, wait: number): { connectionId: number; timing: ResourceTiming } {
    const { random } = this;
    const name = `${hostOf(url)} ${random.between(1, 6)}`;
    const isNew = !this.#connections.has(name);
    if (isNew) this.#connections.set(name, this.#connections.size + 1);
    let clock = random.next();
    const phase = (happens: boolean, least: number, most: number) => {
      if (!happens) return [-1, -1];
      const start = clock;
      clock += least + random.next() * (most - least);
      return [start, clock];
    };
    const [dnsStart, dnsEnd] = phase(isNew, 2, 24);
    const [connectStart, plainEnd] = phase(isNew, 8, 35);
    const [sslStart, sslEnd] = phase(isNew && url.startsWith('https:'), 12, 50);
    const [sendStart, sendEnd] = phase(true, 0.1, 0.8);
    const timing = {
      requestTime: this.#clock,
      proxyStart: -1,
      proxyEnd: -1,
      dnsStart,
      dnsEnd,
      connectStart,
      connectEnd: Math.max(plainEnd, sslEnd),
      sslStart,
      sslEnd,
      sendStart,
      sendEnd,
      receiveHeadersEnd: clock + wait,
    };
    return { connectionId: this.#connections.get(name)!, timing };
  }
}

function hostOf(url: string): string {
  return /^\w+:\/\/([^/?#]*)/.exec(url)?.[1] ?? '';
}
