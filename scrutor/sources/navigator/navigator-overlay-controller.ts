import { createElementWithClass } from '../../foundation/page/elements.ts';
import { consume, isHandled } from '../../foundation/page/events.ts';
import { Preferences } from '../../foundation/settings/preferences.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { SidebarOverlay } from '../../ui/view/sidebar/sidebar-overlay.ts';
import type { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import type { View } from '../../ui/view/view.ts';
import './navigator-overlay-controller.css';

/** Pinned beside the editor, hidden, or lying over it. The button goes through them in this order. */
type NavigatorState = 'left' | 'right' | 'overlay';

/** Room for the navigator's three tabs and the button beside them, in px. */
const defaultOverlayWidth = 255;

/** Decides where the navigator is shown, and remembers whether the user wants it pinned. */
export class NavigatorOverlayController {
  private readonly _navigatorHidden = settings.createSetting('navigatorHidden', false);
  private readonly _navigatorWasOnceHidden = settings.createSetting('navigatorWasOnceHidden', false);
  private readonly _overlayWidth = settings.createSetting(
    'scriptsPanelNavigatorOverlayWidth',
    defaultOverlayWidth,
  );
  private readonly _navigatorShowHideButton = new StatusBarButton('', 'navigator-show-hide-button', 3);
  private readonly _navigatorSidebarResizeWidgetElement = createResizeWidget();
  /** While it is shown. Aborting removes the listeners that close it. */
  private _overlay: { sidebar: SidebarOverlay; listeners: AbortController } | undefined;

  constructor(
    private readonly _parentSidebarView: SidebarView,
    private readonly _navigatorView: View,
    private readonly _editorView: View,
  ) {
    _editorView.element.classList.add('beside-navigator');
    _editorView.element.append(this._navigatorSidebarResizeWidgetElement);
    _parentSidebarView.installResizer(this._navigatorSidebarResizeWidgetElement);
    this._navigatorShowHideButton.addEventListener('click', this._toggleNavigator, this);
    this._setPinned(!this._navigatorHidden.get());
  }

  /** Whoever has never hidden the navigator themselves is shown that it exists. */
  wasShown(): void {
    setTimeout(() => {
      if (this._navigatorHidden.get() && !this._navigatorWasOnceHidden.get()) this.showNavigatorOverlay();
    });
  }

  isNavigatorPinned(): boolean {
    return this._navigatorShowHideButton.state === 'left';
  }

  /** False while it is shown as an overlay. */
  isNavigatorHidden(): boolean {
    return this._navigatorShowHideButton.state === 'right';
  }

  /** Only a hidden navigator can be shown so. */
  showNavigatorOverlay(): void {
    if (!this.isNavigatorHidden()) return;
    this._setState('overlay', UIString('Pin navigator'), this._navigatorView);
    const sidebar = new SidebarOverlay(
      this._navigatorView,
      this._overlayWidth.name,
      Preferences.minScriptsSidebarWidth,
    );
    sidebar.resizerWidgetElement = createResizeWidget();
    const listeners = new AbortController();
    this._overlay = { sidebar, listeners };

    const { signal } = listeners;
    const { element } = this._parentSidebarView;
    const closeIfOutside = ({ target }: MouseEvent) => {
      if (!sidebar.element.contains(target as Node)) this.hideNavigatorOverlay();
    };
    sidebar.element.addEventListener('keydown', event => this._keyDown(event), { signal });
    // The editor keeps some of its presses to itself.
    element.addEventListener('mousedown', closeIfOutside, { capture: true, signal });
    sidebar.show(element);
    this._navigatorView.focus();
  }

  hideNavigatorOverlay(): void {
    if (!this._overlay) return;
    this._innerHideNavigatorOverlay();
    this._setPinned(false);
    this._editorView.focus();
  }

  private _toggleNavigator(): void {
    if (this.isNavigatorPinned()) this._hidePinnedNavigator();
    else if (this.isNavigatorHidden()) this.showNavigatorOverlay();
    else this._pinNavigator();
  }

  private _hidePinnedNavigator(): void {
    this._setPinned(false);
    this._editorView.focus();
    this._navigatorWasOnceHidden.set(true);
    this._navigatorHidden.set(true);
  }

  private _pinNavigator(): void {
    this._innerHideNavigatorOverlay();
    this._setPinned(true);
    this._navigatorView.focus();
    this._navigatorHidden.set(false);
  }

  private _innerHideNavigatorOverlay(): void {
    const { sidebar, listeners } = this._overlay!;
    // First: hiding commits a name that is being edited, and whoever waits for that closes the overlay too.
    this._overlay = undefined;
    listeners.abort();
    sidebar.hide();
  }

  private _setPinned(isPinned: boolean): void {
    this._editorView.element.classList.toggle('navigator-hidden', !isPinned);
    this._navigatorSidebarResizeWidgetElement.classList.toggle('hidden', !isPinned);
    if (isPinned) {
      this._setState('left', UIString('Hide navigator'), this._editorView);
      this._parentSidebarView.showSidebarElement();
      this._navigatorView.show(this._parentSidebarView.sidebarElement);
    } else {
      this._setState('right', UIString('Show navigator'), this._parentSidebarView);
      // While it can still be asked how far it is scrolled.
      this._navigatorView.detach();
      this._parentSidebarView.hideSidebarElement();
    }
  }

  private _setState(state: NavigatorState, title: string, holder: { element: HTMLElement }): void {
    const button = this._navigatorShowHideButton;
    button.state = state;
    button.title = title;
    holder.element.append(button.element);
  }

  private _keyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || isHandled(event)) return;
    this.hideNavigatorOverlay();
    consume(event, true);
  }
}

function createResizeWidget(): HTMLElement {
  return createElementWithClass('div', 'resizer-widget navigator-resizer-widget');
}
