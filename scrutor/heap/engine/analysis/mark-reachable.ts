import type { HeapGraph } from '../graph/heap-graph.ts';

/** Sets the flag, by ordinal, on all that can be reached from these ordinals without an edge of the barred types. */
export function markReachable(
  graph: HeapGraph,
  flags: Uint8Array,
  flag: number,
  starts: Iterable<number>,
  barredTypes: readonly string[],
): void {
  const { firstEdgeIndexes, edgeFieldCount } = graph;
  const isBarred = graph.edgeTypeSet(barredTypes);
  const queue = new Uint32Array(graph.nodeCount);
  let length = 0;
  const mark = (ordinal: number) => {
    if (flags[ordinal] & flag) return;
    flags[ordinal] |= flag;
    queue[length++] = ordinal;
  };

  for (const ordinal of starts) mark(ordinal);
  for (let position = 0; position < length; position++) {
    const ordinal = queue[position];
    for (let edge = firstEdgeIndexes[ordinal]; edge < firstEdgeIndexes[ordinal + 1]; edge += edgeFieldCount) {
      if (!isBarred[graph.edgeType(edge)]) mark(graph.targetOrdinal(edge));
    }
  }
}
