import { noDistance } from '../../channel/records.ts';
import type { HeapGraph } from '../graph/heap-graph.ts';
import type { HeapSnapshotNode } from '../graph/node.ts';

type ForEachRoot = (action: (root: HeapSnapshotNode) => void, userRootsOnly: boolean) => void;

/**
 * By ordinal, the fewest edges from a root; weak edges do not count. What the user's roots reach is measured from
 * them alone, even where another root is nearer.
 */
export function calculateDistances(graph: HeapGraph, forEachRoot: ForEachRoot): Int32Array {
  const { nodeCount, firstEdgeIndexes, edgeFieldCount } = graph;
  const isWeak = graph.edgeTypeSet(['weak']);
  const distances = new Int32Array(nodeCount).fill(noDistance);
  // A node gets its distance when it enters, so it enters once.
  const queue = new Uint32Array(nodeCount);
  let length = 0;
  const enqueue = (ordinal: number, distance: number) => {
    if (distances[ordinal] !== noDistance) return;
    distances[ordinal] = distance;
    queue[length++] = ordinal;
  };

  let position = 0;
  for (const userRootsOnly of [true, false]) {
    forEachRoot(root => enqueue(root.ordinal(), 0), userRootsOnly);
    for (; position < length; position++) {
      const ordinal = queue[position];
      const distance = distances[ordinal] + 1;
      for (
        let edge = firstEdgeIndexes[ordinal];
        edge < firstEdgeIndexes[ordinal + 1];
        edge += edgeFieldCount
      ) {
        if (!isWeak[graph.edgeType(edge)]) enqueue(graph.targetOrdinal(edge), distance);
      }
    }
  }
  return distances;
}
