/*
 * Lists the provider's items that match the typed query, best first, and hands the chosen one back
 * to the provider. Typing, a set query and newly loaded items put a filtering on a timer. It then
 * runs in slices with a posted task between them, and the old list stays up until the new one is
 * complete. The finished ranking replaces `_filteredItems`, from which the viewport control asks
 * for its rows. Two kinds of index meet here: positions in the list, and the provider's indexes
 * that the list holds.
 */
import './filtered-item-selection-dialog.css';
import {
  createChild,
  createElementWithClass,
  enableStyleClass,
  offsetRelativeToWindow,
  positionAt,
} from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { postTask } from '../../host/post-task.ts';
import { Dialog, DialogDelegate } from '../../ui/dialogs/dialog.ts';
import { setCurrentFocusElement } from '../../ui/input/focus.ts';
import { createEmptyNote, nothingFoundText } from '../../ui/view/empty-view.ts';
import { ViewportControl, type ViewportProvider } from '../../ui/view/viewport-control.ts';
import { ItemRanking } from './item-ranking.ts';
import type { SelectionDialogContentProvider } from './selection-dialog-content-provider.ts';

/** What stays free around the dialog, in px. */
const frameMargin = 20;

/**
 * Quick open: a prompt, and below it the items that match what is typed. The dialog belongs to its provider's
 * items as long as it is open, and disposes of the provider when it closes.
 */
export class FilteredItemSelectionDialog extends DialogDelegate implements ViewportProvider {
  override element = createElementWithClass('div', 'filtered-item-list-dialog');
  private readonly _promptElement = createChild(this.element, 'input');
  private readonly _itemElementsContainer = createChild(this.element, 'div', 'container');
  private readonly _emptyNote = createEmptyNote(this._itemElementsContainer);
  private readonly _viewportControl = new ViewportControl(this);
  private _dialogHeight = 0;
  private _renderAsTwoRows = false;
  private _isHiding = false;

  /** The provider's indexes of what is listed. */
  private _filteredItems: number[] = [];
  private _selectedIndexInFiltered = 0;
  /**
   * Set while a filtering is due but has not begun. `_startFiltering` must reset it, or
   * `_scheduleFilter` would never set a timer again.
   */
  private _filterTimer: ReturnType<typeof setTimeout> | undefined;
  /** The filtering at work; a newer one takes its place. */
  private _ranking: ItemRanking | undefined;

  constructor(private readonly _delegate: SelectionDialogContentProvider) {
    super();
    this._promptElement.type = 'text';
    this._promptElement.autocomplete = 'off';
    this._promptElement.addEventListener('input', () => this._onInput());
    this._promptElement.addEventListener('keydown', event => this._onKeyDown(event));
    this._itemElementsContainer.append(this._viewportControl.element);
    _delegate.setRefreshCallback(() => this._itemsLoaded());
    // The timer fires after the calling code has run, so a `setQuery` or `renderAsTwoRows` that
    // follows at once still counts for the first list.
    this._scheduleFilter();
  }

  /** Items get a second line for their subtitles. Call it before the dialog is shown. */
  renderAsTwoRows(): void {
    this._renderAsTwoRows = true;
  }

  setQuery(query: string): void {
    this._promptElement.value = query;
    // Setting `value` from code fires no `input` event, so the filtering has to be asked for here.
    this._scheduleFilter();
  }

  /** Two thirds of the element's size, but never too small to work with, and inside the window. */
  override position(dialogElement: HTMLElement, relativeToElement: HTMLElement): void {
    const { offsetWidth, offsetHeight } = relativeToElement;
    const width = Math.max((offsetWidth * 2) / 3, 500);
    const height = Math.max((offsetHeight * 2) / 3, 204);
    const { x, y } = offsetRelativeToWindow(relativeToElement, window);
    // The margin is taken off because it shifts the dialog as well: an element 1200 px wide gives
    // a width of 800 and an inset of 400 / 2 - 20 = 180.
    const inset = (outer: number, inner: number) => Math.max((outer - inner) / 2 - frameMargin, frameMargin);
    // With a view of 1000 and a dialog of 800, a start of 180 is cut to 1000 - 800 - 40 = 160. In
    // a window that is too small, 0 wins.
    const keepInside = (start: number, inner: number, view: number) =>
      Math.max(Math.min(start, view - inner - 2 * frameMargin), 0);

    // Must precede `positionAt`, whose arguments measure `offsetWidth` with this width applied.
    this.element.style.width = `${width}px`;
    dialogElement.style.margin = `${frameMargin}px`;
    positionAt(
      dialogElement,
      keepInside(x + inset(offsetWidth, width), this.element.offsetWidth, window.innerWidth),
      keepInside(y + inset(offsetHeight, height), height, window.innerHeight),
    );
    // Stored rather than applied, since the height holds only while the list is shown; the next
    // call decides that and reads this field.
    this._dialogHeight = height;
    this._updateShowMatchingItems();
    this._viewportControl.refresh();
  }

  override focus(): void {
    setCurrentFocusElement(this._promptElement);
    if (this._filteredItems.length && this._viewportControl.lastVisibleIndex() === -1)
      this._viewportControl.refresh();
  }

  override onEnter(): void {
    // Stops only when the provider has no items at all. If it has some but none match, the index
    // handed over below is undefined.
    if (!this._delegate.itemCount()) return;
    // The choice follows what has been typed, not what is still listed.
    if (this._filterTimer !== undefined) this._startFiltering();
    // Finishes the ranking in one go. The loop ends because the last slice clears `_ranking`, and
    // a slice still posted then finds its ranking gone and returns.
    while (this._ranking) this._filterSlice();
    this._delegate.selectItem(this._filteredItems[this._selectedIndexInFiltered], this._promptValue());
  }

