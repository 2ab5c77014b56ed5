/*
 * Draws one tab of a strip and turns the mouse's actions on it into calls on the owning pane. The
 * header element is made on first use and then kept, while separate copies without listeners serve
 * to measure the natural width. A new title or icon drops that width, and the pane's next layout
 * pass measures it again and hands back a width through `setWidth`. Presses, clicks, the context
 * menu and drags end in the pane's `selectTab`, `closeTabs`, `focus` or `_moveTabElement`, so the
 * pane keeps the selection and the order. A delegate, if set, stands between the user's request to
 * close and the pane.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { menuTitle } from '../../../host/platform.ts';
import { installDragHandle } from '../../input/dragging.ts';
import { ContextMenu } from '../../menu/context-menu.ts';
import type { View } from '../view.ts';
import type { TabbedPane } from './tabbed-pane.ts';

/** Takes over the closing of tabs that the user asks for, to ask about unsaved work say. */
export interface TabbedPaneTabDelegate {
  /**
   * Nothing is closed unless the implementer does it. The ids may include tabs that are not
   * closeable, since "Close others" and "Close all" pass them unfiltered; `TabbedPane.closeTabs`
   * skips those when told of a user gesture.
   */
  closeTabs(tabbedPane: TabbedPane, ids: string[]): void;
}

const middleButton = 1;

/** One tab of a `TabbedPane`, which alone uses it. */
export class TabbedPaneTab {
  /** The header element is in the strip. */
  _shown = false;
  /** The natural width in px; none when title or icon have changed since. */
  _measuredWidth: number | undefined;

  /**
   * As passed to `setWidth`, without the 0.1 px added to the style; the pane adds these up to find
   * how many tabs fit.
   */
  private _width = 0;
  private _iconClass = '';
  private _iconTooltip: string | undefined;
  private _tabElement: HTMLElement | undefined;
  private _titleElement: HTMLElement | undefined;
  private _iconElement: HTMLElement | undefined;
  private _delegate: TabbedPaneTabDelegate | undefined;
  /** Where the pointer would be if the tab stood in its place. */
  private _dragStartX = 0;

  constructor(
    private readonly _tabbedPane: TabbedPane,
    readonly id: string,
    private _title: string,
    private readonly _closeable: boolean,
    public view: View,
    private _tooltip?: string,
  ) {}

  get title(): string {
    return this._title;
  }

  /**
   * Changes the text but not the laid out width: the pane has to run its layout afterwards, as
   * `changeTabTitle` does.
   */
  set title(title: string) {
    if (title === this._title) return;
    this._title = title;
    if (this._titleElement) this._titleElement.textContent = title;
    this._measuredWidth = undefined;
  }

  get tooltip(): string | undefined {
    return this._tooltip;
  }

  set tooltip(tooltip: string | undefined) {
    this._tooltip = tooltip;
    if (this._titleElement) this._titleElement.title = tooltip ?? '';
  }

  iconClass(): string {
    return this._iconClass;
  }

  isCloseable(): boolean {
    return this._closeable;
  }

  /** Returns whether anything changed. */
  _setIcon(iconClass: string, iconTooltip?: string): boolean {
    if (iconClass === this._iconClass && iconTooltip === this._iconTooltip) return false;
    this._iconClass = iconClass;
    this._iconTooltip = iconTooltip;
    this._iconElement?.remove();
    // Before the header element exists there is nothing to put an icon on; `_createTabElement`
    // reads the stored class later.
    this._iconElement = this._tabElement && this._createIcon(this._tabElement);
    this._measuredWidth = undefined;
    return true;
  }

  /** Made when it is first needed. */
  get tabElement(): HTMLElement {
    this._tabElement ??= this._createTabElement(false);
    return this._tabElement;
  }

  /** In px; -1 lets the tab take its own. */
  width(): number {
    return this._width;
  }

  /**
   * Goes through the `tabElement` getter, so a tab that has never been in the strip gets its
   * element here.
   */
  setWidth(width: number): void {
    // In a zoomed page Safari rounds it down, and would cut the title.
    this.tabElement.style.width = width === -1 ? '' : `${width + 0.1}px`;
    this._width = width;
  }

  setDelegate(delegate: TabbedPaneTabDelegate | undefined): void {
    this._delegate = delegate;
  }

  /** A copy that shows the tab's natural width. */
  _createMeasuringElement(): HTMLElement {
    return this._createTabElement(true);
  }

  /**
   * A measuring copy returns before the id, the fields and the listeners are set. Otherwise the
   * page would hold two elements with one id, and later title or icon changes would go to the
   * discarded copy.
   */
  private _createTabElement(isMeasuring: boolean): HTMLElement {
    const element = createElementWithClass('div', 'tabbed-pane-header-tab');
    const title = createChild(element, 'span', 'tabbed-pane-header-tab-title');
    title.textContent = this._title;
    title.title = this._tooltip ?? '';
    const icon = this._createIcon(element);
    if (this._closeable) createChild(element, 'div', 'close-button-gray');
    if (isMeasuring) {
      element.classList.add('measuring');
      return element;
    }

    element.id = `tab-${this.id}`;
    // Lets scripts and the mouse focus the tab but keeps it out of the Tab key's order; in a
    // vertical layout the pane sets 0 on the selected one.
    element.tabIndex = -1;
    this._titleElement = title;
    this._iconElement = icon;
    this._listen(element);
    return element;
  }

