/*
 * Draws the phases of a request as a table of bars, or a message while there is no timing. Showing
 * the view subscribes it to changes of the request, and each change goes through the same refresh,
 * which builds the table from scratch. The rows come from `timingRows` in the order of the
 * exchange, and the end of the last one sets the scale for all of them. Times are in ms after the
 * request's start, except for the request's own times in seconds, which are converted on the way.
 */
import './request-timing-view.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { RequestView } from './request-view.ts';

/** In px. */
const chartWidth = 200;

/** A phase of the exchange, in ms after the request began. */
interface TimingRow {
  title: string;
  className: string;
  start: number;
  end: number;
  /** Until the exchange has ended, nobody knows how long its last phase takes. */
  isPending?: boolean;
}

/** Where the request's time went. */
export class RequestTimingView extends RequestView {
  /**
   * Set only while the table is in the view; undefined while the message stands there.
   */
  private _tableElement: HTMLElement | undefined;
  private _emptyView: EmptyView | undefined;

  /**
   * The base class drops the subscriptions when the view is hidden, so they are made anew at each
   * showing. The refresh at the end catches up with what changed in between.
   */
  override wasShown(): void {
    this._follow('TimingChanged', this._refresh);
    this._follow('FinishedLoading', this._refresh);
    this._refresh();
  }

  private _refresh(): void {
    // The old table goes first in either case, so that there are never two, nor one beside the
    // message.
    this._tableElement?.remove();
    this._tableElement = undefined;
    if (!this.request.timing) {
      this._emptyView ??= new EmptyView('');
      this._emptyView.text = this.request.finished
        ? UIString('This request has no detailed timing info.')
        : UIString('Pending. This request has no detailed timing info yet.');
      this._emptyView.show(this.element);
      return;
    }
    this._emptyView?.detach();
    this._tableElement = RequestTimingView.createTimingTable(this.request);
    this.element.append(this._tableElement);
  }

  /** Bars on one scale. The request must have timing; of one that has not ended, the chart ends at the response. */
  static createTimingTable(request: NetworkRequest): HTMLElement {
    const rows = timingRows(request);
    // There is a last row in any case, since Sending and Waiting are added without a condition.
    const total = rows.at(-1)!.end;
    // With a total of 0 the division would give Infinity, and the positions NaN.
    const scale = total > 0 ? chartWidth / total : 0;

    const table = createElementWithClass('table', 'network-timing-table');
    for (const { title, className, start, end, isPending } of rows) {
      const tableRow = createChild(table, 'tr');
      createChild(tableRow, 'td').textContent = title;
      const cell = createChild(tableRow, 'td');
      cell.setAttribute('width', `${chartWidth}px`);
      const chart = createChild(cell, 'div', 'network-timing-row');

      const bar = createChild(chart, 'span', `network-timing-bar ${className}`);
      // Both sides are rounded down, so a bar may become a little wider than its time but never
      // narrower.
      bar.style.left = `${Math.floor(scale * start)}px`;
      bar.style.right = `${Math.floor(scale * (total - end))}px`;
      // Keeps the height of a bar that has no width.
      bar.textContent = '\u200B';

      const label = createChild(chart, 'span', 'network-timing-bar-title');
      const rest = total - end;
      // The label goes to the side with more room. For 300 to 360 ms of 400 the rest is 40, less
      // than 300, so it is placed from the right; on a tie it is placed from the left.
      if (rest < start) label.style.right = `${scale * rest + 3}px`;
      else label.style.left = `${scale * start + 3}px`;
      label.textContent = isPending ? UIString('Pending') : secondsToString((end - start) / 1000, true);
    }
    return table;
  }
}

/**
 * The order of the calls matters: Blocking is derived from the row that is first, and the chart's
 * length from the one that is last.
 */
function timingRows({ timing, responseReceivedTime, endTime, finished }: NetworkRequest): TimingRow[] {
  const rows: TimingRow[] = [];
  const add = (title: string, className: string, start: number, end: number) =>
    rows.push({ title, className, start, end });
  // Phases that did not happen start at -1, whereas 0 is a valid start. The 0 returned for a
  // skipped one only matches the number that `push` returns.
  const addIfHappened: typeof add = (title, className, start, end) =>
    start >= 0 ? add(title, className, start, end) : 0;

  const { requestTime, dnsStart, connectStart, sendStart, sendEnd, receiveHeadersEnd } = timing!;
  addIfHappened(UIString('Proxy'), 'proxy', timing!.proxyStart, timing!.proxyEnd);
  addIfHappened(UIString('DNS Lookup'), 'dns', dnsStart, timing!.dnsEnd);
  addIfHappened(UIString('Connecting'), 'connecting', connectStart, timing!.connectEnd);
  addIfHappened(UIString('SSL'), 'ssl', timing!.sslStart, timing!.sslEnd);
  add(UIString('Sending'), 'sending', sendStart, sendEnd);
  // Read after Sending was added, so there is a first row even if no connection had to be made. If
  // that row starts at 100, Blocking covers 0 to 100; if it starts at 0, nothing was blocked.
  const [{ start: blocked }] = rows;
  if (blocked > 0)
    rows.unshift({ title: UIString('Blocking'), className: 'blocking', start: 0, end: blocked });
  add(UIString('Waiting'), 'waiting', sendEnd, receiveHeadersEnd);
  const receiving = { title: UIString('Receiving'), className: 'receiving' };
  if (!finished) {
    // Start and end are the same, so the row has no width and does not stretch the scale.
    rows.push({ ...receiving, start: receiveHeadersEnd, end: receiveHeadersEnd, isPending: true });
  } else if (endTime !== -1) {
    // Rounded to microseconds: the rest of a difference between two large times is noise.
    const sinceStart = (time: number) => Math.round((time - requestTime) * 1e6) / 1000;
    // With a request time of 1000 s, an end at 1000.4 s becomes 400 ms. A finished request whose
    // end time is -1 gets no such row, and its chart ends with Waiting.
    rows.push({ ...receiving, start: sinceStart(responseReceivedTime), end: sinceStart(endTime) });
  }
  return rows;
}
