import { createElementWithClass, isScrolledToBottom } from '../../../foundation/page/elements.ts';
import { safely } from '../../../foundation/safely.ts';
import { RowSelection } from '../../../ui/text/row-selection.ts';
import type { DataGrid } from '../data-grid.ts';
import type { DataGridNode } from '../data-grid-node.ts';
import { ScrollScale } from './scroll-scale.ts';
import { selectableRowsOf } from './selectable-rows.ts';

/** Rows drawn beyond each edge of the view, so that a fast scroll shows no gap. */
const rowsBeyondView = 20;

/** A scroll by fewer rows than this has nothing to draw. */
const rowsToScrollBy = 12;

/**
 * When most rows in view are new, only those are drawn at first. The others follow once the list has been at rest
 * for this time (in milliseconds), a few in every frame: while the scroll bar is dragged, a filter is typed, or a
 * burst of new rows is followed, they would be drawn for nothing. Longer than the traffic list waits between two
 * refreshes.
 */
const restAfterJump = 600;
const rowsAddedPerFrame = 6;

/**
 * The rows of a grid that are in the page. Changes of the grid only mark the window; it writes the page
 * once, before the next frame or when somebody asks for what it would write.
 *
 * Each gap between drawn rows is one spacer row, so the scroll bar tells the truth. Nothing is measured
 * while writing: the view's height and scroll place are read when they change.
 */
export class RowWindow {
  /** Draws every row, in a grid without a scroller of its own. */
  drawsAll = false;
  private _drawn: DataGridNode[] = [];
  private _spacers: HTMLTableRowElement[] = [];
  /**
   * Marks the end of the list, so that it can grow while the table keeps its height: a browser paints all rows of a
   * table that grows. The table follows when its own end comes into the page.
   */
  private readonly _foot = createElementWithClass('div', 'foot');
  private _tableHeight = 0;
  private _isStale = false;
  private _isWriting = false;
  private _frame = 0;
  private _restTimer = 0;

  private _viewHeight = 0;
  private readonly _scale: ScrollScale;
  /** The pixel of the list at the view's upper edge, as last read or written. */
  private _offset = 0;
  /** An offset to scroll to with the next write; past the end means the end. */
  private _wantedTop: number | undefined;
  /** A row that was to be revealed while the grid had no height. */
  private _wantedRow: DataGridNode | undefined;
  /** The first row in view and its distance from the view's upper edge: rows above may come and go. */
  private _anchor: DataGridNode | undefined;
  private _anchorTop = 0;
  /** The view's offset when rows were last drawn for it, and the number of rows drawn beyond it. */
  private _drawnAt = 0;
  private _rowsBeyond = 0;
  /** More rows beyond the view are added in every frame, until there are enough. */
  private _isFilling = false;
  /** What `isScrolledToEnd` answers while the grid is off the screen. */
  private _wasAtEnd = true;
  /** The next write is to leave out the rows that are not in view. */
  private _isJump = false;
  private readonly _selection: RowSelection<DataGridNode>;

  constructor(
    private readonly _grid: DataGrid,
    private readonly _scroller: HTMLElement,
    private readonly _body: HTMLTableSectionElement,
    private readonly _filler: HTMLTableRowElement,
  ) {
    this._scale = new ScrollScale(_scroller);
    _scroller.appendChild(this._foot);
    _scroller.addEventListener('scroll', () => this._onScroll(), { passive: true });
    new ResizeObserver(() => this._onDisplayChange()).observe(_scroller);
    this._selection = new RowSelection(selectableRowsOf(_grid, _body), _grid.element);
  }

  /** The page no longer shows what the grid holds. */
  markStale(): void {
    this._isStale = true;
    if (this._frame || (!this._viewHeight && !this.drawsAll && !this._drawn.length)) return;
    this._frame = requestAnimationFrame(() => {
      this._frame = 0;
      this.write();
    });
  }

