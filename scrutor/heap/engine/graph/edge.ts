import type { SerializedHeapSnapshotEdge } from '../../channel/records.ts';
import type { HeapGraph } from './heap-graph.ts';
import type { HeapSnapshotNode } from './node.ts';
import type { Retainers } from './retainers.ts';

/** A cursor over edges, seen from either end. */
export abstract class EdgeCursor<Node extends HeapSnapshotNode = HeapSnapshotNode> {
  abstract moveTo(index: number): this;
  abstract name(): string | number;
  abstract hasStringName(): boolean;
  abstract type(): string;

  /** The far end. It is a cursor too, and the next call moves it. */
  abstract node(): Node;

  serialize(): SerializedHeapSnapshotEdge {
    const node = this.node().serialize();
    return { name: this.name(), node, nodeIndex: node.nodeIndex, type: this.type(), distance: node.distance };
  }
}

/** An edge as its owner sees it. Each kind of snapshot has its own rule for names. */
export abstract class HeapSnapshotEdge<
  Node extends HeapSnapshotNode = HeapSnapshotNode,
> extends EdgeCursor<Node> {
  constructor(
    protected readonly _graph: HeapGraph,
    private readonly _target: Node,
    public edgeIndex: number,
  ) {
    super();
  }

  moveTo(edgeIndex: number): this {
    this.edgeIndex = edgeIndex;
    return this;
  }

  /** Moves over the node's edges, in their order. */
  *over(owner: HeapSnapshotNode): Generator<this> {
    const { firstEdgeIndexes, edgeFieldCount } = this._graph;
    const ordinal = owner.ordinal();
    for (let edge = firstEdgeIndexes[ordinal]; edge < firstEdgeIndexes[ordinal + 1]; edge += edgeFieldCount) {
      yield this.moveTo(edge);
    }
  }

  type(): string {
    return this._graph.edgeTypes[this._graph.edgeType(this.edgeIndex)];
  }

  node(): Node {
    return this._target.moveTo(this._graph.targetIndex(this.edgeIndex));
  }

  override toString(): string {
    return `HeapSnapshotEdge: ${this.name()}`;
  }
}

/** An edge as its target sees it, named by its slot among the retainers: its node is the one that retains. */
export class HeapSnapshotRetainerEdge<
  Node extends HeapSnapshotNode = HeapSnapshotNode,
  Edge extends HeapSnapshotEdge = HeapSnapshotEdge,
> extends EdgeCursor<Node> {
  constructor(
    private readonly _graph: HeapGraph,
    private readonly _retainers: Retainers,
    private readonly _owner: Node,
    private readonly _edge: Edge,
    public retainerIndex: number,
  ) {
    super();
  }

  moveTo(retainerIndex: number): this {
    this.retainerIndex = retainerIndex;
    return this;
  }

  edge(): Edge {
    return this._edge.moveTo(this._retainers.retainingEdges[this.retainerIndex]);
  }

  name(): string | number {
    return this.edge().name();
  }

  hasStringName(): boolean {
    return this.edge().hasStringName();
  }

  type(): string {
    return this.edge().type();
  }

  node(): Node {
    return this._owner.moveTo(this._graph.indexOf(this._retainers.retainingOrdinals[this.retainerIndex]));
  }
}
