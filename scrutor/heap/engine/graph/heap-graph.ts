import { textOf } from '../../../protocol/foreign.ts';
import { fieldOffsets, type ParsedHeapSnapshot } from '../reading/parsed-snapshot.ts';

/** Edges of these types carry a number in place of a name. */
const numberedEdgeTypes = ['element', 'hidden', 'weak'];

/**
 * A snapshot's nodes and edges, in the flat lists in which they came: there are millions, so none has an object of
 * its own. A node's *index* is the position of its first field, and its *ordinal* its number among the nodes; an
 * edge has an index only.
 *
 * The constructor throws for a damaged snapshot. Afterwards every type, name and target lies within its list.
 */
export class HeapGraph {
  readonly strings: readonly string[];
  readonly nodeCount: number;
  readonly edgeCount: number;
  readonly nodeFieldCount: number;
  readonly edgeFieldCount: number;
  readonly nodeTypes: readonly string[];
  /** The snapshot's own, and then "invisible". */
  readonly edgeTypes: readonly string[];
  readonly rootNodeIndex: number;
  readonly rootOrdinal: number;
  /** By ordinal, with one more at the end: a node's edges lie between its entry and the next. */
  readonly firstEdgeIndexes: Uint32Array;
  private readonly _nodes: Uint32Array;
  private readonly _edges: Uint32Array;
  private readonly _nodeOffsets;
  private readonly _edgeOffsets;
  private readonly _isNumberedEdgeType: Uint8Array;

  constructor({ snapshot: { meta, root_index }, nodes, edges, strings }: ParsedHeapSnapshot) {
    this._nodes = nodes;
    this._edges = edges;
    this.strings = strings;
    this._nodeOffsets = fieldOffsets(meta.node_fields, ['type', 'name', 'id', 'self_size', 'edge_count']);
    this._edgeOffsets = fieldOffsets(meta.edge_fields, ['type', 'name_or_index', 'to_node']);
    this.nodeFieldCount = meta.node_fields.length;
    this.edgeFieldCount = meta.edge_fields.length;
    this.nodeCount = nodes.length / this.nodeFieldCount;
    this.edgeCount = edges.length / this.edgeFieldCount;
    this.nodeTypes = typeNamesOf(meta.node_types[this._nodeOffsets.type]);
    this.edgeTypes = [...typeNamesOf(meta.edge_types[this._edgeOffsets.type]), 'invisible'];
    this._isNumberedEdgeType = this.edgeTypeSet(numberedEdgeTypes);
    this.rootNodeIndex = root_index;
    this.rootOrdinal = this.ordinalOf(root_index);

    this._checkRoot();
    this.firstEdgeIndexes = this._buildEdgeIndexes();
    this._checkNodes();
    this._checkEdges();
  }

  ordinalOf(nodeIndex: number): number {
    return nodeIndex / this.nodeFieldCount;
  }

  indexOf(ordinal: number): number {
    return ordinal * this.nodeFieldCount;
  }

  /** A position in `nodeTypes`. */
  nodeType(nodeIndex: number): number {
    return this._nodes[nodeIndex + this._nodeOffsets.type];
  }

  /** A position in `strings`. */
  nodeName(nodeIndex: number): number {
    return this._nodes[nodeIndex + this._nodeOffsets.name];
  }

  nodeId(nodeIndex: number): number {
    return this._nodes[nodeIndex + this._nodeOffsets.id];
  }

  selfSize(nodeIndex: number): number {
    return this._nodes[nodeIndex + this._nodeOffsets.self_size];
  }

  /** A position in `edgeTypes`. */
  edgeType(edgeIndex: number): number {
    return this._edges[edgeIndex + this._edgeOffsets.type];
  }

  makeInvisible(edgeIndex: number): void {
    this._edges[edgeIndex + this._edgeOffsets.type] = this.edgeTypes.length - 1;
  }

  /** Whether the edge carries a number in place of a name. */
  isNumbered(edgeIndex: number): boolean {
    return this._isNumberedEdgeType[this.edgeType(edgeIndex)] === 1;
  }

  /** That number, or else a position in `strings`. */
  edgeNameOrIndex(edgeIndex: number): number {
    return this._edges[edgeIndex + this._edgeOffsets.name_or_index];
  }

  targetIndex(edgeIndex: number): number {
    return this._edges[edgeIndex + this._edgeOffsets.to_node];
  }

  targetOrdinal(edgeIndex: number): number {
    return this.ordinalOf(this.targetIndex(edgeIndex));
  }

  /** For each edge type, 1 when it has one of the names. */
  edgeTypeSet(names: readonly string[]): Uint8Array {
    return Uint8Array.from(this.edgeTypes, type => Number(names.includes(type)));
  }

  private _checkRoot(): void {
    if (!this.nodeCount) throw new Error('The snapshot has no nodes');
    if (this.rootOrdinal !== 0 && this.rootOrdinal !== this.nodeCount - 1) {
      throw new Error('Root node is expected to be either first or last');
    }
  }

  private _buildEdgeIndexes(): Uint32Array {
    const firstEdgeIndexes = new Uint32Array(this.nodeCount + 1);
    let edgesSoFar = 0;
    for (let ordinal = 0; ordinal < this.nodeCount; ordinal++) {
      edgesSoFar += this._nodes[this.indexOf(ordinal) + this._nodeOffsets.edge_count];
      firstEdgeIndexes[ordinal + 1] = edgesSoFar * this.edgeFieldCount;
    }
    if (edgesSoFar !== this.edgeCount) {
      throw new Error(`The nodes have ${edgesSoFar} edges, but the snapshot has ${this.edgeCount}`);
    }
    return firstEdgeIndexes;
  }

  private _checkNodes(): void {
    for (let node = 0; node < this._nodes.length; node += this.nodeFieldCount) {
      checkBelow(this.nodeType(node), this.nodeTypes.length, 'node type');
      checkBelow(this.nodeName(node), this.strings.length, 'node name');
    }
  }

  private _checkEdges(): void {
    const ownTypeCount = this.edgeTypes.length - 1;
    for (let edge = 0; edge < this._edges.length; edge += this.edgeFieldCount) {
      checkBelow(this.edgeType(edge), ownTypeCount, 'edge type');
      if (!this.isNumbered(edge)) checkBelow(this.edgeNameOrIndex(edge), this.strings.length, 'edge name');
      const target = this.targetIndex(edge);
      if (target >= this._nodes.length || target % this.nodeFieldCount) {
        throw new Error(`Invalid toNodeIndex ${target}`);
      }
    }
  }
}

function typeNamesOf(list: unknown): string[] {
  return Array.isArray(list) ? list.map(textOf) : [];
}

function checkBelow(value: number, limit: number, what: string): void {
  if (value >= limit) throw new Error(`Invalid ${what} ${value}`);
}
