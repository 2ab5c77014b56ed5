import { Velsor } from '../../../foundation/velsor.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import { LayerTreeAgent, registerLayerTreeDispatcher } from '../../../protocol/agents.ts';
import { isRecord, recordsOf, textOf } from '../../../protocol/foreign.ts';
import type { Dispatcher } from '../../../protocol/signatures.ts';
import { Layer, type LayerPayload, layerPayloadOf, type PaintRect, paintRectOf } from './layer.ts';

export interface LayerTreeModelEvents {
  /** After every report, also one without layers. */
  LayerTreeChanged: undefined;
  LayerPainted: Layer;
}

/** The composited layers of the inspected page. The last report stays when the model is disabled. */
export class LayerTreeModel extends VelsorObject<LayerTreeModelEvents> {
  static readonly Events = { LayerTreeChanged: 'LayerTreeChanged', LayerPainted: 'LayerPainted' } as const;

  /** The layers name their nodes by id, so the backend is asked for them only once the document is here. */
  private _state: 'off' | 'waitingForDocument' | 'on' = 'off';
  private _root: Layer | undefined;
  private _contentRoot: Layer | undefined;
  private _layersById = new Map<string, Layer>();
  /** Paints of layers that the next report may list. */
  private readonly _lastPaintRectByLayerId = new Map<string, PaintRect>();

  constructor() {
    super();
    registerLayerTreeDispatcher(new LayerTreeDispatcher(this));
    Velsor.domAgent.addEventListener('DocumentUpdated', this._onDocumentUpdated, this);
  }

  enable(): void {
    if (this._state === 'off') this._startWithDocument();
  }

  disable(): void {
    if (this._state === 'off') return;
    this._state = 'off';
    LayerTreeAgent.disable();
  }

  root(): Layer | undefined {
    return this._root;
  }

  /** The first layer that belongs to a node. What lies outside it is the browser's own. */
  contentRoot(): Layer | undefined {
    return this._contentRoot;
  }

  layerById(id: string): Layer | undefined {
    return this._layersById.get(id);
  }

  /** Depth first, parents before their children, until the callback answers true. Returns whether it has. */
  forEachLayer(callback: (layer: Layer) => unknown, root = this._root): boolean {
    const pending = root ? [root] : [];
    for (let layer = pending.pop(); layer; layer = pending.pop()) {
      if (callback(layer) === true) return true;
      for (const child of layer.children().toReversed()) pending.push(child);
    }
    return false;
  }

  /** A page that is not composited has no list; the former layers are then still found by their ids. */
  _layerTreeChanged(payloads: LayerPayload[] | undefined): void {
    this._root = this._contentRoot = undefined;
    if (payloads) this._repopulate(payloads);
    this.dispatchEventToListeners('LayerTreeChanged');
  }

  _layerPainted(layerId: string, clipRect: PaintRect): void {
    const layer = this._layersById.get(layerId);
    if (!layer) {
      this._lastPaintRectByLayerId.set(layerId, clipRect);
      return;
    }
    layer._didPaint(clipRect);
    this.dispatchEventToListeners('LayerPainted', layer);
  }

  private _startWithDocument(): void {
    this._state = 'waitingForDocument';
    Velsor.domAgent.requestDocument(document => {
      if (!document || this._state !== 'waitingForDocument') return;
      this._state = 'on';
      LayerTreeAgent.enable();
    });
  }

  private _onDocumentUpdated(): void {
    if (this._state === 'off') return;
    if (this._state === 'on') this.disable();
    this._startWithDocument();
  }

  /** A layer is linked only to one listed before it, and only once, so that no walk can go in a circle. */
  private _repopulate(payloads: LayerPayload[]): void {
    const former = this._layersById;
    this._layersById = new Map();
    const belowRoot = new Set<Layer | undefined>();
    for (const payload of payloads) {
      const id = payload.layerId;
      if (this._layersById.has(id)) {
        console.assert(false, `Duplicate layer id: ${id}`);
        continue;
      }
      const layer = former.get(id) ?? new Layer(payload);
      layer._reset(payload);
      layer._lastPaintRect = this._lastPaintRectByLayerId.get(id) ?? layer._lastPaintRect;
      this._link(layer);
      this._layersById.set(id, layer);
      if (!layer.isRoot() && !belowRoot.has(layer.parent())) continue;
      belowRoot.add(layer);
      if (layer.nodeId()) this._contentRoot ??= layer;
    }
    this._lastPaintRectByLayerId.clear();
  }

  private _link(layer: Layer): void {
    const parentId = layer.parentId();
    if (parentId === undefined) {
      console.assert(!this._root, 'Multiple root layers');
      this._root = layer;
      return;
    }
    const parent = this._layersById.get(parentId);
    if (parent) parent.addChild(layer);
    else console.assert(false, `missing parent ${parentId} for layer ${layer.id()}`);
  }
}

class LayerTreeDispatcher implements Dispatcher<'LayerTree'> {
  constructor(private readonly _layerTreeModel: LayerTreeModel) {}

  layerTreeDidChange(layers?: unknown): void {
    this._layerTreeModel._layerTreeChanged(recordsOf<Record<string, unknown>>(layers)?.map(layerPayloadOf));
  }

  layerPainted(layerId?: unknown, clip?: unknown): void {
    if (isRecord(clip)) this._layerTreeModel._layerPainted(textOf(layerId), paintRectOf(clip));
  }
}
