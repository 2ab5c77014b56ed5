import type { NetworkRequest } from '../request/network-request.ts';
import { HAREntry } from './har-entry.ts';
import { HARLog } from './har-log.ts';

const indentation = '      ';

/**
 * The archive as text, with the bodies that have been fetched: first what stands before the entries, then a
 * piece for each. Joined, the pieces are what `JSON.stringify` would make of the whole with an indentation of
 * 2; but the whole may be longer than the longest text that a browser can hold.
 */
export function* harText(requests: readonly NetworkRequest[]): Generator<string> {
  const empty = JSON.stringify({ log: new HARLog(requests)._buildHead() }, null, 2);
  if (!requests.length) {
    yield empty;
    return;
  }
  const end = empty.lastIndexOf(']');
  yield empty.slice(0, end);
  for (const [index, request] of requests.entries()) {
    const entry = JSON.stringify(buildWithBody(request), null, 2);
    yield `${index ? ',' : ''}\n${indentation}${entry.replaceAll('\n', `\n${indentation}`)}`;
  }
  yield `\n    ${empty.slice(end)}`;
}

function buildWithBody(request: NetworkRequest) {
  const entry = new HAREntry(request).build();
  if (typeof request.content === 'string') {
    entry.response.content.text = request.content;
    if (request.contentEncoded) entry.response.content.encoding = 'base64';
  }
  return entry;
}
