import { createChild, createElementWithClass, isScrolledToBottom } from '../foundation/page/elements.ts';
import { isSelfOrAncestor } from '../foundation/page/nodes.ts';
import { RowSelection, type SelectableRows } from '../ui/text/row-selection.ts';
import { textToCopy } from '../ui/text/selected-text.ts';
import type { ConsoleRow } from './console-row.ts';

/** Rows drawn above and below the view, so that a fast scroll shows no gap. */
const overscan = 20;

/** What a click opens: objects, their members, stack traces, groups. */
const openers = '.header, .parent, .console-group-title';

/** First and last place in the list. */
type Stretch = [first: number, last: number];

/**
 * Draws the rows in view out of a list of any length. Their heights differ and are known only once they
 * were drawn; until then one line is assumed, and the view stays in place when that turns out wrong.
 */
export class RowList {
  /** Must be the first thing in the scroller. */
  readonly element = createElementWithClass('div', 'console-row-list');
  private _rows: ConsoleRow[] = [];
  /** The rows in the page, in their order. */
  private _drawn: ConsoleRow[] = [];
  private _isUpdateScheduled = false;
  private _haveRowsChanged = false;
  /** Whether the end stays in view, whatever happens above it. */
  private _isAtEnd = true;
  /** Until the next scroll what the user has opened keeps its place, though its content may come late. */
  private _isPlaceHeld = false;
  private readonly _selection: RowSelection<ConsoleRow>;

  constructor(private readonly _scroller: HTMLElement) {
    _scroller.addEventListener('scroll', () => {
      if (!_scroller.clientHeight) return;
      this._isPlaceHeld = false;
      this._isAtEnd = isScrolledToBottom(_scroller);
      this.update();
    });
    // Before the opened thing keeps the click to itself.
    const hold = ({ target }: Event) => {
      if (!(target as Element).closest(openers)) return;
      this._isPlaceHeld = true;
      this._isAtEnd = false;
    };
    this.element.addEventListener('click', hold, true);
    this._selection = new RowSelection(this._selectableRows(), _scroller);
    // Rows grow and shrink as their objects are opened, closed or filled in.
    new ResizeObserver(() => this.scheduleUpdate()).observe(this.element);
  }

  get isAtEnd(): boolean {
    return this._isAtEnd;
  }

  /** Rows that were in the list before stay as they are, open objects included. */
  setRows(rows: ConsoleRow[]): void {
    const staying = new Set(rows);
    this._selection.rowsLeave((end, step) => {
      let row: ConsoleRow | undefined = end;
      while (row && !staying.has(row)) row = this._neighbour(row, step);
      return row;
    });
    this._rows = rows;
    this._haveRowsChanged = true;
    this.scheduleUpdate();
  }

  append(row: ConsoleRow): void {
    this._rows.push(row);
    this._haveRowsChanged = true;
    this.scheduleUpdate();
  }

  /** Goes to the end, and stays there as rows are added. */
  scrollToEnd(): void {
    this._isPlaceHeld = false;
    this._isAtEnd = true;
    this.scheduleUpdate();
  }

  /** Scrolls no further than needed, and not at all when the row is in view. */
  reveal(row: ConsoleRow): void {
    const index = this._rows.indexOf(row);
    if (index < 0) return;
    this._isAtEnd = false;
    if (!row.element) {
      const top = sumOfHeights(this._rows, 0, index);
      this._scroller.scrollTop = top - (this._scroller.clientHeight - row.height) / 2;
      this.update();
    }
    row.element?.scrollIntoView({ block: 'nearest' });
  }

  /** With the next frame: a thousand changes cost no more than one. */
  scheduleUpdate(): void {
    if (this._isUpdateScheduled) return;
    this._isUpdateScheduled = true;
    requestAnimationFrame(() => {
      this._isUpdateScheduled = false;
      this.update();
    });
  }

