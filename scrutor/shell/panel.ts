import './panel.css';
import { consume } from '../foundation/page/events.ts';
import { enclosingNodeOrSelfWithClass, isAncestor } from '../foundation/page/nodes.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { EventTable, VelsorEvent } from '../foundation/velsor-object.ts';
import { SearchableView } from '../grids/find/searchable-view.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import { type ShortcutHandler, Shortcuts } from '../ui/input/shortcuts.ts';
import { SidebarPosition, SidebarView } from '../ui/view/sidebar/sidebar-view.ts';
import { View } from '../ui/view/view.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** The panels that exist, by name. */
    panels: Map<string, Panel>;
  }
}

/** A top-level tab of the main window. */
export class Panel<Events extends EventTable = object> extends View<Events> {
  private readonly _shortcuts = new Shortcuts();
  splitView?: SidebarView;
  sidebarElement?: Element;
  sidebarTreeElement?: HTMLOListElement;

  /** The name is the panel's identity: its tab, its place in the history and its stored sizes go by it. */
  constructor(private readonly _panelName: string) {
    super();
    this.element.classList.add('panel', _panelName);
    // Takes the focus when its tab is selected, so that keys no longer go to the drawer.
    this.element.tabIndex = -1;
    Velsor.panels ??= new Map();
    Velsor.panels.set(_panelName, this);
  }

  get name(): string {
    return this._panelName;
  }

  reset(): void {}

  /** The tree of the sidebar, if there is one. A focus inside the panel stays where it is. */
  override defaultFocusedElement(): HTMLElement {
    const hasFocus = isAncestor(this.element, document.activeElement);
    return hasFocus ? this.element : (this.sidebarTreeElement ?? this.element);
  }

  /** The bar that this panel's find keys open. */
  searchableView(): SearchableView | undefined {
    return undefined;
  }

  replaceSelectionWith(_text: string): void {}

  replaceAllWith(_query: string, _text: string): void {}

  /** Splits the panel once; its size is remembered under the panel's name. */
  createSidebarView(
    parentElement: HTMLElement = this.element,
    position: SidebarPosition = SidebarPosition.Start,
    defaultWidth?: number,
    defaultHeight?: number,
  ): void {
    if (this.splitView) return;
    this.splitView = new SidebarView(position, `${this._panelName}SidebarWidth`, defaultWidth, defaultHeight);
    this.splitView.show(parentElement);
    this.splitView.addEventListener('Resized', this.sidebarResized, this);
    this.sidebarElement = this.splitView.sidebarElement;
  }

  get statusBarItems(): HTMLElement[] {
    return [];
  }

  sidebarResized(_event: VelsorEvent<number>): void {}

  statusBarResized(): void {}

  /** For a panel that copies something else than the selected text. */
  handleCopyEvent?(event: ClipboardEvent): void;

  /** Shows the resource behind a link, if this panel can. */
  showAnchorLocation(_anchor: HTMLAnchorElement): boolean {
    return false;
  }

  override elementsToRestoreScrollPositionsFor(): HTMLElement[] {
    return [];
  }

  /** The panel's own keys first, then those of its find bar. A key that was dealt with is consumed. */
  handleShortcut(event: KeyboardEvent): void {
    if (!this._shortcuts.handle(event) && this._handleFindKey(event)) consume(event, true);
  }

  /** For the time while something covers the panel, whose keys then rest. */
  keepShortcutFromBrowser(event: KeyboardEvent): void {
    this._shortcuts.keepFromBrowser(event);
  }

  private _handleFindKey(event: KeyboardEvent): boolean {
    const { target } = event;
    const bar = this.searchableView();
    const searched = enclosingNodeOrSelfWithClass(target, 'searchable-view');
    // What has the focus in the drawer may have a find bar of its own.
    if (!bar || (searched && !isAncestor(this.element, searched))) return false;
    const key = KeyboardShortcut.makeKeyFromEvent(event);
    const isCancelKey = SearchableView.cancelSearchShortcuts().some(shortcut => shortcut.key === key);
    // In a field that is edited in place, the key cancels that edit.
    if (isCancelKey && target instanceof Element && target.closest('.editing, .being-edited')) return false;
    return bar.handleKey(key);
  }

  registerShortcuts(keys: ShortcutDescriptor[], handler: ShortcutHandler): void {
    this._shortcuts.add(keys, handler);
  }
}
