import { type EdgeType, HeapBuilder, type NodeType } from '../../phone/page/heap/heap-builder.ts';
import { HeapSnapshotFakeWorker } from './channel/fake-worker.ts';
import { HeapSnapshotProxy } from './channel/snapshot-proxy.ts';
import { HeapSnapshotWorkerProxy } from './channel/worker-proxy.ts';
import type { TraceRecords } from './engine/reading/parsed-snapshot.ts';

export interface TestNode {
  /** "object" unless said otherwise. */
  type?: NodeType;
  /** The node's key unless said otherwise. */
  name?: string;
  /** 10 unless said otherwise. */
  size?: number;
  /** Odd and rising unless said otherwise. */
  id?: number;
  /** The key of a target, for a property of that name; or an edge in full. */
  edges?: (string | [type: EdgeType, name: string | number, target: string])[];
}

/** The text of a snapshot of exactly these nodes. The first is its root. */
export function buildGraph(nodes: Record<string, TestNode>, uid?: number): string {
  const builder = new HeapBuilder();
  const entries = Object.entries(nodes);
  const numbers = new Map(
    entries.map(([key, { type = 'object', name = key, size = 10, id }]) => [
      key,
      builder.add(type, name, size, id),
    ]),
  );
  for (const [key, { edges = [] }] of entries) {
    for (const edge of edges) {
      const [type, name, target] = typeof edge === 'string' ? (['property', edge, edge] as const) : edge;
      if (!numbers.has(target)) throw new Error(`No node has the key ${target}`);
      builder.link(numbers.get(key)!, type, name, numbers.get(target)!);
    }
  }
  return builder.text(uid);
}

/**
 * The text of a snapshot whose global object is the first of these nodes. Before them stand the root and
 * "(GC roots)", without a size, with the ids 1 and 3.
 */
export function buildSnapshot(nodes: Record<string, TestNode>, uid?: number): string {
  const [global] = Object.keys(nodes);
  const edges: TestNode['edges'] = [
    ['element', 0, '(GC roots)'],
    ['shortcut', 'global', global],
  ];
  const root: TestNode = { type: 'synthetic', name: '', size: 0, edges };
  return buildGraph({ '(root)': root, '(GC roots)': { type: 'synthetic', size: 0 }, ...nodes }, uid);
}

/** A function on a call path, with what it allocated there. */
export interface TestCall {
  name: string;
  count?: number;
  size?: number;
  calls?: TestCall[];
}

/** The text of a snapshot with these allocation traces. Only the functions that allocate have a script. */
export function buildTracedSnapshot(rootCalls: TestCall[]): string {
  const { snapshot, nodes, edges, strings } = JSON.parse(buildSnapshot({ Window: {} }));
  const script = strings.push('http://shop.example/app.js') - 1;
  const infos = new Map<string, number[]>();
  const recordOf = ({ name, count = 0, size = 0, calls = [] }: TestCall): TraceRecords => {
    if (!infos.has(name))
      infos.set(name, [infos.size + 1, strings.push(name) - 1, count && script, 1, 12, 3]);
    return [0, infos.get(name)![0], count, size, calls.flatMap(recordOf)];
  };
  const trace_tree = [0, 0, 0, 0, rootCalls.flatMap(recordOf)];
  snapshot.trace_function_count = infos.size;
  snapshot.meta.trace_function_info_fields = 'function_id name script_name script_id line column'.split(' ');
  snapshot.meta.trace_node_fields = ['id', 'function_id', 'count', 'size', 'children'];
  const trace_function_infos = [...infos.values()].flat();
  return JSON.stringify({ snapshot, nodes, edges, trace_function_infos, trace_tree, strings });
}

/** Through the channel, with the engine on this thread. */
export function loadSnapshot(
  text: string,
  worker = new HeapSnapshotFakeWorker(),
): Promise<HeapSnapshotProxy> {
  return new Promise((resolve, reject) => {
    const channel = new HeapSnapshotWorkerProxy(worker);
    const loader = channel.createLoader('JSHeapSnapshot', HeapSnapshotProxy, error =>
      reject(new Error(error)),
    );
    loader.addConsumer(resolve);
    loader.write(text);
    loader.close();
  });
}
