import type { ClassAggregate, NodeIdRange } from '../../channel/records.ts';
import type { HeapSnapshotNode } from '../graph/node.ts';
import type { HeapSnapshot } from '../heap-snapshot.ts';

/** In place of a class's number, for a node that is in none. */
const uncounted = -1;

/**
 * A snapshot's objects by class name: those of the page that have a size or are native, and lie in the range if
 * there is one.
 */
export class ClassAggregates {
  /** What the page gets. */
  readonly records = new Map<string, ClassAggregate>();
  /** The node indexes of each class, in node order until they are sorted. They stay in the worker. */
  readonly idxs = new Map<string, Uint32Array>();
  /** Of all classes together. */
  readonly objectCount: number;
  private _isSorted = false;

  constructor(
    private readonly _snapshot: HeapSnapshot,
    range?: NodeIdRange,
  ) {
    const classOfNode = this._countObjects(range);
    const records = [...this.records.values()];
    this.objectCount = records.reduce((sum, record) => sum + record.count, 0);
    this._listObjects(classOfNode);
    this._addRetainedSizes(classOfNode, records);
  }

  sortById(): void {
    if (this._isSorted) return;
    this._isSorted = true;
    const node = this._snapshot.rootNode();
    for (const indexes of this.idxs.values())
      indexes.sort((a, b) => node.moveTo(a).id() - node.moveTo(b).id());
  }

  /** Gives, by ordinal, the position of each node's class among the records. */
  private _countObjects(range: NodeIdRange | undefined): Int32Array {
    const { graph, nodeCount } = this._snapshot;
    const classOfNode = new Int32Array(nodeCount).fill(uncounted);
    const records: ClassAggregate[] = [];
    // Two class indexes may give one name, and are one class then.
    const byIndex = new Map<number, number>();
    const byName = new Map<string, number>();
    const classOf = (node: HeapSnapshotNode) => {
      const name = node.className();
      if (!byName.has(name)) {
        byName.set(name, records.length);
        records.push(emptyRecordFor(node));
        this.records.set(name, records.at(-1)!);
      }
      byIndex.set(node.classIndex(), byName.get(name)!);
      return byName.get(name)!;
    };

    const node = this._snapshot.rootNode();
    for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
      node.moveTo(graph.indexOf(ordinal));
      if (!this._snapshot.isOwned(ordinal) || !isCounted(node, range)) continue;
      classOfNode[ordinal] = byIndex.get(node.classIndex()) ?? classOf(node);
      const record = records[classOfNode[ordinal]];
      record.count++;
      record.self += node.selfSize();
      record.distance = Math.min(record.distance, node.distance());
    }
    return classOfNode;
  }

  /** The lists of all classes are stretches of one. */
  private _listObjects(classOfNode: Int32Array): void {
    const indexes = new Uint32Array(this.objectCount);
    const nextPositions: number[] = [];
    let start = 0;
    for (const [name, { count }] of this.records) {
      this.idxs.set(name, indexes.subarray(start, start + count));
      nextPositions.push(start);
      start += count;
    }
    classOfNode.forEach((ownClass, ordinal) => {
      if (ownClass !== uncounted) indexes[nextPositions[ownClass]++] = this._snapshot.graph.indexOf(ordinal);
    });
  }

  /** Walks the dominator tree. An object below another of its class is part of what that one retains. */
  private _addRetainedSizes(classOfNode: Int32Array, records: ClassAggregate[]): void {
    const { graph, retainedSizes } = this._snapshot;
    const { firstDominatedNodeIndex, dominatedNodes } = this._snapshot.dominated;
    const isInside = new Uint8Array(records.length);
    // Ordinals; below what an object dominates lies the complement of its class, which is negative.
    const stack = [graph.rootOrdinal];
    while (stack.length) {
      const entry = stack.pop()!;
      if (entry < 0) {
        isInside[~entry] = 0;
        continue;
      }
      const ownClass = classOfNode[entry];
      if (ownClass !== uncounted && !isInside[ownClass]) {
        records[ownClass].maxRet += retainedSizes[entry];
        isInside[ownClass] = 1;
        stack.push(~ownClass);
      }
      for (let slot = firstDominatedNodeIndex[entry]; slot < firstDominatedNodeIndex[entry + 1]; slot++) {
        stack.push(graph.ordinalOf(dominatedNodes[slot]));
      }
    }
  }
}

function isCounted(node: HeapSnapshotNode, range: NodeIdRange | undefined): boolean {
  if (range && !(range.minNodeId < node.id() && node.id() <= range.maxNodeId)) return false;
  return node.selfSize() > 0 || node.type() === 'native';
}

function emptyRecordFor(first: HeapSnapshotNode): ClassAggregate {
  const type = first.type();
  const name = type === 'object' || type === 'native' ? first.name() : undefined;
  return { count: 0, distance: first.distance(), self: 0, maxRet: 0, type, name };
}
