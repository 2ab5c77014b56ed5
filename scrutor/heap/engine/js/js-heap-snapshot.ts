import type { RemoteJSSnapshot } from '../../channel/messages.ts';
import { markReachable } from '../analysis/mark-reachable.ts';
import type { Ownership } from '../analysis/ownership.ts';
import type { HeapGraph } from '../graph/heap-graph.ts';
import { HeapSnapshot } from '../heap-snapshot.ts';
import type { IndexFilter } from '../providers.ts';
import type { ParsedHeapSnapshot } from '../reading/parsed-snapshot.ts';
import { JSHeapSnapshotEdge } from './js-edge.ts';
import { JSHeapSnapshotNode, nodeFlags } from './js-node.ts';

/**
 * A snapshot of the script engine's heap. Below its root hang the global objects, by shortcuts, and synthetic nodes
 * that group the collector's roots and the document's trees.
 */
export class JSHeapSnapshot
  extends HeapSnapshot<JSHeapSnapshotNode, JSHeapSnapshotEdge>
  implements RemoteJSSnapshot
{
  /** By ordinal: the `nodeFlags`. */
  declare _flags: Uint8Array;
  /** By node index: the texts of the concatenated strings that have been asked for. */
  declare _lazyStringCache?: Map<number, string>;

  /** The script engine's objects have odd ids, native ones even ids. */
  maxJsNodeId(): number {
    let max = 0;
    for (let ordinal = 0; ordinal < this.nodeCount; ordinal++) {
      const id = this.graph.nodeId(this.graph.indexOf(ordinal));
      if (id % 2 && id > max) max = id;
    }
    return max;
  }

  createNode(nodeIndex: number): JSHeapSnapshotNode {
    return new JSHeapSnapshotNode(this, nodeIndex);
  }

  createEdge(edgeIndex: number): JSHeapSnapshotEdge {
    return new JSHeapSnapshotEdge(this.graph, this.rootNode(), edgeIndex);
  }

  /** Without edges nothing could be reached, and every view would be empty. */
  protected override _createGraph(parsed: ParsedHeapSnapshot): HeapGraph {
    const graph = super._createGraph(parsed);
    if (!graph.edgeCount) throw new Error('The snapshot has no edges');
    return graph;
  }

  override forEachRoot(action: (root: JSHeapSnapshotNode) => void, userRootsOnly: boolean): void {
    const gcRoots = this._rootChildNamed('(GC roots)');
    if (!gcRoots) return;
    const visited = new Set<number>();
    for (const root of userRootsOnly ? this._userRoots() : this._allRoots(gcRoots)) {
      if (visited.has(root.nodeIndex)) continue;
      visited.add(root.nodeIndex);
      action(root);
    }
  }

  protected override classNodesFilter(): IndexFilter {
    const node = this.rootNode();
    return nodeIndex => node.moveTo(nodeIndex).isUserObject();
  }

  protected override containmentEdgesFilter(owner: JSHeapSnapshotNode, showHiddenData: boolean): IndexFilter {
    const edge = this.createEdge(0);
    const isContext = owner.isContext();
    return edgeIndex => {
      const target = edge.moveTo(edgeIndex).node();
      if (edge.isInvisible()) return false;
      return (
        showHiddenData || (!target.isHidden() && (!edge.isHidden() || (isContext && target.isOfProgram())))
      );
    };
  }

  protected override retainingEdgesFilter(
    retained: JSHeapSnapshotNode,
    showHiddenData: boolean,
  ): IndexFilter {
    const retainer = this.createRetainingEdge(0);
    const isOfProgram = retained.isOfProgram();
    return retainerIndex => {
      const edge = retainer.moveTo(retainerIndex).edge();
      const owner = retainer.node();
      if (edge.isInvisible() || edge.isWeak() || owner.isRoot()) return false;
      return (
        showHiddenData || (!owner.isHidden() && (!edge.isHidden() || (isOfProgram && owner.isContext())))
      );
    };
  }

  /** Only a page has objects of its own. In a program without one, sockets and timers hold what belongs to it, too. */
  protected userObjectsMapAndFlag(): Ownership | null {
    return this._hasPage() ? { map: this._flags, flag: nodeFlags.pageObject } : null;
  }

  /** A global object holds its variables through hidden cells, and has a shortcut past each of them. */
  protected _markInvisibleEdges(): void {
    for (const rootEdge of this.edgesOf(this.rootNode())) {
      if (!rootEdge.isShortcut()) continue;
      const global = rootEdge.node();
      const shortcutNames = new Set<number>();
      for (const edge of this.edgesOf(global)) {
        if (edge.isShortcut()) shortcutNames.add(edge._nameOrIndex());
      }
      for (const edge of this.edgesOf(global)) {
        const leadsToCell = !edge.isShortcut() && edge.hasStringName() && edge.node().isHidden();
        if (leadsToCell && shortcutNames.has(edge._nameOrIndex())) this.graph.makeInvisible(edge.edgeIndex);
      }
    }
  }

  protected _calculateFlags(): void {
    this._flags = new Uint8Array(this.nodeCount);
    this._markDetachedDOMTreeNodes();
    this._markQueriableHeapObjects();
    if (this._hasPage()) this._markPageOwnedNodes();
  }

  private _hasPage(): boolean {
    return Boolean(this._rootChildNamed('(Document DOM trees)')?.isDocumentDOMTreesRoot());
  }

  private _markDetachedDOMTreeNodes(): void {
    const trees = this._rootChildNamed('(Detached DOM trees)');
    if (!trees) return;
    for (const tree of this._childrenOf(trees)) {
      if (!tree.className().startsWith('Detached DOM tree')) continue;
      for (const node of this._childrenOf(tree)) this._flags[node.ordinal()] |= nodeFlags.detachedDOMTreeNode;
    }
  }

  /** Only what a script could reach: asking for one of the engine's own objects can crash the inspected page. */
  private _markQueriableHeapObjects(): void {
    const isStart = (edge: JSHeapSnapshotEdge) => edge.node().isUserRoot();
    this._markReachable(nodeFlags.canBeQueried, isStart, ['hidden', 'invisible', 'internal', 'weak']);
  }

  private _markPageOwnedNodes(): void {
    const isStart = (edge: JSHeapSnapshotEdge) =>
      edge.isShortcut() || (edge.isElement() && edge.node().isDocumentDOMTreesRoot());
    this._markReachable(nodeFlags.pageObject, isStart, ['weak']);
  }

  /** Flags all that can be reached through the chosen edges of the root, without an edge of the barred types. */
  private _markReachable(
    flag: number,
    isStart: (rootEdge: JSHeapSnapshotEdge) => boolean,
    barredTypes: string[],
  ): void {
    const starts: number[] = [];
    for (const edge of this.edgesOf(this.rootNode())) {
      if (isStart(edge)) starts.push(edge.node().ordinal());
    }
    markReachable(this.graph, this._flags, flag, starts, barredTypes);
  }

  /** A global object is measured from its context, where it has one. */
  private *_userRoots(): Generator<JSHeapSnapshotNode> {
    for (const child of this._childrenOf(this.rootNode())) {
      if (child.isDocumentDOMTreesRoot()) yield child;
      else if (child.isUserRoot()) yield this._contextOf(child) ?? child;
    }
  }

  private *_allRoots(gcRoots: JSHeapSnapshotNode): Generator<JSHeapSnapshotNode> {
    for (const group of this._childrenOf(gcRoots)) {
      yield* this._childrenOf(group);
      yield group;
    }
    yield* this._childrenOf(this.rootNode());
  }

  private _contextOf(global: JSHeapSnapshotNode): JSHeapSnapshotNode | undefined {
    for (const edge of this.edgesOf(global)) {
      if (edge.name() === 'native_context') return edge.node();
    }
    return undefined;
  }

  private _rootChildNamed(name: string): JSHeapSnapshotNode | undefined {
    for (const child of this._childrenOf(this.rootNode())) {
      if (child.name() === name) return child;
    }
    return undefined;
  }

  /** One cursor, which moves. */
  private *_childrenOf(node: JSHeapSnapshotNode): Generator<JSHeapSnapshotNode> {
    for (const edge of this.edgesOf(node)) yield edge.node();
  }
}
