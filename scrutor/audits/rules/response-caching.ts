import { parseHTTPDate } from '../../foundation/text/http-date.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';

/** 304 is among them because what was asked for is cacheable. */
const CacheableResponseCodes: ReadonlySet<number | undefined> = new Set([200, 203, 206, 300, 301, 304, 410]);

/** Whether a cache could keep the answer at all. What an address holds in itself, as "data:" does, never needs one. */
export function isCacheableResource({ scheme, requestMethod, statusCode }: NetworkRequest): boolean {
  const isFetched = scheme === 'http' || scheme === 'https';
  const isRead = requestMethod === 'GET' || requestMethod === 'HEAD';
  return isFetched && isRead && CacheableResponseCodes.has(statusCode);
}

/** What the headers of a response say to caches. They are read once, for all the checks of a rule. */
export class ResponseCaching {
  readonly url: string;
  readonly hasQuery: boolean;
  readonly setsCookie: boolean;
  readonly hasExplicitExpiration: boolean;
  private readonly _cacheControl: string;
  /** In ms; it may be negative. */
  private readonly _freshnessLifetime: number | undefined;

  constructor(private readonly _request: NetworkRequest) {
    this.url = _request.url;
    this.hasQuery = this.url.includes('?');
    this.setsCookie = _request.responseHeaderValue('Set-Cookie') !== undefined;
    this._cacheControl = _request.responseHeaderValue('Cache-Control') ?? '';
    const date = _request.responseHeaderValue('Date');
    const expires = _request.responseHeaderValue('Expires');
    this.hasExplicitExpiration =
      /max-age/i.test(this._cacheControl) || (date !== undefined && expires !== undefined);
    const maxAge = /max-age=(\d+)/i.exec(this._cacheControl);
    this._freshnessLifetime = maxAge ? 1000 * Number(maxAge[1]) : timeBetween(date, expires);
  }

  /** False where the headers give no lifetime. */
  freshnessLifetimeGreaterThan(timeMs: number): boolean {
    return this._freshnessLifetime !== undefined && this._freshnessLifetime > timeMs;
  }

  get isExplicitlyNonCacheable(): boolean {
    if (/no-cache|no-store|must-revalidate/i.test(this._cacheControl)) return true;
    if (/no-cache/i.test(this._request.responseHeaderValue('Pragma') ?? '')) return true;
    return this.hasExplicitExpiration ? !this.freshnessLifetimeGreaterThan(0) : this.hasQuery;
  }

  get saysPublic(): boolean {
    return /public/i.test(this._cacheControl);
  }

  get isPubliclyCacheable(): boolean {
    if (this.isExplicitlyNonCacheable) return false;
    return this.saysPublic || !(this.hasQuery || /private/i.test(this._cacheControl));
  }

  get isCompressible(): boolean {
    return this._request.type.isTextType();
  }

  /** It varies with more than the two request headers that every browser's cache copes with. */
  get hasUnusualVary(): boolean {
    const vary = this._request.responseHeaderValue('Vary');
    return Boolean(vary?.replace(/User-Agent|Accept-Encoding|[, ]/gi, ''));
  }
}

function timeBetween(date: string | undefined, expires: string | undefined): number | undefined {
  const end = parseHTTPDate(expires);
  if (end === undefined) return undefined;
  const start = parseHTTPDate(date);
  return start === undefined ? undefined : end - start;
}
