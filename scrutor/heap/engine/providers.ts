import { type Comparator, sortRange } from '../../foundation/lists.ts';
import type { RemoteNodesProvider, RemoteProvider } from '../channel/messages.ts';
import type {
  ItemsComparator,
  ItemsRange,
  SerializedHeapSnapshotEdge,
  SerializedHeapSnapshotNode,
  SortFieldName,
} from '../channel/records.ts';
import type { EdgeCursor } from './graph/edge.ts';
import type { HeapSnapshotNode } from './graph/node.ts';

/** Of the names in one message, in characters: the page reads a message in one task, which has to stay short. */
const maxTextLength = 1_000_000;

/** Whether the node, edge or retainer with this index is listed. */
export type IndexFilter = (index: number) => boolean;

/** Indexes that need no list of their own until somebody reads them all. */
export interface Indexes {
  length: number;
  at(position: number): number | undefined;
}

export function indexesBetween(start: number, end: number, step: number): Indexes {
  return { length: (end - start) / step, at: position => start + position * step };
}

/**
 * A list that the page reads a window at a time. It may have a million items of which a few dozen are looked at, so
 * it is made when it is first needed, and sorted only as far as the windows ask.
 */
abstract class HeapSnapshotFilteredOrderedIterator<
  Item extends SerializedHeapSnapshotNode | SerializedHeapSnapshotEdge,
  Cursor extends { serialize(): Item },
> implements RemoteProvider<Item>
{
  private _iterationOrder: Uint32Array | undefined;
  private _comparator: Comparator<number> | undefined;
  /** How many items at the start and at the end stand where a full sort would put them already. */
  private _sortedPrefixLength = 0;
  private _sortedSuffixLength = 0;
  /** Of the walk with `item` and `next`. */
  private _position = 0;

  constructor(
    private readonly _unfiltered: Indexes,
    private readonly _filter: IndexFilter = () => true,
  ) {}

  protected abstract _cursorAt(index: number): Cursor;

  protected abstract _compareBy(fieldName: SortFieldName, ascending: boolean): Comparator<number>;

  isEmpty(): boolean {
    for (let position = 0; position < this._unfiltered.length; position++) {
      if (this._filter(this._unfiltered.at(position)!)) return false;
    }
    return true;
  }

  sortAndRewind({ fieldName1, ascending1, fieldName2, ascending2 }: ItemsComparator): void {
    const first = this._compareBy(fieldName1, ascending1);
    const second = this._compareBy(fieldName2, ascending2);
    // No two items tie, so a window that is sorted a second time holds the same ones.
    this._comparator = (a, b) => first(a, b) || second(a, b) || a - b;
    this._sortedPrefixLength = 0;
    this._sortedSuffixLength = 0;
    this.rewind();
  }

  sortAll(): void {
    this._sortWindow(this._order(), 0, this.length);
  }

  get length(): number {
    return this._order().length;
  }

  /** Starts a walk, for callers in the worker. It sorts nothing: `sortAll` does. */
  rewind(): void {
    this._position = 0;
  }

  hasNext(): boolean {
    return this._position < this.length;
  }

  /** The provider's one cursor, which its next operation moves. */
  item(): Cursor {
    return this._cursorAt(this._order()[this._position]);
  }

  next(): void {
    this._position++;
  }

  /** The range ends early, but never without an item, where the names are long. */
  serializeItemsRange(begin: number, end: number): ItemsRange<Item> {
    if (begin > end) throw new Error(`Start position > end position: ${begin} > ${end}`);
    const order = this._order();
    this._sortWindow(order, begin, Math.min(end, order.length));
    const items: Item[] = [];
    let textLength = 0;
    for (const index of order.subarray(begin, end)) {
      const item = this._cursorAt(index).serialize();
      items.push(item);
      textLength += nameLengthOf(item);
      if (textLength > maxTextLength) break;
    }
    return { items, totalLength: order.length, startPosition: begin, endPosition: begin + items.length };
  }

  /** Where a full sort would put the first item that matches, or -1. Counting is cheaper than sorting. */
  protected _positionOf(matches: IndexFilter): number {
    const order = this._order();
    if (!order.length) return -1;
    const compare = this._currentComparator();
    const sought = order.find(matches);
    if (sought === undefined) return -1;
    return order.reduce((count, index) => (compare(index, sought) < 0 ? count + 1 : count), 0);
  }

  private _order(): Uint32Array {
    if (this._iterationOrder) return this._iterationOrder;
    const order = new Uint32Array(this._unfiltered.length);
    let length = 0;
    for (let position = 0; position < order.length; position++) {
      const index = this._unfiltered.at(position)!;
      if (this._filter(index)) order[length++] = index;
    }
    this._iterationOrder = order.subarray(0, length);
    return this._iterationOrder;
  }

  private _sortWindow(order: Uint32Array, begin: number, end: number): void {
    const unsortedStart = this._sortedPrefixLength;
    const unsortedEnd = order.length - this._sortedSuffixLength;
    if (end <= unsortedStart || begin >= unsortedEnd) return;
    sortRange(order, this._currentComparator(), unsortedStart, unsortedEnd - 1, begin, end - 1);
    if (begin <= unsortedStart) this._sortedPrefixLength = end;
    if (end >= unsortedEnd) this._sortedSuffixLength = order.length - begin;
  }

  private _currentComparator(): Comparator<number> {
    if (!this._comparator) throw new Error('The list has no order yet');
    return this._comparator;
  }
}

