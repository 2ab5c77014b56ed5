import './scrutor-view.css';
import { createChild, removeChildren } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { keyCodeOf } from '../foundation/page/keys.ts';
import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { Dialog } from '../ui/dialogs/dialog.ts';
import { HelpScreen } from '../ui/dialogs/help-screen.ts';
import { typesByAltGraph } from '../ui/input/alt-graph.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { canTakeFocus, setCurrentFocusElement } from '../ui/input/focus.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { offerFocus, shelterFocus } from '../ui/input/typing.ts';
import { isUserActing } from '../ui/input/user-input.ts';
import { Drawer } from '../ui/view/drawer.ts';
import { SplitView } from '../ui/view/split-view.ts';
import { TabbedPane } from '../ui/view/tabs/tabbed-pane.ts';
import { View, type ViewFactory, ViewWithResizeCallback } from '../ui/view/view.ts';
import { Panel } from './panel.ts';
import type { PanelDescriptor } from './panel-descriptor.ts';
import { PanelHistory } from './panel-history.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    scrutorView: ScrutorView;
  }
}

/**
 * The panels that somebody asks for, by name. Each adds itself beside its class:
 *
 *     declare module '../shell/scrutor-view.ts' {
 *       interface Panels { network: NetworkPanel }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the panels fill it in by declaration merging
export interface Panels {}

type PanelCallback<Name> = (panel: Name extends keyof Panels ? Panels[Name] : Panel) => void;

/** Room for the overlay's resizer beside the inspected page, in px. */
const overlayResizerWidth = 3;
/** What the panels take beside or below the inspected page until the user drags the border, in px. */
const defaultPanelsSize = 300;
/**
 * Beside the screencast the panels take this share of the window, and leave the screencast at least that width, in
 * px.
 */
const panelsShareBesideScreencast = 2 / 3;
const leastScreencastWidth = 160;

/** The main window: a tool bar with one tab for each panel, the current panel, and the drawer. */
export class ScrutorView extends View {
  /** The first pane is the overlay; everything of the front-end lies in the second. */
  private readonly _splitView = new SplitView(
    false,
    'overlaySplitView',
    defaultPanelsSize,
    defaultPanelsSize,
  );
  private readonly _mirvashElement = createChild(
    this._splitView.secondElement(),
    'div',
    'main-window vbox fill',
  );
  private readonly _toolbarElement = createChild(this._mirvashElement, 'div', 'toolbar toolbar-background');
  private readonly _leftToolbarElement = createChild(this._toolbarElement, 'div', 'toolbar-controls');
  private readonly _tabbedPane = new TabbedPane();
  private readonly _rightToolbarElement: HTMLElement;
  private readonly _errorWarningCountElement: HTMLElement;
  private readonly _overlayView = new ViewWithResizeCallback(() => this._onOverlayResized());
  private readonly _drawer: Drawer;
  private readonly _panelDescriptors = new Map<string, PanelDescriptor>();
  private readonly _lastActivePanelSetting = settings.createSetting('lastActivePanel', '');
  private readonly _history = new PanelHistory();
  private _currentPanel?: Panel;
  /** Where the user was when a key led them to another panel, by the name of the panel left. */
  private readonly _placesLeft = new Map<string, { element: HTMLElement; isField: boolean }>();
  /** Present while it is shown. */
  private _screencastView?: View;
  /** From the first panel on. Until then a selected tab stays blank. */
  private _isRunning = false;
  /** Set while the callback of a late panel runs though the user has chosen another tab since, which then stays. */
  private _keepsTab = false;
  private _shownCounts = '';

  constructor() {
    super();
    this.markAsRoot();
    this.element.classList.add('fill');

    this._toolbarElement.append(this._tabbedPane.headerElement());
    this._rightToolbarElement = createChild(this._toolbarElement, 'div', 'toolbar-controls');
    this._errorWarningCountElement = createChild(this._rightToolbarElement, 'div', 'hidden');
    this._errorWarningCountElement.id = 'error-warning-count';

    this._splitView.show(this.element);
    this._overlayView.element.classList.add('fill');
    this._overlayView.show(this._splitView.firstElement());
    this._tabbedPane.element.classList.add('fill');
    this._tabbedPane.show(createChild(this._mirvashElement, 'div', 'main-window-panels'));
    this._drawer = new Drawer(this);
    this._mirvashElement.append(this._drawer.element);

    Velsor.dockController.addEventListener('DockSideChanged', this._updateSplitView, this);
    this._updateSplitView();
    document.addEventListener('keydown', event => this._keyDown(event));
  }

