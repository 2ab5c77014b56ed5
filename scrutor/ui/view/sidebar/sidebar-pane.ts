import './sidebar-pane.css';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume, isEnterKey } from '../../../foundation/page/events.ts';
import { keyCodeOf } from '../../../foundation/page/keys.ts';
import type { EventTable } from '../../../foundation/velsor-object.ts';
import { KeyboardShortcut } from '../../input/keyboard-shortcut.ts';
import { TabbedPane } from '../tabs/tabbed-pane.ts';
import { View } from '../view.ts';

export interface SidebarPaneEvents {
  wasShown: undefined;
}

/** A titled pane of a sidebar, to be put into a `SidebarPaneStack` or a `SidebarTabbedPane`. */
export class SidebarPane<Events extends EventTable = object> extends View<SidebarPaneEvents & Events> {
  static readonly EventTypes = { wasShown: 'wasShown' } as const;

  /** Buttons and the like; whoever holds the pane places it. */
  readonly titleElement = createElementWithClass('div', 'sidebar-pane-toolbar');
  readonly bodyElement = createChild(this.element, 'div', 'sidebar-pane-body');
  private _expandCallback: (() => void) | undefined;
  private _expandPending = false;
  private _removeCallback: (() => void) | undefined;

  constructor(private readonly _title: string) {
    super();
    this.element.classList.add('sidebar-pane');
  }

  title(): string {
    return this._title;
  }

  /** The class picks the glyph: "add", "refresh", or one of the pane's own that sets `--icon`. */
  addTitleButton(className: string, tooltip: string, handler: () => void): HTMLButtonElement {
    const button = createChild(this.titleElement, 'button', `pane-title-button ${className}`);
    button.type = 'button';
    button.title = tooltip;
    button.addEventListener('click', event => {
      // The title bar would toggle the pane.
      consume(event);
      handler();
    });
    return button;
  }

  /** For panes that must fill themselves before they can be expanded. */
  prepareContent(callback: () => void): void {
    callback();
  }

  /** Before the pane has a holder, the wish is kept. */
  expand(): void {
    this.prepareContent(() => this.onContentReady());
  }

  onContentReady(): void {
    if (this._expandCallback) this._expandCallback();
    else this._expandPending = true;
  }

  setExpandCallback(callback: () => void): void {
    this._expandCallback = callback;
    if (!this._expandPending) return;
    this._expandPending = false;
    callback();
  }

  /** For who holds the pane: takes away what stands for it there. */
  setRemoveCallback(callback: () => void): void {
    this._removeCallback = callback;
  }

  remove(): void {
    this._removeCallback?.();
    this.detach(true);
  }

  override wasShown(): void {
    super.wasShown();
    (this as SidebarPane).dispatchEventToListeners('wasShown');
  }
}

/** A quiet line in a pane's body: what stands there in place of rows, or a remark about them. */
export function createInfoElement(text = ''): HTMLElement {
  const element = createElementWithClass('div', 'info');
  element.textContent = text;
  return element;
}

/** The bar over a pane in a stack; it expands and collapses the pane. */
export class SidebarPaneTitle {
  readonly element: HTMLElement;

  constructor(
    container: Element,
    private readonly _pane: SidebarPane,
  ) {
    this.element = createChild(container, 'div', 'sidebar-pane-title');
    this.element.textContent = _pane.title();
    this.element.tabIndex = 0;
    this.element.addEventListener('click', () => this._toggleExpanded());
    this.element.addEventListener('keydown', event => {
      if (event.target !== this.element) return;
      if (!isEnterKey(event) && keyCodeOf(event) !== KeyboardShortcut.Keys.Space.code) return;
      // Space would scroll the panes by a page as well.
      event.preventDefault();
      this._toggleExpanded();
    });
    this.element.append(_pane.titleElement);
    _pane.setExpandCallback(() => this._expand());
    _pane.setRemoveCallback(() => this.element.remove());
  }

  private _expand(): void {
    this.element.classList.add('expanded');
    this._pane.show(this.element.parentElement!, this.element.nextSibling);
  }

  private _collapse(): void {
    this.element.classList.remove('expanded');
    if (this._pane.element.parentElement === this.element.parentElement) this._pane.detach();
  }

  private _toggleExpanded(): void {
    if (this.element.classList.contains('expanded')) this._collapse();
    else this._pane.expand();
  }
}

/** Panes below one another, each with a title bar; they start collapsed. */
export class SidebarPaneStack extends View {
  constructor() {
    super();
    this.element.className = 'sidebar-pane-stack fill';
  }

  addPane(pane: SidebarPane): void {
    new SidebarPaneTitle(this.element, pane);
  }
}

/** Panes as tabs; expanding one selects its tab. */
export class SidebarTabbedPane extends TabbedPane {
  constructor() {
    super();
    this.setRetainTabsOrder(true);
    this.element.classList.add('sidebar-tabbed-pane');
  }

  addPane(pane: SidebarPane): void {
    const title = pane.title();
    // An extension may give its pane the title of another.
    let id = title;
    while (this.hasTab(id)) id += '+';
    this.appendTab(id, title, pane);
    pane.element.append(pane.titleElement);
    pane.setExpandCallback(() => this.selectTab(id));
    pane.setRemoveCallback(() => this.closeTab(id));
  }
}
