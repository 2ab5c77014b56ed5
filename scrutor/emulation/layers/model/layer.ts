import { LayerTreeAgent } from '../../../protocol/agents.ts';
import { listOf, numberOf, textOf } from '../../../protocol/foreign.ts';
import { LayerSnapshot, wrapCallback } from './layer-snapshot.ts';

/** One record of the backend's report. Lengths are px. */
export interface LayerPayload {
  layerId: string;
  /** None for the root. */
  parentLayerId: string | undefined;
  /** Of the node that owns the layer. */
  nodeId: number | undefined;
  offsetX: number;
  offsetY: number;
  width: number;
  height: number;
  /** The 16 arguments of `matrix3d`. */
  transform: number[] | undefined;
  /** The transform's origin: shares of width and height, and a depth. */
  anchorX: number;
  anchorY: number;
  anchorZ: number;
  invisible: boolean;
  paintCount: number;
}

/** In px of its layer. */
export interface PaintRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A composited layer. The object stays the same for as long as every report lists its id. */
export class Layer {
  private _parent: Layer | undefined;
  private _children: Layer[] = [];
  /** Counts on from the payload's number; 0 until the first paint after a report. */
  private _paintCount = 0;
  _lastPaintRect: PaintRect | undefined;

  constructor(private _layerPayload: LayerPayload) {}

  id(): string {
    return this._layerPayload.layerId;
  }

  parentId(): string | undefined {
    return this._layerPayload.parentLayerId;
  }

  parent(): Layer | undefined {
    return this._parent;
  }

  isRoot(): boolean {
    return this.parentId() === undefined;
  }

  children(): readonly Layer[] {
    return this._children;
  }

  addChild(child: Layer): void {
    console.assert(!child._parent, 'Child already has a parent');
    this._children.push(child);
    child._parent = this;
  }

  nodeId(): number | undefined {
    return this._layerPayload.nodeId;
  }

  nodeIdForSelfOrAncestor(): number | undefined {
    let layer: Layer | undefined = this;
    while (layer && !layer.nodeId()) layer = layer._parent;
    return layer?.nodeId();
  }

  offsetX(): number {
    return this._layerPayload.offsetX;
  }

  offsetY(): number {
    return this._layerPayload.offsetY;
  }

  width(): number {
    return this._layerPayload.width;
  }

  height(): number {
    return this._layerPayload.height;
  }

  transform(): number[] | undefined {
    return this._layerPayload.transform;
  }

  anchorPoint(): [x: number, y: number, z: number] {
    const { anchorX, anchorY, anchorZ } = this._layerPayload;
    return [anchorX, anchorY, anchorZ];
  }

  invisible(): boolean {
    return this._layerPayload.invisible;
  }

  paintCount(): number {
    return this._paintCount || this._layerPayload.paintCount;
  }

  lastPaintRect(): PaintRect | undefined {
    return this._lastPaintRect;
  }

  /** The keys of the reasons; none after a refusal. */
  requestCompositingReasons(callback: (reasons: string[]) => void): void {
    LayerTreeAgent.compositingReasons(
      this.id(),
      wrapCallback(callback, 'LayerTreeAgent.reasonsForCompositingLayer(): ', keys =>
        listOf(keys).map(textOf),
      ),
    );
  }

  /** Whoever gets a snapshot disposes of it. */
  requestSnapshot(callback: (snapshot: LayerSnapshot | undefined) => void): void {
    LayerTreeAgent.makeSnapshot(
      this.id(),
      wrapCallback(callback, 'LayerTreeAgent.makeSnapshot(): ', id =>
        textOf(id) ? new LayerSnapshot(textOf(id)) : undefined,
      ),
    );
  }

  _didPaint(rect: PaintRect): void {
    this._lastPaintRect = rect;
    this._paintCount = this.paintCount() + 1;
  }

  /** For a new report, which links the layers anew. */
  _reset(payload: LayerPayload): void {
    this._children = [];
    this._parent = undefined;
    this._paintCount = 0;
    this._layerPayload = payload;
  }
}

export function layerPayloadOf(record: Record<string, unknown>): LayerPayload {
  const transform = listOf(record.transform).map(value => numberOf(value, 0));
  return {
    layerId: textOf(record.layerId),
    parentLayerId: textOf(record.parentLayerId) || undefined,
    nodeId: numberOf(record.nodeId, 0) || undefined,
    offsetX: numberOf(record.offsetX, 0),
    offsetY: numberOf(record.offsetY, 0),
    width: Math.max(0, numberOf(record.width, 0)),
    height: Math.max(0, numberOf(record.height, 0)),
    transform: transform.length === 16 ? transform : undefined,
    anchorX: numberOf(record.anchorX, 0),
    anchorY: numberOf(record.anchorY, 0),
    anchorZ: numberOf(record.anchorZ, 0),
    invisible: Boolean(record.invisible),
    paintCount: numberOf(record.paintCount, 0),
  };
}

export function paintRectOf({ x, y, width, height }: Record<string, unknown>): PaintRect {
  return { x: numberOf(x, 0), y: numberOf(y, 0), width: numberOf(width, 0), height: numberOf(height, 0) };
}
