import './tabbed-pane.css';
import { createChild, createElementWithClass, removeChildren } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { missingCodeText } from '../../../foundation/piece.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { focusChosen } from '../../input/passing-clicks.ts';
import { invokeOnceAfterBatchUpdate } from '../../text/batch-update.ts';
import { createEmptyNote, EmptyView } from '../empty-view.ts';
import { View, type ViewFactory } from '../view.ts';
import { calculateMaxWidth, countFittingTabs } from './tab-widths.ts';
import { TabbedPaneTab, type TabbedPaneTabDelegate } from './tabbed-pane-tab.ts';

export interface TabbedPaneEventData {
  tabId: string;
  view: View;
  isUserGesture: boolean;
}

export interface TabbedPaneEvents {
  TabSelected: TabbedPaneEventData;
  TabClosed: TabbedPaneEventData;
}

/** Room in which the measured copies of tabs lie at their natural width. */
const measuringStripWidth = 2000;

/**
 * A strip of tabs and the view of the selected one. As long as there are tabs, one is selected.
 *
 * The tabs that do not fit are offered in a drop-down at the strip's end. Those that were used last stay in
 * the strip, unless `setRetainTabsOrder` is on. Closing the selected tab selects the one used before it.
 */
export class TabbedPane extends View<TabbedPaneEvents> {
  static readonly EventTypes = { TabSelected: 'TabSelected', TabClosed: 'TabClosed' } as const;

  /** May be moved elsewhere, into a tool bar say. */
  private readonly _headerElement = createChild(this.element, 'div', 'tabbed-pane-header');
  private readonly _headerContentsElement = createChild(
    this._headerElement,
    'div',
    'tabbed-pane-header-contents',
  );
  private readonly _tabsElement = createChild(this._headerContentsElement, 'div', 'tabbed-pane-header-tabs');
  private readonly _contentElement = createChild(this.element, 'div', 'tabbed-pane-content has-no-tabs');
  private readonly _dropDownContainer = createElementWithClass(
    'div',
    'tabbed-pane-header-tabs-drop-down-container',
  );
  private readonly _tabsSelect = this._createDropDown();
  private _measuredDropDownButtonWidth = 0;
  private _placeholderText: string | undefined;
  private _placeholderElement: HTMLElement | undefined;

  /** In display order. */
  private _tabs: TabbedPaneTab[] = [];
  /** The same tabs, the one selected last first; those never selected stand last, in order of appending. */
  private _tabsHistory: TabbedPaneTab[] = [];
  private readonly _tabsById = new Map<string, TabbedPaneTab>();
  /** Of the tabs whose view has not been asked for yet, or could not be had. */
  private readonly _viewFactories = new WeakMap<TabbedPaneTab, ViewFactory>();
  private _currentTab: TabbedPaneTab | undefined;
  private _delegate: TabbedPaneTabDelegate | undefined;
  private _retainTabsOrder = false;

  /** Tabs may be narrowed to fit. */
  shrinkableTabs = false;
  /**
   * Tabs stand below one another: all are shown, as wide as they come. The Tab key reaches the selected one, and the
   * arrow keys lead from there to the others.
   */
  verticalTabLayout = false;
  /** Whether tabs can be closed when `appendTab` is not told. */
  closeableTabs = false;

  constructor() {
    super();
    this.element.classList.add('tabbed-pane');
    this._tabsElement.addEventListener('keydown', event => this._selectByKey(event));
  }

  private _createDropDown(): HTMLSelectElement {
    const button = createChild(this._dropDownContainer, 'div', 'tabbed-pane-header-tabs-drop-down');
    button.textContent = '»';
    const select = createChild(button, 'select', 'tabbed-pane-header-tabs-drop-down-select');
    select.addEventListener('change', () => {
      this.selectTab(select.value, true);
      focusChosen({ focus: () => this._focusAsAfterClick() });
    });
    return select;
  }

  /** Not every view takes the focus. */
  private _focusAsAfterClick(): void {
    this.selectedTabElement?.focus();
    this.focus();
  }

