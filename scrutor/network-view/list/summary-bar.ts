import { bytesToString, secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { createSummaryBar, writeSummary } from '../../grids/log/log-grid.ts';
import { closedText } from '../../ui/view/empty-view.ts';
import type { RequestFilters } from './filters.ts';
import type { RequestFacts } from './request-facts.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import type { PageEventTimes } from './waterfall/time-ruler.ts';

export interface PageTimes extends PageEventTimes {
  /** When the inspected page was asked for; -1 while that is not known. */
  startTime: number;
}

const noRequests = UIString('No requests captured.');

/** The line under the list. Its sums follow each row's changes, so they cost nothing for the other rows. */
export class SummaryBar {
  readonly element = createSummaryBar();
  private _count = 0;
  private _size = 0;
  private _shownCount = 0;
  private _shownSize = 0;
  private _endTime = -1;
  /** What the phone does not do for the user, and why; none once it has done something. */
  refusal: string | null = null;
  isConnectionClosed = false;

  constructor(
    private readonly _facts: RequestFacts,
    private readonly _filters: RequestFilters,
  ) {}

  reset(): void {
    this._count = this._size = this._shownCount = this._shownSize = 0;
    this._endTime = -1;
    this.refusal = null;
  }

  /** Takes rows out of the sums before their facts are read anew. */
  subtract(rows: readonly NetworkDataGridNode[]): void {
    for (const { number } of rows) if (number < this._facts.length) this._tally(number, -1);
  }

  add(rows: readonly NetworkDataGridNode[]): void {
    for (const { number, request } of rows) {
      this._tally(number, 1);
      if (request.endTime > this._endTime) this._endTime = request.endTime;
    }
  }

  private _tally(number: number, sign: 1 | -1): void {
    const size = sign * this._facts.transferSizes[number];
    this._count += sign;
    this._size += size;
    if (this._filters.hides(number)) return;
    this._shownCount += sign;
    this._shownSize += size;
  }

  /** A filter hides the row from now on, or no longer. */
  rowToggled({ number }: NetworkDataGridNode): void {
    const sign = this._filters.hides(number) ? -1 : 1;
    this._shownCount += sign;
    this._shownSize += sign * this._facts.transferSizes[number];
  }

  /** How many rows the filters hide. */
  get hiddenCount(): number {
    return this._count - this._shownCount;
  }

  update(times: PageTimes): void {
    const parts = this._count ? this._parts(times) : [this.isConnectionClosed ? noRequests : emptyText()];
    if (this.refusal) parts.unshift(this.refusal);
    if (this.isConnectionClosed) parts.unshift(closedText);
    const icon = this._count || !Velsor.resourceTreeModel.mainFrame ? undefined : 'warning-icon-small';
    const isFailure = this.refusal || this.isConnectionClosed;
    writeSummary(this.element, parts.join('  \u2758  '), isFailure ? 'error-icon-small' : icon);
  }

  private _parts({ startTime, domContentLoadedTime, loadTime }: PageTimes): string[] {
    const size = bytesToString(this._size);
    const isFiltered = this._shownCount !== this._count;
    const parts = isFiltered
      ? [
          UIString('%d / %d requests', this._shownCount, this._count),
          UIString('%s / %s transferred', bytesToString(this._shownSize), size),
        ]
      : [UIString('%d requests', this._count), UIString('%s transferred', size)];
    // Where the log is preserved, an event may still be that of the load before.
    if (startTime !== -1 && Math.min(loadTime, domContentLoadedTime) > startTime) {
      const [end, loaded, contentLoaded] = [this._endTime, loadTime, domContentLoadedTime].map(time =>
        secondsToString(time - startTime),
      );
      parts.push(UIString('%s (load: %s, DOMContentLoaded: %s)', end, loaded, contentLoaded));
    }
    return parts;
  }
}

function emptyText(): string {
  return Velsor.resourceTreeModel.mainFrame
    ? UIString('No requests captured. Reload the page to see detailed information on the network activity.')
    : noRequests;
}
