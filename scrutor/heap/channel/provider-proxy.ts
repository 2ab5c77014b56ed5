import type { RemoteNodesProvider } from './messages.ts';
import { HeapSnapshotProxyObject } from './proxy-object.ts';
import type { ItemsComparator, ItemsRange } from './records.ts';

/** A list of nodes, edges or retainers that stays in the worker until `dispose`, and comes a window at a time. */
export class HeapSnapshotProviderProxy<Item> extends HeapSnapshotProxyObject<RemoteNodesProvider<Item>> {
  /** In the sorted order; -1 for an object that the list lacks. Only lists of nodes can tell. */
  nodePosition(snapshotObjectId: number, done: (position: number) => void): void {
    this.callMethod({ done }, 'nodePosition', snapshotObjectId);
  }

  isEmpty(done: (isEmpty: boolean) => void): void {
    this.callMethod({ done }, 'isEmpty');
  }

  /** Needs an order: see `sortAndRewind`. The end is cut to the list's length. */
  serializeItemsRange(
    startPosition: number,
    endPosition: number,
    done: (range: ItemsRange<Item>) => void,
  ): void {
    this.callMethod({ done }, 'serializeItemsRange', startPosition, endPosition);
  }

  sortAndRewind(comparator: ItemsComparator, done: () => void): void {
    this.callMethod({ done }, 'sortAndRewind', comparator);
  }
}
