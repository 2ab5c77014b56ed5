import type { HighlightConfig } from '../../dom/highlighter.ts';
import { Color } from '../../foundation/page/color.ts';
import type { ProtocolRGBA } from '../../foundation/page/highlight-colors.ts';
import { isRecord, listOf, numberOf } from '../../protocol/foreign.ts';
import type { Point } from './screencast-picture.ts';

/** Four corners; of a box that is not transformed the top left one first, then clockwise. */
export type Quad = Point[];

export interface BoxModel {
  /** From the outside in, as in `regions`; none where the backend has given none. */
  quads: (Quad | undefined)[];
  width: number;
  height: number;
}

const regions = ['margin', 'border', 'padding', 'content'] as const;

/** None for a reply without a single quad. */
export function boxModelOf(payload: unknown): BoxModel | undefined {
  if (!isRecord(payload)) return undefined;
  const quads = regions.map(region => quadOf(payload[region]));
  if (!quads.some(Boolean)) return undefined;
  return { quads, width: numberOf(payload.width, 0), height: numberOf(payload.height, 0) };
}

/** Each region in its colour, but for the region inside it. That is erased, so nothing may have been drawn before. */
export function drawRegions(
  context: CanvasRenderingContext2D,
  quads: BoxModel['quads'],
  config: HighlightConfig,
): void {
  const colors = regions.map(region => cssColor(config[`${region}Color`]));
  const isPresent = (index: number) => Boolean(quads[index]) && colors[index] !== 'rgba(0, 0, 0, 0)';
  for (const [index, quad] of quads.entries()) {
    const inner = quads[index + 1];
    if (!quad || !isPresent(index)) continue;
    if (inner && isPresent(index + 1) && quadsAreEqual(quad, inner)) continue;
    fillQuad(context, quad, colors[index], 'source-over');
    if (inner) fillQuad(context, inner, 'black', 'destination-out');
  }
}

/** Begins a closed path through the corners. */
export function traceOutline(context: CanvasRenderingContext2D, corners: Point[]): void {
  context.beginPath();
  for (const { x, y } of corners) context.lineTo(x, y);
  context.closePath();
}

function quadOf(payload: unknown): Quad | undefined {
  const numbers = listOf(payload).map(value => numberOf(value, Number.NaN));
  if (numbers.length !== 8 || numbers.some(Number.isNaN)) return undefined;
  return [0, 2, 4, 6].map(index => ({ x: numbers[index], y: numbers[index + 1] }));
}

function quadsAreEqual(one: Quad, other: Quad): boolean {
  return one.every(({ x, y }, index) => x === other[index].x && y === other[index].y);
}

function cssColor(color: ProtocolRGBA | undefined): string {
  if (!color) return 'transparent';
  return Color.fromRGBA([color.r, color.g, color.b, color.a]).toString(Color.Format.RGBA) ?? '';
}

function fillQuad(
  context: CanvasRenderingContext2D,
  quad: Quad,
  color: string,
  operation: GlobalCompositeOperation,
): void {
  context.save();
  context.globalCompositeOperation = operation;
  context.fillStyle = color;
  traceOutline(context, quad);
  context.fill();
  context.restore();
}
