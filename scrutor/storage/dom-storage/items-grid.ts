import './items-grid.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { isCreationRow } from '../../grids/table/editing/creation-node.ts';
import type { StorageItem } from '../model/dom-storage-model.ts';
import type { UnsentTexts } from './unsent-texts.ts';

/** What the user has done in the grid. */
export interface ItemEdits {
  setItem(key: string, value: string, arrived: () => void): void;
  removeItem(key: string, refused: () => void): void;
  renameItem(oldKey: string, newKey: string, value: string, arrived: () => void): void;
}

/** A value may have megabytes, and a cell that holds it whole stops the page for a second. */
const maxTextLength = 1000;

/**
 * Keys and values to be edited in place, above an empty row for a new item. What the page does to the storage
 * never disturbs an edit: the row that is being edited catches up afterwards. Nor does it choose another item.
 */
export class ItemsGrid {
  private readonly _grid: DataGrid;
  /** A row that is being edited may be missing here, when its item has gone. */
  private readonly _rows = new Map<string, DataGridNode>();
  /** By the user, who may still be pressing the key. */
  private _isEmptied = false;

  /** `chosenKey` names the item that is selected as soon as it is there; without it that is the first one. */
  constructor(
    private readonly _edits: ItemEdits,
    private readonly _unsent: UnsentTexts,
    private _chosenKey: string | undefined,
  ) {
    const column = { editable: true, weight: 50, maxTextLength };
    this._grid = new DataGrid(
      [
        { id: 'key', title: UIString('Key'), ...column },
        { id: 'value', title: UIString('Value'), ...column },
      ],
      (row, columnId, before) => this._edited(row, columnId, before),
      row => this._delete(row),
    );
    this._grid.element.classList.add('dom-storage-items');
    this._grid.unsentTexts = {
      take: (row, columnId, stored) => this._takeUnsent(row, columnId, stored),
      keep: (row, columnId, stored, text) => _unsent.keep(columnId, keyOf(row), stored, text),
    };
    this._grid.rowHeight = readingRowHeight;
    this._grid.setName('DOMStorageItemsView');
    // An editor of several lines reaches further down than its row.
    this._grid.element.addEventListener('focusin', ({ target }) => {
      if (this._grid.editingNode) (target as Element).scrollIntoView({ block: 'nearest' });
    });
    this._grid.addEventListener('EditingEnded', ({ data: row }) => {
      if (row.parent && !isCreationRow(row) && this._rows.get(keyOf(row)) !== row)
        row.parent.removeChild(row);
    });
    this._grid.addEventListener('SelectedNode', () => {
      this._chosenKey = keyOf(this._grid.selectedNode!);
    });
    this._grid.addCreationNode(false);
  }

  /** Of the item that the user has chosen, also while the page has removed it. */
  get chosenKey(): string | undefined {
    return this._chosenKey;
  }

  /** Rows that stay keep their places. */
  setItems(items: StorageItem[]): void {
    const hadSelection = this._grid.selectedNode !== undefined;
    const keys = new Set(items.map(([key]) => key));
    for (const key of this._rows.keys()) if (!keys.has(key)) this.itemRemoved(key);
    for (const [key, value] of items) {
      this.itemAdded(key, value);
      this.itemUpdated(key, value);
    }
    if (this._chosenKey === undefined && this.hasItems) this._selectFirst();
    else if (!this._grid.selectedNode) this._chosenRow()?.select();
    if (!hadSelection) this._grid.selectedNode?.reveal();
  }

  private _selectFirst(): void {
    const [first] = this._grid.rootNode.children;
    first.select();
    if (this._isEmptied) this._grid.choice.standsIn(first);
  }

  /** The row for a new item has no key. */
  private _chosenRow(): DataGridNode | undefined {
    return (
      this._rows.get(this._chosenKey ?? '') ?? (this._chosenKey === '' ? this._grid.creationNode : undefined)
    );
  }

  /** The list that comes next has the item under its old key again. It stays the chosen one. */
  renameRefused(oldKey: string, newKey: string): void {
    if (this._chosenKey === newKey) this._chosenKey = oldKey;
  }

  get hasItems(): boolean {
    return this._rows.size > 0;
  }

  show(parentElement: Element): void {
    this._grid.show(parentElement);
  }

  deleteSelected(): void {
    const row = this._grid.selectedNodeInView();
    if (row) this._delete(row);
  }

  itemRemoved(key: string): void {
    const row = this._rows.get(key);
    this._rows.delete(key);
    if (row && row !== this._grid.editingNode) this._grid.rootNode.removeChild(row);
  }

  itemAdded(key: string, value: string): void {
    if (this._rows.has(key)) return;
    const { editingNode } = this._grid;
    if (editingNode && !isCreationRow(editingNode) && keyOf(editingNode) === key) {
      // The page has written anew what it had removed during the edit.
      this._rows.set(key, editingNode);
      editingNode.data.value = value;
      return;
    }
    const row = new DataGridNode({ key, value });
    const { rootNode } = this._grid;
    this._rows.set(key, row);
    rootNode.insertChild(row, rootNode.children.length - 1);
    if (key === this._chosenKey && !this._grid.selectedNode) row.select();
  }

  itemUpdated(key: string, value: string): void {
    const row = this._rows.get(key);
    if (!row || storedValueOf(row) === value) return;
    row.data.value = value;
    if (row !== this._grid.editingNode) row.refresh();
  }

  private _takeUnsent(row: DataGridNode, columnId: string, stored: string): string | undefined {
    const text = this._unsent.take(columnId, keyOf(row), stored);
    const isListed = text !== undefined && isCreationRow(row) && this._rows.has(text);
    if (!isListed) return text;
    // The new item is on its way, in a row of its own.
    this._unsent.keep(columnId, keyOf(row), stored, text);
    return undefined;
  }

  private _edited(row: DataGridNode, columnId: string, before: unknown): void {
    const key = keyOf(row);
    const other = this._rows.get(key);
    const stored = String(before ?? '');
    if (columnId === 'value') {
      const value = storedValueOf(row);
      this._edits.setItem(key, value, this._unsent.keep(columnId, key, stored, value));
    } else if (typeof before === 'string') {
      if (this._rows.get(before) === row) this._rows.delete(before);
      this._edits.renameItem(
        before,
        key,
        storedValueOf(row),
        this._unsent.keep(columnId, stored, stored, key),
      );
    } else {
      // A new row under a key that exists takes over its value.
      row.data.value = other ? storedValueOf(other) : '';
      if (!other) this._edits.setItem(key, '', this._unsent.keep(columnId, stored, stored, key));
    }
    if (other !== row) this.itemRemoved(key);
    this._rows.set(key, row);
    if (row.selected) this._chosenKey = key;
  }

  /** The row goes at once: a second press of the key would meet the neighbour of one that is still there. */
  private _delete(row: DataGridNode): void {
    if (isCreationRow(row)) return;
    const key = keyOf(row);
    const isNextSelected = row.selected ? this._grid.changeNodeAfterDeletion() : () => false;
    const value = storedValueOf(row);
    this._edits.removeItem(key, () => {
      if (!isNextSelected()) return;
      this.itemAdded(key, value);
      this._grid.selectAgain(this._rows.get(key));
    });
    // The last item is not waited for, as one is that the page has removed.
    if (row.selected) {
      this._chosenKey = undefined;
      this._isEmptied = true;
    }
    this.itemRemoved(key);
  }
}

function keyOf(row: DataGridNode): string {
  return String(row.data.key ?? '');
}

function storedValueOf(row: DataGridNode): string {
  return String(row.data.value ?? '');
}
