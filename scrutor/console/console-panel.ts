import { Velsor } from '../foundation/velsor.ts';
import type { SearchableView } from '../grids/find/searchable-view.ts';
import { Panel } from '../shell/panel.ts';
import { View } from '../ui/view/view.ts';
import { clearConsole, clearShortcuts } from './console-prompt.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    console: ConsolePanel;
  }
}

/** Where the console stands in the drawer. */
class ConsoleViewWrapper extends View {
  constructor() {
    super();
    this.element.classList.add('fill', 'console-view-wrapper');
  }

  override defaultFocusedElement(): HTMLElement {
    return Velsor.consoleView.defaultFocusedElement();
  }

  /** The drawer has opened. */
  afterShow(): void {
    Velsor.consoleView.afterShow();
  }
}

/** Takes the console while it is the current panel, and lends it to the drawer for the rest of the time. */
export class ConsolePanel extends Panel {
  private readonly _view = Velsor.consoleView;
  private _wrapper: ConsoleViewWrapper | undefined;
  /** Whether the drawer had to give way. */
  private _drawerWasVisible = false;

  constructor() {
    super('console');
    // Also while a text of the list is selected, which takes the focus from the prompt, and when nobody has the focus,
    // where the target holds the panel. The drawer and the device's mirror beside it have their own use for the keys.
    const isMeant = (target: Node) => this.element.contains(target) || target.contains(this.element);
    this.registerShortcuts(clearShortcuts(), ({ target }) => isMeant(target as Node) && clearConsole());
  }

  /** The drawer's view, the same one each time. */
  createView(): View {
    if (!this._wrapper) {
      this._wrapper = new ConsoleViewWrapper();
      if (!this.isShowing()) this._view.show(this._wrapper.element);
    }
    return this._wrapper;
  }

  override searchableView(): SearchableView {
    return this._view.searchableView();
  }

  override defaultFocusedElement(): HTMLElement {
    return this._view.defaultFocusedElement();
  }

  override wasShown(): void {
    super.wasShown();
    const drawer = Velsor.scrutorView.drawer();
    if (drawer.visible() && drawer.selectedViewId() === 'console') {
      drawer.hide(true);
      this._drawerWasVisible = true;
    }
    this._view.show(this.element);
  }

  override willHide(): void {
    const drawer = Velsor.scrutorView.drawer();
    // Whoever has turned to another of its tabs meanwhile has opened or closed it since.
    if (this._drawerWasVisible && drawer.selectedViewId() === 'console') drawer.show(true);
    this._drawerWasVisible = false;
    super.willHide();
    if (this._wrapper) this._view.show(this._wrapper.element);
  }
}
