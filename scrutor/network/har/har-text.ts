import type { Entry } from 'har-format';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { FetchedContent } from '../body/body.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { HAREntry } from './har-entry.ts';
import { HARLog } from './har-log.ts';

/** What an indented text has around a value at the entries' level, in characters: lines with one bracket each. */
const aroundEntry = '[\n  [\n    [\n'.length;

/** The body of the next exchange, or why the archive has to do without it; neither where there was none. */
export type TakeBody = () => FetchedContent | string | undefined;

/**
 * The archive as text, with the bodies: first what stands before the entries, then a piece for each. Joined, the pieces
 * are what `JSON.stringify` would make of the whole with an indentation of 2; but the whole may be longer than the
 * longest text that a browser can hold.
 */
export function* harText(requests: readonly NetworkRequest[], takeBody: TakeBody): Generator<string> {
  const empty = JSON.stringify({ log: new HARLog(requests)._buildHead() }, null, 2);
  if (!requests.length) {
    yield empty;
    return;
  }
  const end = empty.lastIndexOf(']');
  yield empty.slice(0, end);
  for (const [index, request] of requests.entries()) {
    const nested = JSON.stringify([[[buildWithBody(request, takeBody())]]], null, 2);
    yield `${index ? ',' : ''}\n${nested.slice(aroundEntry, -aroundEntry)}`;
  }
  yield `\n    ${empty.slice(end)}`;
}

function buildWithBody(request: NetworkRequest, body: ReturnType<TakeBody>): Entry {
  const entry = new HAREntry(request).build();
  if (typeof body === 'string') {
    entry.comment = UIString('The response body is missing: %s', body);
  } else if (body) {
    entry.response.content.text = body.text;
    if (body.isEncoded) entry.response.content.encoding = 'base64';
  }
  return entry;
}
