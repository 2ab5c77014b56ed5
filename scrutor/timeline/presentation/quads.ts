import { numberOf } from '../../protocol/foreign.ts';
import type { RecordData } from '../model/timeline-event.ts';

/** An area of the page: x and y of its four corners, clockwise from the top left. */
export type Quad = number[];

export function quadOf(value: unknown): Quad | undefined {
  return Array.isArray(value) && value.length === 8 && value.every(Number.isFinite) ? value : undefined;
}

/** Older backends tell an area as a rectangle. */
export function quadFromRectData(data: RecordData): Quad | undefined {
  const left = numberOf(data.x, undefined);
  const top = numberOf(data.y, undefined);
  if (left === undefined || top === undefined) return undefined;
  const right = left + numberOf(data.width, 0);
  const bottom = top + numberOf(data.height, 0);
  return [left, top, right, top, right, bottom, left, bottom];
}

export function quadWidth(quad: Quad): number {
  return Math.round(Math.hypot(quad[2] - quad[0], quad[3] - quad[1]));
}

export function quadHeight(quad: Quad): number {
  return Math.round(Math.hypot(quad[6] - quad[0], quad[7] - quad[1]));
}
