import { fieldOffsets } from '../../heap/engine/reading/parsed-snapshot.ts';
import { isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';

/** The graph of native objects as the backend streams it: edges name their targets by id, and the root comes last. */
export class CollectedGraph {
  private readonly _strings: string[] = [];
  private readonly _nodes: number[] = [];
  private readonly _edges: number[] = [];
  /** Pairs: the id under which an object's base class is known, and the id of the object. */
  private readonly _baseToRealNodeId: number[] = [];

  addChunk(chunk: unknown): void {
    if (!isRecord(chunk)) return;
    for (const text of listOf(chunk.strings)) this._strings.push(textOf(text));
    appendNumbers(this._nodes, chunk.nodes);
    appendNumbers(this._edges, chunk.edges);
    appendNumbers(this._baseToRealNodeId, chunk.baseToRealNodeId);
  }

  /** The document that a heap worker reads. Throws when graph and meta record do not make one. */
  toSnapshotText(meta: Record<string, unknown>): string {
    const nodeFields = listOf(meta.node_fields).map(textOf);
    const edgeFields = listOf(meta.edge_fields).map(textOf);
    const edges = this._edgesByIndex(edgeFields, this._nodeIndexesById(nodeFields));
    const snapshot = {
      meta,
      node_count: countRecords(this._nodes, nodeFields, 'nodes'),
      edge_count: countRecords(edges, edgeFields, 'edges'),
      root_index: this._nodes.length - nodeFields.length,
    };
    return JSON.stringify({ snapshot, nodes: this._nodes, edges, strings: this._strings });
  }

  private _nodeIndexesById(nodeFields: string[]): Map<number, number> {
    const { id } = fieldOffsets(nodeFields, ['id']);
    const indexes = new Map<number, number>();
    for (let node = 0; node < this._nodes.length; node += nodeFields.length)
      indexes.set(this._nodes[node + id], node);
    return indexes;
  }

  private _edgesByIndex(edgeFields: string[], nodeIndexes: Map<number, number>): number[] {
    const pairs = this._baseToRealNodeId;
    const realIds = new Map<number, number>();
    for (let pair = 0; pair + 1 < pairs.length; pair += 2) realIds.set(pairs[pair], pairs[pair + 1]);

    const { to_node } = fieldOffsets(edgeFields, ['to_node']);
    const edges = [...this._edges];
    for (let field = to_node; field < edges.length; field += edgeFields.length) {
      const id = realIds.get(edges[field]) ?? edges[field];
      const index = nodeIndexes.get(id);
      if (index === undefined) throw new Error(`An edge leads to the unknown id ${id}`);
      edges[field] = index;
    }
    return edges;
  }
}

/** What is no number keeps its place, so that `countRecords` finds it. */
function appendNumbers(list: number[], values: unknown): void {
  for (const value of listOf(values)) list.push(numberOf(value, Number.NaN));
}

/** The worker reads digits alone, and would take -1 for 1. */
function countRecords(values: number[], fields: string[], what: string): number {
  if (values.length % fields.length || !values.every(value => Number.isSafeInteger(value) && value >= 0)) {
    throw new Error(`The list of ${what} is damaged`);
  }
  return values.length / fields.length;
}
