/*
 * Draws the layers as nested, lifted slabs, fits them to the view and tells listeners what the
 * pointer hovers, clicks or double-clicks. A changed tree, a resize or the paint setting runs
 * _update, which sets the scale first and then places the slabs, whose spacing depends on it.
 * Slabs are kept from one drawing to the next, together with their outlines. Hover and selection
 * are sent out as events; the outlines change when hoverLayer or selectLayer is called.
 */
import './layers-3d-view.css';
import { createChild, removeChildren } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { PointerPress } from '../pointer-press.ts';
import { DragRotation } from './drag-rotation.ts';
import { showLayerMenu } from './layer-menu.ts';
import { LayerSlab, type OutlineType, type Placement, placementOf } from './layer-slab.ts';
import type { Layer } from './model/layer.ts';
import type { LayerTreeModel } from './model/layer-tree-model.ts';

/** Null stands for no layer under the pointer. */
export interface Layers3DViewEvents {
  LayerHovered: Layer | null;
  LayerSelected: Layer | null;
  LayerSnapshotRequested: Layer;
}

/** Free room on each side of the content root, in px of the layers. */
const margin = 40;
/** How far a slab lies above its parent, and how thick it is, in px of the screen. */
const screenSpacing = 20;
const screenThickness = 4;

/** The layers as a stack of slabs that fits the view and is turned by dragging. */
export class Layers3DView extends View<Layers3DViewEvents> {
  static readonly Events = {
    LayerHovered: 'LayerHovered',
    LayerSelected: 'LayerSelected',
    LayerSnapshotRequested: 'LayerSnapshotRequested',
  } as const;

  private readonly _rotatingContainerElement = createChild(this.element, 'div', 'fill rotating-container');
  /** The rules that depend on the scale. They leave the page with the view. */
  private readonly _scaleRules = createChild(this.element, 'style').appendChild(new Text());
  private readonly _emptyView = new EmptyView(UIString('No layers.'));
  private readonly _layerImage = document.createElement('img');
  /**
   * Keyed by id because a report may bring a new Layer object for the same id; _slabFor then hands
   * the slab the latest one.
   */
  private readonly _slabsByLayerId = new Map<string, LayerSlab>();
  private readonly _slabsByElement = new WeakMap<Element, LayerSlab>();
  private readonly _outlined: Partial<Record<OutlineType, LayerSlab>> = {};
  private _scale = 0;

  constructor(private readonly _model: LayerTreeModel) {
    super();
    this.element.classList.add('layers-3d-view', 'fill');
    this._layerImage.alt = '';
    _model.addEventListener('LayerTreeChanged', this._update, this);
    _model.addEventListener('LayerPainted', ({ data }) => this._onLayerPainted(data));
    settings.showPaintRects?.addChangeListener(this._update, this);
    this._listenToPointer();
  }

  /** Also follows each showing, so that what has been reported meanwhile is drawn then. */
  override onResize(): void {
    this._update();
  }

  hoverLayer(layer: Layer | null): void {
    this._setOutline('hovered', layer);
  }

  selectLayer(layer: Layer | null): void {
    this._setOutline('hovered', null);
    this._setOutline('selected', layer);
  }

  /** One layer at most shows a picture. */
  showImageForLayer(layer: Layer, imageURL: string | undefined): void {
    // Cleared first, so that the old picture does not appear on the new slab while the next one
    // loads, or when there is no URL.
    this._layerImage.removeAttribute('src');
    if (imageURL) this._layerImage.src = imageURL;
    this._slabFor(layer).element.append(this._layerImage);
  }

  private _listenToPointer(): void {
    const { element } = this;
    const press = new PointerPress(element);
    new DragRotation(element, this._rotatingContainerElement);
    element.addEventListener('pointermove', event => {
      // While a button is down the pointer may be turning the picture, so the hover stays as it
      // is.
      if (!event.buttons) this.dispatchEventToListeners('LayerHovered', this._layerAt(event));
    });
    element.addEventListener('pointerleave', () => this.dispatchEventToListeners('LayerHovered', null));
    element.addEventListener('click', event => {
      // The click that ends a drag is ignored, while one beside the slabs sends null.
      if (!press.wasDrag()) this.dispatchEventToListeners('LayerSelected', this._layerAt(event));
    });
    element.addEventListener('dblclick', event => {
      const layer = this._layerAt(event);
      if (layer && !press.wasDrag()) this.dispatchEventToListeners('LayerSnapshotRequested', layer);
      event.stopPropagation();
    });
    element.addEventListener('contextmenu', event => showLayerMenu(event, this._layerAt(event)));
  }

