import { allObjectsKey, type SerializedHeapSnapshotNode } from '../../../heap/channel/records.ts';
import { HeapSnapshotEdge } from '../../../heap/engine/graph/edge.ts';
import { HeapGraph } from '../../../heap/engine/graph/heap-graph.ts';
import { HeapSnapshotNode } from '../../../heap/engine/graph/node.ts';
import { HeapSnapshot } from '../../../heap/engine/heap-snapshot.ts';
import type { ParsedHeapSnapshot } from '../../../heap/engine/reading/parsed-snapshot.ts';

export interface ImageRecord {
  name: string;
  /** The bytes that it retains. */
  size: number;
}

export interface SerializedNativeNode extends SerializedHeapSnapshotNode {
  /** The node's own name; `name` is that of its class. */
  displayName: string;
}

/** The browser's own objects. The graph has no flags and no hidden, weak or shortcut edges: everything is listed. */
export class NativeHeapSnapshot extends HeapSnapshot<NativeHeapSnapshotNode, NativeHeapSnapshotEdge> {
  createNode(nodeIndex: number): NativeHeapSnapshotNode {
    return new NativeHeapSnapshotNode(this, nodeIndex);
  }

  createEdge(edgeIndex: number): NativeHeapSnapshotEdge {
    return new NativeHeapSnapshotEdge(this.graph, this.rootNode(), edgeIndex);
  }

  /** The cached images, and then the canvases. */
  images(): ImageRecord[] {
    return [
      ...this._recordsOf('Pellam::CachedImage', node => node.name()),
      ...this._recordsOf('Pellam::HTMLCanvasElement', () => 'HTMLCanvasElement'),
    ];
  }

  protected override _createGraph(parsed: ParsedHeapSnapshot): HeapGraph {
    return new NativeHeapGraph(parsed);
  }

  protected _markInvisibleEdges(): void {}

  protected _calculateFlags(): void {}

  protected userObjectsMapAndFlag(): null {
    return null;
  }

  private _recordsOf(className: string, nameOf: (node: NativeHeapSnapshotNode) => string): ImageRecord[] {
    const node = this.rootNode();
    return Array.from(this._classes(false, allObjectsKey).idxs.get(className) ?? [], nodeIndex => {
      node.moveTo(nodeIndex);
      return { name: nameOf(node), size: node.retainedSize() };
    });
  }
}

/** A node's type is the name of its class among the strings, and every edge has a name there too. */
class NativeHeapGraph extends HeapGraph {
  constructor({ snapshot, ...lists }: ParsedHeapSnapshot) {
    const node_types = snapshot.meta.node_fields.map(() => lists.strings);
    super({ ...lists, snapshot: { ...snapshot, meta: { ...snapshot.meta, node_types } } });
  }

  override isNumbered(): boolean {
    return false;
  }
}

export class NativeHeapSnapshotNode extends HeapSnapshotNode {
  id(): number {
    return this._graph.nodeId(this.nodeIndex);
  }

  className(): string {
    return this._graph.strings[this.classIndex()];
  }

  classIndex(): number {
    return this._graph.nodeType(this.nodeIndex);
  }

  override type(): string {
    return 'object';
  }

  override serialize(): SerializedNativeNode {
    return { ...super.serialize(), name: this.className(), displayName: this.name() };
  }
}

export class NativeHeapSnapshotEdge extends HeapSnapshotEdge<NativeHeapSnapshotNode> {
  name(): string {
    return this._graph.strings[this._graph.edgeNameOrIndex(this.edgeIndex)];
  }

  hasStringName(): boolean {
    return true;
  }

  override toString(): string {
    return `NativeHeapSnapshotEdge: ${this.name()}`;
  }
}
