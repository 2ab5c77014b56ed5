import { createChild, createElementWithClass, measurePreferredSize } from '../../foundation/page/elements.ts';
import './viewport-control.css';

export interface ViewportProvider {
  itemCount(): number;
  /** A new element at every call. All have the same height. */
  itemElement(index: number): HTMLElement;
}

/** A scrolling list with elements for the rows in view only; two gaps stand for all the others. */
export class ViewportControl {
  readonly element = createElementWithClass('div', 'viewport-control');
  private readonly _topGapElement = createChild(this.element, 'div');
  private readonly _contentElement = createChild(this.element, 'div');
  private readonly _bottomGapElement = createChild(this.element, 'div');
  /** Measured once, from the first item. */
  private _rowHeight = 0;
  private _firstVisibleIndex = -1;
  private _lastVisibleIndex = -1;

  constructor(private readonly _provider: ViewportProvider) {
    this.element.addEventListener('scroll', () => this.refresh());
  }

  /** Holds the rows in view, in their order. */
  contentElement(): HTMLElement {
    return this._contentElement;
  }

  /** Makes the rows in view anew. Without effect while the list is not displayed. */
  refresh(): void {
    const { clientHeight } = this.element;
    if (!clientHeight) return;
    // Keeps the scroll position while there are no rows.
    this._contentElement.style.height = '100000px';
    this._contentElement.replaceChildren();
    const itemCount = this._provider.itemCount();
    if (itemCount) this._renderRows(itemCount, clientHeight);
    else this._showRange(-1, -1, 0);
    this._contentElement.style.height = '';
  }

  private _renderRows(itemCount: number, clientHeight: number): void {
    this._rowHeight ||= measurePreferredSize(this._provider.itemElement(0), this._contentElement).height;
    // The list may have become shorter than what had been scrolled past.
    const end = Math.max(this._rowHeight * itemCount - clientHeight, 0);
    const from = Math.min(this.element.scrollTop, end);
    const first = Math.floor(from / this._rowHeight);
    const last = Math.min(Math.ceil((from + clientHeight) / this._rowHeight), itemCount) - 1;
    this._showRange(first, last, itemCount);
    for (let index = first; index <= last; index++) {
      this._contentElement.append(this._provider.itemElement(index));
    }
  }

  private _showRange(first: number, last: number, itemCount: number): void {
    this._firstVisibleIndex = first;
    this._lastVisibleIndex = last;
    this._topGapElement.style.height = `${this._rowHeight * Math.max(first, 0)}px`;
    this._bottomGapElement.style.height = `${this._rowHeight * Math.max(itemCount - last - 1, 0)}px`;
  }

  /** How many whole rows fit, once there has been one. */
  rowsPerViewport(): number {
    return Math.floor(this.element.clientHeight / this._rowHeight);
  }

  /** -1 while no rows have been shown. */
  firstVisibleIndex(): number {
    return this._firstVisibleIndex;
  }

  lastVisibleIndex(): number {
    return this._lastVisibleIndex;
  }

  renderedElementAt(index: number): HTMLElement | undefined {
    if (index < this._firstVisibleIndex || index > this._lastVisibleIndex) return undefined;
    return this._contentElement.children[index - this._firstVisibleIndex] as HTMLElement;
  }

  /** Puts the row at the upper edge, or with `makeLast` at the lower one, unless it is in view already. */
  scrollItemIntoView(index: number, makeLast?: boolean): void {
    if (index > this._firstVisibleIndex && index < this._lastVisibleIndex) return;
    this.element.scrollTop = makeLast
      ? this._rowHeight * (index + 1) - this.element.clientHeight
      : this._rowHeight * index;
  }
}