  /** Takes back the write before the next frame. It comes with the next change, scroll or question. */
  postpone(): void {
    cancelAnimationFrame(this._frame);
    this._frame = 0;
  }

  /** Reads the view's size and place: a grid without height draws no row. */
  measure(): void {
    const endsAt = this._offset + this._viewHeight;
    const wasAtEnd = this._viewHeight > 0 && this._offset > 0 && endsAt > this._grid.rows.height - 2;
    this._viewHeight = this._scroller.clientHeight;
    // A bar that opens above the list takes room, and must not keep it from following new rows.
    if (wasAtEnd) this.scrollToEnd();
    this._readOffset();
    this.markStale();
    const row = this._wantedRow;
    this._wantedRow = undefined;
    if (row?.dataGrid === this._grid) this.scrollToRow(row);
  }

  /** The grid goes off the screen. What changes until `measure` costs no element. */
  close(): void {
    this._wasAtEnd = this.isScrolledToEnd();
    this._viewHeight = 0;
  }

  /** Something around the grid may have gone off the screen with it, up to the frame of the whole front-end. */
  private _onDisplayChange(): void {
    const isDisplayed = this._scroller.clientHeight > 0;
    if (isDisplayed === this._viewHeight > 0) return;
    if (isDisplayed) {
      this.measure();
      return;
    }
    // The scroller itself can no longer be asked.
    const end = (this._wantedTop ?? this._offset) + this._viewHeight;
    this._wasAtEnd = end > this._grid.rows.height - 2;
    this._viewHeight = 0;
  }

  isScrolledToEnd(): boolean {
    if (!this._viewHeight) return this._wasAtEnd && !this._wantedRow;
    // The list is to scroll to its end anyway, so it need not be drawn to answer this.
    if (this._wantedTop === Number.POSITIVE_INFINITY) return true;
    this.write();
    return isScrolledToBottom(this._scroller);
  }

  /** The topmost row of which a part is in view; in a grid without a scroller of its own the first one. */
  get firstInView(): DataGridNode | undefined {
    this.write();
    return this._anchor ?? this._grid.rows.displayed().next().value;
  }

  /** Whether a part of the row is in view; in a grid without a scroller of its own, whether it is on display. */
  isInView(row: DataGridNode): boolean {
    const { rows } = this._grid;
    if (!rows.isDisplayed(row)) return false;
    if (this.drawsAll) return true;
    this.write();
    const top = rows.offsetOf(row) - this._offset;
    return top < this._viewHeight && top + rows.heightOf(row) > 0;
  }

  scrollToEnd(): void {
    this._wantedRow = undefined;
    this._scrollTo(Number.POSITIVE_INFINITY);
  }

  scrollToRow(row: DataGridNode): void {
    const { rows } = this._grid;
    if (this.drawsAll) {
      this.write();
      row._element?.scrollIntoView({ block: 'nearest' });
      return;
    }
    if (!rows.isDisplayed(row)) return;
    if (!this._viewHeight) {
      this._wantedRow = row;
      return;
    }
    this.write();
    const top = rows.offsetOf(row);
    const bottom = top + rows.heightOf(row);
    if (top < this._offset) this._scrollTo(top);
    else if (bottom > this._offset + this._viewHeight) this._scrollTo(bottom - this._viewHeight);
    this.write();
  }

  private _scrollTo(top: number): void {
    this._wantedTop = top;
    this.markStale();
  }

  /** Keeps the view's place and the selection when rows that hold them are about to leave the list. */
  rowsLeave(first: DataGridNode, last: DataGridNode): void {
    const { rows } = this._grid;
    const leaves = (row: DataGridNode) => {
      const place = rows.placeOf(row);
      return place >= rows.placeOf(first) && place <= rows.placeOf(last);
    };
    const behind = (step: 1 | -1) => rows.neighbour(step > 0 ? last : first, step);
    this._selection.rowsLeave((row, step) => (leaves(row) ? behind(step) : row));
    if (this._anchor && leaves(this._anchor)) this._anchor = behind(1) ?? behind(-1);
  }

