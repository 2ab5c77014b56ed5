import './suggest-box.css';
import {
  type AnchorBox,
  boxInWindow,
  createChild,
  createElementWithClass,
  measurePreferredSize,
  positionAt,
} from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { enclosingNodeOrSelfWithClass, isSelfOrAncestor } from '../../foundation/page/nodes.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { ViewportControl } from '../../ui/view/viewport-control.ts';

/** The editor whose text is completed. */
export interface SuggestBoxDelegate {
  /** Shows the suggestion in the text; intermediate ones come while the user moves through the list. */
  applySuggestion(suggestion: string, isIntermediateSuggestion?: boolean): void;
  /** Keeps what was applied last. */
  acceptSuggestion(): void;
}

/** Distance that the box keeps from the edge of the page, in px. */
const spacer = 6;

/** How much larger the box is than its rows: borders, and in width the scroll bar too. */
const horizontalAllowance = 21;
const verticalAllowance = 2;

/** A list of completions beside the text that they continue. It takes neither focus nor caret. */
export class SuggestBox {
  private _completions: string[] = [];
  private _selectedIndex = -1;
  private _userEnteredText = '';
  private _anchorBox: AnchorBox | undefined;
  private readonly _bodyElement: HTMLElement;
  private readonly _window: Window;
  private readonly _element: HTMLElement;
  private readonly _viewport = new ViewportControl({
    itemCount: () => this._completions.length,
    itemElement: index => this._createItem(index),
  });
  /** Scrolls. */
  readonly containerElement = this._viewport.element;
  /** Holds the rows that are in view. */
  readonly contentElement = this._viewport.contentElement();
  private readonly _listeners = new AbortController();

  /** `maxItemsHeight` limits the rows that are in view at once. */
  constructor(
    private readonly _suggestBoxDelegate: SuggestBoxDelegate,
    private readonly _anchorElement: HTMLElement,
    className = '',
    private readonly _maxItemsHeight?: number,
  ) {
    const page = _anchorElement.ownerDocument;
    this._bodyElement = page.body;
    this._window = page.defaultView!;
    this._element = createElementWithClass('div', `suggest-box ${className}`);
    this.containerElement.classList.add('container');
    this.contentElement.classList.add('content');
    this._element.append(this.containerElement);
    this._element.addEventListener('mousedown', event => event.preventDefault(), true);
    this._element.addEventListener('mousedown', event => this._onMouseDown(event));

    const options = { capture: true, signal: this._listeners.signal };
    const onMove = (event: Event) => this._onScrollOrResize(event);
    this._window.addEventListener('scroll', onMove, options);
    this._window.addEventListener('resize', onMove, options);
  }

  visible(): boolean {
    return this._element.isConnected;
  }

  /**
   * Shows the list, or hides the box when there is nothing to choose from. Without an anchor box the anchor
   * element's own counts; `selectedIndex` is -1 for none.
   */
  updateSuggestions(
    anchorBox: AnchorBox | undefined,
    completions: string[],
    selectedIndex: number,
    canShowForSingleItem: boolean,
    userEnteredText: string,
  ): void {
    const isWorthShowing =
      completions.length > 1 ||
      (completions.length === 1 && canShowForSingleItem && completions[0] !== userEnteredText);
    if (!isWorthShowing) {
      this.hide();
      return;
    }
    this._completions = completions;
    this._userEnteredText = userEnteredText;
    this._selectedIndex = selectedIndex;
    if (!this.visible()) this._bodyElement.append(this._element);
    this.containerElement.scrollTop = 0;
    this._updateBoxPosition(anchorBox);
    if (selectedIndex >= 0) this._viewport.scrollItemIntoView(selectedIndex, true);
  }

  setPosition(anchorBox: AnchorBox | undefined): void {
    this._updateBoxPosition(anchorBox);
  }

  hide(): void {
    if (!this.visible()) return;
    this._element.remove();
    this._selectedIndex = -1;
  }

  /** For an owner that needs the box no longer. */
  removeFromElement(): void {
    this._listeners.abort();
    this.hide();
  }

  /** Whether the key was meant for the list. */
  keyPressed(event: KeyboardEvent): boolean {
    switch (event.key) {
      case 'ArrowUp':
        return this.upKeyPressed();
      case 'ArrowDown':
        return this.downKeyPressed();
      case 'PageUp':
        return this.pageUpKeyPressed();
      case 'PageDown':
        return this.pageDownKeyPressed();
      case 'Enter':
        return this.enterKeyPressed();
    }
    return false;
  }

  upKeyPressed(): boolean {
    return this._selectClosest(-1, true);
  }

  downKeyPressed(): boolean {
    return this._selectClosest(1, true);
  }

  pageUpKeyPressed(): boolean {
    return this._selectClosest(-this._viewport.rowsPerViewport(), false);
  }