  private _layerAt({ clientX, clientY }: MouseEvent): Layer | null {
    // The pointer may hit a wall, the paint mark or the picture inside a slab; closest() leads
    // from there to the slab's own element.
    const element = document.elementFromPoint(clientX, clientY)?.closest('.layer-container');
    return (element && this._slabsByElement.get(element)?.layer) ?? null;
  }

  private _update(): void {
    if (!this.isShowing()) return;
    const root = this._model.contentRoot();
    if (!root) {
      this._emptyView.show(this.element);
      // The slabs leave the page but stay in _slabsByLayerId, so a layer that comes back still has
      // its outline.
      removeChildren(this._rotatingContainerElement);
      return;
    }
    this._emptyView.detach();
    const { clientWidth, clientHeight } = this.element;
    // With no room the scale would be 0, and the lengths divided by it infinite.
    if (!clientWidth || !clientHeight) return;

    // The tighter side decides. A root of 920 × 520 in a view of 500 × 300 gives 500 / 1000 and
    // 300 / 600, so 0.5; left and top are then (500 - 460) / 2 and (300 - 260) / 2, both 20px.
    const scale = Math.min(
      clientWidth / (root.width() + 2 * margin),
      clientHeight / (root.height() + 2 * margin),
    );
    this._setScale(scale);
    this._placeSlabs(root, {
      left: `${(clientWidth - root.width() * scale) >> 1}px`,
      top: `${(clientHeight - root.height() * scale) >> 1}px`,
      transform: `scale3d(${scale},${scale},${scale})`,
      transformOrigin: '',
    });
  }

  /**
   * The root's transform scales all slabs, so lengths meant for the screen are converted to px of
   * the layers: at a scale of 0.5 the walls are 8px and the lift is 40px. The lift in the last
   * rule serves slabs without a matrix; placementOf adds the same one to the others.
   */
  private _setScale(scale: number): void {
    if (scale === this._scale) return;
    this._scale = scale;
    const thickness = this._inLayerPixels(screenThickness);
    this._scaleRules.data = `
      .layer-container .side-wall { width: ${thickness}px; height: ${thickness}px }
      .layer-container .back-wall { transform: translateZ(-${thickness}px) }
      .layer-container { transform: translateZ(${this._inLayerPixels(screenSpacing)}px) }`;
    this.element.style.setProperty('--screen-pixel', `${1 / scale}px`);
  }

  private _inLayerPixels(screenPixels: number): number {
    return Math.ceil(screenPixels / this._scale);
  }

  private _placeSlabs(root: Layer, rootPlacement: Placement): void {
    const spacing = this._inLayerPixels(screenSpacing);
    const unplaced = new Map(this._slabsByLayerId);
    this._model.forEachLayer(layer => {
      const slab = this._slabFor(layer);
      // Parents have to be visited before their children: the depth counts on from the parent's,
      // and a slab cannot be appended to one that still lies inside it. The root's own parent is
      // ignored.
      const parent = layer === root ? undefined : this._slabFor(layer.parent()!);
      const parentElement = parent?.element ?? this._rotatingContainerElement;
      if (slab.element.parentElement !== parentElement) parentElement.append(slab.element);
      if (parent) slab.update(parent.depth + 1, placementOf(layer, spacing));
      else slab.update(0, rootPlacement);
      this._updatePaintRect(slab);
      unplaced.delete(layer.id());
    }, root);
    // What is left lies outside the content root. A slab is forgotten when the model no longer
    // knows its layer; otherwise it waits to be used again.
    for (const [id, slab] of unplaced) {
      slab.element.remove();
      if (!this._model.layerById(id)) this._slabsByLayerId.delete(id);
    }
  }

  private _onLayerPainted(layer: Layer): void {
    const slab = this._slabsByLayerId.get(layer.id());
    // A paint while the view is hidden needs nothing here, since the next drawing updates the mark
    // of each slab it places.
    if (slab && this._scale && this.isShowing()) this._updatePaintRect(slab);
  }

  private _updatePaintRect(slab: LayerSlab): void {
    slab.updatePaintRect(Boolean(settings.showPaintRects?.get()), this._scale);
  }

  private _setOutline(type: OutlineType, layer: Layer | null): void {
    const slab = layer ? this._slabFor(layer) : undefined;
    if (slab === this._outlined[type]) return;
    this._outlined[type]?.setOutline(type, false);
    slab?.setOutline(type, true);
    this._outlined[type] = slab;
  }

  private _slabFor(layer: Layer): LayerSlab {
    let slab = this._slabsByLayerId.get(layer.id());
    if (!slab) {
      slab = new LayerSlab(layer);
      this._slabsByLayerId.set(layer.id(), slab);
      this._slabsByElement.set(slab.element, slab);
    }
    slab.layer = layer;
    return slab;
  }
}
