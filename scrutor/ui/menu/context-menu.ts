import { consume } from '../../foundation/page/events.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { type ContextMenuDescriptor, setCurrentMenu } from './menu-choice.ts';
import { SoftContextMenu } from './soft-context-menu.ts';

export type ContextMenuItemType = 'item' | 'separator' | 'checkbox' | 'subMenu';

export class ContextMenuItem {
  protected readonly _contextMenu: ContextMenu;
  private readonly _id: number | undefined;

  /** Without a top-level menu the entry is one itself. */
  constructor(
    topLevelMenu: ContextMenu | undefined,
    private readonly _type: ContextMenuItemType,
    protected readonly _label = '',
    private _disabled = false,
    private readonly _checked = false,
  ) {
    this._contextMenu = topLevelMenu ?? (this as unknown as ContextMenu);
    if (_type === 'item' || _type === 'checkbox') this._id = this._contextMenu.nextId();
  }

  /** Only plain and checkbox items have one. */
  id(): number | undefined {
    return this._id;
  }

  type(): ContextMenuItemType {
    return this._type;
  }

  isEnabled(): boolean {
    return !this._disabled;
  }

  setEnabled(enabled: boolean): void {
    this._disabled = !enabled;
  }

  _buildDescriptor(): ContextMenuDescriptor {
    const label = this._label;
    const enabled = !this._disabled;
    switch (this._type) {
      case 'item':
        return { type: 'item', id: this._id!, label, enabled };
      case 'checkbox':
        return { type: 'checkbox', id: this._id!, label, checked: this._checked, enabled };
      default:
        return { type: 'separator' };
    }
  }
}

/** Separators are only asked for: none stands first, last or beside another. */
export class ContextSubMenuItem extends ContextMenuItem {
  protected readonly _items: ContextMenuItem[] = [];
  private _pendingSeparator = false;

  constructor(topLevelMenu: ContextMenu | undefined, label = '', disabled = false) {
    super(topLevelMenu, 'subMenu', label, disabled);
  }

  appendItem(label: string, handler?: () => void, disabled?: boolean): ContextMenuItem {
    const item = new ContextMenuItem(this._contextMenu, 'item', label, disabled);
    this._contextMenu._setHandler(item.id()!, handler);
    return this._pushItem(item);
  }

  /** What choosing the entry toggles is up to the handler. */
  appendCheckboxItem(
    label: string,
    handler?: () => void,
    checked?: boolean,
    disabled?: boolean,
  ): ContextMenuItem {
    const item = new ContextMenuItem(this._contextMenu, 'checkbox', label, disabled, checked);
    this._contextMenu._setHandler(item.id()!, handler);
    return this._pushItem(item);
  }

  appendSubMenuItem(label: string, disabled?: boolean): ContextSubMenuItem {
    return this._pushItem(new ContextSubMenuItem(this._contextMenu, label, disabled));
  }

  appendSeparator(): void {
    if (this._items.length) this._pendingSeparator = true;
  }

  isEmpty(): boolean {
    return !this._items.length;
  }

  override _buildDescriptor(): ContextMenuDescriptor {
    const subItems = this._buildDescriptors();
    return { type: 'subMenu', label: this._label, enabled: this.isEnabled(), subItems };
  }

  protected _buildDescriptors(): ContextMenuDescriptor[] {
    return this._items.map(item => item._buildDescriptor());
  }

  private _pushItem<Item extends ContextMenuItem>(item: Item): Item {
    if (this._pendingSeparator) this._items.push(new ContextMenuItem(this._contextMenu, 'separator'));
    this._pendingSeparator = false;
    this._items.push(item);
    return item;
  }
}

/** Adds what it offers for the target, and nothing for a target that it does not know. */
export interface ContextMenuProvider {
  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: object): void;
}

/** Built for one "contextmenu" event, shown once. */
export class ContextMenu extends ContextSubMenuItem {
  private static readonly _providers: ContextMenuProvider[] = [];
  private static _useSoftMenu = false;

  private readonly _handlers = new Map<number, () => void>();
  private _nextId = 0;

  constructor(private readonly _event: MouseEvent) {
    super(undefined);
  }

  static registerProvider(provider: ContextMenuProvider): void {
    ContextMenu._providers.push(provider);
  }

  /** Whether menus are drawn in the page even though the host has menus of its own. */
  static setUseSoftMenu(useSoftMenu: boolean): void {
    ContextMenu._useSoftMenu = useSoftMenu;
  }

  nextId(): number {
    return this._nextId++;
  }

  /** Asks the registered providers, in their order; the entries of each stand apart. */
  appendApplicableItems(target: object): void {
    for (const provider of ContextMenu._providers) {
      this.appendSeparator();
      provider.appendApplicableItems(this._event, this, target);
      this.appendSeparator();
    }
  }

  /** An empty menu is not shown, and its event is left alone. */
  show(): void {
    const descriptors = this._buildDescriptors();
    if (!descriptors.length) return;
    setCurrentMenu(this._handlers);
    if (ContextMenu._useSoftMenu) new SoftContextMenu(descriptors).show(this._event);
    else ScrutorFrontendHost.showContextMenu?.(this._event, descriptors);
    consume(this._event);
  }

  _setHandler(id: number, handler: (() => void) | undefined): void {
    if (handler) this._handlers.set(id, handler);
  }
}