  override willHide(): void {
    // The provider is disposed of once, even if this is called again. The flag also keeps a late
    // refresh callback from scheduling a filtering.
    if (this._isHiding) return;
    this._isHiding = true;
    clearTimeout(this._filterTimer);
    this._ranking = undefined;
    this._delegate.dispose();
  }

  itemCount(): number {
    return this._filteredItems.length;
  }

  itemElement(index: number): HTMLElement {
    const element = this._createItemElement(this._filteredItems[index]);
    enableStyleClass(element, 'selected', index === this._selectedIndexInFiltered);
    return element;
  }

  private _createItemElement(itemIndex: number): HTMLElement {
    const rows = this._renderAsTwoRows ? 'two-rows' : 'one-row';
    const element = createElementWithClass('div', `filtered-item-list-dialog-item ${rows}`);
    const titleElement = createChild(element, 'span', 'filtered-item-list-dialog-title');
    createChild(element, 'span', 'filtered-item-list-dialog-title-suffix');
    const subtitleElement = createChild(element, 'div', 'filtered-item-list-dialog-subtitle');
    // An empty subtitle takes its height, too.
    subtitleElement.textContent = '\u200b';
    this._delegate.renderItem(itemIndex, this._promptValue(), titleElement, subtitleElement);
    element.addEventListener('click', () => {
      // Must come before hiding, which ends in the provider's disposal. The click keeps the
      // provider's index, not the row's position, so it holds even if the list has changed.
      this._delegate.selectItem(itemIndex, this._promptValue());
      Dialog.hide();
    });
    return element;
  }

  private _promptValue(): string {
    return this._promptElement.value.trim();
  }

  private _onInput(): void {
    this._updateShowMatchingItems();
    this._scheduleFilter();
  }

  private _updateShowMatchingItems(): void {
    // The provider judges the text exactly as typed, spaces included, whereas filtering, rendering
    // and selecting use the trimmed value.
    const isShown = this._delegate.shouldShowMatchingItems(this._promptElement.value);
    enableStyleClass(this._itemElementsContainer, 'hidden', !isShown);
    this.element.style.height = isShown ? `${this._dialogHeight}px` : '';
  }

  /** A filtering at work comes to the new items by itself. */
  private _itemsLoaded(): void {
    if (!this._ranking) this._scheduleFilter();
  }

  private _scheduleFilter(): void {
    // A pending timer is kept, not restarted, so steady typing cannot put the filtering off. The
    // query is read when it fires: `a` and `b` typed before that give one filtering for `ab`.
    if (!this._isHiding) this._filterTimer ??= setTimeout(() => this._filterItems());
  }

  private _filterItems(): void {
    this._startFiltering();
    this._filterSlices(this._ranking!);
  }

  private _startFiltering(): void {
    clearTimeout(this._filterTimer);
    this._filterTimer = undefined;
    this._ranking = new ItemRanking(this._delegate, this._delegate.rewriteQuery(this._promptValue()));
  }

  private _filterSlices(ranking: ItemRanking): void {
    // Without this check the chain of a replaced ranking would go on beside the new one, because
    // `_filterSlice` works on whichever ranking is current.
    if (ranking !== this._ranking) return;
    this._filterSlice();
    if (this._ranking) postTask(() => this._filterSlices(ranking));
  }

  private _filterSlice(): void {
    const ranking = this._ranking!;
    if (!ranking.advance()) return;
    // Cleared only when complete: this ends both the chain of slices and the loop in `onEnter`,
    // and lets `_itemsLoaded` schedule again.
    this._ranking = undefined;
    this._showItems(ranking);
  }

  /** The selected item stays selected while it is listed; the first row stays the first row. */
  private _showItems(ranking: ItemRanking): void {
    const selected = this._selectedIndexInFiltered;
    // Remembers the item, not its row. If item 42 was in row 3 and is now in row 1, row 1 is
    // selected; if it is gone, `indexOf` gives -1 and row 0 is taken. An empty query also leads
    // back to row 0.
    const keptItem = ranking.query && selected > 0 ? this._filteredItems[selected] : undefined;
    this._filteredItems = ranking.items();
    this._selectedIndexInFiltered =
      keptItem === undefined ? 0 : Math.max(this._filteredItems.indexOf(keptItem), 0);
    this._emptyNote.textContent = this._filteredItems.length ? '' : nothingFoundText();
    this._viewportControl.refresh();
    this._updateSelection(this._selectedIndexInFiltered, false);
  }

  private _onKeyDown(event: KeyboardEvent): void {
    // Not a number as long as no row has been shown.
    const page = this._viewportControl.rowsPerViewport() || 0;
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: page, PageUp: -page }[event.key];
    if (step === undefined) return;
    const last = this._filteredItems.length - 1;
    // With five items and row 3 selected, a page of 10 gives 13, cut to 4. The inner `Math.max`
    // keeps the range valid for an empty list, where `last` is -1.
    this._updateSelection(constrain(this._selectedIndexInFiltered + step, 0, Math.max(last, 0)), step > 0);
    consume(event, true);
  }

  private _updateSelection(index: number, makeLast: boolean): void {
    const rowAt = (position: number) => this._viewportControl.renderedElementAt(position);
    rowAt(this._selectedIndexInFiltered)?.classList.remove('selected');
    // Scrolling may be what renders the new row, so its class is added afterwards. Until the index
    // is stored, `itemElement` still marks the old position.
    this._viewportControl.scrollItemIntoView(index, makeLast);
    this._selectedIndexInFiltered = index;
    rowAt(index)?.classList.add('selected');
  }
}
