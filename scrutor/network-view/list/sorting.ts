import type { SortKey } from '../../grids/table/rows/key-order.ts';
import { compareByKey, type RowComparator } from '../../grids/table/rows/row-order.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';

export type RequestComparator = RowComparator<NetworkDataGridNode>;

const NameComparator: RequestComparator = compareByKey(row => row.rankOfName);
const InitiatorComparator = by(initiatorKey);
const RequestCookiesCountComparator = by(request => request.requestCookies?.length ?? 0);
const ResponseCookiesCountComparator = by(request => request.responseCookies?.length ?? 0);
/** What came from the cache stands first. */
const SizeComparator = by(request => (request.cached ? -1 : request.transferSize));

/** By column, and by the orders that the waterfall's header offers. Other columns cannot be sorted. */
export const sortingFunctions: ReadonlyMap<string, RequestComparator> = new Map([
  ['name', NameComparator],
  ['method', by(request => request.requestMethod)],
  ['status', by(request => request.statusCode)],
  ['scheme', by(request => request.scheme)],
  ['domain', by(request => request.domain)],
  ['type', by(request => request.mimeType)],
  ['initiator', InitiatorComparator],
  ['cookies', RequestCookiesCountComparator],
  ['setCookies', ResponseCookiesCountComparator],
  ['size', SizeComparator],
  ['time', by(request => request.duration)],
  ['startTime', by(request => request.startTime)],
  ['responseTime', by(request => request.responseReceivedTime)],
  ['endTime', by(request => request.endTime)],
  ['duration', by(request => request.duration, true)],
  ['latency', by(request => request.latency, true)],
]);

function by(key: (request: NetworkRequest) => SortKey, isDescending = false): RequestComparator {
  return compareByKey(({ request }) => key(request), isDescending);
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
