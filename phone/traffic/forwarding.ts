import { type ClientRequest, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { now } from '../clock.ts';
import type { RequestRecord } from '../messages.ts';
import { mimeTypeOf, textOf } from './content-type.ts';
import type { ExchangeEvents } from './exchange-events.ts';
import { asWritten, endToEnd, headersRecord, headersText, headerValue, pairs } from './headers.ts';
import { PatientSocket } from './patient-socket.ts';
import type { ProxyServices } from './proxy.ts';
import { readAlong } from './response-body.ts';
import { Stopwatch } from './stopwatch.ts';

/** Longer request bodies pass, but are not shown. */
const longestPostData = 1024 * 1024;

/**
 * A request is reported once, with its body. One whose body takes longer than this, in milliseconds, is reported
 * without it, so that a slow upload shows while it lasts.
 */
const longestUpload = 3000;

/** Addresses and cookies may be long; Node's own limit is 16 KB. */
export const maxHeaderSize = 512 * 1024;

/** For other methods Node would announce a body of unknown length. */
const bodiless = new Set(['GET', 'HEAD', 'DELETE', 'OPTIONS', 'TRACE']);

/** Takes one request to its server and the answer back, and reports both. */
export class Forwarding {
  readonly #stopwatch = new Stopwatch();
  readonly #events: ExchangeEvents;
  readonly #upstream: ClientRequest;
  #response: IncomingMessage | undefined;
  /** Of the request, as they are reported. */
  readonly #headers: string[];
  readonly #postData: Buffer[] = [];
  #postDataSize = 0;
  readonly #patience = setTimeout(() => this.#announce(), longestUpload);
  #announced = false;
  #over = false;

  constructor(
    private readonly services: ProxyServices,
    private readonly incoming: IncomingMessage,
    private readonly outgoing: ServerResponse,
    private readonly target: { host: string; port: number; path: string },
  ) {
    this.#events = services.traffic.beginExchange();
    const headers = headersToSend(incoming);
    this.#headers = headers.map(asWritten);
    this.#upstream = request({
      ...target,
      method: incoming.method,
      headers,
      // A connection of its own for each request keeps its times and its number simple.
      createConnection: () => new PatientSocket().connect({ host: target.host, port: target.port }),
      maxHeaderSize,
    });
    this.#upstream.on('socket', socket => {
      this.#stopwatch.connecting(socket);
      services.connected(socket);
    });
    this.#upstream.on('finish', () => this.#stopwatch.sent());
    this.#upstream.on('response', response => this.#respond(response));
    this.#upstream.on('upgrade', () => this.#fail(new Error('The server changed the protocol unasked')));
    this.#upstream.on('error', error => {
      // Some servers say more than they have announced, above all after a 204: the answer is still whole.
      if (!this.#response?.complete) this.#fail(error);
    });
    outgoing.on('close', () => this.#clientLeft());
    incoming.on('data', (chunk: Buffer) => this.#collect(chunk));
    incoming.on('end', () => this.#announce());
    incoming.pipe(this.#upstream);
  }

  #collect(chunk: Buffer): void {
    this.#postDataSize += chunk.length;
    if (this.#postDataSize <= longestPostData) this.#postData.push(chunk);
  }

  #announce(): void {
    if (this.#announced) return;
    this.#announced = true;
    clearTimeout(this.#patience);
    const record: RequestRecord = {
      url: this.incoming.url!,
      method: this.incoming.method!,
      headers: headersRecord(this.#headers),
    };
    const isWhole = this.incoming.complete && this.#postDataSize <= longestPostData;
    if (isWhole && this.#postDataSize > 0)
      record.postData = textOf(Buffer.concat(this.#postData), this.incoming.headers['content-type']);
    this.#events.requestWillBeSent(this.#stopwatch.timing.requestTime, record);
  }

  async #respond(response: IncomingMessage): Promise<void> {
    this.#response = response;
    this.#stopwatch.headersReceived();
    this.#announce();
    const { statusCode: status = 0, statusMessage: statusText = '', rawHeaders } = response;
    const contentType = headerValue(rawHeaders, 'content-type');
    const statusLine = `HTTP/${response.httpVersion} ${status} ${statusText}`;
    const headersSize = headersText(statusLine, rawHeaders).length;
    const headers = rawHeaders.map(asWritten);
    this.#events.responseReceived(now(), {
      url: this.incoming.url!,
      status,
      statusText: asWritten(statusText),
      headers: headersRecord(headers),
      headersText: headersText(asWritten(statusLine), headers),
      mimeType: mimeTypeOf(contentType),
      requestHeaders: headersRecord(this.#headers),
      requestHeadersText: headersText(`${this.incoming.method} ${this.target.path} HTTP/1.1`, this.#headers),
      connectionId: Number(this.#events.requestId),
      fromDiskCache: false,
      timing: this.#stopwatch.timing,
    });

    const { bodies } = this.services.traffic;
    try {
      this.outgoing.sendDate = false;
      this.outgoing.writeHead(status, statusText, endToEnd(rawHeaders));
      response.pipe(this.outgoing);
      const body = await readAlong(response, headersSize, bodies.capacity, (decoded, encoded) => {
        if (!this.#over) this.#events.dataReceived(now(), decoded, encoded);
      });
      if (this.#over) return;
      this.#over = true;
      this.#letGo();
      if (body) bodies.put(this.#events.requestId, body, contentType);
      this.#events.loadingFinished(now());
      this.services.journal.write('I', 'Proxy', `${this.incoming.method} ${this.incoming.url} ${status}`);
    } catch (error) {
      // Also for a status or a header that Node does not pass on.
      this.#fail(error as Error);
    }
  }

  #fail(error: Error): void {
    if (this.#end(error.message, false)) return;
    if (this.outgoing.headersSent) this.outgoing.destroy();
    else {
      this.outgoing.writeHead(502, { 'content-type': 'text/plain; charset=utf-8' });
      this.outgoing.end(`The proxy could not load this address: ${error.message}\n`);
    }
  }

  #clientLeft(): void {
    if (!this.outgoing.writableFinished) this.#end('The client closed the connection', true);
  }

  /** Reports a failure, unless the exchange has ended already: then it says so. */
  #end(errorText: string, canceled: boolean): boolean {
    if (this.#over) return true;
    this.#over = true;
    this.#letGo();
    this.#announce();
    this.#events.loadingFailed(now(), errorText, canceled);
    this.services.journal.write(
      'W',
      'Proxy',
      `${this.incoming.method} ${this.incoming.url} failed: ${errorText}`,
    );
    return false;
  }

  /** Ends the connection to the server. What the client still sends goes nowhere, so that it comes to its end. */
  #letGo(): void {
    this.incoming.unpipe(this.#upstream).resume();
    this.#upstream.destroy();
  }
}

function headersToSend(incoming: IncomingMessage): string[] {
  // The address goes before what the client says in "Host", which old ones leave out (RFC 9112, 3.2.2).
  const headers = ['Host', new URL(incoming.url!).host];
  for (const [name, value] of pairs(endToEnd(incoming.rawHeaders)))
    if (name.toLowerCase() !== 'host') headers.push(name, value);
  // Said here rather than by Node, so that the report has them too.
  if (incoming.headers['transfer-encoding']) headers.push('Transfer-Encoding', 'chunked');
  else if (!incoming.headers['content-length'] && !bodiless.has(incoming.method!))
    headers.push('Content-Length', '0');
  headers.push('Connection', 'close');
  return headers;
}
