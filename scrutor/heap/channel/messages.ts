import type {
  AggregatesForDiff,
  AllocationNodeCallers,
  ClassAggregate,
  ClassDiff,
  ItemsComparator,
  ItemsRange,
  NodeIdRange,
  SerializedAllocationNode,
  SerializedHeapSnapshotEdge,
  SerializedHeapSnapshotNode,
  SnapshotStaticData,
} from './records.ts';

/** From the page to the worker, which keeps its objects under ids that the page chooses. */
export interface HeapSnapshotWorkerCall {
  callId: number;
  disposition: 'create' | 'dispose' | 'getter' | 'factory' | 'method';
  /** For "create" the id that the new object takes. */
  objectId: number;
  /** For "create" the name of the class; absent for "dispose". */
  methodName?: string;
  methodArguments?: unknown[];
  /** Where a "factory" keeps the object that its method returns. */
  newObjectId?: number;
}

/** Exactly one for each call, in the order of the calls. */
export interface HeapSnapshotWorkerReply {
  callId: number;
  /** For a "factory", whether an object came of it. */
  result?: unknown;
  error?: string;
  errorCallStack?: string;
  errorMethodName?: string;
}

export interface HeapSnapshotWorkerEvent {
  eventName: string;
  data: unknown;
}

export type HeapSnapshotWorkerMessage = HeapSnapshotWorkerReply | HeapSnapshotWorkerEvent;

/** The only event; its data is a text for the user. */
export const progressUpdateEvent = 'ProgressUpdate';

/** The only class that the page creates. */
export const loaderClassName = 'Velsor.HeapSnapshotLoader';

// What the page may call. The engine implements these, and the proxies' calls are checked against them.

export interface RemoteLoader {
  write(chunk: string): void;
  close(): void;
  buildSnapshot(constructorName: string): RemoteSnapshot;
}

export interface RemoteSnapshot {
  updateStaticData(): SnapshotStaticData;
  aggregates(sortedIndexes: boolean, key: string, range?: NodeIdRange): Map<string, ClassAggregate>;
  aggregatesForDiff(): AggregatesForDiff;
  calculateSnapshotDiff(
    baseSnapshotId: number,
    baseSnapshotAggregates: AggregatesForDiff,
  ): Map<string, ClassDiff>;
  nodeClassName(snapshotObjectId: number): string | null;
  dominatorIdsForNode(snapshotObjectId: number): number[] | null;
  allocationTracesTops(): SerializedAllocationNode[];
  allocationNodeCallers(nodeId: number): AllocationNodeCallers;
  createEdgesProvider(nodeIndex: number, showHiddenData: boolean): RemoteProvider<SerializedHeapSnapshotEdge>;
  createRetainingEdgesProvider(
    nodeIndex: number,
    showHiddenData: boolean,
  ): RemoteProvider<SerializedHeapSnapshotEdge>;
  createAddedNodesProvider(baseSnapshotId: number, className: string): RemoteNodesProvider;
  createDeletedNodesProvider(nodeIndexes: Uint32Array): RemoteNodesProvider;
  createNodesProviderForClass(className: string, aggregatesKey: string): RemoteNodesProvider;
  createNodesProviderForDominator(nodeIndex: number): RemoteNodesProvider;
}

export interface RemoteJSSnapshot extends RemoteSnapshot {
  maxJsNodeId(): number;
}

export interface RemoteProvider<Item> {
  isEmpty(): boolean;
  sortAndRewind(comparator: ItemsComparator): void;
  serializeItemsRange(begin: number, end: number): ItemsRange<Item>;
}

export interface RemoteNodesProvider<Item = SerializedHeapSnapshotNode> extends RemoteProvider<Item> {
  nodePosition(snapshotObjectId: number): number;
}

/**
 * What a message takes along in place of a copy, and the sender no longer has: the lists of `AggregatesForDiff`,
 * megabytes that only pass through the page.
 */
export function buffersToTransfer(
  message: HeapSnapshotWorkerCall | HeapSnapshotWorkerMessage,
): ArrayBufferLike[] {
  const values =
    'result' in message ? [message.result] : 'methodArguments' in message ? message.methodArguments : [];
  const lists = values?.find(isAggregatesForDiff);
  return lists ? [lists.indexes.buffer, lists.ids.buffer, lists.selfSizes.buffer] : [];
}

function isAggregatesForDiff(value: unknown): value is AggregatesForDiff {
  return value instanceof Object && 'selfSizes' in value;
}