  /** Keeps the view's place by the first row in view that stays where it is among the others. */
  rowsMove(moving: readonly DataGridNode[]): void {
    if (!this._anchor) return;
    const { rows } = this._grid;
    const top = rows.offsetOf(this._anchor);
    const others = new Set(moving);
    this._anchor = rows.between(top, top + this._viewHeight).rows.find(row => !others.has(row));
    if (this._anchor) this._anchorTop += rows.offsetOf(this._anchor) - top;
  }

  /**
   * For a change that takes all rows out of the list and puts those back that have stayed: the first of them in view
   * keeps its place there. At the very top, new rows are to be seen.
   */
  replaceRows(replace: () => void): void {
    this.write();
    const { rows } = this._grid;
    const inView = this._offset > 0 ? rows.between(this._offset, this._offset + this._viewHeight).rows : [];
    const places = inView.map(row => ({ row, top: rows.offsetOf(row) - this._offset }));
    replace();
    const first = places.find(({ row }) => rows.isDisplayed(row));
    if (first) ({ row: this._anchor, top: this._anchorTop } = first);
  }

  /** The rows have a new order: the view stays at its offset, whatever it shows now. */
  forgetPlace(): void {
    this._anchor = undefined;
  }

  /** The rows will change again soon, or are others now: those in view come first. */
  expectOtherRows(): void {
    this._isJump = true;
  }

  private _onScroll(): void {
    const height = this._scroller.clientHeight;
    const before = this._offset;
    this._readOffset();
    // A user who scrolls away from the end is not pulled back by a write that was still to come.
    if (this._offset < before && !isScrolledToBottom(this._scroller)) this._wantedTop = undefined;
    const distance = Math.abs(this._offset - this._drawnAt) / this._grid.rowHeight;
    if (height === this._viewHeight && distance < Math.min(rowsToScrollBy, this._rowsBeyond)) return;
    this._viewHeight = height;
    this._isFilling = true;
    this.markStale();
  }

  private _readOffset(): void {
    const { scrollTop } = this._scroller;
    this._scale.scrolled(this._offset - this._scale.shift, scrollTop);
    const top = scrollTop + this._scale.shift;
    if (this._isStale && this._anchor) this._anchorTop -= top - this._offset;
    this._offset = top;
    if (!this._isStale) this._findAnchor();
  }

  private _findAnchor(): void {
    const { rows, top } = this._grid.rows.between(this._offset, this._offset + 1);
    // At the very top, new rows are to be seen.
    this._anchor = this._offset > 0 ? rows[0] : undefined;
    this._anchorTop = top - this._offset;
  }

  /** Brings the page up to date, if it is not. */
  write(): void {
    if (!this._isStale || this._isWriting) return;
    cancelAnimationFrame(this._frame);
    this._frame = 0;
    this._isStale = false;
    this._isWriting = true;
    try {
      this._showFrom(this._place());
      this._selection.settle();
      this._findAnchor();
      this._grid.updateEmptyText();
    } finally {
      this._isWriting = false;
    }
    this._isFilling &&= this._rowsBeyond < rowsBeyondView;
    if (this._isFilling) this.markStale();
  }

  /** Draws the rows for a view at that offset and scrolls there; without one, for where the view is. */
  private _showFrom(wanted: number | undefined): void {
    const { _scale: scale, _scroller: scroller, _viewHeight: viewHeight } = this;
    const { height, rowHeight } = this._grid.rows;
    const offset = Math.max(0, Math.min(wanted ?? this._offset, height - viewHeight));
    const { shift } = scale;
    scale.resize(height, rowHeight, viewHeight);
    if (viewHeight) scale.settleAt(offset);
    this._draw(this._rowsToDraw(offset));
    if (wanted === undefined && scale.shift === shift) return;
    // The view's height is rounded: the browser knows better where the end is.
    scroller.scrollTop = Math.min((wanted ?? offset) - scale.shift, scroller.scrollHeight);
    this._offset = scroller.scrollTop + scale.shift;
  }

