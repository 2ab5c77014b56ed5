/*
 * Describes the columns of the request list as data: each entry pairs an id and its titles with
 * the function that fills a cell and, except for response headers, with the comparator that sorts
 * by it. The entries are built once, when the module loads, and end up in a map by id. A writer
 * gets the cell and the whole row, reads the row's request and leaves the changes to the page to
 * the functions in `cells.ts`.
 */
import { secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ColumnDescriptor } from '../../grids/table/columns/columns.ts';
import {
  type CellWriter,
  statusKey,
  typeText,
  writeInitiator,
  writeName,
  writeSize,
  writeStatus,
  writeText,
  writeTime,
  writeType,
} from './rows/cells.ts';
import {
  by,
  byDuration,
  InitiatorComparator,
  NameComparator,
  type RequestComparator,
  RequestCookiesCountComparator,
  ResponseCookiesCountComparator,
  SizeComparator,
} from './sorting.ts';

/** All that there is to know of a column. The waterfall alone is none of them. */
export interface RequestColumn extends ColumnDescriptor {
  /**
   * Has to be unique, header names included: of two equal ids the map keeps the place of the first
   * but the column of the second.
   */
  id: string;
  title: string;
  /** Names the second line of the cells, which large rows have. */
  subtitle?: string;
  /** Whether the column is shown until the user decides. Without it, the column cannot be switched off. */
  isShown?: boolean;
  /**
   * Has to write even when there is no value, since the cell may still hold the text of before.
   */
  write: CellWriter;
  /** Without it, the column cannot be sorted. */
  comparator?: RequestComparator;
}

/**
 * The order here becomes the order of the map. The sample durations of the time column lie just
 * below a second, a minute, an hour (59.9 * 60 = 3594 s) and a day (23.9 * 3600 = 86040 s).
 */
const columns: RequestColumn[] = [
  {
    id: 'name',
    title: UIString('Name'),
    subtitle: UIString('Path'),
    weight: 20,
    disclosure: true,
    write: writeName,
    comparator: NameComparator,
  },
  {
    id: 'method',
    title: UIString('Method'),
    wholeTexts: ['DELETE'],
    isShown: true,
    write: (cell, { request }) => writeText(cell, request.requestMethod ?? ''),
    comparator: by(request => request.requestMethod),
  },
  {
    id: 'status',
    title: UIString('Status'),
    subtitle: UIString('Text'),
    wholeTexts: ['401 (failed)'],
    isShown: true,
    write: writeStatus,
    comparator: by(statusKey),
  },
  {
    id: 'scheme',
    title: UIString('Scheme'),
    isShown: false,
    write: (cell, { request }) => writeText(cell, request.scheme),
    comparator: by(request => request.scheme),
  },
  {
    id: 'domain',
    title: UIString('Domain'),
    isShown: false,
    write: (cell, { request }) => writeText(cell, request.domain),
    comparator: by(request => request.domain),
  },
  {
    id: 'type',
    title: UIString('Type'),
    wholeTexts: ['application/json'],
    isShown: true,
    write: writeType,
    comparator: by(typeText),
  },
  {
    id: 'initiator',
    title: UIString('Initiator'),
    weight: 10,
    wholeTexts: [UIString('Initiator')],
    isShown: true,
    // Only a script's link comes with a linkifier. For the others `undefined` is passed on too,
    // because the link that the previous linkifier served has just been replaced.
    write: (cell, row) => row.replaceLinkifier(writeInitiator(cell, row.request)),
    comparator: InitiatorComparator,
  },
  {
    id: 'cookies',
    title: UIString('Cookies'),
    align: 'right',
    isShown: false,
    // An empty list reads "0", while a request without a list gets a blank cell.
    write: (cell, { request }) => writeText(cell, String(request.requestCookies?.length ?? '')),
    comparator: RequestCookiesCountComparator,
  },
  {
    id: 'setCookies',
    title: UIString('Set-Cookies'),
    align: 'right',
    isShown: false,
    write: (cell, { request }) => writeText(cell, String(request.responseCookies?.length ?? '')),
    comparator: ResponseCookiesCountComparator,
  },
  {
    id: 'size',
    title: UIString('Size'),
    subtitle: UIString('Content'),
    align: 'right',
    wholeTexts: [UIString('(from cache)')],
    isShown: true,
    write: writeSize,
    comparator: SizeComparator,
  },
  {
    id: 'time',
    title: UIString('Time'),
    subtitle: UIString('Latency'),
    align: 'right',
    wholeTexts: [
      UIString('Pending'),
      ...[0.999, 59.99, 59.9 * 60, 23.9 * 3600].map(time => secondsToString(time)),
    ],
    isShown: true,
    write: writeTime,
    comparator: byDuration(),
  },
  headerColumn('Cache-Control'),
  headerColumn('Connection'),
  headerColumn('Content-Encoding'),
  { ...headerColumn('Content-Length'), align: 'right' },
  headerColumn('ETag'),
  headerColumn('Keep-Alive'),
  headerColumn('Last-Modified'),
  headerColumn('Server'),
  headerColumn('Vary'),
];

/** By their ids, in the order in which the list shows them. */
export const requestColumns: ReadonlyMap<string, RequestColumn> = new Map(
  columns.map(column => [column.id, column]),
);

/** Shows a header of the response. */
function headerColumn(name: string): RequestColumn {
  // One name serves as id, title and key of the lookup. With no comparator these columns cannot be
  // sorted, not even Content-Length, which only changes the alignment.
  return {
    id: name,
    title: name,
    isShown: false,
    // The value is shown as it was sent, so a length of 2048 stays "2048" and is not turned into a
    // size with a unit.
    write: (cell, { request }) => writeText(cell, request.responseHeaderValue(name) ?? ''),
  };
}
