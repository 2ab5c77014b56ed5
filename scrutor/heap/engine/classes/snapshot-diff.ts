import type { AggregateForDiff, ClassDiff } from '../../channel/records.ts';
import type { HeapSnapshotNode } from '../graph/node.ts';
import type { ClassAggregates } from './class-aggregates.ts';

const noObjects: AggregateForDiff = {
  indexes: new Uint32Array(),
  ids: new Uint32Array(),
  selfSizes: new Uint32Array(),
};

/** The classes have to be sorted by id. The cursor may stand on any node of their snapshot. */
export function listForDiff(classes: ClassAggregates, node: HeapSnapshotNode): Map<string, AggregateForDiff> {
  const ids = new SharedLists(classes.objectCount);
  const selfSizes = new SharedLists(classes.objectCount);
  const result = new Map<string, AggregateForDiff>();
  for (const [name, indexes] of classes.idxs) {
    for (const nodeIndex of indexes) {
      ids.push(node.moveTo(nodeIndex).id());
      selfSizes.push(node.selfSize());
    }
    result.set(name, { indexes, ids: ids.finishList(), selfSizes: selfSizes.finishList() });
  }
  return result;
}

/** An object with the same id on both sides is neither added nor removed, whatever became of its size. */
export function calculateDiff(
  base: Map<string, AggregateForDiff>,
  own: Map<string, AggregateForDiff>,
): Map<string, ClassDiff> {
  const added = new SharedLists(objectCountOf(own));
  const deleted = new SharedLists(objectCountOf(base));
  const diffs = new Map<string, ClassDiff>();
  for (const name of new Set([...base.keys(), ...own.keys()])) {
    const before = base.get(name) ?? noObjects;
    const after = own.get(name) ?? noObjects;
    const addedSize = collectMissing(after, before, added);
    const removedSize = collectMissing(before, after, deleted);
    const addedIndexes = added.finishList();
    const deletedIndexes = deleted.finishList();
    if (!addedIndexes.length && !deletedIndexes.length) continue;
    diffs.set(name, {
      addedCount: addedIndexes.length,
      removedCount: deletedIndexes.length,
      addedSize,
      removedSize,
      countDelta: addedIndexes.length - deletedIndexes.length,
      sizeDelta: addedSize - removedSize,
      addedIndexes,
      deletedIndexes,
    });
  }
  return diffs;
}

/** Collects the node indexes of the objects that the other side lacks, and gives their size. */
function collectMissing(objects: AggregateForDiff, other: AggregateForDiff, missing: SharedLists): number {
  let size = 0;
  let otherPosition = 0;
  for (let position = 0; position < objects.ids.length; position++) {
    const id = objects.ids[position];
    while (otherPosition < other.ids.length && other.ids[otherPosition] < id) otherPosition++;
    if (other.ids[otherPosition] === id) continue;
    missing.push(objects.indexes[position]);
    size += objects.selfSizes[position];
  }
  return size;
}

function objectCountOf(classes: Map<string, AggregateForDiff>): number {
  let count = 0;
  for (const { ids } of classes.values()) count += ids.length;
  return count;
}

/** Many lists in one buffer: a message with a buffer for each of 20,000 classes would hold the page up. */
class SharedLists {
  private readonly _values: Uint32Array;
  private _start = 0;
  private _end = 0;

  constructor(capacity: number) {
    this._values = new Uint32Array(capacity);
  }

  push(value: number): void {
    this._values[this._end++] = value;
  }

  /** What was pushed since the last call. */
  finishList(): Uint32Array {
    const list = this._values.subarray(this._start, this._end);
    this._start = this._end;
    return list;
  }
}