  private _fillAfterRest(): void {
    clearTimeout(this._restTimer);
    this._restTimer = window.setTimeout(() => {
      this._isFilling = true;
      this.markStale();
    }, restAfterJump);
  }

  /** The offset that the view must get, if it must get one. */
  private _place(): number | undefined {
    if (!this._viewHeight) return undefined;
    const wanted = this._wantedTop;
    this._wantedTop = undefined;
    if (wanted !== undefined) return wanted;
    if (!this._anchor) return undefined;
    const top = Math.max(0, this._grid.rows.offsetOf(this._anchor) - this._anchorTop);
    if (Math.abs(top - this._offset) < 1) return undefined;
    // Other rows have come or gone above: the view itself shows the same rows as before.
    this._drawnAt += top - this._offset;
    return top;
  }

  private _rowsToDraw(top: number): DataGridNode[] {
    const { rows } = this._grid;
    if (this.drawsAll) return [...rows.displayed()];
    if (!this._viewHeight) return [];
    const inView = rows.between(top, top + this._viewHeight).rows;
    this._isJump ||= inView.filter(row => row._element).length <= inView.length / 2;
    if (this._isJump) {
      this._isJump = this._isFilling = false;
      this._rowsBeyond = 1;
      this._fillAfterRest();
    } else if (this._isFilling) {
      this._rowsBeyond = Math.min(rowsBeyondView, this._rowsBeyond + rowsAddedPerFrame);
    }
    this._drawnAt = top;
    const beyond = this._rowsBeyond * rows.rowHeight;
    const drawn = rows.between(top - beyond, top + this._viewHeight + beyond).rows;
    const held = this._heldRows().filter(row => rows.isDisplayed(row) && !drawn.includes(row));
    if (!held.length) return drawn;
    return [...new Set([...held, ...drawn])].sort((a, b) => rows.placeOf(a) - rows.placeOf(b));
  }

  /** Rows that lose something when they leave the page: an edit, the focus, an end of the selection. */
  private _heldRows(): DataGridNode[] {
    const { editingNode } = this._grid;
    const held = this._selection.rowsToKeep();
    if (editingNode?._element) held.push(editingNode);
    const focused = document.activeElement;
    const row = this._body.contains(focused) && this._grid.dataGridNodeFromNode(focused!);
    if (row) held.push(row);
    return held;
  }

  /** Draws the cells of one row in the page anew, and leaves what is selected there. */
  redrawCells(element: HTMLElement, draw: () => void): void {
    this._selection.redraw(element, draw);
  }

  /** The rows in the page get new elements. */
  redraw(): void {
    this._draw([]);
    this.markStale();
  }

  private _draw(rows: DataGridNode[]): void {
    this._followMovedRows(rows);
    const wanted = new Set(rows);
    // A row that has moved to another level of the tree is drawn anew, with its indentation.
    const stays = (row: DataGridNode) => wanted.has(row) && row.depth === row._drawnDepth;
    const left = this._drawn.filter(row => !stays(row));
    const stayed = this._drawn.filter(stays);
    const entered = rows.filter(row => !row._element || !stays(row));
    takePlaces(this._drawn, rows);
    for (const row of left) dropElement(row);
    for (const row of entered) if (!row._element) safely(() => row._createElement());
    liftMovedRows(stayed, rows);
    this._drawn = rows;
    this._placeElements(rows);
    for (const row of left) safely(() => row.wasDetached());
    for (const row of entered) safely(() => row.wasAttached());
  }

  /** A row that has changed grids may be drawn by its new one before the old one has written, or after. */
  private _followMovedRows(rows: DataGridNode[]): void {
    const isHere = (row: DataGridNode) => row._element?.parentNode === this._body;
    this._drawn = this._drawn.filter(isHere);
    for (const row of rows) {
      if (!row._element || isHere(row)) continue;
      dropElement(row);
      safely(() => row.wasDetached());
    }
  }

