import type { HeapSnapshot } from '../heap-snapshot.ts';
import { markReachable } from './mark-reachable.ts';

/** A damaged snapshot may have a million such nodes, and the first few say as much as all. */
const maxLines = 100;

/**
 * Tells the worker's console of the nodes that no way leads to from the root, each with its chain of first retainers.
 * What only weak references know is not among them: it has not been collected yet.
 */
export function reportUnreachedNodes(snapshot: HeapSnapshot): void {
  const { graph } = snapshot;
  const isReached = new Uint8Array(graph.nodeCount);
  markReachable(graph, isReached, 1, [graph.rootOrdinal], []);
  const unreachedCount = isReached.reduce((count, reached) => count - reached, graph.nodeCount);
  if (!unreachedCount) return;
  let lineCount = 0;
  for (const line of reportLines(snapshot, isReached, unreachedCount)) {
    console.log(line);
    if (++lineCount === maxLines) return;
  }
}

function* reportLines(
  snapshot: HeapSnapshot,
  isReached: Uint8Array,
  unreachedCount: number,
): Generator<string> {
  const { graph, nodeCount } = snapshot;
  yield `Error: Corrupted snapshot. ${unreachedCount} nodes are unreachable from the root:`;
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (isReached[ordinal]) continue;
    yield JSON.stringify({
      ...snapshot.createNode(graph.indexOf(ordinal)).serialize(),
      retainedSize: undefined,
    });
    yield* retainerLines(snapshot, ordinal);
  }
}

function* retainerLines(snapshot: HeapSnapshot, start: number): Generator<string> {
  const { firstRetainerIndex } = snapshot.retainers;
  const printed = new Set<number>();
  let ordinal = start;
  while (!printed.has(ordinal) && firstRetainerIndex[ordinal] < firstRetainerIndex[ordinal + 1]) {
    printed.add(ordinal);
    const retainer = snapshot.createRetainingEdge(firstRetainerIndex[ordinal]);
    yield `  edgeName: ${retainer.name()} nodeClassName: ${retainer.node().className()}`;
    ordinal = retainer.node().ordinal();
  }
}
