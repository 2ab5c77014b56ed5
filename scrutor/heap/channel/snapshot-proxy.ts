import type { RemoteJSSnapshot } from './messages.ts';
import { HeapSnapshotProviderProxy } from './provider-proxy.ts';
import { HeapSnapshotProxyObject } from './proxy-object.ts';
import type {
  AggregatesForDiff,
  AllocationNodeCallers,
  ClassAggregate,
  ClassDiff,
  NodeIdRange,
  SerializedAllocationNode,
  SerializedHeapSnapshotEdge,
  SerializedHeapSnapshotNode,
  SnapshotStaticData,
} from './records.ts';

export type EdgesProviderProxy = HeapSnapshotProviderProxy<SerializedHeapSnapshotEdge>;
export type NodesProviderProxy = HeapSnapshotProviderProxy<SerializedHeapSnapshotNode>;

const EdgesProxy = HeapSnapshotProviderProxy<SerializedHeapSnapshotEdge>;
const NodesProxy = HeapSnapshotProviderProxy<SerializedHeapSnapshotNode>;

let nextSnapshotId = 1;

/**
 * A snapshot that lives in a worker of its own. Answers come in the order of the questions; one that fails is
 * logged and never comes. Providers can be used at once.
 */
export class HeapSnapshotProxy extends HeapSnapshotProxyObject<RemoteJSSnapshot> {
  /** What another snapshot knows this one by, as its base. The `uid` will not do: files of two sessions share it. */
  readonly snapshotId = nextSnapshotId++;
  /** Fetched before anybody gets the proxy. */
  private _staticData!: SnapshotStaticData;

  get nodeCount(): number {
    return this._staticData.nodeCount;
  }

  get rootNodeIndex(): number {
    return this._staticData.rootNodeIndex;
  }

  get totalSize(): number {
    return this._staticData.totalSize;
  }

  get uid(): number {
    return this._staticData.uid;
  }

  updateStaticData(callback: (snapshot: this) => void, failed?: (error: string) => void): void {
    const done = (staticData: SnapshotStaticData) => {
      this._staticData = staticData;
      callback(this);
    };
    this.callMethod({ done, failed }, 'updateStaticData');
  }

  /** By class name. The worker keeps the answer under the key, and does not look at the range again. */
  aggregates(
    sortedIndexes: boolean,
    key: string,
    range: NodeIdRange | undefined,
    done: (aggregates: Map<string, ClassAggregate>) => void,
  ): void {
    this.callMethod({ done }, 'aggregates', sortedIndexes, key, range);
  }

  /** What another snapshot needs to compare itself with this one. */
  aggregatesForDiff(done: (aggregates: AggregatesForDiff) => void): void {
    this.callMethod({ done }, 'aggregatesForDiff');
  }

  /** By class name; classes that neither gained nor lost an object are left out. Uses the lists up. */
  calculateSnapshotDiff(
    baseSnapshotId: number,
    baseSnapshotAggregates: AggregatesForDiff,
    done: (diffs: Map<string, ClassDiff>) => void,
  ): void {
    this.callMethod({ done }, 'calculateSnapshotDiff', baseSnapshotId, baseSnapshotAggregates);
  }

  nodeClassName(snapshotObjectId: number, done: (className: string | null) => void): void {
    this.callMethod({ done }, 'nodeClassName', snapshotObjectId);
  }

  /** From the object itself up to the dominator just below the root. */
  dominatorIdsForNode(snapshotObjectId: number, done: (ids: number[] | null) => void): void {
    this.callMethod({ done }, 'dominatorIdsForNode', snapshotObjectId);
  }

  maxJsNodeId(done: (id: number) => void): void {
    this.callMethod({ done }, 'maxJsNodeId');
  }

  /** The functions that allocated, the one with the most bytes first. */
  allocationTracesTops(done: (tops: SerializedAllocationNode[]) => void): void {
    this.callMethod({ done }, 'allocationTracesTops');
  }

  allocationNodeCallers(nodeId: number, done: (callers: AllocationNodeCallers) => void): void {
    this.callMethod({ done }, 'allocationNodeCallers', nodeId);
  }

  createEdgesProvider(nodeIndex: number, showHiddenData: boolean): EdgesProviderProxy {
    return this.callFactoryMethod(undefined, 'createEdgesProvider', EdgesProxy, nodeIndex, showHiddenData);
  }

  createRetainingEdgesProvider(nodeIndex: number, showHiddenData: boolean): EdgesProviderProxy {
    return this.callFactoryMethod(
      undefined,
      'createRetainingEdgesProvider',
      EdgesProxy,
      nodeIndex,
      showHiddenData,
    );
  }

  /** After `calculateSnapshotDiff` with that base. */
  createAddedNodesProvider(baseSnapshotId: number, className: string): NodesProviderProxy {
    return this.callFactoryMethod(
      undefined,
      'createAddedNodesProvider',
      NodesProxy,
      baseSnapshotId,
      className,
    );
  }

  /** To be asked of the base snapshot, with the `deletedIndexes` of a class. */
  createDeletedNodesProvider(nodeIndexes: Uint32Array): NodesProviderProxy {
    // The lists of all classes share one buffer, and a message carries the whole buffer of a list.
    return this.callFactoryMethod(undefined, 'createDeletedNodesProvider', NodesProxy, nodeIndexes.slice());
  }

  createNodesProviderForClass(className: string, aggregatesKey: string): NodesProviderProxy {
    return this.callFactoryMethod(
      undefined,
      'createNodesProviderForClass',
      NodesProxy,
      className,
      aggregatesKey,
    );
  }

  createNodesProviderForDominator(nodeIndex: number): NodesProviderProxy {
    return this.callFactoryMethod(undefined, 'createNodesProviderForDominator', NodesProxy, nodeIndex);
  }

  /** Ends the worker, and with it every provider. */
  override dispose(): void {
    this.disposeWorker();
  }
}