  /** Brings the page up to date. Without effect while the list is not displayed. */
  update(): void {
    const scroller = this._scroller;
    const { clientHeight } = scroller;
    if (!clientHeight) return;
    if (this._haveRowsChanged && !this._isPlaceHeld && isScrolledToBottom(scroller)) this._isAtEnd = true;
    this._haveRowsChanged = false;
    measure(this._drawn);

    const rows = this._rows;
    const last = rows.length - 1;
    const scrollTop = this._isAtEnd ? sumOfHeights(rows, 0, rows.length) - clientHeight : scroller.scrollTop;
    let first = 0;
    let top = 0;
    while (first < last && top + rows[first].height <= scrollTop) top += rows[first++].height;
    let end = first;
    for (let bottom = top; end < last && bottom < scrollTop + clientHeight; end++) bottom += rows[end].height;
    const inView: Stretch = [Math.max(first - overscan, 0), Math.min(end + overscan, last)];
    const added = this._draw([inView, ...this._heldStretches()]);
    // Before anything is measured: a list that is too short for a moment would lose its scroll position.
    this._fillGaps();
    measure(added);
    if (added.length) this._fillGaps();
    this._selection.settle();

    if (this._isAtEnd) {
      scroller.scrollTop = scroller.scrollHeight;
      return;
    }
    const place = scrollTop + sumOfHeights(rows, 0, first) - top;
    if (Math.abs(place - scroller.scrollTop) >= 1) scroller.scrollTop = place;
  }

  /** What the user is busy with stays in the page, and so do the ends of a selection. */
  private _heldStretches(): Stretch[] {
    const focused = document.activeElement;
    const busy = this._drawn.filter(({ element }) => isSelfOrAncestor(element!, focused));
    return [...busy, ...this._selection.rowsToKeep()]
      .map(row => this._rows.indexOf(row))
      .filter(place => place >= 0)
      .map((place): Stretch => [place, place]);
  }

  private _selectableRows(): SelectableRows<ConsoleRow> {
    return {
      element: this.element,
      rowOf: node => this._drawn.find(({ element }) => isSelfOrAncestor(element!, node)),
      elementOf: ({ element }) => element,
      isDisplayed: row => this._rows.includes(row),
      neighbour: (row, step) => this._neighbour(row, step),
      rowsFrom: row => this._rows.slice(row ? this._rows.indexOf(row) : 0),
      textToCopy: row => this._textToCopy(row),
      update: () => this.update(),
    };
  }

  private _textToCopy(row: ConsoleRow): string {
    const { entry, element } = row;
    if (entry.plainText !== undefined) return entry.plainText;
    if (element) return textToCopy(element);
    // Only in the page an element has the styles that tell what makes a line. Undisplayed, it is not laid out.
    const shelf = createChild(this.element, 'div', 'hidden');
    shelf.append(entry.toMessageElement());
    entry.wasShown();
    const text = textToCopy(entry.toMessageElement());
    entry.willHide();
    shelf.remove();
    return text;
  }

  private _neighbour(row: ConsoleRow, step: 1 | -1): ConsoleRow | undefined {
    const index = this._rows.indexOf(row);
    return index < 0 ? undefined : this._rows[index + step];
  }

  /** Leaves the elements alone that stay. Returns the rows that are new in the page. */
  private _draw(stretches: Stretch[]): ConsoleRow[] {
    const wanted: ConsoleRow[] = [];
    let place = 0;
    for (const [first, last] of stretches.sort((a, b) => a[0] - b[0])) {
      for (place = Math.max(place, first); place <= last; place++) wanted.push(this._rows[place]);
    }

    const kept = new Set(wanted);
    for (const row of this._drawn) {
      if (kept.has(row)) continue;
      row.entry.willHide();
      row.element!.remove();
      row.element = undefined;
    }
    this._drawn = wanted;

    const added: ConsoleRow[] = [];
    let next = this.element.firstElementChild;
    for (const row of wanted) {
      if (row.element) {
        next = row.element.nextElementSibling;
        continue;
      }
      row.element = createElement(row);
      this.element.insertBefore(row.element, next);
      added.push(row);
    }
    for (const { entry } of added) entry.wasShown();
    return added;
  }

  /** Margins stand for the rows that are not drawn. */
  private _fillGaps(): void {
    const rows = this._rows;
    let place = 0;
    for (const row of this._drawn) {
      let gap = 0;
      for (; rows[place] !== row; place++) gap += rows[place].height;
      row.element!.style.marginTop = gap ? `${gap}px` : '';
      place++;
    }
    this.element.style.paddingBottom = `${sumOfHeights(rows, place, rows.length)}px`;
  }
}

function createElement({ entry, group, ownGroup }: ConsoleRow): HTMLElement {
  const element = entry.toMessageElement();
  if (group) element.style.setProperty('--group-depth', String(group.depth));
  if (ownGroup) element.classList.toggle('collapsed', ownGroup.isCollapsed);
  return element;
}

function measure(rows: ConsoleRow[]): void {
  for (const row of rows) row.height = row.element!.getBoundingClientRect().height;
}

function sumOfHeights(rows: readonly ConsoleRow[], from: number, to: number): number {
  let sum = 0;
  for (let index = from; index < to; index++) sum += rows[index].height;
  return sum;
}
