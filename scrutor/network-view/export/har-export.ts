import { toISO8601Compact } from '../../foundation/text/dates.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { FileOutputStream } from '../../host/files/output-stream.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { runInSlices } from '../../host/slices.ts';
import { harText } from '../../network/har/har-text.ts';
import { HARWriter } from '../../network/har/har-writer.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import type { NetworkLogView } from '../list/network-log-view.ts';

/** The longest that every browser can hold, in characters. */
const maxTextLength = 500_000_000;

const HTTPSchemas = ['http', 'https', 'ws', 'wss'];

/** Addresses that hold their own data, and those that cannot be read, are no exchanges. */
function HTTPRequestsFilter({ parsedURL }: NetworkRequest): boolean {
  return parsedURL.isValid && HTTPSchemas.includes(parsedURL.scheme);
}

/** Every exchange of the list, whatever its filters hide. */
function exchanges(view: NetworkLogView): NetworkRequest[] {
  return view.requests.filter(HTTPRequestsFilter);
}

/**
 * Without the bodies. The text is made only as long as it can still be copied: a page may do that for some seconds
 * after a click, and tens of thousands of exchanges take longer. Nor can a browser hold that many in one text.
 */
export function copyAllAsHAR(
  view: NetworkLogView,
  copy: (text: string) => void,
  isTooLong: () => void,
): void {
  const pieces = harText(exchanges(view), () => undefined);
  runInSlices(join(pieces, mayCopy), text => {
    if (text !== undefined) copy(text);
    else isTooLong();
  });
}

/** Work for `runInSlices`. Nothing when the condition has ended before the text, or when that is too long. */
function* join(pieces: Iterable<string>, condition: () => boolean): Generator<void, string | undefined> {
  let text = '';
  for (const piece of pieces) {
    if (!condition() || text.length + piece.length > maxTextLength) return undefined;
    text += piece;
    yield;
  }
  return text;
}

/** Hosts copy at any time. */
function mayCopy(): boolean {
  return !ScrutorFrontendHost.isStub || navigator.userActivation.isActive;
}

/** With the bodies, which are fetched first; the progress stands in the list's status bar meanwhile. */
export function saveAllAsHAR(view: NetworkLogView): void {
  const stem = Velsor.inspectedPageDomain || `traffic-${toISO8601Compact(new Date())}`;
  const stream = new FileOutputStream();
  stream.open(`${stem}.har`, accepted => {
    if (!accepted) return;
    const progress = new ProgressIndicator();
    progress.addEventListener('Canceled', () => stream.discard());
    progress.show(view.progressBarContainer);
    new HARWriter().write(stream, exchanges(view), progress);
  });
}
