/*
 * Loads a snapshot in the calling thread, with the loader and classes that a worker uses, and
 * gives tests access to its nodes and its raw document. No call passes through `dispatchMessage`,
 * so what the engine throws reaches the test as it is.
 */
import type { JSHeapSnapshot } from './js/js-heap-snapshot.ts';
import type { JSHeapSnapshotNode } from './js/js-node.ts';
import { HeapSnapshotLoader } from './reading/heap-snapshot-loader.ts';
import { workerClasses } from './worker-classes.ts';
import { HeapSnapshotWorkerDispatcher } from './worker-dispatcher.ts';

/** Without a channel. What the page would be told goes into `statuses`. */
export function analyse(chunks: string | string[], statuses: unknown[] = []): JSHeapSnapshot {
  const loader = new HeapSnapshotLoader(
    new HeapSnapshotWorkerDispatcher(
      workerClasses,
      message => 'data' in message && statuses.push(message.data),
    ),
  );
  // A single string becomes one piece; an array keeps its pieces, empty ones included.
  for (const chunk of [chunks].flat()) loader.write(chunk);
  loader.close();
  return loader.buildSnapshot('JSHeapSnapshot') as JSHeapSnapshot;
}

export function nodesOf(snapshot: JSHeapSnapshot): JSHeapSnapshotNode[] {
  return Array.from({ length: snapshot.nodeCount }, (_, ordinal) =>
    snapshot.createNode(snapshot.graph.indexOf(ordinal)),
  );
}

/** The first of that name. */
export function nodeNamed(snapshot: JSHeapSnapshot, name: string): JSHeapSnapshotNode {
  return nodesOf(snapshot).find(node => node.name() === name)!;
}

/** The document of a snapshot, to be tampered with. */
export interface SnapshotDocument {
  snapshot: { meta: Record<string, unknown[]> } & Record<string, unknown>;
  nodes: number[];
  edges: number[];
  strings: string[];
}

/**
 * `change` edits the parsed document in place and its result is ignored, so a bare `splice` or
 * `Object.assign` will do.
 */
export function tamper(text: string, change: (document: SnapshotDocument) => unknown): string {
  const document = JSON.parse(text);
  change(document);
  return JSON.stringify(document);
}