  /** Whether a dialog or screen lies above the panels, whose keys then rest. */
  isCovered(): boolean {
    return HelpScreen.isVisible() || Boolean(Dialog.currentInstance());
  }

  appendToLeftToolbar(element: Element): void {
    this._leftToolbarElement.append(element);
  }

  appendToRightToolbar(element: Element): void {
    this._rightToolbarElement.append(element);
  }

  drawer(): Drawer {
    return this._drawer;
  }

  /** The outermost element; help screens cover it, the drawer is measured against it. */
  mirvashElement(): HTMLElement {
    return this._mirvashElement;
  }

  /**
   * Adds a tab; its panel is made when the tab is first shown. That which was selected last is selected again, also
   * when it comes late, unless the user has begun to work in another.
   */
  addPanel(descriptor: PanelDescriptor): void {
    const name = descriptor.name();
    this._panelDescriptors.set(name, descriptor);
    this._tabbedPane.appendTab(name, descriptor.title(), new View());
    if (this._isRunning) this._fillTab(name);
    if (this._lastActivePanelSetting.get() === descriptor.lastingName) this._tabbedPane.selectTab(name);
  }

  /** The tab that takes the place of a selected one is nobody's choice. */
  removePanel(name: string): void {
    const lastActive = this._lastActivePanelSetting.get();
    this._tabbedPane.closeTab(name);
    this._lastActivePanelSetting.set(lastActive);
    this._panelDescriptors.delete(name);
    // One that only hides would stay in the document, and the page in its frame would run on.
    Velsor.panels.get(name)?.detach(true);
    Velsor.panels.delete(name);
  }

  panelDescriptor(name: string): PanelDescriptor | undefined {
    return this._panelDescriptors.get(name);
  }

  /**
   * Calls back with the panel, made if needed: at once when its code is there, else when that has come, in the
   * order of asking. Does nothing for a name that has no tab. A user who has chosen another tab meanwhile stays
   * there, whatever the callback shows.
   */
  withPanel<Name extends string>(name: Name, callback: PanelCallback<Name>, failed?: () => void): void {
    const tabId = this._tabbedPane.selectedTabId;
    const descriptor = this._panelDescriptors.get(name);
    descriptor?.piece.use(() => {
      const keptTab = this._keepsTab;
      this._keepsTab ||= tabId !== this._tabbedPane.selectedTabId;
      try {
        descriptor.withPanel(callback as (panel: Panel) => void);
      } finally {
        this._keepsTab = keptTab;
      }
    }, failed);
  }

  /** Selects the tab at once, the first one for an unknown name, and calls back as `withPanel` does. */
  showPanel<Name extends string>(name: Name, callback?: PanelCallback<Name>): void {
    if (!this._keepsTab) {
      this._tabbedPane.selectTab(this._panelDescriptors.has(name) ? name : this._tabbedPane.allTabs()[0]);
    }
    if (callback) this.withPanel(name, callback);
  }

  /**
   * As `showPanel`, for something above the panel that `open` brings up and that takes the keys. Whoever comes from
   * elsewhere and gives that up has not turned to the panel: the next keys do nothing there, instead of going into a file.
   */
  showPanelBelow<Name extends string>(name: Name, open: PanelCallback<Name>, failed?: () => void): void {
    const former = this._currentPanel;
    this.showPanel(name);
    const openAbove: PanelCallback<Name> = panel => {
      if (panel !== former) setCurrentFocusElement(panel.element);
      open(panel);
    };
    this.withPanel(name, openAbove, failed);
  }

  setCurrentPanel(panel: Panel): void {
    this.showPanel(panel.name);
  }

  /** None until the first panel is shown, and while that of the selected tab is on its way. */
  currentPanel(): Panel | undefined {
    return this._currentPanel;
  }

  /** From now on a selected tab shows its panel; the tab selected now is the first. */
  showInitialPanel(): void {
    this._isRunning = true;
    for (const name of this._panelDescriptors.keys()) this._fillTab(name);
    const lastActive = this._lastActivePanelSetting.get();
    this._tabbedPane.addEventListener('TabSelected', this._tabSelected, this);
    this._tabSelected();
    // The tab of an extension comes later.
    if (lastActive) this._lastActivePanelSetting.set(lastActive);
    for (const type of ['keydown', 'pointerdown'])
      window.addEventListener(type, () => this._rememberTab(), { capture: true, once: true });
    this._drawer.showOnLoadIfNecessary();
  }

