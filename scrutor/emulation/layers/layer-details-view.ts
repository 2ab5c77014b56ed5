/*
 * Fills a two-column table with facts about one layer, or shows a hint in its place while there is
 * no layer. setLayer, a changed layer tree and each showing lead to _update, which does nothing
 * while the view is hidden and so relies on wasShown to catch up. The compositing reasons come
 * later through a callback, and are dropped if another layer has been set by then. A paint changes
 * its own cell without going through _update.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { CompositingReasonDetail } from './compositing-reasons.ts';
import type { Layer } from './model/layer.ts';
import type { LayerTreeModel } from './model/layer-tree-model.ts';

const bytesPerPixel = 4;

/** The facts about the selected layer, and why it is a layer at all. */
export class LayerDetailsView extends View {
  private readonly _emptyView = new EmptyView(UIString('Select a layer to see its details.'));
  private readonly _tableElement = createElementWithClass('table', 'layer-details-table');
  /**
   * The order of the fields matters: _createRow appends to this body, so it has to exist before
   * the cells, and the cells' order is that of the rows on the page.
   */
  private readonly _tbodyElement = createChild(this._tableElement, 'tbody');
  private readonly _positionCell = this._createRow(UIString('Position in parent:'));
  private readonly _sizeCell = this._createRow(UIString('Size:'));
  private readonly _compositingReasonsCell = this._createRow(UIString('Compositing Reasons:'));
  private readonly _memoryEstimateCell = this._createRow(UIString('Memory estimate:'));
  private readonly _paintCountCell = this._createRow(UIString('Paint count:'));
  private _layer: Layer | null = null;

  constructor(model: LayerTreeModel) {
    super();
    this.element.classList.add('layer-details-view', 'fill');
    model.addEventListener('LayerTreeChanged', this._update, this);
    model.addEventListener('LayerPainted', ({ data: layer }) => {
      if (layer === this._layer) this._paintCountCell.textContent = String(layer.paintCount());
    });
  }

  override wasShown(): void {
    this._update();
  }

  setLayer(layer: Layer | null): void {
    // The answer for the next layer may take a while.
    if (layer !== this._layer) this._compositingReasonsCell.textContent = '';
    this._layer = layer;
    this._update();
  }

  private _createRow(title: string): HTMLElement {
    const row = createChild(this._tbodyElement, 'tr');
    createChild(row, 'td').textContent = title;
    return createChild(row, 'td');
  }

  private _update(): void {
    if (!this.isShowing()) return;
    const layer = this._layer;
    if (!layer) {
      this._tableElement.remove();
      this._emptyView.show(this.element);
      return;
    }
    this._emptyView.detach();
    if (!this._tableElement.parentElement) this.element.append(this._tableElement);
    this._positionCell.textContent = UIString('%d,%d', layer.offsetX(), layer.offsetY());
    this._sizeCell.textContent = UIString('%d × %d', layer.width(), layer.height());
    this._paintCountCell.textContent = String(layer.paintCount());
    // A visible layer of 100 × 100 comes to 40,000 bytes, shown as 39.1 KB; an invisible one
    // counts as 0.
    this._memoryEstimateCell.textContent = bytesToString(
      layer.invisible() ? 0 : layer.width() * layer.height() * bytesPerPixel,
    );
    layer.requestCompositingReasons(reasons => {
      if (layer === this._layer) this._updateCompositingReasons(reasons);
    });
  }

  /**
   * The cell's text doubles as the memory of what is shown: the spans and commas for video and
   * constructor read "video,constructor", just what join() gives. flatMap puts a comma before each
   * span, and slice(1) drops the first one.
   */
  private _updateCompositingReasons(reasons: string[]): void {
    const cell = this._compositingReasonsCell;
    if (!reasons.length) cell.textContent = 'n/a';
    // Every report asks again, and the user may be reading a tooltip.
    else if (reasons.join() !== cell.textContent)
      cell.replaceChildren(...reasons.flatMap(reason => [',', createReasonElement(reason)]).slice(1));
  }
}

function createReasonElement(reason: string): HTMLElement {
  const detail = CompositingReasonDetail.get(reason);
  const element = document.createElement('span');
  element.textContent = reason;
  // A reason without an explanation keeps its raw name and gets an empty tooltip.
  element.title = detail ? UIString(detail) : '';
  return element;
}
