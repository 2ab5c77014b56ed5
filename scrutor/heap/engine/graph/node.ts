import type { SerializedHeapSnapshotNode } from '../../channel/records.ts';
import type { HeapSnapshot } from '../heap-snapshot.ts';
import type { HeapGraph } from './heap-graph.ts';

/** A cursor over the nodes: a loop moves one instead of making many. */
export abstract class HeapSnapshotNode {
  protected readonly _graph: HeapGraph;

  constructor(
    protected readonly _snapshot: HeapSnapshot,
    public nodeIndex: number,
  ) {
    this._graph = _snapshot.graph;
  }

  abstract id(): number;

  /** What the summary lists the node under. */
  abstract className(): string;

  /** Cheaper than the name: nodes with the same number have the same class name. */
  abstract classIndex(): number;

  moveTo(nodeIndex: number): this {
    this.nodeIndex = nodeIndex;
    return this;
  }

  ordinal(): number {
    return this._graph.ordinalOf(this.nodeIndex);
  }

  name(): string {
    return this._graph.strings[this._name()];
  }

  /** A position among the strings. */
  _name(): number {
    return this._graph.nodeName(this.nodeIndex);
  }

  type(): string {
    return this._graph.nodeTypes[this._graph.nodeType(this.nodeIndex)];
  }

  selfSize(): number {
    return this._graph.selfSize(this.nodeIndex);
  }

  retainedSize(): number {
    return this._snapshot.retainedSizes[this.ordinal()];
  }

  distance(): number {
    return this._snapshot.nodeDistances[this.ordinal()];
  }

  /** The node index of the immediate dominator; the root gives itself. */
  dominatorIndex(): number {
    return this._graph.indexOf(this._snapshot.dominatorsTree[this.ordinal()]);
  }

  isRoot(): boolean {
    return this.nodeIndex === this._graph.rootNodeIndex;
  }

  serialize(): SerializedHeapSnapshotNode {
    return {
      id: this.id(),
      name: this.name(),
      distance: this.distance(),
      nodeIndex: this.nodeIndex,
      retainedSize: this.retainedSize(),
      selfSize: this.selfSize(),
      type: this.type(),
    };
  }
}