  private _selectByKey(event: KeyboardEvent): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step || !this.verticalTabLayout) return;
    const next = this._tabs[this._tabs.indexOf(this._currentTab!) + step];
    if (next) {
      this.selectTab(next.id, true);
      next.tabElement.focus();
    }
    consume(event, true);
  }

  get visibleView(): View | undefined {
    return this._currentTab?.view;
  }

  /** In the strip. */
  get selectedTabElement(): HTMLElement | undefined {
    return this._currentTab?.tabElement;
  }

  get selectedTabId(): string | undefined {
    return this._currentTab?.id;
  }

  /** Tabs are fitted and listed in display order, not by their last use. */
  setRetainTabsOrder(retainTabsOrder: boolean): void {
    this._retainTabsOrder = retainTabsOrder;
  }

  headerElement(): HTMLElement {
    return this._headerElement;
  }

  isTabCloseable(id: string): boolean {
    return this._tabsById.get(id)?.isCloseable() ?? false;
  }

  setTabDelegate(delegate: TabbedPaneTabDelegate | undefined): void {
    for (const tab of this._tabs) tab.setDelegate(delegate);
    this._delegate = delegate;
  }

  /** Ids are unique within the pane: ask `hasTab` first. The first tab is selected at once. */
  appendTab(
    id: string,
    title: string,
    view: View,
    tooltip?: string,
    userGesture?: boolean,
    isCloseable = this.closeableTabs,
  ): void {
    const tab = new TabbedPaneTab(this, id, title, isCloseable, view, tooltip);
    tab.setDelegate(this._delegate);
    this._tabsById.set(id, tab);
    this._tabs.push(tab);
    this._tabsHistory.push(tab);
    if (this._tabsHistory[0] === tab) this.selectTab(id, userGesture);
    this._updateTabElements();
  }

  /** In display order. */
  moveTabBefore(id: string, nextId: string): void {
    const tab = this._tabsById.get(id)!;
    const others = this._tabs.filter(other => other !== tab);
    this._tabs = others.toSpliced(others.indexOf(this._tabsById.get(nextId)!), 0, tab);
    // The strip puts in at its place what it does not show yet.
    if (tab._shown) tab.tabElement.remove();
    tab._shown = false;
    this._updateTabElements();
  }

  closeTab(id: string, userGesture?: boolean): void {
    this.closeTabs([id], userGesture);
  }

  /** A user gesture closes closeable tabs only. */
  closeTabs(ids: string[], userGesture?: boolean): void {
    for (const id of ids) {
      const tab = this._tabsById.get(id);
      if (tab && (!userGesture || tab.isCloseable())) this._innerCloseTab(tab, userGesture);
    }
    this._updateTabElements();
    if (this._tabsHistory[0]) this.selectTab(this._tabsHistory[0].id, false);
  }

  private _innerCloseTab(tab: TabbedPaneTab, userGesture?: boolean): void {
    if (tab === this._currentTab) this._hideCurrentTab();
    this._tabsById.delete(tab.id);
    this._tabs = this._tabs.filter(other => other !== tab);
    this._tabsHistory = this._tabsHistory.filter(other => other !== tab);
    if (tab._shown) tab.tabElement.remove();
    this._dispatch('TabClosed', tab, userGesture);
  }

  hasTab(id: string): boolean {
    return this._tabsById.has(id);
  }

  /** In display order. */
  allTabs(): string[] {
    return this._tabs.map(tab => tab.id);
  }

  otherTabs(id: string): string[] {
    return this.allTabs().filter(other => other !== id);
  }

  /** Returns true when the selection changed. */
  selectTab(id: string, userGesture?: boolean): true | undefined {
    const tab = this._tabsById.get(id);
    if (!tab) return undefined;
    if (tab === this._currentTab) {
      this._askForView(tab);
      return undefined;
    }
    this._hideCurrentTab();
    tab.tabElement.classList.add('selected');
    if (this.verticalTabLayout) tab.tabElement.tabIndex = 0;
    tab.view.show(this._contentElement);
    this._currentTab = tab;
    this._tabsHistory = [tab, ...this._tabsHistory.filter(other => other !== tab)];
    this._updateTabElements();
    this._askForView(tab);
    this._dispatch('TabSelected', tab, userGesture);
    return true;
  }

  private _hideCurrentTab(): void {
    if (!this._currentTab) return;
    this._currentTab.tabElement.classList.remove('selected');
    this._currentTab.tabElement.tabIndex = -1;
    this._currentTab.view.detach();
    this._currentTab = undefined;
  }

  private _dispatch(type: keyof TabbedPaneEvents, tab: TabbedPaneTab, isUserGesture = false): void {
    this.dispatchEventToListeners(type, { tabId: tab.id, view: tab.view, isUserGesture });
  }

  /** The tabs selected last, the latest first. */
  lastOpenedTabIds(count: number): string[] {
    return this._tabsHistory.slice(0, count).map(tab => tab.id);
  }

  /** As if they had been selected in this order, the latest first, all before the present one. */
  setLastOpenedTabIds(ids: string[]): void {
    const tabs = ids.map(id => this._tabsById.get(id)!);
    this._tabsHistory = [...new Set([this._tabsHistory[0], ...tabs, ...this._tabsHistory])];
    this._updateTabElements();
  }

  /** An empty class removes the icon. */
  setTabIcon(id: string, iconClass: string, iconTooltip?: string): void {
    if (this._tabsById.get(id)!._setIcon(iconClass, iconTooltip)) this._updateTabElements();
  }

  changeTabTitle(id: string, title: string): void {
    const tab = this._tabsById.get(id)!;
    if (tab.title === title) return;
    tab.title = title;
    this._updateTabElements();
  }

  changeTabView(id: string, view: View): void {
    const tab = this._tabsById.get(id)!;
    if (tab.view === view) return;
    const isCurrent = tab === this._currentTab;
    if (isCurrent) tab.view.detach();
    tab.view = view;
    if (isCurrent) view.show(this._contentElement);
  }

  /**
   * The factory is asked when the tab is first on screen, which stays blank until the view is there. After a
   * failure the tab says so, and its next selection tries again.
   */
  setTabViewFactory(id: string, factory: ViewFactory): void {
    const tab = this._tabsById.get(id)!;
    this._viewFactories.set(tab, factory);
    if (tab === this._currentTab) this._askForView(tab);
  }

  private _askForView(tab: TabbedPaneTab): void {
    const factory = this._viewFactories.get(tab);
    if (!factory || !this.isShowing()) return;
    this._viewFactories.delete(tab);
    const put = (view: View) => {
      if (this._tabsById.get(tab.id) === tab) this.changeTabView(tab.id, view);
    };
    if (tab.view instanceof EmptyView) put(new View());
    factory(put, () => {
      this._viewFactories.set(tab, factory);
      put(new EmptyView(missingCodeText(UIString('This panel could not be loaded.'))));
    });
  }

  override wasShown(): void {
    if (this._currentTab) this._askForView(this._currentTab);
  }

  changeTabTooltip(id: string, tooltip?: string): void {
    this._tabsById.get(id)!.tooltip = tooltip;
  }

  override onResize(): void {
    this._updateTabElements();
  }

  /** For owners of something that shares the strip's room. */
  headerResized(): void {
    this._updateTabElements();
  }

  /** Shown while the pane has no tab. */
  setPlaceholderText(text: string): void {
    this._placeholderText = text;
    if (this._placeholderElement) this._placeholderElement.textContent = text;
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._contentElement];
  }

  override canHighlightPosition(): boolean {
    return this.visibleView?.canHighlightPosition() ?? false;
  }

  override highlightPosition(line: number, column?: number): void {
    if (this.canHighlightPosition()) this.visibleView!.highlightPosition(line, column);
  }

  override defaultFocusedElement(): HTMLElement | undefined {
    return this.visibleView?.defaultFocusedElement();
  }

  private _updateTabElements(): void {
    invokeOnceAfterBatchUpdate(this, this._innerUpdateTabElements);
  }

  private _innerUpdateTabElements(): void {
    if (!this.isShowing()) return;
    this._updatePlaceholder();
    const totalWidth = this._measure();
    this._updateWidths(totalWidth);
    this._updateStrip(this._tabsToShow(totalWidth));
  }

  private _updatePlaceholder(): void {
    const hasTabs = this._tabs.length > 0;
    this._contentElement.classList.toggle('has-no-tabs', !hasTabs);
    if (hasTabs) {
      this._placeholderElement?.remove();
      this._placeholderElement = undefined;
    } else if (this._placeholderText && !this._placeholderElement) {
      this._placeholderElement = createEmptyNote(this._contentElement, this._placeholderText);
    }
  }

  /**
   * Returns the room for tabs. Whatever has no measured width yet is put into the strip first and read
   * together with it, so that the page is laid out once, however many tabs there are.
   */
  private _measure(): number {
    const copies = new Map<TabbedPaneTab, HTMLElement>();
    // Inside something that is not displayed everything measures 0, which is no width to keep.
    for (const tab of this._tabs) if (!tab._measuredWidth) copies.set(tab, tab._createMeasuringElement());
    const measuresDropDown = !this._measuredDropDownButtonWidth;
    if (copies.size) {
      this._tabsElement.style.width = `${measuringStripWidth}px`;
      this._tabsElement.append(...copies.values());
    }
    if (measuresDropDown) {
      this._dropDownContainer.classList.add('measuring');
      this._headerContentsElement.append(this._dropDownContainer);
    }

    const totalWidth = renderedWidth(this._headerContentsElement);
    for (const [tab, copy] of copies) tab._measuredWidth = renderedWidth(copy);
    if (measuresDropDown) this._measuredDropDownButtonWidth = renderedWidth(this._dropDownContainer);

    for (const copy of copies.values()) copy.remove();
    if (copies.size) this._tabsElement.style.removeProperty('width');
    if (measuresDropDown) {
      this._dropDownContainer.remove();
      this._dropDownContainer.classList.remove('measuring');
    }
    return totalWidth;
  }

  private _updateWidths(totalWidth: number): void {
    const measuredWidths = this._tabs.map(tab => tab._measuredWidth!);
    const maxWidth = this.shrinkableTabs ? calculateMaxWidth(measuredWidths, totalWidth) : Infinity;
    for (const tab of this._tabs)
      tab.setWidth(this.verticalTabLayout ? -1 : Math.min(maxWidth, tab._measuredWidth!));
  }

  private _tabsToShow(totalWidth: number): Set<TabbedPaneTab> {
    if (this.verticalTabLayout) return new Set(this._tabs);
    const candidates = this._retainTabsOrder ? this._tabs : this._tabsHistory;
    const widths = candidates.map(tab => tab.width());
    return new Set(
      candidates.slice(0, countFittingTabs(widths, totalWidth, this._measuredDropDownButtonWidth)),
    );
  }

  /** The strip stays in display order. */
  private _updateStrip(shown: Set<TabbedPaneTab>): void {
    let next: Element | null = null;
    for (const tab of this._tabs.toReversed()) {
      if (shown.has(tab)) {
        if (!tab._shown) this._tabsElement.insertBefore(tab.tabElement, next);
        next = tab.tabElement;
      } else if (tab._shown) {
        tab.tabElement.remove();
      }
      tab._shown = shown.has(tab);
    }
    this._updateDropDown(this._tabs.filter(tab => !shown.has(tab)));
  }

  private _updateDropDown(hidden: TabbedPaneTab[]): void {
    removeChildren(this._tabsSelect);
    if (!hidden.length) {
      this._dropDownContainer.remove();
      return;
    }
    if (!this._retainTabsOrder) hidden.sort((a, b) => a.title.localeCompare(b.title));
    for (const tab of hidden) this._tabsSelect.add(new Option(tab.title, tab.id));
    // Put in once more it would lose the focus.
    if (!this._dropDownContainer.parentElement) this._headerContentsElement.append(this._dropDownContainer);
    // Without a selected entry, choosing any of them is a change.
    this._tabsSelect.selectedIndex = hidden.indexOf(this._tabsHistory[0]);
  }

  /** Puts a tab of the strip before another one, or last, and keeps the display order in step. */
  _moveTabElement(element: HTMLElement, before: Element | null): void {
    this._tabsElement.insertBefore(element, before);
    const moved = this._tabs.find(tab => tab.tabElement === element)!;
    const { previousElementSibling: previous, nextElementSibling: next } = element;
    const others = this._tabs.filter(tab => tab !== moved);
    const index = next
      ? others.findIndex(tab => tab.tabElement === next)
      : others.findIndex(tab => tab.tabElement === previous) + 1;
    this._tabs = others.toSpliced(index, 0, moved);
  }
}

function renderedWidth(element: Element): number {
  return element.getBoundingClientRect().width;
}
