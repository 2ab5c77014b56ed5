import type { HeapSnapshot } from '../heap-snapshot.ts';
import type { DepthFirstOrder } from './depth-first-order.ts';

/** A damaged snapshot may have a million such nodes, and the first few say as much as all. */
const maxLines = 100;

/** Tells the worker's console of the nodes that the root does not reach, each with its chain of first retainers. */
export function reportUnreachedNodes(snapshot: HeapSnapshot, order: DepthFirstOrder): void {
  if (order.reachedCount === snapshot.nodeCount) return;
  let lineCount = 0;
  for (const line of reportLines(snapshot, order)) {
    console.log(line);
    if (++lineCount === maxLines) return;
  }
}

function* reportLines(snapshot: HeapSnapshot, { reachedCount, numbers }: DepthFirstOrder): Generator<string> {
  const { graph, nodeCount } = snapshot;
  yield `Error: Corrupted snapshot. ${nodeCount - reachedCount} nodes are unreachable from the root:`;
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    if (numbers[ordinal]) continue;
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
