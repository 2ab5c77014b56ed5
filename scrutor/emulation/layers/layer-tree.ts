/*
 * Keeps the rows of a tree outline in step with the layer tree, and passes on what the pointer and
 * the selection do there. Each LayerTreeChanged runs _update, which places a row for each layer
 * under the content root, drops the others and restores the selection. Hovering is sent out as an
 * event without marking the row; the mark comes when hoverLayer is called from outside. Rows are
 * found again by their layer object, through the outline's cache.
 */
import { createChild, createElementWithClass, Size } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import type { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { LayerLabels } from './layer-labels.ts';
import { showLayerMenu } from './layer-menu.ts';
import type { Layer } from './model/layer.ts';
import type { LayerTreeModel } from './model/layer-tree-model.ts';

export interface LayerTreeEvents {
  /** Null when the pointer is on no row. */
  LayerHovered: Layer | null;
  LayerSelected: Layer;
}

/** The content root and the layers inside it as rows, each of which stays from report to report. */
export class LayerTree extends VelsorObject<LayerTreeEvents> {
  static readonly Events = { LayerHovered: 'LayerHovered', LayerSelected: 'LayerSelected' } as const;

  private readonly _labels = new LayerLabels();
  private _selectedLayer: Layer | null = null;
  private _lastHoveredNode: LayerTreeElement | undefined;
  /** The outline selects a neighbour of each selected row that moves or goes, which is not the user's choice. */
  private _isRebuilding = false;

  constructor(
    private readonly _model: LayerTreeModel,
    private readonly _treeOutline: TreeOutline,
  ) {
    super();
    _model.addEventListener('LayerTreeChanged', this._update, this);
    const { element } = _treeOutline;
    element.addEventListener('mousemove', event => this._onMouseMove(event));
    element.addEventListener('mouseleave', () => this.dispatchEventToListeners('LayerHovered', null));
    element.addEventListener('contextmenu', event =>
      showLayerMenu(event, this._rowAt(event)?.representedObject ?? null),
    );
  }

  selectLayer(layer: Layer | null): void {
    this.hoverLayer(null);
    this._selectedLayer = layer;
    this._showSelection();
  }

  hoverLayer(layer: Layer | null): void {
    const row = this._rowOf(layer);
    if (row === this._lastHoveredNode) return;
    this._lastHoveredNode?.setHovered(false);
    row?.setHovered(true);
    this._lastHoveredNode = row;
  }

  _selectedNodeChanged(row: LayerTreeElement): void {
    if (!this._isRebuilding) this.dispatchEventToListeners('LayerSelected', row.representedObject);
  }

  /**
   * A layer without a row clears the outline's selection but stays in _selectedLayer, so its row
   * is selected again when a later report brings it back.
   */
  private _showSelection(): void {
    const row = this._rowOf(this._selectedLayer);
    if (!row) this._treeOutline.selectedTreeElement?.deselect();
    else if (!row.selected) row.revealAndSelect(true);
  }

  private _update(): void {
    this._isRebuilding = true;
    const root = this._model.contentRoot();
    // Has to be asked before the rows are placed, since the root has one afterwards. A new root is
    // expanded; a known one keeps the state it was left in.
    const isNewRoot = !this._rowOf(root);
    const shown = new Set<TreeElement>();
    if (root) this._model.forEachLayer(layer => shown.add(this._placeRow(layer, layer === root)), root);
    // Comes after the placing, so that a row whose old parent goes has already moved to its new
    // one.
    this._removeRowsBut(shown);
    if (isNewRoot) this._rowOf(root)?.expand();
    if (this._lastHoveredNode && !shown.has(this._lastHoveredNode)) this._lastHoveredNode = undefined;
    // Still counts as rebuilding, so that selecting the row again sends no LayerSelected.
    this._showSelection();
    this._isRebuilding = false;
  }

  /** The parent's row has been placed before. */
  private _placeRow(layer: Layer, isTop: boolean): LayerTreeElement {
    // The content root may itself have a parent layer, which gets no row, so it hangs from the
    // outline directly.
    const parent = isTop ? this._treeOutline : this._rowOf(layer.parent())!;
    const row = this._rowOf(layer) ?? new LayerTreeElement(this, layer);
    if (row.parent !== parent) {
      row.parent?.removeChild(row);
      parent.appendChild(row);
    }
    row._update(this._labels.labelOf(layer));
    return row;
  }

  private _removeRowsBut(shown: Set<TreeElement>): void {
    for (const parent of [this._treeOutline, ...shown]) {
      // filter makes a new array, so removing rows does not upset the loop over the children.
      for (const row of parent.children.filter(row => !shown.has(row))) parent.removeChild(row);
      parent.hasChildren = parent.children.length > 0;
    }
  }

  private _onMouseMove(event: MouseEvent): void {
    const row = this._rowAt(event);
    // Moving within the marked row sends nothing; leaving it for empty space sends null.
    if (row !== this._lastHoveredNode)
      this.dispatchEventToListeners('LayerHovered', row?.representedObject ?? null);
  }

  private _rowOf(layer: Layer | null | undefined): LayerTreeElement | undefined {
    return this._treeOutline.getCachedTreeElement(layer) as LayerTreeElement | undefined;
  }

  private _rowAt({ clientX, clientY }: MouseEvent): LayerTreeElement | undefined {
    const row = this._treeOutline.treeElementFromPoint(clientX, clientY);
    return row instanceof LayerTreeElement ? row : undefined;
  }
}

/**
 * One row with the label and size of a layer, which tells the tree when it is selected. The layer
 * is its representedObject, by which the outline finds the row.
 */
class LayerTreeElement extends TreeElement<Layer> {
  private readonly _titleElement = createElementWithClass('span', 'layer-title');
  /** The sheet cuts a long path at its start by turning the line around; the text keeps its own direction. */
  private readonly _labelElement = createChild(createChild(this._titleElement, 'span', 'layer-label'), 'bdi');
  private readonly _sizeElement = createChild(this._titleElement, 'span', 'dimmed');
  private _shownSize: Size | undefined;

  constructor(
    private readonly _layerTree: LayerTree,
    layer: Layer,
  ) {
    super('', layer);
    // Fields get their values after super() has returned, so the title element could not be passed
    // to it.
    this.title = this._titleElement;
  }

  override onattach(): void {
    this.listItemElement!.prepend(createElementWithClass('div', 'selection'));
  }

  override onreveal(): void {
    this.listItemElement?.scrollIntoView({ block: 'nearest' });
  }

  override onselect(): boolean {
    this._layerTree._selectedNodeChanged(this);
    return false;
  }

  setHovered(isHovered: boolean): void {
    this.listItemElement?.classList.toggle('hovered', isHovered);
  }

  /** Leaves the page alone where nothing has changed: most reports concern few layers. */
  _update(label: string): void {
    const layer = this.representedObject;
    // The tooltip doubles as the memory of the label last written.
    if (label !== this.tooltip) this._labelElement.textContent = this.tooltip = label;
    // On the first call _shownSize is undefined, so the comparison fails and the size is written.
    if (layer.width() === this._shownSize?.width && layer.height() === this._shownSize.height) return;
    this._shownSize = new Size(layer.width(), layer.height());
    this._sizeElement.textContent = UIString(' (%d × %d)', layer.width(), layer.height());
  }
}
