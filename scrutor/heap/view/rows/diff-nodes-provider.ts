/*
 * Presents two lists as one, with the new objects at positions below the added count and the
 * deleted ones after them. Sorting orders each list for itself, so the two groups never mix. A
 * range that crosses the border is asked of both in turn, and each item is marked with the list it
 * came from. The counts must match the lengths of the lists, as the border rests on them alone.
 */
import type { ItemsComparator, ItemsRange, SerializedHeapSnapshotNode } from '../../channel/records.ts';
import type { ChildrenProvider } from './child-rows.ts';

export interface ChangedNode extends SerializedHeapSnapshotNode {
  isAddedNotRemoved: boolean;
}

type NodesProvider = ChildrenProvider<SerializedHeapSnapshotNode>;

/** The new objects of a class, then the deleted ones: two lists in two workers, as one. */
export class HeapSnapshotDiffNodesProvider implements ChildrenProvider<ChangedNode> {
  private _isDisposed = false;

  constructor(
    private readonly _addedNodesProvider: NodesProvider,
    private readonly _deletedNodesProvider: NodesProvider,
    private readonly _addedCount: number,
    private readonly _removedCount: number,
  ) {}

  dispose(): void {
    this._isDisposed = true;
    this._addedNodesProvider.dispose();
    this._deletedNodesProvider.dispose();
  }

  /** A class is in a comparison only when it has gained or lost an object. */
  isEmpty(done: (isEmpty: boolean) => void): void {
    done(false);
  }

  sortAndRewind(comparator: ItemsComparator, done: () => void): void {
    this._addedNodesProvider.sortAndRewind(comparator, () => {
      // The second list waits for the first, so `done` means that both are in order.
      if (!this._isDisposed) this._deletedNodesProvider.sortAndRewind(comparator, done);
    });
  }

  serializeItemsRange(start: number, end: number, done: (range: ItemsRange<ChangedNode>) => void): void {
    const { _addedCount: addedCount } = this;
    const answer = (added: SerializedHeapSnapshotNode[], deleted: SerializedHeapSnapshotNode[]) => {
      const items = [...marked(added, true), ...marked(deleted, false)];
      const totalLength = addedCount + this._removedCount;
      done({ items, totalLength, startPosition: start, endPosition: start + items.length });
    };
    const appendDeleted = (added: SerializedHeapSnapshotNode[]) => {
      // A late reply must not ask a provider that has been disposed.
      if (this._isDisposed) return;
      // Long names may have ended the range early.
      if (end <= addedCount || start + added.length < addedCount) {
        // An early end is passed on as it is: deleted objects put here would land on positions of
        // added ones. `ChildRows` asks again from the end position.
        answer(added, []);
        return;
      }
      // With 10 added, a range from 8 to 15 takes 2 from the first list and then 0 to 5 from the
      // second; a range from 12 starts there at 2.
      const from = Math.max(0, start - addedCount);
      this._deletedNodesProvider.serializeItemsRange(from, end - addedCount, ({ items }) =>
        answer(added, items),
      );
    };
    if (start >= addedCount) appendDeleted([]);
    else this._addedNodesProvider.serializeItemsRange(start, end, ({ items }) => appendDeleted(items));
  }
}

function marked(nodes: SerializedHeapSnapshotNode[], isAddedNotRemoved: boolean): ChangedNode[] {
  return nodes.map(node => ({ ...node, isAddedNotRemoved }));
}
