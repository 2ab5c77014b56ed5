import { toISO8601Compact } from '../../foundation/text/dates.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { FileOutputStream } from '../../host/files/output-stream.ts';
import { HARLog } from '../../network/har/har-log.ts';
import { HARWriter } from '../../network/har/har-writer.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import type { NetworkLogView } from '../list/network-log-view.ts';

const HTTPSchemas = ['http', 'https', 'ws', 'wss'];

/** Addresses that hold their own data, and those that cannot be read, are no exchanges. */
function HTTPRequestsFilter({ parsedURL }: NetworkRequest): boolean {
  return parsedURL.isValid && HTTPSchemas.includes(parsedURL.scheme);
}

/** Every exchange of the list, whatever its filters hide. */
function exchanges(view: NetworkLogView): NetworkRequest[] {
  return view.requests.filter(HTTPRequestsFilter);
}

export function copyAllAsHAR(view: NetworkLogView, copy: (text: string) => void): void {
  const log = new HARLog(exchanges(view)).build();
  try {
    copy(JSON.stringify({ log }, null, 2));
  } catch (error) {
    // Some 140,000 requests make more text than a browser can hold in one piece.
    Velsor.showErrorMessage(UIString('Failed to copy all as HAR: %s', String(error)));
  }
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
