import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import type { NetworkLogView } from './network-log-view.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';

/**
 * The find bar's search in names, paths and addresses. New matching traffic joins the matches at their end. A row
 * leaves them when its answer brings another address, or a type that a filter hides.
 */
export class RequestSearch {
  private _pattern?: RegExp;
  private _text = '';
  private _matches: NetworkDataGridNode[] = [];
  /** Of the current match among the matches; -1 without one. */
  private _position = -1;

  constructor(private readonly _view: NetworkLogView) {}

  get isActive(): boolean {
    return this._pattern !== undefined;
  }

  private get _current(): NetworkDataGridNode | undefined {
    return this._matches[this._position];
  }

  /** The text to mark in a row: only the current match has one. */
  patternToMark(row: NetworkDataGridNode): RegExp | undefined {
    return row === this._current ? this._pattern : undefined;
  }

  /** The current match stays the current one if it still matches. */
  perform(query: string, shouldJump: boolean, rows: Iterable<NetworkDataGridNode>): void {
    const previous = this._current;
    this._clear();
    this._text = query;
    this._pattern = createPlainTextSearchRegex(query, 'i');
    this._match(rows, this._pattern);
    this._view.refreshMarks();
    this._reportCount();
    const isKept = previous?.foundBy === this._pattern;
    if (shouldJump || isKept) this._makeCurrent(isKept ? this._matches.indexOf(previous) : 0, shouldJump);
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
    const position = this._current ? this._position + step : 0;
    this._makeCurrent((position + length) % length, true);
  }

  /** Rows that are new or have changed, whether a filter hides them or not. */
  rowsChanged(rows: readonly NetworkDataGridNode[]): void {
    const pattern = this._pattern;
    if (!pattern) return;
    const hasLost = this._dropLost(rows, pattern);
    const { length } = this._matches;
    this._match(
      rows.filter(row => !row.isFilteredOut()),
      pattern,
    );
    if (this._matches.length === length && !hasLost) return;
    this._reportCount();
    if (this._current) this._reportIndex();
    else this._makeCurrent(0, false);
  }

  /** Where the current match goes, the next one takes its place. */
  private _dropLost(rows: readonly NetworkDataGridNode[], pattern: RegExp): boolean {
    const isMatch = this._view.facts.found({ text: this._text, pattern });
    const lost = rows.filter(row => row.foundBy === pattern && (row.isFilteredOut() || !isMatch(row.number)));
    if (!lost.length) return false;
    for (const row of lost) row.foundBy = undefined;
    const isLeft = (row: NetworkDataGridNode) => row.foundBy === pattern;
    const previous = this._current;
    const next = this._matches.find((row, index) => index >= this._position && isLeft(row));
    this._matches = this._matches.filter(isLeft);
    this._position = next ? this._matches.indexOf(next) : -1;
    for (const row of [previous, next]) row?.refreshMarks();
    return true;
  }

  private _clear(): void {
    this._pattern = undefined;
    this._matches = [];
    this._position = -1;
  }

  private _match(rows: Iterable<NetworkDataGridNode>, pattern: RegExp): void {
    const isMatch = this._view.facts.found({ text: this._text, pattern });
    for (const row of rows) {
      if (row.foundBy === pattern || !isMatch(row.number)) continue;
      row.foundBy = pattern;
      this._matches.push(row);
    }
  }

  private _makeCurrent(position: number, reveal: boolean): void {
    const row = this._matches[position];
    if (!row) return;
    const previous = this._current;
    this._position = position;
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
    this._view.dispatchEventToListeners('SearchIndexUpdated', this._position);
  }
}
