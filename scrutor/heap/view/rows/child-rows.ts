import { ShowMoreDataGridNode } from '../../../grids/table/paging-node.ts';
import { setCurrentFocusElement } from '../../../ui/input/focus.ts';
import type { ItemsComparator, ItemsRange } from '../../channel/records.ts';
import type { HeapSnapshotGridNode } from './grid-node.ts';

/** A row's children as a list in a worker. */
export interface ChildrenProvider<Item> {
  sortAndRewind(comparator: ItemsComparator, done: () => void): void;
  serializeItemsRange(start: number, end: number, done: (range: ItemsRange<Item>) => void): void;
  isEmpty(done: (isEmpty: boolean) => void): void;
  nodePosition?(snapshotObjectId: number, done: (position: number) => void): void;
  dispose(): void;
}

/** Tells a child from its siblings, in whatever order they stand. */
export type ChildKey = string | number;

interface Child {
  key: ChildKey;
  row: HeapSnapshotGridNode;
}

/** Positions that have not been fetched, and the paging row that stands for them. */
interface Gap {
  from: number;
  to: number;
  row: PagingRow;
}

/**
 * The children of one row: those that were fetched from its provider, and a paging row for each stretch between
 * them. Nothing is called back after `dispose`.
 */
export class ChildRows<Item> {
  /** By position in the provider's order. */
  private readonly _fetched = new Map<number, Child>();
  /** Ascending. Absent until a reply has told how long the list is. */
  private _gaps: Gap[] | undefined;
  /**
   * Rows that were open or selected at the last sort. Each is put back, with all that is open below it, when its item
   * comes.
   */
  private readonly _savedChildren = new Map<ChildKey, HeapSnapshotGridNode>();
  private _selectedChild: HeapSnapshotGridNode | undefined;
  private _sorting: 'no' | 'running' | 'again' = 'no';
  private _isDisposed = false;

  constructor(
    private readonly _row: HeapSnapshotGridNode<Item>,
    private readonly _provider: ChildrenProvider<Item>,
  ) {}

  private get _chunkSize(): number {
    return this._row._dataGrid.defaultPopulateCount();
  }

  isEmpty(callback: (isEmpty: boolean) => void): void {
    this._provider.isEmpty(this._unlessDisposed(callback));
  }

  /** -1 for an object that is not among the children. */
  nodePosition(snapshotObjectId: number, callback: (position: number) => void): void {
    this._provider.nodePosition?.(snapshotObjectId, this._unlessDisposed(callback));
  }

  childForPosition(position: number): HeapSnapshotGridNode | undefined {
    return this._fetched.get(position)?.row;
  }

  /** Gives the provider the grid's order. */
  rewind(callback: () => void): void {
    this._provider.sortAndRewind(this._row.comparator(), this._unlessDisposed(callback));
  }

  /** A chunk at a time. Positions that have their row already keep it. */
  fetch(from = 0, to = from + this._chunkSize, callback?: () => void): void {
    const merge = (range: ItemsRange<Item>) => {
      this._merge(range);
      if (range.endPosition < Math.min(to, range.totalLength)) {
        this.fetch(range.endPosition, to, callback);
        return;
      }
      callback?.();
      this._row.dispatchEventToListeners('PopulateComplete');
    };
    const end = Math.min(from + this._chunkSize, to);
    this._provider.serializeItemsRange(from, end, this._unlessDisposed(merge));
  }

  /** Fetches as many children as there were, in the grid's order. */
  sort(): void {
    // A second sort that began now would find no children to count and to save.
    if (this._sorting !== 'no') {
      this._sorting = 'again';
      return;
    }
    this._row._dataGrid.recursiveSortingEnter();
    this._resort();
  }

  dispose(): void {
    this._isDisposed = true;
    this._provider.dispose();
    this._dropSavedChildren();
    for (const { row } of this._fetched.values()) row.dispose();
    if (this._sorting !== 'no') this._endSort();
  }

  private _resort(): void {
    this._sorting = 'running';
    this.rewind(() => {
      const count = this._fetched.size || this._chunkSize;
      this._saveChildren();
      this.fetch(0, count, () => (this._sorting === 'again' ? this._resort() : this._endSort()));
    });
  }

  private _endSort(): void {
    this._sorting = 'no';
    this._row._dataGrid.recursiveSortingLeave();
  }

  /** Takes all children out, and keeps the open ones and the selected one. */
  private _saveChildren(): void {
    this._dropSavedChildren();
    this._selectedChild = undefined;
    for (const { key, row } of this._fetched.values()) {
      if (row.selected) this._selectedChild = row;
      if ((row.expanded || row.selected) && !this._savedChildren.has(key)) this._savedChildren.set(key, row);
      else row.dispose();
    }
    this._row.removeChildren();
    this._fetched.clear();
    this._gaps = undefined;
  }

  private _dropSavedChildren(): void {
    for (const row of this._savedChildren.values()) row.dispose();
    this._savedChildren.clear();
  }

  private _merge(range: ItemsRange<Item>): void {
    this._gaps ??= this._insertGap(0, range.totalLength, 0);
    this._gaps = this._gaps.flatMap(gap => this._fill(gap, range));
  }

  /** Returns what is left of the gap. */
  private _fill(gap: Gap, { items, startPosition, endPosition }: ItemsRange<Item>): Gap[] {
    const from = Math.max(gap.from, startPosition);
    const to = Math.min(gap.to, endPosition);
    if (from >= to) return [gap];

    let index = this._row.children.lastIndexOf(gap.row);
    const before = this._insertGap(gap.from, from, index);
    // Behind the paging row: a view that begins with it goes on with what comes in its place.
    index += before.length + 1;
    for (let position = from; position < to; ++position) {
      this._insertChild(items[position - startPosition], position, index++);
    }
    const after = this._insertGap(to, gap.to, index);
    // A key has pressed the button that goes now. The next one goes on in the list, from where that was.
    if (gap.row.hasFocus()) {
      setCurrentFocusElement(this._row._dataGrid.scrollContainer);
      this._fetched.get(from)!.row.select();
    }
    this._row.removeChild(gap.row);
    return [...before, ...after];
  }

  /** None for an empty stretch. */
  private _insertGap(from: number, to: number, index: number): Gap[] {
    if (from === to) return [];
    const row = new PagingRow((start, end) => this.fetch(start, end), from, to, this._chunkSize);
    this._row.insertChild(row, index);
    return [{ from, to, row }];
  }

  private _insertChild(item: Item, position: number, index: number): void {
    const key = this._row._childHashForEntity(item);
    const saved = this._savedChildren.get(key);
    this._savedChildren.delete(key);
    const row = saved ?? this._row._createChildNode(item);
    this._fetched.set(position, { key, row });
    this._row.insertChild(row, index);
    if (!saved) return;
    if (saved.expanded) saved.sort();
    else saved.forgetChildren();
    // Nothing is new for those who follow the selection.
    if (saved === this._selectedChild && !saved._dataGrid.selectedNode) saved.select(true);
  }

  private _unlessDisposed<Answer extends unknown[]>(
    callback: (...answer: Answer) => void,
  ): (...answer: Answer) => void {
    return (...answer) => {
      if (!this._isDisposed) callback(...answer);
    };
  }
}

class PagingRow extends ShowMoreDataGridNode {
  override isFilteredOut(): boolean {
    return this.parent?.isFilteredOut() ?? false;
  }
}
