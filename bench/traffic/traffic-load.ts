import type { Headers, RequestRecord, ResponseRecord } from '../../phone/messages.ts';
import { ExchangeEvents } from '../../phone/traffic/exchange-events.ts';

/** The time at which the capture begins, in seconds since 1970. */
const begin = 1_750_000_000;

const kinds = [
  ['application/json', 'api/v2/collect', ''],
  ['text/javascript', 'assets/bundles', '.js'],
  ['text/html', 'products', ''],
  ['text/css', 'assets/themes', '.css'],
  ['image/webp', 'img/thumbnails', '.webp'],
] as const;

/** A message with the second, counted from the exchange's start, at which a proxy would report it. */
export interface TimedMessage {
  after: number;
  text: string;
}

interface Shape {
  /** What stands between the folder and the ending of the address. */
  item: (number: number) => string;
  /** Each way. */
  headers: number;
  /** The pieces in which the body comes. */
  chunks: number;
}

/** Five messages; the headers have some 900 characters, of which a quarter differ from one exchange to the next. */
const live: Shape = { item: number => `item-${(number * 7919) % 2000}`, headers: 12, chunks: 2 };
/** Four messages, and neither a name nor a path twice. */
export const stored: Shape = {
  item: number => `${number.toString(36)}/item-${(number * 7919) % 1_000_003}`,
  headers: 7,
  chunks: 1,
};

/** An exchange as a proxy reports it. */
export function exchangeMessages(number: number, { item, headers, chunks } = live): TimedMessage[] {
  const messages: TimedMessage[] = [];
  const start = begin + number / 50;
  let after = 0;
  const events = new ExchangeEvents(String(number), (method, params) =>
    messages.push({ after, text: JSON.stringify({ method, params }) }),
  );
  const [mimeType, folder, ending] = kinds[number % kinds.length];
  const host = `shop-${number % 40}.test`;
  const url = `https://${host}/${folder}/${item(number)}${ending}`;
  const size = 900 + ((number * 31) % 50_000);
  const wait = 0.02 + ((number * 13) % 200) / 1000;

  const method = number % 4 ? 'GET' : 'POST';
  events.requestWillBeSent(start, {
    url,
    method,
    headers: firstOf(requestHeaders(host, number), headers),
  } satisfies RequestRecord);
  after = wait;
  const response: Partial<ResponseRecord> = {
    url,
    status: number % 50 ? 200 : 503,
    statusText: number % 50 ? 'OK' : 'Service Unavailable',
    mimeType,
    headers: firstOf(responseHeaders(mimeType, size, number), headers),
    connectionId: number % 100,
  };
  events.responseReceived(start + after, response as ResponseRecord);
  for (let chunk = 0; chunk < chunks; chunk++) {
    after += 0.01;
    events.dataReceived(start + after, size, size >> 1);
  }
  after += 0.01;
  events.loadingFinished(start + after);
  return messages;
}

function firstOf(headers: Headers, count: number): Headers {
  return Object.fromEntries(Object.entries(headers).slice(0, count));
}

function requestHeaders(host: string, number: number): Headers {
  return {
    Host: host,
    Connection: 'keep-alive',
    'User-Agent': 'Mozilla/5.0 (Linux; Android 15) AppleWebKit/537.36 Chrome/138.0 Mobile Safari/537.36',
    Accept: 'application/json, text/plain, */*',
    'Accept-Language': 'en-GB,en;q=0.9,de;q=0.8',
    'Accept-Encoding': 'gzip, deflate, br, zstd',
    Referer: `https://${host}/products`,
    Origin: `https://${host}`,
    'Sec-Fetch-Mode': 'cors',
    'Sec-Fetch-Site': 'same-origin',
    'X-Request-Id': `req-${(number * 2654435761) % 4294967296}-${number}`,
    Cookie: `session=6f1d0c5be2a94771b8e3; consent=all; currency=EUR; locale=en-GB; cart=${number % 500}`,
  };
}

function responseHeaders(mimeType: string, size: number, number: number): Headers {
  return {
    Date: new Date((begin + Math.floor(number / 50)) * 1000).toUTCString(),
    'Content-Type': mimeType,
    'Content-Length': String(size >> 1),
    'Content-Encoding': 'br',
    Connection: 'keep-alive',
    Server: 'nginx/1.27.4',
    'Cache-Control': 'public, max-age=3600',
    ETag: `"${((number * 40503) % 16777216).toString(16)}-${size.toString(16)}"`,
    'Last-Modified': 'Tue, 10 Jun 2025 08:12:44 GMT',
    Vary: 'Accept-Encoding, Origin',
    'Strict-Transport-Security': 'max-age=31536000; includeSubDomains',
    'Content-Security-Policy': "default-src 'self' https://cdn.test; img-src * data:; object-src 'none'",
  };
}