  /** Calls back when the selected tab has its panel, or has learnt that it cannot have it. */
  afterSelectedPanel(callback: () => void): void {
    this.withPanel(this._tabbedPane.selectedTabId ?? '', callback, callback);
  }

  private _fillTab(name: string): void {
    this._tabbedPane.setTabViewFactory(name, (arrived, failed) =>
      this.withPanel(
        name,
        panel => {
          arrived(panel);
          if (this._tabbedPane.visibleView !== panel) return;
          this._currentPanel = panel;
          focusPanel(panel);
        },
        failed,
      ),
    );
  }

  private _tabSelected(): void {
    const { selectedTabId: name, visibleView } = this._tabbedPane;
    if (name === undefined) return;
    Velsor.domAgent.endHighlight();
    this._currentPanel = visibleView instanceof Panel ? visibleView : undefined;
    this._placesLeft.delete(name);
    this._rememberTab();
    this._history.push(name);
    userMetrics.panelShown(name);
    if (this._currentPanel) focusPanel(this._currentPanel);
  }

  private _rememberTab(): void {
    const descriptor = this._panelDescriptors.get(this._tabbedPane.selectedTabId ?? '');
    if (descriptor) this._lastActivePanelSetting.set(descriptor.lastingName);
  }

  closeViewInDrawer(id: string): void {
    this._drawer.closeView(id);
  }

  showCloseableViewInDrawer(id: string, title: string, view: View): void {
    this._drawer.showCloseableView(id, title, view);
  }

  registerViewInDrawer(id: string, title: string, factory: ViewFactory): void {
    this._drawer.registerView(id, title, factory);
  }

  unregisterViewInDrawer(id: string): void {
    this._drawer.unregisterView(id);
  }

  showViewInDrawer(id: string): void {
    this._drawer.showView(id);
  }

  revealViewInDrawer(id: string): void {
    this._drawer.revealView(id);
  }

  selectedViewInDrawer(): string | undefined {
    return this._drawer.selectedViewId();
  }

  closeDrawer(): void {
    this._drawer.hide();
  }

  override defaultFocusedElement(): HTMLElement | undefined {
    return this._currentPanel?.defaultFocusedElement();
  }

  override onResize(): void {
    this._shareWidth();
    this._drawer.resize();
  }

  /** Left of the panels, whatever the dock side is or becomes. */
  showScreencastView(view: View): void {
    this._screencastView = view;
    this._updateSplitView();
    view.show(this._overlayView.element);
  }

  hideScreencastView(): void {
    this._screencastView?.detach();
    this._screencastView = undefined;
    this._updateSplitView();
  }

  /** Whether the inspected page is drawn into the front-end's own window. */
  private _hasOverlaidContents(): boolean {
    return Boolean(queryParamsObject.overlayContents) && Velsor.dockController.dockSide() !== 'undocked';
  }

  private _updateSplitView(): void {
    if (!this._screencastView && !this._hasOverlaidContents()) {
      this._splitView.showOnlySecond();
      return;
    }
    this._shareWidth();
    const isVertical = Boolean(this._screencastView) || Velsor.dockController.dockSide() === 'right';
    const [resizer, other] = [this._splitView.resizerElement(), this._tabbedPane.headerElement()];
    this._splitView.setVertical(isVertical);
    this._splitView.uninstallResizer(isVertical ? other : resizer);
    this._splitView.installResizer(isVertical ? resizer : other);
    this._splitView.showBoth();
  }

  private _shareWidth(): void {
    const hasScreencast = Boolean(this._screencastView);
    this._splitView.setMainElementConstraints(hasScreencast ? leastScreencastWidth : 0);
    this._splitView.setDefaultSidebarWidth(
      hasScreencast ? Math.round(this.element.offsetWidth * panelsShareBesideScreencast) : defaultPanelsSize,
    );
  }

  private _onOverlayResized(): void {
    if (this._hasOverlaidContents()) {
      const size = Math.ceil(this._splitView.sidebarSize() * Velsor.zoomFactor());
      const isVertical = this._splitView.isVertical();
      const [bottom, right] = isVertical ? [0, size + overlayResizerWidth] : [size, 0];
      ScrutorFrontendHost.setContentsInsets(0, 0, bottom, right);
    }
    this._drawer.resize();
  }