export class HeapSnapshotNodesProvider
  extends HeapSnapshotFilteredOrderedIterator<SerializedHeapSnapshotNode, HeapSnapshotNode>
  implements RemoteNodesProvider
{
  constructor(
    private readonly _node: HeapSnapshotNode,
    nodeIndexes: Indexes,
    filter?: IndexFilter,
  ) {
    super(nodeIndexes, filter);
  }

  nodePosition(snapshotObjectId: number): number {
    return this._positionOf(nodeIndex => this._node.moveTo(nodeIndex).id() === snapshotObjectId);
  }

  protected _cursorAt(nodeIndex: number): HeapSnapshotNode {
    return this._node.moveTo(nodeIndex);
  }

  protected _compareBy(fieldName: SortFieldName, ascending: boolean): Comparator<number> {
    return compareNodes(nodeIndex => this._node.moveTo(nodeIndex), fieldName, ascending);
  }
}

/** A node's edges or its retainers; the fields of a node are those of the far end. */
export class HeapSnapshotEdgesProvider extends HeapSnapshotFilteredOrderedIterator<
  SerializedHeapSnapshotEdge,
  EdgeCursor
> {
  constructor(
    private readonly _edge: EdgeCursor,
    indexes: Indexes,
    filter?: IndexFilter,
  ) {
    super(indexes, filter);
  }

  protected _cursorAt(index: number): EdgeCursor {
    return this._edge.moveTo(index);
  }

  protected _compareBy(fieldName: SortFieldName, ascending: boolean): Comparator<number> {
    const edge = this._edge;
    if (fieldName !== '!edgeName')
      return compareNodes(index => edge.moveTo(index).node(), fieldName, ascending);
    return (a, b) => compareEdgeNames(edge.moveTo(a).name(), edge.moveTo(b).name(), ascending);
  }
}

/** An edge's is that of the node at its far end. */
function nameLengthOf(item: SerializedHeapSnapshotNode | SerializedHeapSnapshotEdge): number {
  return 'node' in item ? item.node.name.length : item.name.length;
}

function compareNodes(
  nodeAt: (index: number) => HeapSnapshotNode,
  fieldName: SortFieldName,
  ascending: boolean,
): Comparator<number> {
  if (fieldName === '!edgeName') throw new Error('Nodes have no edge name');
  const sign = ascending ? 1 : -1;
  return (a, b) => sign * (nodeAt(a)[fieldName]() - nodeAt(b)[fieldName]());
}

/** Names come before numbers; "__proto__" is last in both directions. */
function compareEdgeNames(a: string | number, b: string | number, ascending: boolean): number {
  if (a === b) return 0;
  if (b === '__proto__') return -1;
  if (a === '__proto__') return 1;
  const isBefore = typeof a === typeof b ? a < b : typeof a === 'string';
  return isBefore === ascending ? -1 : 1;
}
