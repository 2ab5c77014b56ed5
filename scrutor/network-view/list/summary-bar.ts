import { bytesToString, secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { createSummaryBar, writeSummary } from '../../grids/log/log-grid.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import type { PageEventTimes } from './waterfall/time-ruler.ts';

export interface PageTimes extends PageEventTimes {
  /** When the inspected page was asked for; -1 while that is not known. */
  startTime: number;
}

/** The line under the list. Its sums follow each row's changes, so they cost nothing for the other rows. */
export class SummaryBar {
  readonly element = createSummaryBar();
  private _count = 0;
  private _size = 0;
  private _shownCount = 0;
  private _shownSize = 0;
  private _endTime = -1;

  reset(): void {
    this._count = this._size = this._shownCount = this._shownSize = 0;
    this._endTime = -1;
  }

  /** To be called for every row that is new or has changed. */
  count(row: NetworkDataGridNode): void {
    const { transferSize, endTime } = row.request;
    const isNew = row.countedSize === undefined;
    const growth = transferSize - (row.countedSize ?? 0);
    row.countedSize = transferSize;
    if (endTime > this._endTime) this._endTime = endTime;
    if (isNew) this._count++;
    this._size += growth;
    if (row.isHidden) return;
    if (isNew) this._shownCount++;
    this._shownSize += growth;
  }

  /** To be called when a filter has begun or ceased to hide the row. */
  visibilityChanged({ countedSize, isHidden }: NetworkDataGridNode): void {
    if (countedSize === undefined) return;
    this._shownCount += isHidden ? -1 : 1;
    this._shownSize += isHidden ? -countedSize : countedSize;
  }

  update(times: PageTimes): void {
    if (this._count) {
      writeSummary(this.element, this._parts(times).join('  \u2758  '));
      return;
    }
    const text = UIString(
      'No requests captured. Reload the page to see detailed information on the network activity.',
    );
    writeSummary(this.element, text, 'warning-icon-small');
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
    const isPageKnown = startTime !== -1 && loadTime !== -1 && domContentLoadedTime !== -1;
    if (isPageKnown && domContentLoadedTime > startTime) {
      const [end, loaded, contentLoaded] = [this._endTime, loadTime, domContentLoadedTime].map(time =>
        secondsToString(time - startTime),
      );
      parts.push(UIString('%s (load: %s, DOMContentLoaded: %s)', end, loaded, contentLoaded));
    }
    return parts;
  }
}
