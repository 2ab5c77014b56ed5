import { createElementWithClass, isScrolledToBottom } from '../foundation/page/elements.ts';
import { isSelfOrAncestor } from '../foundation/page/nodes.ts';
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
    // Rows grow and shrink as their objects are opened, closed or filled in.
    new ResizeObserver(() => this.scheduleUpdate()).observe(this.element);
  }

  get isAtEnd(): boolean {
    return this._isAtEnd;
  }

  /** Rows that were in the list before stay as they are, open objects included. */
  setRows(rows: ConsoleRow[]): void {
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

    if (this._isAtEnd) {
      scroller.scrollTop = scroller.scrollHeight;
      return;
    }
    const place = scrollTop + sumOfHeights(rows, 0, first) - top;
    if (Math.abs(place - scroller.scrollTop) >= 1) scroller.scrollTop = place;
  }

  /** What the user has selected or is busy with stays in the page, so that it can be copied as a whole. */
  private _heldStretches(): Stretch[] {
    const selection = document.getSelection();
    const range = selection && !selection.isCollapsed ? selection.getRangeAt(0) : undefined;
    const focused = document.activeElement;
    const selected = this._drawn.filter(({ element }) => range?.intersectsNode(element!));
    const busy = this._drawn.filter(({ element }) => isSelfOrAncestor(element!, focused));
    return [selected, busy]
      .filter(held => held.length)
      .map((held): Stretch => [this._rows.indexOf(held[0]), this._rows.indexOf(held.at(-1)!)])
      .filter(([first, last]) => first >= 0 && last >= 0);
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
