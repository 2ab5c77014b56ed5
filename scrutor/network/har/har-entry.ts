import type {
  Content,
  Cookie as CookieRecord,
  Entry,
  PostData,
  Request,
  Response,
  Timings,
} from 'har-format';
import { constrain } from '../../foundation/text/numbers.ts';
import { removeURLFragment } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Cookie } from '../cookies/cookie.ts';
import type { NameValue } from '../request/name-value.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import type { ResourceTiming } from '../request/request-payloads.ts';

const earliestTime = Date.parse('0000-01-01T00:00:00Z');
const latestTime = Date.parse('9999-12-31T23:59:59Z');

/** One exchange in an HTTP archive (HAR 1.2), without its body. What the format requires is always there. */
export class HAREntry {
  constructor(private readonly _request: NetworkRequest) {}

  /** Milliseconds; -1 stays the mark of a time that is not known. */
  static _toMilliseconds(seconds: number): number {
    return seconds === -1 ? -1 : seconds * 1000;
  }

  build(): Entry {
    const request = this._request;
    // Asked once: until the exchange has ended, it grows.
    const { duration } = request;
    const timings = request.timing
      ? this._buildTimings(request.timing, duration)
      : this._estimateTimings(duration);
    const pageLoad = Velsor.networkLog.pageLoadForRequest(request);
    return {
      startedDateTime: harDate(request.startTime * 1000),
      time: request.timing ? HAREntry._toMilliseconds(duration) : timings.wait + timings.receive,
      request: this._buildRequest(),
      response: this._buildResponse(),
      cache: {},
      timings,
      ...(request.connectionId && { connection: String(request.connectionId) }),
      ...(pageLoad && { pageref: `page_${pageLoad.id}` }),
      ...(!request.finished && { comment: notEnded() }),
    };
  }

  /** In bytes; -1 for a body that was not reported when nobody announced its length, or it may have gone in part. */
  get requestBodySize(): number {
    const { requestFormData = '', missingBodySize, failed } = this._request;
    if (missingBodySize) return failed && !requestFormData ? -1 : missingBodySize;
    return new TextEncoder().encode(requestFormData).length;
  }

  /** Bytes on the line; -1 when the backend's count leaves the headers out, so that the rest is not known. */
  get responseBodySize(): number {
    const { cached, statusCode, transferSize, responseHeadersSize } = this._request;
    if (cached || statusCode === 304) return 0;
    return Math.max(transferSize - responseHeadersSize, -1);
  }

  /** The bytes that compression saved. */
  get responseCompression(): number | undefined {
    const { cached, statusCode, resourceSize } = this._request;
    if (cached || statusCode === 304 || statusCode === 206 || this.responseBodySize < 0) return undefined;
    return resourceSize - this.responseBodySize;
  }

  private _buildRequest(): Request {
    const request = this._request;
    const postData = this._buildPostData();
    return {
      method: request.requestMethod ?? '',
      url: removeURLFragment(request.url),
      httpVersion: request.requestHttpVersion ?? '',
      headers: copy(request.requestHeaders),
      queryString: copy(request.queryParameters),
      cookies: this._buildCookies(request.requestCookies),
      headersSize: request.requestHeadersText?.length || -1,
      bodySize: this.requestBodySize,
      ...(postData && { postData }),
    };
  }

  private _buildPostData(): PostData | undefined {
    const { requestFormData: text, formParameters } = this._request;
    if (!text) return undefined;
    const mimeType = this._request.requestContentType() ?? '';
    // The format's types would have either the text or the parameters; readers take both.
    return { mimeType, text, ...(formParameters && { params: copy(formParameters) }) } as PostData;
  }

  private _buildResponse(): Response {
    const request = this._request;
    return {
      status: request.statusCode ?? 0,
      statusText: request.statusText ?? '',
      httpVersion: request.responseHttpVersion ?? '',
      headers: copy(request.responseHeaders),
      cookies: this._buildCookies(request.responseCookies),
      content: this._buildContent(),
      redirectURL: request.responseHeaderValue('Location') ?? '',
      headersSize: request.responseHeadersSize,
      bodySize: this.responseBodySize,
      ...(request.failure !== undefined && { comment: request.failure }),
    };
  }

  private _buildContent(): Content {
    const compression = this.responseCompression;
    return {
      size: this._request.resourceSize,
      mimeType: this._request.mimeType ?? '',
      ...(compression !== undefined && { compression }),
    };
  }

  /** From the events' times: until the response, and since then. */
  private _estimateTimings(seconds: number): Timings {
    const duration = Math.max(HAREntry._toMilliseconds(seconds), 0);
    const latency = HAREntry._toMilliseconds(this._request.latency);
    // Unknown, or useless, since the phone's clock was set back meanwhile.
    const wait = latency < 0 ? duration : latency;
    const receive = Math.max(duration - wait, 0);
    return { blocked: -1, dns: -1, connect: -1, send: 0, wait, receive, ssl: -1 };
  }

  private _buildTimings(timing: ResourceTiming, duration: number): Timings {
    const { dnsStart, connectStart, sslStart, sslEnd, sendStart, sendEnd, receiveHeadersEnd } = timing;
    const blocked = firstKnown(dnsStart, connectStart, sendStart);
    const dnsEnd = dnsStart >= 0 ? firstKnown(connectStart, sendStart) : undefined;
    return {
      ...(blocked !== undefined && { blocked }),
      dns: dnsEnd === undefined ? -1 : dnsEnd - dnsStart,
      // Securing the connection is part of making it.
      connect: connectStart >= 0 ? sendStart - connectStart : -1,
      send: sendEnd - sendStart,
      wait: receiveHeadersEnd - sendEnd,
      // Seconds since 1970 are rounded: where nothing follows the headers, the rest may come out below 0.
      receive: duration === -1 ? -1 : Math.max(HAREntry._toMilliseconds(duration) - receiveHeadersEnd, 0),
      ssl: sslStart >= 0 && sslEnd >= 0 ? sslEnd - sslStart : -1,
    };
  }

  private _buildCookies(cookies: Cookie[] | undefined): CookieRecord[] {
    return (cookies ?? []).map(cookie => this._buildCookie(cookie));
  }

  /** A cookie that goes with the session expires at null, which the format allows and its types do not. */
  private _buildCookie(cookie: Cookie): CookieRecord {
    const expires = cookie.expiresDate(new Date(HAREntry._toMilliseconds(this._request.startTime)));
    const path = cookie.path();
    const domain = cookie.domain();
    return {
      name: cookie.name(),
      value: cookie.value(),
      ...(path !== undefined && { path }),
      ...(domain !== undefined && { domain }),
      expires: (expires && !Number.isNaN(expires.getTime()) ? harDate(expires.getTime()) : null) as string,
      httpOnly: cookie.httpOnly(),
      secure: cookie.secure(),
    };
  }
}

export function notEnded(): string {
  return UIString('The exchange had not ended yet.');
}

/** `time` in ms since the epoch. One date whose year has not four digits makes readers refuse the archive. */
export function harDate(time: number): string {
  return new Date(constrain(time, earliestTime, latestTime)).toISOString();
}

/** Callers may add to an archive; the request's own records are shared. */
function copy(list: readonly NameValue[] | undefined): NameValue[] {
  return (list ?? []).map(({ name, value }) => ({ name, value }));
}

function firstKnown(...times: number[]): number | undefined {
  const time = times.find(time => time >= 0);
  console.assert(time !== undefined, 'Incomplete request timing information.');
  return time;
}
