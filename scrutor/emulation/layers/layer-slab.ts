import { Color } from '../../foundation/page/color.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import type { Layer } from './model/layer.ts';

/** Each is also the class of the slab that has the outline. */
export type OutlineType = 'hovered' | 'selected';

/** Successive paints of a layer take these in turn. */
const PaintRectColors = [
  Color.fromRGBA([255, 0, 0]),
  Color.fromRGBA([255, 0, 255]),
  Color.fromRGBA([0, 0, 255]),
];

/** Where a slab lies in its parent, as texts of CSS. */
export interface Placement {
  left: string;
  top: string;
  transform: string;
  transformOrigin: string;
}

type SlabStyle = Placement & Record<'width' | 'height' | 'backgroundColor', string>;

/** A layer in space: a face with its walls, and the mark of its last paint. Its children's slabs lie inside it. */
export class LayerSlab {
  readonly element = createElementWithClass('div', 'layer-container');
  /** 0 for the content root. */
  depth = 0;
  private readonly _paintRectElement: HTMLElement;
  /** The paint that the mark shows. */
  private _paintCount: number | undefined;
  /** What has been written to the element, so that a report costs little for the layers that it leaves alone. */
  private readonly _style: Partial<SlabStyle> = {};

  /** The layer is replaced when a report has made a new one for the same id. */
  constructor(public layer: Layer) {
    createChild(this.element, 'div', 'fill back-wall');
    for (const side of ['top', 'right', 'bottom', 'left'])
      createChild(this.element, 'div', `side-wall ${side}`);
    this._paintRectElement = createChild(this.element, 'div', 'paint-rect hidden');
  }

  update(depth: number, placement: Placement): void {
    const { layer } = this;
    this.depth = depth;
    this.element.classList.toggle('invisible', layer.invisible());
    this._setStyle({ width: `${layer.width()}px`, height: `${layer.height()}px`, ...placement });
    this._updateColor();
  }

  setOutline(type: OutlineType, isOn: boolean): void {
    this.element.classList.toggle(type, isOn);
    this._updateColor();
  }

  /** `scale` is the picture's, by which the border comes out as about one pixel of the screen. */
  updatePaintRect(isWanted: boolean, scale: number): void {
    const rect = isWanted ? this.layer.lastPaintRect() : undefined;
    const paintCount = this.layer.paintCount();
    this._paintRectElement.classList.toggle('hidden', !rect);
    if (!rect || paintCount === this._paintCount) return;
    this._paintCount = paintCount;
    Object.assign(this._paintRectElement.style, {
      left: `${rect.x}px`,
      top: `${rect.y}px`,
      width: `${rect.width}px`,
      height: `${rect.height}px`,
      borderWidth: `${Math.ceil(1 / scale)}px`,
      borderColor: rgbaText(PaintRectColors.at(paintCount % PaintRectColors.length)!),
    });
  }

  private _updateColor(): void {
    const grey = 144 + 20 * ((this.depth - 1) % 5);
    const isSelected = this.element.classList.contains('selected');
    this._setStyle({
      backgroundColor: isSelected
        ? rgbaText(Color.PageHighlight.Content)
        : `rgba(${grey},${grey},${grey}, 0.8)`,
    });
  }

  private _setStyle(style: Partial<SlabStyle>): void {
    for (const [name, value] of Object.entries(style) as [keyof SlabStyle, string][]) {
      if (this._style[name] !== value) this.element.style[name] = this._style[name] = value;
    }
  }
}

/** Inside its parent. A transform of its own replaces the sheet's, so it has to bring the lift along. */
export function placementOf(layer: Layer, spacing: number): Placement {
  const matrix = layer.transform()?.map(value => value.toFixed(5));
  const [x, y, z] = layer.anchorPoint();
  return {
    left: `${layer.offsetX()}px`,
    top: `${layer.offsetY()}px`,
    transform: matrix ? `matrix3d(${matrix.join()}) translateZ(${spacing}px)` : '',
    transformOrigin: matrix ? `${Math.round(x * 100)}% ${Math.round(y * 100)}% ${z}px` : '',
  };
}

function rgbaText(color: Color): string {
  return color.toString(Color.Format.RGBA) ?? '';
}
