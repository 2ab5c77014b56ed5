import type { HeapGraph } from '../graph/heap-graph.ts';
import { isOwned, type Ownership } from './ownership.ts';
import { findWeakMapTables } from './weak-map-tables.ts';

/** Which edges keep their target alive, as far as dominators and retained sizes go. Weak ones do not. */
export class HoldingEdges {
  private readonly _isWeak: Uint8Array;
  private readonly _isShortcut: Uint8Array;
  private readonly _isInternal: Uint8Array;
  private readonly _weakMapTables: Uint32Array;

  constructor(
    private readonly _graph: HeapGraph,
    private readonly _ownership: Ownership | null,
  ) {
    this._isWeak = _graph.edgeTypeSet(['weak']);
    this._isShortcut = _graph.edgeTypeSet(['shortcut']);
    this._isInternal = _graph.edgeTypeSet(['internal']);
    this._weakMapTables = findWeakMapTables(_graph, _ownership);
  }

  /**
   * A shortcut only repeats a longer way, and what holds one of the page's objects from outside (a debugger, say)
   * would take it from its owner. All of the root's edges count that are not weak.
   */
  holds(fromOrdinal: number, edgeIndex: number, toOrdinal: number): boolean {
    const type = this._graph.edgeType(edgeIndex);
    if (this._isWeak[type]) return false;
    if (fromOrdinal === this._graph.rootOrdinal) return true;
    if (this._isShortcut[type] || (this._isInternal[type] && this._leavesToKey(fromOrdinal, edgeIndex))) {
      return false;
    }
    return isOwned(this._ownership, fromOrdinal) || !isOwned(this._ownership, toOrdinal);
  }

  private _leavesToKey(fromOrdinal: number, edgeIndex: number): boolean {
    const table = this._weakMapTables[this._graph.edgeNameOrIndex(edgeIndex)];
    return table !== 0 && table === this._graph.nodeId(this._graph.indexOf(fromOrdinal));
  }
}

/** The nodes that the root holds, numbered from 1 as a depth-first walk meets them. 0 stands for none. */
export interface DepthFirstOrder {
  reachedCount: number;
  /** By ordinal. */
  numbers: Uint32Array;
  /** By number. */
  ordinals: Uint32Array;
  /** By number: the number of the node from which the walk came. */
  parents: Uint32Array;
}

export function walkDepthFirst(graph: HeapGraph, edges: HoldingEdges): DepthFirstOrder {
  const { nodeCount, firstEdgeIndexes, edgeFieldCount } = graph;
  const numbers = new Uint32Array(nodeCount);
  const ordinals = new Uint32Array(nodeCount + 1);
  const parents = new Uint32Array(nodeCount + 1);
  // With the parents this is the walk's stack: where each node goes on when the walk returns to it.
  const nextEdges = firstEdgeIndexes.slice();
  let reachedCount = 0;
  const enter = (ordinal: number, parent: number) => {
    numbers[ordinal] = ++reachedCount;
    ordinals[reachedCount] = ordinal;
    parents[reachedCount] = parent;
    return reachedCount;
  };

  let current = enter(graph.rootOrdinal, 0);
  while (current) {
    const ordinal = ordinals[current];
    const edge = nextEdges[ordinal];
    if (edge === firstEdgeIndexes[ordinal + 1]) {
      current = parents[current];
      continue;
    }
    nextEdges[ordinal] += edgeFieldCount;
    const target = graph.targetOrdinal(edge);
    if (!numbers[target] && edges.holds(ordinal, edge, target)) current = enter(target, current);
  }
  return { reachedCount, numbers, ordinals, parents };
}
