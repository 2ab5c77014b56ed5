import './box-model.css';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { HighlightMode } from '../../dom/highlighter.ts';
import { Color } from '../../foundation/page/color.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { toFixedIfFloating } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

export type BoxName = 'content' | 'padding' | 'border' | 'margin' | 'position';
type Side = 'top' | 'left' | 'right' | 'bottom';

/** One of the numbers in the drawing. */
export interface Metric {
  element: HTMLElement;
  box: BoxName;
  styleProperty: string;
  /** What the drawing was made from. */
  computedStyle: CSSStyleDeclaration;
}

/** A figure dash, for a side that has no extent. */
export const noValue = '\u2012';

/** Values of "display" for which a page ignores padding and margin. */
const tableParts = [
  'table-column',
  'table-column-group',
  'table-footer-group',
  'table-header-group',
  'table-row',
  'table-row-group',
];

/** The drawing of an element's nested boxes, with the size of each side. */
export class BoxModel {
  readonly element = createElementWithClass('div', 'metrics');
  /** The numbers that can be edited. */
  readonly metrics: Metric[] = [];
  private readonly _boxElements = new Map<BoxName, HTMLElement>();

  constructor(
    private readonly _style: CSSStyleDeclaration,
    /** Without a mode the pointer is over none of the boxes. */
    private readonly _highlight: (mode?: HighlightMode) => void,
  ) {
    let inner = this._createBox('content');
    inner.append(this._createContentSize('width'), ' × ', this._createContentSize('height'));
    for (const name of boxesAroundContent(_style)) {
      const box = this._createBox(name);
      createChild(box, 'div', 'label').textContent = UIString(name);
      const side = (side: Side) => this._createSide(name, side);
      const lineBreak = () => document.createElement('br');
      box.append(side('top'), lineBreak(), side('left'), inner, side('right'), lineBreak(), side('bottom'));
      inner = box;
    }
    this.element.append(inner);
    this.element.addEventListener('mouseover', () => _highlight());
  }

  /** Colours the box that is highlighted in the page, or all of them. */
  paint(mode: HighlightMode = 'all'): void {
    const { Content, Padding, Border, Margin } = Color.PageHighlight;
    const position = Color.fromRGBA([0, 0, 0, 0]);
    const colors = { content: Content, padding: Padding, border: Border, margin: Margin, position };
    for (const [name, box] of this._boxElements) {
      const isPainted = mode === 'all' || mode === name;
      box.style.backgroundColor = isPainted ? colors[name].toString(Color.Format.RGBA)! : '';
    }
  }

  private _createBox(name: BoxName): HTMLElement {
    const box = createElementWithClass('div', name);
    box.addEventListener('mouseover', event => {
      consume(event);
      this._highlight(name === 'position' ? 'all' : name);
    });
    this._boxElements.set(name, box);
    return box;
  }

  private _createContentSize(dimension: 'width' | 'height'): HTMLElement {
    const size = withoutPx(this._style.getPropertyValue(dimension));
    const isNumber = size !== '' && !Number.isNaN(Number(size));
    const text = isNumber ? String(Number(size) - (frameSize(this._style, dimension) ?? 0)) : size;
    return this._fillMetric(document.createElement('span'), text, 'content', dimension);
  }

  private _createSide(box: BoxName, side: Side): HTMLElement {
    const property = box === 'position' ? side : `${box}-${side}${box === 'border' ? '-width' : ''}`;
    const value = this._style.getPropertyValue(property);
    const text = !value || value === neutralValue(box) ? noValue : withoutPx(value);
    return this._fillMetric(createElementWithClass('div', side), text, box, property);
  }

  private _fillMetric(element: HTMLElement, text: string, box: BoxName, styleProperty: string): HTMLElement {
    element.textContent = toFixedIfFloating(text);
    this.metrics.push({ element, box, styleProperty, computedStyle: this._style });
    return element;
  }
}

/** What `noValue` stands for. */
export function neutralValue(box: BoxName): string {
  return box === 'position' ? 'auto' : '0px';
}

/** How much of the "width" or "height" goes to borders and padding, in px. None where those lie outside it. */
export function frameSize(style: CSSStyleDeclaration, dimension: string): number | undefined {
  if (style.getPropertyValue('box-sizing') !== 'border-box') return undefined;
  return (dimension === 'width' ? ['left', 'right'] : ['top', 'bottom'])
    .flatMap(side => [`border-${side}-width`, `padding-${side}`])
    .reduce((sum, property) => sum + (Number(withoutPx(style.getPropertyValue(property))) || 0), 0);
}

export function withoutPx(value: string): string {
  return value.replace(/px$/, '');
}

/** From the inside out. */
function* boxesAroundContent(style: CSSStyleDeclaration): Generator<BoxName> {
  const display = style.getPropertyValue('display');
  const isTablePart = tableParts.includes(display);
  if (!isTablePart) yield 'padding';
  yield 'border';
  if (!isTablePart && display !== 'table-cell') yield 'margin';
  if (style.getPropertyValue('position') !== 'static') yield 'position';
}
