import './items-grid.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { isCreationRow } from '../../grids/table/editing/creation-node.ts';
import type { StorageItem } from '../model/dom-storage-model.ts';

/** What the user has done in the grid. */
export interface ItemEdits {
  setItem(key: string, value: string): void;
  /** The row stays until the grid is told that the item has gone. */
  removeItem(key: string): void;
  renameItem(oldKey: string, newKey: string, value: string): void;
}

/** A value may have megabytes, and a cell that holds it whole stops the page for a second. */
const maxTextLength = 1000;

/**
 * Keys and values to be edited in place, above an empty row for a new item. What the page does to the storage
 * never disturbs an edit: the row that is being edited catches up afterwards.
 */
export class ItemsGrid {
  private readonly _grid: DataGrid;
  /** A row that is being edited may be missing here, when its item has gone. */
  private readonly _rows = new Map<string, DataGridNode>();
  private _revealFrame = 0;

  constructor(
    items: StorageItem[],
    private readonly _edits: ItemEdits,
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
    this._grid.addCreationNode(false);
    for (const [key, value] of items) this.itemAdded(key, value);
    if (this.hasItems) this._grid.rootNode.children[0].select();
  }

  get hasItems(): boolean {
    return this._rows.size > 0;
  }

  show(parentElement: Element): void {
    this._grid.show(parentElement);
  }

  /** An edit that is under way ends as it does when the user clicks elsewhere. */
  close(): void {
    this._grid.element.querySelector<HTMLElement>('.editing')?.blur();
    this._grid.detach();
  }

  deleteSelected(): void {
    if (!this._grid.selectedNode) return;
    this._delete(this._grid.selectedNode);
    this._grid.changeNodeAfterDeletion();
  }

  itemsCleared(): void {
    if (this._grid.editingNode) {
      for (const key of this._rows.keys()) this.itemRemoved(key);
      return;
    }
    this._rows.clear();
    this._grid.rootNode.removeChildren();
    this._grid.addCreationNode(false);
  }

  itemRemoved(key: string): void {
    const row = this._rows.get(key);
    this._rows.delete(key);
    if (row && row !== this._grid.editingNode) this._grid.rootNode.removeChild(row);
  }

  itemAdded(key: string, value: string): void {
    if (this._rows.has(key)) return;
    const row = new DataGridNode({ key, value });
    const { rootNode } = this._grid;
    this._rows.set(key, row);
    rootNode.insertChild(row, rootNode.children.length - 1);
  }

  itemUpdated(key: string, value: string): void {
    const row = this._rows.get(key);
    if (!row || storedValueOf(row) === value) return;
    row.data.value = value;
    const { editingNode } = this._grid;
    if (row !== editingNode) row.refresh();
    if (editingNode) return;
    row.select();
    this._revealSelectionSoon();
  }

  /** Once a frame: a page may write far more often, and each scroll draws other rows. */
  private _revealSelectionSoon(): void {
    this._revealFrame ||= requestAnimationFrame(() => {
      this._revealFrame = 0;
      if (!this._grid.editingNode) this._grid.selectedNode?.reveal();
    });
  }

  private _edited(row: DataGridNode, columnId: string, before: unknown): void {
    const key = keyOf(row);
    const other = this._rows.get(key);
    if (columnId === 'value') {
      this._edits.setItem(key, storedValueOf(row));
    } else if (typeof before === 'string') {
      if (this._rows.get(before) === row) this._rows.delete(before);
      this._edits.renameItem(before, key, storedValueOf(row));
    } else {
      // A new row under a key that exists takes over its value.
      row.data.value = other ? storedValueOf(other) : '';
      if (!other) this._edits.setItem(key, '');
    }
    if (other !== row) this.itemRemoved(key);
    this._rows.set(key, row);
  }

  private _delete(row: DataGridNode): void {
    if (!isCreationRow(row)) this._edits.removeItem(keyOf(row));
  }
}

function keyOf(row: DataGridNode): string {
  return String(row.data.key ?? '');
}

function storedValueOf(row: DataGridNode): string {
  return String(row.data.value ?? '');
}
