import './drawer.css';
import { createChild, createElementWithClass, totalOffsetTop } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { enclosingNodeOrSelfWithClass } from '../../foundation/page/nodes.ts';
import { Preferences } from '../../foundation/settings/preferences.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { StatusBarButton } from '../bar/status-bar-button.ts';
import { installDragHandle } from '../input/dragging.ts';
import { coverFieldsWith } from '../input/field-watch.ts';
import { restoreFocusFromElement } from '../input/focus.ts';
import { isUserTyping, offerFreeFocus } from '../input/typing.ts';
import { type AnimationController, animateStyle } from './style-animation.ts';
import { TabbedPane, type TabbedPaneEventData } from './tabs/tabbed-pane.ts';
import { View, type ViewFactory } from './view.ts';

/** A view that wants to know when the drawer has opened on it, to take the focus say. */
interface DrawerView extends View {
  afterShow?(): void;
}

const focus: typeof offerFreeFocus = view => view.focus();

/** The height of the tab strip, in px. */
const collapsedHeight = 23;
const animationDuration = 50;

/**
 * The strip of secondary views at the bottom of the main window. It comes back as it was after a reload; its
 * height lasts as long as the page.
 */
export class Drawer {
  readonly element = createElementWithClass('div', 'drawer');
  private readonly _drawerContentsElement = createChild(this.element, 'div');
  private readonly _tabbedPane = new TabbedPane();
  private readonly _toggleDrawerButton = new StatusBarButton(
    UIString('Show console.'),
    'console-status-bar-item',
  );
  private readonly _showOnLoadSetting = settings.createSetting('showDrawerOnLoad', false);
  private readonly _lastTabSetting = settings.createSetting('lastSelectedViewInDrawer', 'console');
  /** Whether the selected tab only stands in for the console, which has a panel of its own: nobody has chosen it. */
  private readonly _isStandInSetting = settings.createSetting('drawerStandsInForConsole', false);
  private _savedHeight = 200;
  private _currentAnimation: AnimationController | undefined;
  private _isHiding = false;
  private _statusBarDragOffset = 0;

  constructor(private readonly _scrutorView: ScrutorView) {
    this._drawerContentsElement.id = 'drawer-contents';
    this.element.style.setProperty('--tab-strip-height', `${collapsedHeight}px`);
    this._tabbedPane.element.classList.add('fill');
    this._toggleDrawerButton.addEventListener('click', this.toggle, this);
    installDragHandle(
      this._tabbedPane.headerElement(),
      event => this._startStatusBarDragging(event),
      event => this._statusBarDragging(event),
      event => this._endStatusBarDragging(event),
      'ns-resize',
    );
    // The console panel lends its view.
    this.registerView('console', UIString('Console'), arrived =>
      _scrutorView.withPanel('console', panel => arrived(panel.createView())),
    );
    this._tabbedPane.addEventListener('TabSelected', this._tabSelected, this);
    // Not a key: Esc, which closes the drawer, chooses nothing.
    for (const type of ['pointerdown', 'input'])
      this.element.addEventListener(type, () => this._noteChoice(), true);
  }

  toggleButtonElement(): HTMLElement {
    return this._toggleDrawerButton.element;
  }

  /** From the start of a close to the end of its animation. */
  isHiding(): boolean {
    return this._isHiding;
  }

  /** Adds a tab whose view the factory gives when the tab is first shown. */
  registerView(id: string, title: string, factory: ViewFactory): void {
    this._tabbedPane.closeTab(id);
    this._tabbedPane.appendTab(id, title, new View());
    this._tabbedPane.setTabViewFactory(id, factory);
  }

  unregisterView(id: string): void {
    this._tabbedPane.closeTab(id);
  }

  closeView(id: string): void {
    this._tabbedPane.closeTab(id);
  }

  /**
   * An unknown id opens the drawer on the tab that is selected already. A field in which the user was typing stays open,
   * and gets the focus back.
   */
  showView(id: string | undefined, immediately?: boolean): void {
    if (!this._toggleDrawerButton.enabled) return;
    coverFieldsWith(this.element, () => {
      if (id !== undefined) this._tabbedPane.selectTab(id, true);
      this._innerShow(immediately);
    });
    this._updateTabStrip();
  }

  /** For something to look at: whoever has the focus keeps it. */
  revealView(id: string): void {
    if (!this._toggleDrawerButton.enabled) return;
    this._tabbedPane.selectTab(id, true);
    this._innerShow(false, offerFreeFocus);
    this._updateTabStrip();
  }

  showCloseableView(id: string, title: string, view: View): void {
    if (!this._toggleDrawerButton.enabled) return;
    if (this._tabbedPane.hasTab(id)) {
      this._tabbedPane.changeTabView(id, view);
      this._tabbedPane.changeTabTitle(id, title);
    } else {
      this._tabbedPane.appendTab(id, title, view, undefined, false, true);
    }
    this._tabbedPane.selectTab(id, true);
    this._innerShow();
    this._updateTabStrip();
  }

  /** There is one console: while its panel has it, the tab that was selected before stands in for it. */
  show(immediately?: boolean): void {
    const id = this._isStandInSetting.get() ? 'console' : this.selectedViewId();
    // The panel itself reopens the drawer at once, while it goes away.
    if (immediately || !this._isShownByPanel(id)) {
      this.showView(id, immediately);
      return;
    }
    const standIn = this._tabbedPane.lastOpenedTabIds(2).find(tabId => tabId !== 'console');
    if (!standIn) {
      this._scrutorView.currentPanel()!.focus();
      return;
    }
    this.showView(standIn);
    this._isStandInSetting.set(true);
  }

