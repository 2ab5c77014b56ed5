import { bytesToString, secondsToString } from '../../foundation/numbers.ts';
import { UIString } from '../../foundation/ui-string.ts';
import { createSummaryBar, writeSummary } from '../../grids/log/log-grid.ts';
import type { NetworkDataGridNode } from './network-data-grid-node.ts';

/** When the inspected page was asked for and was there, in seconds; -1 where that is not known. */
export interface PageTimes {
  start: number;
  domContentLoaded: number;
  load: number;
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

  /** Before the row's filter state changes, or its request is counted again. */
  discount({ countedSize, isHidden }: NetworkDataGridNode): void {
    if (countedSize === undefined) return;
    this._add(-1, -countedSize, isHidden);
  }

  count(row: NetworkDataGridNode): void {
    const { transferSize, endTime } = row.request;
    row.countedSize = transferSize;
    this._add(1, transferSize, row.isHidden);
    if (endTime > this._endTime) this._endTime = endTime;
  }

  private _add(count: number, size: number, isHidden: boolean): void {
    this._count += count;
    this._size += size;
    if (isHidden) return;
    this._shownCount += count;
    this._shownSize += size;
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

  private _parts({ start, domContentLoaded, load }: PageTimes): string[] {
    const size = bytesToString(this._size);
    const isFiltered = this._shownCount !== this._count;
    const parts = isFiltered
      ? [
          UIString('%d / %d requests', this._shownCount, this._count),
          UIString('%s / %s transferred', bytesToString(this._shownSize), size),
        ]
      : [UIString('%d requests', this._count), UIString('%s transferred', size)];
    if (start !== -1 && load !== -1 && domContentLoaded !== -1 && domContentLoaded > start) {
      const [end, loaded, contentLoaded] = [this._endTime, load, domContentLoaded].map(time =>
        secondsToString(time - start),
      );
      parts.push(UIString('%s (load: %s, DOMContentLoaded: %s)', end, loaded, contentLoaded));
    }
    return parts;
  }
}
