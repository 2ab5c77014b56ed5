import type { HeapGraph } from '../graph/heap-graph.ts';
import { accumulate, type Retainers } from '../graph/retainers.ts';
import type { DepthFirstOrder, HoldingEdges } from './depth-first-order.ts';

/** The nodes that each node dominates immediately, the one with the highest ordinal first. */
export interface DominatedNodes {
  /** By ordinal, with one more at the end: a node's group lies between its entry and the next. */
  firstDominatedNodeIndex: Uint32Array;
  /** Node indexes: every node but the root, once. */
  dominatedNodes: Uint32Array;
}

/**
 * By ordinal, the ordinal of the immediate dominator: the last node that every way from the root has to pass. The
 * root stands for itself, and for the nodes that it does not reach.
 *
 * Lengauer and Tarjan, "A fast algorithm for finding dominators in a flowgraph" (1979), in its simple form:
 * O(edges · log nodes) for any graph. Nodes go by their numbers of the depth-first walk.
 */
export function buildDominatorTree(
  graph: HeapGraph,
  { firstRetainerIndex, retainingOrdinals, retainingEdges }: Retainers,
  edges: HoldingEdges,
  { reachedCount, numbers, ordinals, parents }: DepthFirstOrder,
): Uint32Array {
  const semidominators = countingUp(reachedCount + 1);
  const forest = new Forest(semidominators);
  const dominators = new Uint32Array(reachedCount + 1);
  // For each node, a linked list of those whose semidominator it is.
  const firstInBucket = new Uint32Array(reachedCount + 1);
  const nextInBucket = new Uint32Array(reachedCount + 1);

  for (let node = reachedCount; node > 1; node--) {
    const ordinal = ordinals[node];
    const parent = parents[node];
    let semidominator = parent;
    for (let slot = firstRetainerIndex[ordinal]; slot < firstRetainerIndex[ordinal + 1]; slot++) {
      const retainer = numbers[retainingOrdinals[slot]];
      if (!retainer) continue;
      const candidate = retainer <= node ? retainer : semidominators[forest.evaluate(retainer)];
      // The edge is looked at last: it lies anywhere in a long list, and few of them bring a better candidate.
      if (candidate < semidominator && edges.holds(retainingOrdinals[slot], retainingEdges[slot], ordinal)) {
        semidominator = candidate;
      }
    }
    semidominators[node] = semidominator;
    nextInBucket[node] = firstInBucket[semidominator];
    firstInBucket[semidominator] = node;
    forest.link(parent, node);

    for (let waiting = firstInBucket[parent]; waiting; waiting = nextInBucket[waiting]) {
      const least = forest.evaluate(waiting);
      dominators[waiting] = semidominators[least] < parent ? least : parent;
    }
    firstInBucket[parent] = 0;
  }

  const tree = new Uint32Array(graph.nodeCount).fill(graph.rootOrdinal);
  for (let node = 2; node <= reachedCount; node++) {
    if (dominators[node] !== semidominators[node]) dominators[node] = dominators[dominators[node]];
    tree[ordinals[node]] = ordinals[dominators[node]];
  }
  return tree;
}

/** The part of the walk's tree that has been dealt with. Paths are shortened as they are followed. */
class Forest {
  private readonly _ancestors: Uint32Array;
  /** The node with the least semidominator on the stretch of path that a node's ancestor skips. */
  private readonly _labels: Uint32Array;
  /** In place of recursion: a path may be as long as the heap. */
  private readonly _path: Uint32Array;

  constructor(private readonly _semidominators: Uint32Array) {
    this._ancestors = new Uint32Array(_semidominators.length);
    this._labels = countingUp(_semidominators.length);
    this._path = new Uint32Array(_semidominators.length);
  }

  link(parent: number, node: number): void {
    this._ancestors[node] = parent;
  }

  /** The node with the least semidominator from this one up to the root of its tree, that root left out. */
  evaluate(node: number): number {
    const { _ancestors: ancestors, _labels: labels, _path: path, _semidominators: semidominators } = this;
    let length = 0;
    for (let step = node; ancestors[ancestors[step]]; step = ancestors[step]) path[length++] = step;
    while (length) {
      const step = path[--length];
      const ancestor = ancestors[step];
      if (semidominators[labels[ancestor]] < semidominators[labels[step]]) labels[step] = labels[ancestor];
      ancestors[step] = ancestors[ancestor];
    }
    return labels[node];
  }
}

function countingUp(length: number): Uint32Array {
  const list = new Uint32Array(length);
  for (let position = 0; position < length; position++) list[position] = position;
  return list;
}

/** By ordinal: a node's own size and that of all that it dominates. They pass 32 bits where no single size does. */
export function calculateRetainedSizes(
  graph: HeapGraph,
  dominatorsTree: Uint32Array,
  { reachedCount, numbers, ordinals }: DepthFirstOrder,
): Float64Array {
  const sizes = new Float64Array(graph.nodeCount);
  for (let ordinal = 0; ordinal < graph.nodeCount; ordinal++) {
    const selfSize = graph.selfSize(graph.indexOf(ordinal));
    sizes[ordinal] += selfSize;
    if (!numbers[ordinal]) sizes[graph.rootOrdinal] += selfSize;
  }
  // The walk meets a dominator before all that it dominates.
  for (let node = reachedCount; node > 1; node--)
    sizes[dominatorsTree[ordinals[node]]] += sizes[ordinals[node]];
  return sizes;
}

export function buildDominatedNodes(graph: HeapGraph, dominatorsTree: Uint32Array): DominatedNodes {
  const { nodeCount, rootOrdinal } = graph;
  const firstDominatedNodeIndex = new Uint32Array(nodeCount + 1);
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (ordinal !== rootOrdinal) firstDominatedNodeIndex[dominatorsTree[ordinal]]++;
  }
  accumulate(firstDominatedNodeIndex);

  const dominatedNodes = new Uint32Array(nodeCount - 1);
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (ordinal === rootOrdinal) continue;
    dominatedNodes[--firstDominatedNodeIndex[dominatorsTree[ordinal]]] = graph.indexOf(ordinal);
  }
  return { firstDominatedNodeIndex, dominatedNodes };
}