  private _createIcon(tabElement: HTMLElement): HTMLElement | undefined {
    if (!this._iconClass) return undefined;
    const icon = createElementWithClass('span', `tabbed-pane-header-tab-icon ${this._iconClass}`);
    if (this._iconTooltip) icon.title = this._iconTooltip;
    // In front of the title, also when the icon comes long after the tab was built.
    tabElement.prepend(icon);
    return icon;
  }

  private _listen(element: HTMLElement): void {
    element.addEventListener('mousedown', event => {
      // A press that is going to close the tab must not select it first, which would show its view
      // and change the order of last use.
      if (event.button === middleButton || isCloseButton(event.target)) return;
      this._tabbedPane.selectTab(this.id, true);
    });
    element.addEventListener('click', event => {
      if (isCloseButton(event.target)) this._closeOnClick(event);
      else this._tabbedPane.focus();
    });
    // Browsers report the middle button as `auxclick`, not as `click`.
    element.addEventListener('auxclick', event => {
      if (event.button === middleButton && this._closeable) this._closeOnClick(event);
    });
    // Some platforms paste on a release of the middle button.
    element.addEventListener('mouseup', event => {
      if (event.button === middleButton) consume(event, true);
    });
    // A tab that cannot be closed has neither the context menu nor dragging.
    if (!this._closeable) return;
    element.addEventListener('contextmenu', event => this._showContextMenu(event));
    installDragHandle(
      element,
      event => this._startTabDragging(event),
      event => this._tabDragging(event),
      () => this._endTabDragging(),
      'pointer',
    );
  }

  private _closeOnClick(event: MouseEvent): void {
    this._closeTabs([this.id]);
    consume(event, true);
  }

  /**
   * Without a delegate the pane is told that this is a user gesture, and so leaves tabs that are
   * not closeable.
   */
  private _closeTabs(ids: string[]): void {
    if (this._delegate) this._delegate.closeTabs(this._tabbedPane, ids);
    else this._tabbedPane.closeTabs(ids, true);
    // The press gave it to a tab, which is gone.
    this._tabbedPane.focus();
  }

  private _showContextMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    menu.appendItem(UIString('Close'), () => this._closeTabs([this.id]));
    menu.appendItem(menuTitle('Close Others', 'Close others'), () =>
      this._closeTabs(this._tabbedPane.otherTabs(this.id)),
    );
    menu.appendItem(menuTitle('Close All', 'Close all'), () => this._closeTabs(this._tabbedPane.allTabs()));
    menu.show();
  }

  private _startTabDragging(event: PointerEvent): boolean {
    if (isCloseButton(event.target)) return false;
    this._dragStartX = event.pageX;
    return true;
  }

  /**
   * The tab follows the pointer by its `left` style and changes places once the pointer is more
   * than half a neighbour away. With neighbours 100 px wide that happens at 55 px: the tab's place
   * moves by 100, `_dragStartX` grows by as much, and the shift turns from 55 to -45, so the tab
   * stays under the pointer.
   */
  private _tabDragging(event: PointerEvent): void {
    const element = this.tabElement;
    const strip = element.parentElement;
    if (!strip) return;
    const neighbour = this._overlappedNeighbour(strip);
    const distance = event.pageX - this._dragStartX;
    if (neighbour && Math.abs(distance) >= neighbour.clientWidth / 2 + 5) {
      const left = element.offsetLeft;
      // To the right it goes in front of the neighbour's successor; if there is none, null puts it
      // last.
      this._tabbedPane._moveTabElement(element, distance > 0 ? neighbour.nextElementSibling : neighbour);
      this._dragStartX += element.offsetLeft - left;
    }

    const shift = event.pageX - this._dragStartX;
    // The first tab cannot be pulled further left, nor the last one further right.
    const isAtEnd = shift < 0 ? !element.previousElementSibling : !element.nextElementSibling;
    element.classList.add('dragged');
    element.style.left = isAtEnd ? '0px' : `${shift}px`;
  }

  /**
   * Judges by where the previous move event left the tab, as `offsetLeft` includes the shift.
   * Edges that merely touch do not count; of several overlapped tabs the first in the strip is
   * taken.
   */
  private _overlappedNeighbour(strip: Element): HTMLElement | undefined {
    const { offsetLeft: left, clientWidth: width } = this.tabElement;
    const others = [...strip.children].filter(child => child !== this._tabElement) as HTMLElement[];
    return others.find(
      other => other.offsetLeft + other.clientWidth > left && left + width > other.offsetLeft,
    );
  }

  /**
   * The order was already changed during the drag, so dropping the shift is enough to settle the
   * tab in its place.
   */
  private _endTabDragging(): void {
    this.tabElement.classList.remove('dragged');
    this.tabElement.style.removeProperty('left');
  }
}

function isCloseButton(target: EventTarget | null): boolean {
  return target instanceof Element && target.classList.contains('close-button-gray');
}