  setErrorAndWarningCounts(errors: number, warnings: number): void {
    // Called for every message of the console, most of which are neither.
    const counts = `${errors},${warnings}`;
    if (this._shownCounts === counts) return;
    this._shownCounts = counts;
    const counter = this._errorWarningCountElement;
    counter.classList.toggle('hidden', !errors && !warnings);
    if (errors || warnings) {
      removeChildren(counter);
      const texts: string[] = [];
      if (errors) {
        texts.push(errors === 1 ? UIString('%d error', errors) : UIString('%d errors', errors));
        appendCount('error', errors);
      }
      if (warnings) {
        texts.push(warnings === 1 ? UIString('%d warning', warnings) : UIString('%d warnings', warnings));
        appendCount('warning', warnings);
      }
      counter.title = texts.join(', ');
    }
    this._tabbedPane.headerResized();

    function appendCount(kind: string, count: number): void {
      createChild(counter, 'div', `${kind}-icon-small`);
      const number = createChild(counter, 'span');
      number.id = `${kind}-count`;
      number.textContent = String(count);
    }
  }

  private _keyDown(event: KeyboardEvent): void {
    if (!KeyboardShortcut.eventHasCtrlOrMeta(event) || this.isCovered()) return;
    const isPlain = !event.shiftKey && !event.altKey;
    const digit = digitOf(event);
    if (digit && isPlain && settings.shortcutPanelSwitch.get()) {
      const name = this._tabbedPane.allTabs()[digit - 1];
      if (name !== undefined) this._goTo(name, event);
      consume(event, true);
      return;
    }
    const step = bracketStepOf(event);
    if (!step) return;
    if (isPlain) this._showNeighbour(step, event);
    else if (!event.altKey || !this._history.move(step, name => this._goTo(name, event))) return;
    consume(event, true);
  }

  private _showNeighbour(step: -1 | 1, event: KeyboardEvent): void {
    const names = this._tabbedPane.allTabs();
    const index = names.indexOf(this._tabbedPane.selectedTabId ?? '');
    if (index >= 0) this._goTo(names.at((index + step) % names.length)!, event);
  }

  /**
   * Whoever comes back to a panel goes on in the field that they left there, or in the list, where the panel would give
   * them a text instead. When a field has closed, nobody has the focus: the next keys may still be meant for it, and
   * would change a file or delete a node.
   */
  private _goTo(name: string, { target }: KeyboardEvent): void {
    const panel = this._currentPanel;
    const isPlace = target instanceof HTMLElement && !target.matches('button, [role="textbox"]');
    if (panel && isPlace && target !== panel.element && panel.element.contains(target)) {
      // In the list beside a radio button, the arrows that were to choose another one would select what Delete removes.
      const isField = isBeingEdited(target) || target.matches('[type="radio"]');
      this._placesLeft.set(panel.name, { element: target, isField });
    }
    const place = this._placesLeft.get(name);
    this.showPanel(name);
    if (!place || this._currentPanel?.name !== name) return;
    const { element, isField } = place;
    if (isField || isBeingEdited(document.activeElement))
      setCurrentFocusElement(canTakeFocus(element) ? element : undefined);
  }
}

/** A panel that a pause or a late answer brings up takes no keys from a text, and none into one. */
function focusPanel(panel: Panel): void {
  if (isUserActing() || !isBeingEdited(panel.defaultFocusedElement())) offerFocus(panel);
  shelterFocus(panel.element);
}

/** 1 to 9, of the digit row or the keypad. Without Num Lock the keypad has End and arrows instead. */
function digitOf(event: KeyboardEvent): number | undefined {
  const code = keyCodeOf(event);
  const digit = code - (code > 96 ? 96 : 48);
  return digit >= 1 && digit <= 9 ? digit : undefined;
}

/** The two keys count by their place, since many layouts have no key for the brackets themselves. */
function bracketStepOf(event: KeyboardEvent): -1 | 1 | undefined {
  if (typesByAltGraph(event)) return undefined;
  // Some layouts have the key there with which the browser zooms in.
  if (!event.altKey && (event.key === '+' || event.key === '=')) return undefined;
  if (event.code === 'BracketLeft') return -1;
  return event.code === 'BracketRight' ? 1 : undefined;
}