  /** Opens the drawer when it was open before the page was loaded. */
  showOnLoadIfNecessary(): void {
    const id = this._lastTabSetting.get();
    // Windows share their settings: one may have left the drawer open, another the console's panel.
    if (!this._showOnLoadSetting.get() || this._isShownByPanel(id)) return;
    const isStandIn = this._isStandInSetting.get();
    this.showView(id, true);
    this._isStandInSetting.set(isStandIn);
  }

  private _isShownByPanel(id: string | undefined): boolean {
    const panel = this._scrutorView.currentPanel();
    // While another panel takes its place, it is the current one still.
    return id === 'console' && panel?.name === 'console' && panel.isShowing();
  }

  /** From now on the selected tab is the user's own. */
  private _noteChoice(): void {
    if (this._isStandInSetting.get()) this._isStandInSetting.set(false);
  }

  private _innerShow(immediately?: boolean, giveFocus = focus): void {
    this._noteChoice();
    this._currentAnimation?.forceComplete();
    if (this.visible()) return;
    this._showOnLoadSetting.set(true);
    this._toggleDrawerButton.toggled = true;
    this._toggleDrawerButton.title = UIString('Hide drawer.');
    document.body.classList.add('drawer-visible');
    this._tabbedPane.show(this._drawerContentsElement);
    const formerFocus = document.activeElement;

    const height = this._constrainHeight(this._savedHeight);
    this._animate(collapsedHeight, height, immediately, finished => {
      this._scrutorView.currentPanel()?.doResize();
      if (!finished) return;
      this._updateTabStrip();
      // On a busy machine the user may be in a field of the panel by now.
      if (document.activeElement !== formerFocus && isUserTyping()) return;
      const view = this._tabbedPane.visibleView as DrawerView | undefined;
      coverFieldsWith(this.element, () => giveFocus({ focus: () => view?.afterShow?.() }));
    });
  }

  hide(immediately?: boolean): void {
    this._currentAnimation?.forceComplete();
    if (!this.visible()) return;
    this._showOnLoadSetting.set(false);
    this._toggleDrawerButton.toggled = false;
    this._toggleDrawerButton.title = UIString('Show console.');
    this._isHiding = true;
    this._savedHeight = this.element.offsetHeight;
    restoreFocusFromElement(this.element);

    // Bars in the panel are laid out for the final state at once, not for every frame.
    document.body.classList.remove('drawer-visible');
    this._scrutorView.currentPanel()?.statusBarResized();
    document.body.classList.add('drawer-visible');

    this._animate(this._savedHeight, collapsedHeight, immediately, finished => {
      if (finished) {
        // The press on a tab that has closed the drawer gave it to that tab.
        restoreFocusFromElement(this.element);
        this._tabbedPane.detach();
        this._drawerContentsElement.replaceChildren();
        document.body.classList.remove('drawer-visible');
        this._isHiding = false;
      }
      this._scrutorView.currentPanel()?.doResize();
    });
  }

  private _animate(
    from: number,
    to: number,
    immediately: boolean | undefined,
    onFrame: (finished: boolean) => void,
  ): void {
    const animation = { element: this.element, start: { 'flex-basis': from }, end: { 'flex-basis': to } };
    this._currentAnimation = animateStyle([animation], immediately ? 0 : animationDuration, finished => {
      if (finished) this._currentAnimation = undefined;
      onFrame(finished);
    });
    if (immediately) this._currentAnimation.forceComplete();
  }

  /** After the window has changed its size. */
  resize(): void {
    if (!this.visible()) return;
    this._tabbedPane.visibleView?.storeScrollPositions();
    this._setHeight(this.element.offsetHeight);
    this._tabbedPane.doResize();
  }

  toggle(): void {
    if (this.visible()) this.hide();
    else this.show();
  }

  visible(): boolean {
    return this._toggleDrawerButton.toggled;
  }

  selectedViewId(): string | undefined {
    return this._tabbedPane.selectedTabId;
  }

  private _setHeight(height: number): void {
    this.element.style.flexBasis = `${this._constrainHeight(height)}px`;
  }

  private _constrainHeight(height: number): number {
    const { minConsoleHeight } = Preferences;
    if (height < minConsoleHeight) return minConsoleHeight;
    return Math.min(height, this._scrutorView.mirvashElement().offsetHeight - minConsoleHeight);
  }

  private _updateTabStrip(): void {
    this._tabbedPane.onResize();
    this._tabbedPane.doResize();
  }

  private _tabSelected({ data: { tabId } }: VelsorEvent<TabbedPaneEventData>): void {
    if (!this._tabbedPane.isTabCloseable(tabId)) this._lastTabSetting.set(tabId);
    if (this.visible() && this._isShownByPanel(tabId)) this.hide();
  }

  private _startStatusBarDragging(event: PointerEvent): boolean {
    const isOnTab =
      enclosingNodeOrSelfWithClass(event.target, 'tabbed-pane-header-tab') ||
      enclosingNodeOrSelfWithClass(event.target, 'tabbed-pane-header-tabs-drop-down');
    if (isOnTab || !this.visible()) return false;
    this._tabbedPane.visibleView?.storeScrollPositions();
    this._statusBarDragOffset = event.pageY - totalOffsetTop(this.element);
    return true;
  }

  private _statusBarDragging(event: PointerEvent): void {
    this._setHeight(window.innerHeight - event.pageY + this._statusBarDragOffset);
    this._scrutorView.currentPanel()?.doResize();
    this._tabbedPane.doResize();
    consume(event, true);
  }

  private _endStatusBarDragging(event: PointerEvent): void {
    this._savedHeight = this.element.offsetHeight;
    consume(event);
  }
}
