/*
 * Turns the flat lists of a parsed snapshot into a graph with retainers, distances, a dominator
 * tree and retained sizes, and answers the page's questions from them. The constructor does this
 * in a fixed order, because later steps read what earlier ones stored. Most questions about a node
 * then come down to a stretch of one grouped array, and those about a class to its list of node
 * indexes; a provider serves either. Class lists and comparisons are made when first asked for and
 * kept by key.
 */
import type { RemoteSnapshot } from '../channel/messages.ts';
import {
  type AggregatesForDiff,
  type AllocationNodeCallers,
  allObjectsKey,
  type ClassAggregate,
  type ClassDiff,
  type NodeIdRange,
  type SerializedAllocationNode,
  type SnapshotStaticData,
} from '../channel/records.ts';
import { AllocationProfile } from './allocation-profile.ts';
import { HoldingEdges, walkDepthFirst } from './analysis/depth-first-order.ts';
import { calculateDistances } from './analysis/distances.ts';
import {
  buildDominatedNodes,
  buildDominatorTree,
  calculateRetainedSizes,
  type DominatedNodes,
} from './analysis/dominators.ts';
import { isOwned, type Ownership } from './analysis/ownership.ts';
import { reportUnreachedNodes } from './analysis/unreached-report.ts';
import { ClassAggregates } from './classes/class-aggregates.ts';
import { calculateDiff, listForDiff, type SnapshotDiff } from './classes/snapshot-diff.ts';
import { type HeapSnapshotEdge, HeapSnapshotRetainerEdge } from './graph/edge.ts';
import { HeapGraph } from './graph/heap-graph.ts';
import type { HeapSnapshotNode } from './graph/node.ts';
import { buildRetainers, type Retainers } from './graph/retainers.ts';
import type { HeapSnapshotProgress } from './progress.ts';
import {
  HeapSnapshotEdgesProvider,
  HeapSnapshotNodesProvider,
  type IndexFilter,
  indexesBetween,
} from './providers.ts';
import type { ParsedHeapSnapshot } from './reading/parsed-snapshot.ts';

/**
 * One snapshot in its worker. The constructor analyses it, and throws for a damaged one; nothing changes afterwards,
 * so answers are kept. What depends on who made the snapshot is left to the subclass, whose hooks run before its
 * fields are initialised: it has to `declare` those that they use.
 */
export abstract class HeapSnapshot<
  Node extends HeapSnapshotNode = HeapSnapshotNode,
  Edge extends HeapSnapshotEdge<Node> = HeapSnapshotEdge<Node>,
