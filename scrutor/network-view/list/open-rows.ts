import { ScrutorBackend } from '../../protocol/client.ts';
import { refreshDelay } from './pace.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import type { RequestComparator } from './sorting.ts';

/** The rows whose exchanges have not ended. */
export class OpenRows {
  private readonly _rows = new Set<NetworkDataGridNode>();
  private _timer: number | undefined;

  constructor(private readonly _overtaking: () => void) {}

  /** To be called with the rows that have changed. */
  update(rows: readonly NetworkDataGridNode[]): void {
    for (const row of rows) {
      if (row.request.finished) this._rows.delete(row);
      else this._rows.add(row);
    }
  }

  clear(): void {
    this._rows.clear();
  }

  /** Those whose place changes with the time. */
  rising(comparator: RequestComparator | undefined): NetworkDataGridNode[] {
    const isRising = comparator?.isRising;
    return isRising ? [...this._rows].filter(({ request }) => isRising(request)) : [];
  }

  /**
   * Calls back when the first of these rows, which stand in their places, passes another one. So no timer runs once
   * they stand behind all others.
   */
  awaitOvertaking(
    rows: readonly NetworkDataGridNode[],
    { key, isDescending = false, isRising }: RequestComparator,
    isReversed: boolean,
  ): void {
    clearTimeout(this._timer);
    // Then nobody knows how long they go on.
    if (ScrutorBackend.isConnectionClosed) return;
    let seconds = Number.POSITIVE_INFINITY;
    for (const row of rows) {
      const above = isDescending === isReversed ? row.nextSibling : row.previousSibling;
      const other = above as NetworkDataGridNode | undefined;
      if (other && !isRising!(other.request))
        seconds = Math.min(seconds, Number(key!(other)) - Number(key!(row)));
    }
    if (seconds < Number.POSITIVE_INFINITY)
      this._timer = window.setTimeout(this._overtaking, Math.max(1000 * seconds, refreshDelay));
  }
}