  pageDownKeyPressed(): boolean {
    return this._selectClosest(this._viewport.rowsPerViewport(), false);
  }

  /** Without a selected row the key is the owner's. */
  enterKeyPressed(): boolean {
    const hasSelectedItem = this._selectedIndex >= 0;
    this.acceptSuggestion();
    return hasSelectedItem;
  }

  /** Commits the text, or else the selected row, and hides the box. Returns whether there was anything. */
  acceptSuggestion(text?: string): boolean {
    const wasApplied = this._applySuggestion(text, false);
    this.hide();
    if (wasApplied) this._suggestBoxDelegate.acceptSuggestion();
    return wasApplied;
  }

  private _applySuggestion(text: string | undefined, isIntermediateSuggestion: boolean): boolean {
    const suggestion = text ?? this._completions[this._selectedIndex];
    if (!this.visible() || !suggestion) return false;
    this._suggestBoxDelegate.applySuggestion(suggestion, isIntermediateSuggestion);
    return true;
  }

  private _selectClosest(shift: number, isCircular: boolean): boolean {
    if (!this._completions.length) return false;
    const step = this._selectedIndex < 0 && shift < 0 ? shift + 1 : shift;
    const index = this._selectedIndex + step;
    this._selectItem(
      isCircular
        ? (index + this._completions.length) % this._completions.length
        : constrain(index, 0, this._completions.length - 1),
    );
    this._applySuggestion(undefined, true);
    return true;
  }

  private _selectItem(index: number): void {
    const isDownwards = index > this._selectedIndex;
    this._viewport.renderedElementAt(this._selectedIndex)?.classList.remove('selected');
    this._selectedIndex = index;
    this._viewport.renderedElementAt(index)?.classList.add('selected');
    this._viewport.scrollItemIntoView(index, isDownwards);
  }

  private _createItem(index: number): HTMLElement {
    const item = createItem(this._completions[index], this._userEnteredText);
    item.classList.toggle('selected', index === this._selectedIndex);
    return item;
  }

  private _onMouseDown(event: MouseEvent): void {
    const item = enclosingNodeOrSelfWithClass(event.target, 'suggest-box-content-item');
    if (!item) return;
    this.acceptSuggestion(item.textContent);
    consume(event, true);
  }

  private _onScrollOrResize(event: Event): void {
    const isOwnScroll = event.target instanceof Node && isSelfOrAncestor(this._element, event.target);
    if (this.visible() && !isOwnScroll) this._updateBoxPosition(this._anchorBox);
  }

  private _updateBoxPosition(anchorBox: AnchorBox | undefined): void {
    this._anchorBox = anchorBox;
    const anchor = anchorBox ?? boxInWindow(this._anchorElement);
    const content = this._measureContent();
    const { innerWidth, innerHeight } = this._window;

    const fullWidth = content.width + horizontalAllowance;
    let width = Math.min(fullWidth, innerWidth - anchor.x - spacer);
    let left = anchor.x;
    if (width < fullWidth) {
      width = Math.min(fullWidth, innerWidth - spacer);
      left = innerWidth - width;
    }

    const roomAbove = anchor.y;
    const roomBelow = innerHeight - anchor.y - anchor.height;
    const maxHeight = this._maxItemsHeight
      ? (content.height * this._maxItemsHeight) / this._completions.length
      : Math.max(roomAbove, roomBelow) - spacer;
    const height = Math.min(content.height + verticalAllowance, maxHeight);
    const isUnderAnchor = roomBelow >= roomAbove;

    this._element.classList.toggle('under-anchor', isUnderAnchor);
    this._element.classList.toggle('above-anchor', !isUnderAnchor);
    positionAt(this._element, left, isUnderAnchor ? anchor.y + anchor.height : anchor.y - height);
    this._element.style.width = `${width}px`;
    this._element.style.height = `${height}px`;
    this._viewport.refresh();
  }

  /** The size that the rows take where nothing limits them: all are as high as the one with the longest text. */
  private _measureContent(): { width: number; height: number } {
    const longest = this._completions.reduce((a, b) => (b.length > a.length ? b : a), '');
    const row = createItem(longest, '');
    row.style.position = 'absolute';
    const { width, height } = measurePreferredSize(row, this._bodyElement);
    return { width, height: height * this._completions.length };
  }
}

function createItem(text: string, prefix: string): HTMLElement {
  const item = createElementWithClass('div', 'suggest-box-content-item source-code');
  item.tabIndex = -1;
  const hasPrefix = prefix !== '' && text.startsWith(prefix);
  if (hasPrefix) createChild(item, 'span', 'prefix').textContent = prefix;
  createChild(item, 'span', 'suffix').textContent = hasPrefix ? text.slice(prefix.length) : text;
  return item;
}
