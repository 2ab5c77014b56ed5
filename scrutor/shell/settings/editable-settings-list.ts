import { createChild } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { watchField } from '../../ui/input/field-watch.ts';
import { SettingsList, type SettingsListItemId } from './settings-list.ts';

/** The texts of a row by column. */
export type SettingsListData = Record<string, string>;

interface Cell {
  input: HTMLInputElement;
  /** Shows the committed text; the row for new entries has none. */
  text?: HTMLElement;
}

/**
 * A list whose items turn into text fields when they are clicked. Its last row takes new entries.
 *
 * Nothing changes here by itself when an edit is committed: the owner changes its data and replaces the item,
 * and adds new ones before the last row.
 */
export class EditableSettingsList extends SettingsList {
  private readonly _cells = new Map<SettingsListItemId, Map<string, Cell>>();
  private _editedId: SettingsListItemId | undefined;

  constructor(
    columns: string[],
    /** Gives the text of an item's column. */
    private readonly _valuesProvider: (itemId: string, columnId: string) => string,
    /** Names the columns whose texts are not valid. */
    private readonly _validateHandler: (itemId: SettingsListItemId, data: SettingsListData) => string[],
    private readonly _editHandler: (itemId: SettingsListItemId, data: SettingsListData) => void,
  ) {
    super(columns, (element, columnId, itemId) => this._renderColumn(element, columnId, itemId));
    this.addItem(null).classList.add('item-editing', 'add-list-item');
  }

  override addItem(itemId: SettingsListItemId, beforeId?: SettingsListItemId): HTMLElement {
    this._cells.set(itemId, new Map());
    const item = super.addItem(itemId, beforeId);
    item.classList.add('editable');
    return item;
  }

  override removeItem(id: SettingsListItemId): void {
    // First, since a field that has the focus loses it while it is taken out, which would commit its text.
    this._cells.delete(id);
    if (id === this._editedId) this._editedId = undefined;
    super.removeItem(id);
  }

  private _renderColumn(element: HTMLElement, columnId: string, itemId: SettingsListItemId): void {
    element.classList.add(`settings-list-column-${columnId}`);
    const cell: Cell = { input: document.createElement('input') };
    const { input } = cell;
    input.className = 'list-column-editor';
    input.type = 'text';
    input.placeholder = columnId === 'url' ? UIString('URL prefix') : UIString('Folder path');
    if (itemId !== null) {
      const value = this._valuesProvider(itemId, columnId);
      cell.text = createChild(element, 'span', 'list-column-text');
      cell.text.textContent = value;
      cell.text.title = value;
      input.value = value;
      element.addEventListener('click', event => this._startEditing(itemId, columnId, event));
    }
    input.addEventListener('input', () => this._validate(itemId));
    watchField(input, { left: goal => this._left(itemId, goal), takenAway: () => this._left(itemId) });
    element.append(input);
    this._cells.get(itemId)!.set(columnId, cell);
  }

  private _startEditing(itemId: string, columnId: string, event: MouseEvent): void {
    if (itemId === this._editedId) return;
    consume(event);
    this._editedId = itemId;
    this.itemForId(itemId)!.classList.add('item-editing');
    const isOnText = event.target !== event.currentTarget;
    const { input } = this._cells.get(itemId)!.get(isOnText ? this.columns()[0] : columnId)!;
    input.focus();
    input.select();
  }

  private _left(itemId: SettingsListItemId, goal?: HTMLElement): void {
    const cells = this._cells.get(itemId);
    if (!cells || [...cells.values()].some(({ input }) => input === goal)) return;
    if (itemId !== null) {
      this.itemForId(itemId)!.classList.remove('item-editing');
      this._editedId = undefined;
    }
    if (!this._hasChanges(itemId)) return;
    if (this._validate(itemId)) {
      this._editHandler(itemId, this._data(itemId));
      if (itemId === null) this._reset(cells);
    } else if (itemId !== null) {
      this._reset(cells);
    }
  }

  /** Marks what is wrong with a row that has changes, and returns whether nothing is. */
  private _validate(itemId: SettingsListItemId): boolean {
    const invalidColumns = this._validateHandler(itemId, this._data(itemId));
    const hasChanges = this._hasChanges(itemId);
    for (const [columnId, { input }] of this._cells.get(itemId)!)
      input.classList.toggle('editable-item-error', hasChanges && invalidColumns.includes(columnId));
    return !invalidColumns.length;
  }

  private _hasChanges(itemId: SettingsListItemId): boolean {
    return [...this._cells.get(itemId)!.values()].some(cell => cell.input.value !== committedText(cell));
  }

  private _data(itemId: SettingsListItemId): SettingsListData {
    return Object.fromEntries([...this._cells.get(itemId)!].map(([id, { input }]) => [id, input.value]));
  }

  private _reset(cells: Map<string, Cell>): void {
    for (const cell of cells.values()) {
      cell.input.value = committedText(cell);
      cell.input.classList.remove('editable-item-error');
    }
  }
}

function committedText({ text }: Cell): string {
  return text?.textContent ?? '';
}