  /** Puts the elements in order without touching one that already stands right. */
  private _placeElements(drawn: DataGridNode[]): void {
    const { rows } = this._grid;
    let cursor: Element = this._body.firstElementChild!;
    const place = (element: Element) => {
      if (cursor === element) cursor = cursor.nextElementSibling!;
      else this._body.insertBefore(element, cursor);
    };
    /** Up to an element that stays, there can only be spacers. */
    const removeUpTo = (element: Element) => {
      while (cursor !== element) {
        const passed = cursor;
        cursor = cursor.nextElementSibling!;
        passed.remove();
      }
    };

    let spacers = 0;
    let end = 0;
    const { height, shift } = this._scale;
    let toCome = drawn.reduce((sum, row) => sum + rows.heightOf(row), 0);
    for (const row of drawn) {
      const element = row._element!;
      if (!this.drawsAll) {
        // A row that is held far from the view may lie in what the scale has cut out.
        const top = Math.max(end, Math.min(rows.offsetOf(row) - shift, height - toCome));
        if (top > end) place(this._spacer(spacers++, top - end));
        end = top + rows.heightOf(row);
        toCome -= rows.heightOf(row);
      }
      if (element.parentNode === this._body) removeUpTo(element);
      place(element);
    }
    if (!this.drawsAll) {
      if (this._tableHeight < end || this._tableHeight > height) this._tableHeight = height;
      if (this._tableHeight > end) place(this._spacer(spacers, this._tableHeight - end));
      this._foot.style.top = `${height - 1}px`;
    }
    removeUpTo(this._filler);
  }

  private _spacer(index: number, height: number): HTMLTableRowElement {
    let spacer = this._spacers[index];
    if (!spacer) {
      spacer = document.createElement('tr');
      spacer.className = 'spacer';
      // In one column only: across all, it would make a column again for each hidden one.
      spacer.append(document.createElement('td'));
      this._spacers[index] = spacer;
    }
    spacer.cells[0].style.height = `${height}px`;
    return spacer;
  }
}

/**
 * Lets rows that enter take over the elements of those that leave the same place: a browser draws new texts much
 * faster than new elements. Not while other rows change their order.
 */
function takePlaces(before: DataGridNode[], after: DataGridNode[]): void {
  const places = new Map(before.map((row, index) => [row, index]));
  const staying = new Set(after.filter(row => places.has(row)));
  if (!isRising([...staying].map(row => places.get(row)!))) return;
  let next = 0;
  for (const row of after) {
    if (staying.has(row)) next = places.get(row)! + 1;
    else if (next < before.length && !staying.has(before[next])) row._replaceInPage(before[next++]);
  }
}

function dropElement(row: DataGridNode): void {
  row._element?.remove();
  row._element = undefined;
}

function isRising(values: number[]): boolean {
  return values.every((value, index) => index === 0 || value > values[index - 1]);
}

/**
 * Takes those rows out of the page that do not stand in their new order: as few as possible, since a row
 * that is taken out loses the focus and the text selection.
 */
function liftMovedRows(before: DataGridNode[], after: DataGridNode[]): void {
  const places = new Map(after.map((row, index) => [row, index]));
  const order = before.map(row => places.get(row)!);
  if (isRising(order)) return;
  const staying = longestRisingRun(order);
  before.forEach((row, index) => {
    if (!staying.has(order[index])) row._element!.remove();
  });
}

/** The values of the longest subsequence that rises. */
function longestRisingRun(values: number[]): Set<number> {
  /** At n, the index of the smallest value that ends a run of n + 1 values. */
  const ends: number[] = [];
  const previous: number[] = [];
  values.forEach((value, index) => {
    let length = ends.length;
    while (length && values[ends[length - 1]] > value) length--;
    previous[index] = length ? ends[length - 1] : -1;
    ends[length] = index;
  });
  const run = new Set<number>();
  for (let index = ends.at(-1) ?? -1; index >= 0; index = previous[index]) run.add(values[index]);
  return run;
}
