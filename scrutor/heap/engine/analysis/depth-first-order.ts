import type { HeapGraph } from '../graph/heap-graph.ts';

/** By ordinal: a node belongs to the page when its entry has the flag. */
export interface Ownership {
  map: Uint8Array;
  flag: number;
}

/** Without a map every node does. */
export function isOwned(ownership: Ownership | null, ordinal: number): boolean {
  return !ownership || (ownership.map[ordinal] & ownership.flag) !== 0;
}

/** Which edges keep their target alive, as far as dominators and retained sizes go. Weak ones do. */
export class HoldingEdges {
  private readonly _isShortcut: Uint8Array;

  constructor(
    private readonly _graph: HeapGraph,
    private readonly _ownership: Ownership | null,
  ) {
    this._isShortcut = _graph.edgeTypeSet(['shortcut']);
  }

  /**
   * A shortcut only repeats a longer way, and what holds one of the page's objects from outside (a debugger, say)
   * would take it from its owner. All of the root's edges count.
   */
  holds(fromOrdinal: number, edgeIndex: number, toOrdinal: number): boolean {
    if (fromOrdinal === this._graph.rootOrdinal) return true;
    if (this._isShortcut[this._graph.edgeType(edgeIndex)]) return false;
    return isOwned(this._ownership, fromOrdinal) || !isOwned(this._ownership, toOrdinal);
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
