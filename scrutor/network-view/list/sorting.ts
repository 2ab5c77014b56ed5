import type { SortKey } from '../../grids/table/rows/key-order.ts';
import { compareByKey, type RowComparator } from '../../grids/table/rows/row-order.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';

export interface RequestComparator extends RowComparator<NetworkDataGridNode> {
  /** Whether the request's value rises with the time. Without it, time alone changes nothing in the order. */
  isRising?: (request: NetworkRequest) => boolean;
}

export const NameComparator: RequestComparator = compareByKey(row => row.rankOfName);
/** The phone's clock may be set back meanwhile: what comes last stands last. */
export const byArrival: RequestComparator = compareByKey(row => row.number);
export const InitiatorComparator = by(initiatorKey);
export const RequestCookiesCountComparator = by(request => request.requestCookies?.length ?? 0);
export const ResponseCookiesCountComparator = by(request => request.responseCookies?.length ?? 0);
/** What came from the cache stands first. */
export const SizeComparator = by(request => (request.cached ? -1 : request.transferSize));

/** Orders by one value of the requests. */
export function by(key: (request: NetworkRequest) => SortKey, isDescending = false): RequestComparator {
  return compareByKey(({ request }) => key(request), isDescending);
}

export function byDuration(isDescending = false): RequestComparator {
  const comparator = by(request => request.duration, isDescending);
  return Object.assign(comparator, { isRising: ({ finished }: NetworkRequest) => !finished });
}

/** What still waits for its answer has the latency that it has reached by now. */
export function byLatency(isDescending = false): RequestComparator {
  const isWaiting = ({ finished, latency }: NetworkRequest) => !finished && latency === -1;
  const comparator = by(request => (isWaiting(request) ? request.duration : request.latency), isDescending);
  return Object.assign(comparator, { isRising: isWaiting });
}

/** Orders by type, then address, line and column. Unknown lines come first. */
function initiatorKey({ initiatorInfo }: NetworkRequest): string {
  const { type, source, lineNumber, columnNumber } = initiatorInfo;
  // Nearly all requests of a proxy: no text is put together for them.
  if (type === 'other') return type;
  return [type, source, sortableNumber(lineNumber), sortableNumber(columnNumber)].join('\0');
}

function sortableNumber(number: number): string {
  return number >= 0 ? String(number).padStart(10, '0') : '';
}
