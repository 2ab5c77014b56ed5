import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import type { NetworkLogView } from './network-log-view.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';

/** The find bar's search in names and paths. New matching traffic joins the matches at their end. */
export class RequestSearch {
  private _pattern?: RegExp;
  private _matches: NetworkDataGridNode[] = [];
  private readonly _positions = new Map<NetworkDataGridNode, number>();
  private _current?: NetworkDataGridNode;

  constructor(private readonly _view: NetworkLogView) {}

  get isActive(): boolean {
    return this._pattern !== undefined;
  }

  /** The text to mark in a row: only the current match has one. */
  patternToMark(row: NetworkDataGridNode): RegExp | undefined {
    return row === this._current ? this._pattern : undefined;
  }

  /** The current match stays the current one if it still matches. */
  perform(query: string, shouldJump: boolean, rows: Iterable<NetworkDataGridNode>): void {
    const previous = this._current;
    this._clear();
    this._pattern = createPlainTextSearchRegex(query, 'i');
    for (const row of rows) this._match(row);
    this._view.refreshMarks();
    this._reportCount();
    if (shouldJump) this._makeCurrent((previous && this._positions.get(previous)) ?? 0, true);
  }

  cancel(): void {
    if (!this.isActive) return;
    this._clear();
    this._view.refreshMarks();
    this._reportCount();
  }

  /** The next match, or with -1 the previous one; after the last comes the first. */
  jump(step: 1 | -1): void {
    const { length } = this._matches;
    if (!length) return;
    const position = this._current ? this._positions.get(this._current)! + step : 0;
    this._makeCurrent((position + length) % length, true);
  }

  /** Rows that are new or have changed, and that no filter hides. */
  rowsChanged(rows: Iterable<NetworkDataGridNode>): void {
    if (!this._pattern) return;
    const { length } = this._matches;
    for (const row of rows) if (!row.isHidden) this._match(row);
    if (this._matches.length === length) return;
    this._reportCount();
    if (this._current) this._reportIndex();
    else this._makeCurrent(0, false);
  }

  private _clear(): void {
    this._pattern = undefined;
    this._matches = [];
    this._positions.clear();
    this._current = undefined;
  }

  private _match(row: NetworkDataGridNode): void {
    const { request } = row;
    const isMatch = this._pattern!.test(request.name()) || this._pattern!.test(request.path());
    if (!isMatch || this._positions.has(row)) return;
    this._positions.set(row, this._matches.length);
    this._matches.push(row);
  }

  private _makeCurrent(position: number, reveal: boolean): void {
    const row = this._matches[position];
    if (!row) return;
    const previous = this._current;
    this._current = row;
    this._view._showPathsOfMatches([row], this._pattern);
    previous?.refreshMarks();
    row.refreshMarks();
    if (reveal) this._view.revealRow(row);
    this._reportIndex();
  }

  private _reportCount(): void {
    this._view.dispatchEventToListeners('SearchCountUpdated', this._matches.length);
  }

  private _reportIndex(): void {
    this._view.dispatchEventToListeners('SearchIndexUpdated', this._positions.get(this._current!)!);
  }
}
