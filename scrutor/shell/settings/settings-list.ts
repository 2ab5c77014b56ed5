import './settings-list.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';

/** Null names the row of an editable list that takes new entries. */
export type SettingsListItemId = string | null;

export type SettingsListItemRenderer = (
  columnElement: HTMLElement,
  columnId: string,
  itemId: SettingsListItemId,
) => void;

export interface SettingsListEvents {
  Selected: SettingsListItemId;
  Removed: SettingsListItemId;
  DoubleClicked: SettingsListItemId;
}

/**
 * Items in columns, which can be selected and removed. It knows them by their ids only: the owner draws them,
 * and keeps what they stand for.
 */
export class SettingsList extends VelsorObject<SettingsListEvents> {
  static readonly Events = {
    Selected: 'Selected',
    Removed: 'Removed',
    DoubleClicked: 'DoubleClicked',
  } as const;

  readonly element = createElementWithClass('div', 'settings-list');
  /** In display order. */
  private _ids: SettingsListItemId[] = [];
  private readonly _items = new Map<SettingsListItemId, HTMLElement>();
  private _selectedId: SettingsListItemId | undefined;

  constructor(
    private readonly _columns: string[],
    private readonly _itemRenderer: SettingsListItemRenderer,
  ) {
    super();
    this.element.tabIndex = -1;
  }

  /** Puts the item before another one, or last. */
  addItem(itemId: SettingsListItemId, beforeId?: SettingsListItemId): HTMLElement {
    const item = createElementWithClass('div', 'settings-list-item');
    const contents = createChild(item, 'div', 'settings-list-item-contents');
    const columns = createChild(contents, 'div', 'settings-list-item-columns');
    for (const columnId of this._columns)
      this._itemRenderer(createChild(columns, 'div', 'list-column'), columnId, itemId);
    contents.append(this._createRemoveButton(itemId));
    contents.addEventListener('click', event => this.selectItem(itemId, event));
    contents.addEventListener('dblclick', () => this.dispatchEventToListeners('DoubleClicked', itemId));

    const next = beforeId === undefined ? undefined : this._items.get(beforeId);
    this.element.insertBefore(item, next ?? null);
    this._ids.splice(next ? this._ids.indexOf(beforeId!) : this._ids.length, 0, itemId);
    this._items.set(itemId, item);
    return item;
  }

  private _createRemoveButton(itemId: SettingsListItemId): HTMLElement {
    const button = createElementWithClass('button', 'remove-item-button');
    button.type = 'button';
    button.value = 'Remove';
    button.title = UIString('Remove');
    button.addEventListener('click', event => {
      button.disabled = true;
      this.removeItem(itemId);
      this.dispatchEventToListeners('Removed', itemId);
      consume(event);
    });
    return button;
  }

  /** The selection moves from a removed item to the first one that is left. */
  removeItem(id: SettingsListItemId): void {
    const item = this._items.get(id);
    if (!item) return;
    item.remove();
    this._items.delete(id);
    this._ids = this._ids.filter(other => other !== id);
    if (id !== this._selectedId) return;
    this._selectedId = undefined;
    if (this._ids.length) this.selectItem(this._ids[0]);
  }

  itemIds(): SettingsListItemId[] {
    return [...this._ids];
  }

  columns(): string[] {
    return [...this._columns];
  }

  selectedId(): SettingsListItemId | undefined {
    return this._selectedId;
  }

  /** The row for new entries does not count. */
  selectedItem(): HTMLElement | undefined {
    return typeof this._selectedId === 'string' ? this._items.get(this._selectedId) : undefined;
  }

  itemForId(itemId: SettingsListItemId): HTMLElement | undefined {
    return this._items.get(itemId);
  }

  /** Announces the selection also when it is the old one. */
  selectItem(id: SettingsListItemId, event?: Event): void {
    if (this._selectedId !== undefined) this._items.get(this._selectedId)?.classList.remove('selected');
    this._selectedId = id;
    this._items.get(id)?.classList.add('selected');
    this.dispatchEventToListeners('Selected', id);
    if (event) consume(event);
  }
}
