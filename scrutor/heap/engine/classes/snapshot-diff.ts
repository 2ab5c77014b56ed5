import type { AggregatesForDiff, ClassDiff } from '../../channel/records.ts';
import type { HeapSnapshotNode } from '../graph/node.ts';
import type { ClassAggregates } from './class-aggregates.ts';

/** By class name; only classes that have gained or lost an object. */
export interface SnapshotDiff {
  classes: Map<string, ClassDiff>;
  addedIndexes: Map<string, Uint32Array>;
}

/** Of one class. */
type Objects = Pick<AggregatesForDiff, 'indexes' | 'ids' | 'selfSizes'>;

const noObjects: Objects = {
  indexes: new Uint32Array(),
  ids: new Uint32Array(),
  selfSizes: new Uint32Array(),
};

/** The classes have to be sorted by id. The cursor may stand on any node of their snapshot. */
export function listForDiff(classes: ClassAggregates, node: HeapSnapshotNode): AggregatesForDiff {
  const indexes = new Uint32Array(classes.objectCount);
  let start = 0;
  for (const ofClass of classes.idxs.values()) {
    indexes.set(ofClass, start);
    start += ofClass.length;
  }
  return {
    classNames: [...classes.idxs.keys()],
    counts: Uint32Array.from(classes.idxs.values(), ofClass => ofClass.length),
    indexes,
    ids: indexes.map(nodeIndex => node.moveTo(nodeIndex).id()),
    selfSizes: indexes.map(nodeIndex => node.moveTo(nodeIndex).selfSize()),
  };
}

/** An object with the same id on both sides is neither added nor removed, whatever became of its size. */
export function calculateDiff(base: AggregatesForDiff, own: AggregatesForDiff): SnapshotDiff {
  const [baseClasses, ownClasses] = [base, own].map(byClass);
  const added = new SharedLists(own.ids.length);
  const deleted = new SharedLists(base.ids.length);
  const diff: SnapshotDiff = { classes: new Map(), addedIndexes: new Map() };
  for (const name of new Set([...base.classNames, ...own.classNames])) {
    const before = baseClasses.get(name) ?? noObjects;
    const after = ownClasses.get(name) ?? noObjects;
    const addedSize = collectMissing(after, before, added);
    const removedSize = collectMissing(before, after, deleted);
    const addedIndexes = added.finishList();
    const deletedIndexes = deleted.finishList();
    if (!addedIndexes.length && !deletedIndexes.length) continue;
    diff.addedIndexes.set(name, addedIndexes);
    diff.classes.set(name, {
      addedCount: addedIndexes.length,
      removedCount: deletedIndexes.length,
      addedSize,
      removedSize,
      countDelta: addedIndexes.length - deletedIndexes.length,
      sizeDelta: addedSize - removedSize,
      deletedIndexes,
    });
  }
  return diff;
}

function byClass({ classNames, counts, indexes, ids, selfSizes }: AggregatesForDiff): Map<string, Objects> {
  const classes = new Map<string, Objects>();
  let start = 0;
  for (const [position, name] of classNames.entries()) {
    const end = start + counts[position];
    classes.set(name, {
      indexes: indexes.subarray(start, end),
      ids: ids.subarray(start, end),
      selfSizes: selfSizes.subarray(start, end),
    });
    start = end;
  }
  return classes;
}

/** Collects the node indexes of the objects that the other side lacks, and gives their size. */
function collectMissing(objects: Objects, other: Objects, missing: SharedLists): number {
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
