import type { DOMNode } from '../../dom/dom-node.ts';
import { createChild, createElementWithClass, positionAt, Size } from '../../foundation/page/elements.ts';
import { type BoxModel, type Quad, traceOutline } from './box-model.ts';
import type { Point } from './screencast-picture.ts';

export interface TitlePlacement extends Point {
  /** Which way the bubble points. */
  arrow?: 'up' | 'down';
}

const arrowHeight = 7;
const longestClassText = 50;

/** Names the highlighted node and gives its size. The text is an element over the canvas, its bubble is drawn. */
export class NodeTitle {
  readonly element = createElementWithClass('div', 'screencast-element-title hidden');
  private readonly _tagNameElement = createChild(this.element, 'span', 'screencast-tag-name');
  private readonly _nodeIdElement = createChild(this.element, 'span', 'screencast-node-id');
  private readonly _classNameElement = createChild(this.element, 'span', 'screencast-class-name');
  private readonly _sizeElement = createChild(this.element, 'span', 'screencast-node-size');

  hide(): void {
    this.element.classList.add('hidden');
  }

  /** `anchor` is the node's outermost quad on the canvas. */
  draw(context: CanvasRenderingContext2D, canvas: Size, node: DOMNode, model: BoxModel, anchor: Quad): void {
    const id = node.getAttribute('id');
    const classes = node.getAttribute('class') ?? '';
    this._tagNameElement.textContent = node.localName() || node.nodeName().toLowerCase();
    this._nodeIdElement.textContent = id ? `#${id}` : '';
    this._classNameElement.textContent =
      classes.length > longestClassText ? `${classes.slice(0, longestClassText)}…` : classes;
    this._sizeElement.textContent = `${model.width} × ${model.height}`;
    this.element.classList.remove('hidden');

    const bubble = new Size(this.element.offsetWidth + 6, this.element.offsetHeight + 4);
    const placement = placeTitle(bubble, anchor, canvas);
    const theme = getComputedStyle(this.element);
    context.save();
    // Lines of one pixel are sharp on the middle of a pixel.
    context.translate(placement.x + 0.5, placement.y + 0.5);
    traceOutline(context, outlineOf(bubble, placement));
    context.fillStyle = theme.getPropertyValue('--paused-paper');
    context.strokeStyle = theme.getPropertyValue('--ink-faint');
    context.fill();
    context.stroke();
    context.restore();
    positionAt(this.element, placement.x + 3, placement.y + 3);
  }
}

/** Below the node where there is room, else above it; for a node out of sight, at the edge nearest to it. */
export function placeTitle({ width, height }: Size, anchor: Quad, canvas: Size): TitlePlacement {
  const [top, bottom] = [anchor[0].y, anchor[3].y];
  const left = Math.max(2, anchor[0].x);
  const x = left + width > canvas.width ? canvas.width - width - 2 : left;
  if (top > canvas.height) return { x, y: canvas.height - height - arrowHeight, arrow: 'down' };
  if (bottom < 0) return { x, y: arrowHeight, arrow: 'up' };
  if (bottom + height + arrowHeight < canvas.height) return { x, y: bottom + arrowHeight - 4, arrow: 'up' };
  if (top - height - arrowHeight > 0) return { x, y: top - height - arrowHeight + 3, arrow: 'down' };
  return { x, y: arrowHeight };
}

/** Clockwise from the bubble's top left corner. */
function outlineOf({ width, height }: Size, { arrow }: TitlePlacement): Point[] {
  const arrowAt = (base: number, tip: number) => [
    { x: 2 * arrowHeight, y: base },
    { x: 3 * arrowHeight, y: tip },
    { x: 4 * arrowHeight, y: base },
  ];
  return [
    { x: 0, y: 0 },
    ...(arrow === 'up' ? arrowAt(0, -arrowHeight) : []),
    { x: width, y: 0 },
    { x: width, y: height },
    ...(arrow === 'down' ? arrowAt(height, height + arrowHeight).reverse() : []),
    { x: 0, y: height },
  ];
}
