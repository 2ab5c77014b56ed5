import type { HeapGraph } from './heap-graph.ts';

/** Every edge of the graph once more, grouped by where it leads. Within a group the last edge comes first. */
export interface Retainers {
  /** By ordinal, with one more at the end: a node's retainers have the slots between its entry and the next. */
  firstRetainerIndex: Uint32Array;
  /** By slot: the node that the edge comes from. */
  retainingOrdinals: Uint32Array;
  /** By slot: the edge's index. */
  retainingEdges: Uint32Array;
}

export function buildRetainers(graph: HeapGraph): Retainers {
  const { nodeCount, edgeCount, edgeFieldCount, firstEdgeIndexes } = graph;
  const firstRetainerIndex = new Uint32Array(nodeCount + 1);
  for (let edge = 0; edge < firstEdgeIndexes[nodeCount]; edge += edgeFieldCount) {
    firstRetainerIndex[graph.targetOrdinal(edge)]++;
  }
  accumulate(firstRetainerIndex);

  const retainingOrdinals = new Uint32Array(edgeCount);
  const retainingEdges = new Uint32Array(edgeCount);
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    for (let edge = firstEdgeIndexes[ordinal]; edge < firstEdgeIndexes[ordinal + 1]; edge += edgeFieldCount) {
      const slot = --firstRetainerIndex[graph.targetOrdinal(edge)];
      retainingOrdinals[slot] = ordinal;
      retainingEdges[slot] = edge;
    }
  }
  return { firstRetainerIndex, retainingOrdinals, retainingEdges };
}

/**
 * The middle step of a counting sort: the sizes of groups become their ends. Filling each group from its end, by
 * counting its entry down, then leaves the groups' starts behind.
 */
export function accumulate(counts: Uint32Array): void {
  for (let group = 1; group < counts.length; group++) counts[group] += counts[group - 1];
}