> implements RemoteSnapshot
{
  /** Whether allocation traces are read. No view shows them. */
  static enableAllocationProfiler = false;

  readonly uid: number;
  readonly graph: HeapGraph;
  /**
   * Has the invisible edges too, since it is built from all edges whatever their type; leaving
   * some out is up to `retainingEdgesFilter`.
   */
  readonly retainers: Retainers;
  /** These three by ordinal. */
  readonly nodeDistances: Int32Array;
  /**
   * Holds ordinals, not node indexes, and the root's entry is the root itself.
   */
  readonly dominatorsTree: Uint32Array;
  /**
   * Floating point, because a sum of sizes may exceed what 32 bits hold.
   */
  readonly retainedSizes: Float64Array;
  /**
   * The tree read downwards. Its groups are found by ordinal, but the nodes listed in them are
   * node indexes.
   */
  readonly dominated: DominatedNodes;
  private readonly _ownership: Ownership | null;
  private readonly _allocationProfile: AllocationProfile | undefined;
  private readonly _aggregates = new Map<string, ClassAggregates>();
  /**
   * By the id of the base snapshot. Only `calculateSnapshotDiff` fills it.
   */
  private readonly _snapshotDiffs = new Map<number, SnapshotDiff>();

  constructor(parsed: ParsedHeapSnapshot, progress: HeapSnapshotProgress) {
    this.uid = parsed.snapshot.uid;
    progress.updateStatus('Building edge indexes…');
    const graph = this._createGraph(parsed);
    // Has to be set before the first hook runs: hooks and cursors reach the nodes and edges
    // through this field.
    this.graph = graph;
    progress.updateStatus('Marking invisible edges…');
    // Only the type field of an edge changes. None is removed, so the edge indexes built with the
    // graph stay valid.
    this._markInvisibleEdges();
    progress.updateStatus('Building retainers…');
    this.retainers = buildRetainers(graph);
    progress.updateStatus('Calculating node flags…');
    // Comes before the question of ownership, so that the subclass can answer with a map filled
    // here.
    this._calculateFlags();
    this._ownership = this.userObjectsMapAndFlag();
    progress.updateStatus('Calculating distances…');
    // Bound, because it is handed over as a bare function and would otherwise lose `this`.
    this.nodeDistances = calculateDistances(graph, this.forEachRoot.bind(this));
    progress.updateStatus('Building postorder index…');
    // The walk and the dominator tree share this object, so that both go by the same choice of
    // edges.
    const holdingEdges = new HoldingEdges(graph, this._ownership);
    const order = walkDepthFirst(graph, holdingEdges);
    progress.updateStatus('Building dominator tree…');
    this.dominatorsTree = buildDominatorTree(graph, this.retainers, holdingEdges, order);
    progress.updateStatus('Calculating retained sizes…');
    this.retainedSizes = calculateRetainedSizes(graph, this.dominatorsTree, order);
    progress.updateStatus('Buiding dominated nodes…');
    this.dominated = buildDominatedNodes(graph, this.dominatorsTree);
    // Has to follow distances and retained sizes, which serializing a node reads. The report walks
    // again along edges of all types, so it prints nothing if weak edges lead to the nodes missed
    // here.
    if (order.reachedCount < this.nodeCount) reportUnreachedNodes(this);
    progress.updateStatus('Finished processing.');

    // Read once for each snapshot: switching it on later gives no traces to those already built.
    if (!HeapSnapshot.enableAllocationProfiler) return;
    progress.updateStatus('Buiding allocation statistics…');
    this._allocationProfile = new AllocationProfile(parsed);
    progress.updateStatus('Done');
  }

  /**
   * Has to give a new cursor each time, since callers move what they get and providers hold on to
   * theirs.
   */
  abstract createNode(nodeIndex: number): Node;

  abstract createEdge(edgeIndex: number): Edge;

  /** Hides the edges that no view should list, with `makeInvisible` of the graph. */
  protected abstract _markInvisibleEdges(): void;

  /**
   * May use the graph and the retainers; distances and dominators do not exist yet.
   */
  protected abstract _calculateFlags(): void;

  /** Only what the page owns is counted in classes. Null: everything. */
  protected abstract userObjectsMapAndFlag(): Ownership | null;

  protected _createGraph(parsed: ParsedHeapSnapshot): HeapGraph {
    return new HeapGraph(parsed);
  }

  /** The nodes from which distances are measured. The action gets a cursor, and must not keep it. */
  forEachRoot(action: (root: Node) => void, _userRootsOnly: boolean): void {
    // A node to which the root has two edges is passed twice.
    for (const edge of this.edgesOf(this.rootNode())) action(edge.node());
  }

  protected classNodesFilter(): IndexFilter | undefined {
    return undefined;
  }

  protected containmentEdgesFilter(_owner: Node, _showHiddenData: boolean): IndexFilter | undefined {
    return undefined;
  }

  protected retainingEdgesFilter(_retained: Node, _showHiddenData: boolean): IndexFilter | undefined {
    return undefined;
  }

  get nodeCount(): number {
    return this.graph.nodeCount;
  }

  get rootNodeIndex(): number {
    return this.graph.rootNodeIndex;
  }

  /**
   * What the root retains, not a sum over the list of nodes.
   */
  get totalSize(): number {
    return this.rootNode().retainedSize();
  }

  updateStaticData(): SnapshotStaticData {
    // Copied into a plain object, as a message would not carry getters of the class.
    const { nodeCount, rootNodeIndex, totalSize, uid } = this;
    return { nodeCount, rootNodeIndex, totalSize, uid };
  }

  rootNode(): Node {
    return this.createNode(this.rootNodeIndex);
  }

  /** One cursor, which moves. */
  edgesOf(node: Node): Iterable<Edge> {
    // The 0 is only a place to start; `over` moves the cursor before it yields. Spreading the
    // result into an array would repeat one object.
    return this.createEdge(0).over(node);
  }

  createRetainingEdge(retainerIndex: number): HeapSnapshotRetainerEdge<Node, Edge> {
    const { graph, retainers } = this;
    return new HeapSnapshotRetainerEdge(graph, retainers, this.rootNode(), this.createEdge(0), retainerIndex);
  }

  isOwned(ordinal: number): boolean {
    return isOwned(this._ownership, ordinal);
  }

  nodeClassName(snapshotObjectId: number): string | null {
    return this._nodeWithId(snapshotObjectId)?.className() ?? null;
  }

  dominatorIdsForNode(snapshotObjectId: number): number[] | null {
    const node = this._nodeWithId(snapshotObjectId);
    if (!node) return null;
    const ids: number[] = [];
    // The list begins with the node itself and leaves out the root: for root → 3 → 7, asking for 7
    // gives [7, 3], and asking for the root gives an empty list. The root dominates itself, so
    // without the check the loop would not end.
    for (; !node.isRoot(); node.moveTo(node.dominatorIndex())) ids.push(node.id());
    return ids;
  }

  aggregates(sortedIndexes: boolean, key: string, range?: NodeIdRange): Map<string, ClassAggregate> {
    return this._classes(sortedIndexes, key, range).records;
  }

  /** New lists each time: the message takes them away. */
  aggregatesForDiff(): AggregatesForDiff {
    // Sorted, because the comparison goes through both id lists once, side by side, and never
    // steps back.
    return listForDiff(this._classes(true, allObjectsKey), this.rootNode());
  }

  calculateSnapshotDiff(baseSnapshotId: number, base: AggregatesForDiff): Map<string, ClassDiff> {
    // Once a comparison is kept under this id, the `base` passed in is ignored.
    const diff = this._snapshotDiffs.get(baseSnapshotId) ?? calculateDiff(base, this.aggregatesForDiff());
    this._snapshotDiffs.set(baseSnapshotId, diff);
    return diff.classes;
  }

  allocationTracesTops(): SerializedAllocationNode[] {
    return this._allocations().serializeTraceTops();
  }

  allocationNodeCallers(nodeId: number): AllocationNodeCallers {
    return this._allocations().serializeCallers(nodeId);
  }

  createEdgesProvider(nodeIndex: number, showHiddenData: boolean): HeapSnapshotEdgesProvider {
    return this._edgesProvider(
      nodeIndex,
      this.containmentEdgesFilter(this.createNode(nodeIndex), showHiddenData),
    );
  }

  /** With a filter of the caller's own, which no message can carry. */
  createEdgesProviderForTest(nodeIndex: number, filter: (edge: Edge) => boolean): HeapSnapshotEdgesProvider {
    const edge = this.createEdge(0);
    return this._edgesProvider(nodeIndex, edgeIndex => filter(edge.moveTo(edgeIndex)));
  }

  private _edgesProvider(nodeIndex: number, filter: IndexFilter | undefined): HeapSnapshotEdgesProvider {
    // Positions in the flat edge list, the end excluded. With three fields to an edge, a stretch
    // from 6 to 12 holds the edges 6 and 9.
    const [start, end] = this._stretchOf(nodeIndex, this.graph.firstEdgeIndexes);
    return new HeapSnapshotEdgesProvider(
      this.createEdge(start),
      indexesBetween(start, end, this.graph.edgeFieldCount),
      filter,
    );
  }

  /** Where only the engine's own data holds an object, that is listed all the same: something must hold it. */
  createRetainingEdgesProvider(nodeIndex: number, showHiddenData: boolean): HeapSnapshotEdgesProvider {
    const [start, end] = this._stretchOf(nodeIndex, this.retainers.firstRetainerIndex);
    // The parameter hides the outer one, so that the second try can ask for hidden data when the
    // caller did not.
    const provider = (showHiddenData: boolean) =>
      new HeapSnapshotEdgesProvider(
        this.createRetainingEdge(start),
        indexesBetween(start, end, 1),
        this.retainingEdgesFilter(this.createNode(nodeIndex), showHiddenData),
      );
    const retainers = provider(showHiddenData);
    return showHiddenData || !retainers.isEmpty() ? retainers : provider(true);
  }

  createNodesProviderForDominator(nodeIndex: number): HeapSnapshotNodesProvider {
    const [start, end] = this._stretchOf(nodeIndex, this.dominated.firstDominatedNodeIndex);
    // Only the nodes immediately below this one in the tree, not all that it retains.
    return new HeapSnapshotNodesProvider(this.rootNode(), this.dominated.dominatedNodes.subarray(start, end));
  }

  createNodesProviderForClass(className: string, aggregatesKey: string): HeapSnapshotNodesProvider {
    // A key for a range has to go through `aggregates` first. Otherwise a selection without a
    // range is made here and stays under that key.
    const nodeIndexes = this._classes(false, aggregatesKey).idxs.get(className);
    if (!nodeIndexes) throw new Error(`No class is named ${className}`);
    return new HeapSnapshotNodesProvider(this.rootNode(), nodeIndexes, this.classNodesFilter());
  }

  createAddedNodesProvider(baseSnapshotId: number, className: string): HeapSnapshotNodesProvider {
    // Missing both before the comparison was calculated and for a class that did not change.
    const added = this._snapshotDiffs.get(baseSnapshotId)?.addedIndexes.get(className);
    if (!added) throw new Error(`The comparison has no class named ${className}`);
    return new HeapSnapshotNodesProvider(this.rootNode(), added);
  }

  createDeletedNodesProvider(nodeIndexes: Uint32Array): HeapSnapshotNodesProvider {
    // The indexes count in this snapshot's own list, so the base snapshot has to be asked, not the
    // later one.
    return new HeapSnapshotNodesProvider(this.rootNode(), nodeIndexes);
  }

  /** A key names one selection for good: the range counts only the first time. */
  protected _classes(sortedIndexes: boolean, key: string, range?: NodeIdRange): ClassAggregates {
    const classes = this._aggregates.get(key) ?? new ClassAggregates(this, range);
    this._aggregates.set(key, classes);
    // Sorts in place and for good, so a later caller that does not ask for order may get it too.
    if (sortedIndexes) classes.sortById();
    return classes;
  }

  private _nodeWithId(id: number): Node | undefined {
    const node = this.rootNode();
    for (let ordinal = 0; ordinal < this.nodeCount; ordinal++) {
      // Looks at the nodes one by one, as there is no index by id. The cursor returned is the
      // caller's to move.
      if (node.moveTo(this.graph.indexOf(ordinal)).id() === id) return node;
    }
    return undefined;
  }

  /** A node's share of a list that is grouped by node. */
  private _stretchOf(nodeIndex: number, starts: Uint32Array): [start: number, end: number] {
    const ordinal = this.graph.ordinalOf(nodeIndex);
    // An index that is not the start of a node gives a fraction: 10 with seven fields is ordinal
    // 1.43. `nodeCount` itself is refused because its entry only closes the last node's stretch.
    if (!Number.isInteger(ordinal) || ordinal < 0 || ordinal >= this.nodeCount) {
      throw new Error(`Invalid nodeIndex: ${nodeIndex}`);
    }
    return [starts[ordinal], starts[ordinal + 1]];
  }

  private _allocations(): AllocationProfile {
    if (!this._allocationProfile) throw new Error('The snapshot has no allocation traces');
    return this._allocationProfile;
  }
}
