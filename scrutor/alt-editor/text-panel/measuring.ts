// Between columns of a painted row and points in the coordinates of the window.
import { bisect } from '../../foundation/lists.ts';
import type { CursorBox } from '../../source-view/editor/text-editor.ts';
import { boundaryInBlock } from './page-text.ts';

/** The box of the characters from one column up to another. In an empty row, that of its line break. */
export function boxOfColumns(row: Element, from: number, to: number): DOMRect {
  const start = boundaryInBlock(row, from);
  if (start.container === row) return row.firstElementChild!.getBoundingClientRect();
  const end = boundaryInBlock(row, to);
  const range = new Range();
  range.setStart(start.container, start.offset);
  range.setEnd(end.container, end.offset);
  return range.getBoundingClientRect();
}

export function cursorBox(row: Element, column: number): CursorBox {
  const { x, y, height } = boxOfColumns(row, column, column);
  return { x, y, height };
}

/** The column of the character at the point. The end of the line counts as one more, as wide as a blank. */
export function columnAt(row: Element, lineLength: number, x: number): number | undefined {
  const edgeOf = (column: number) => cursorBox(row, column).x;
  const edges = Array.from({ length: lineLength + 1 }, (_, column) => column);
  const column = bisect(edges, edge => Math.floor(edgeOf(edge)) <= x) - 1;
  if (column < 0 || x >= edgeOf(lineLength) + blankWidth(row)) return undefined;
  return column;
}

function blankWidth(row: Element): number {
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  const { fontSize, fontFamily } = getComputedStyle(row);
  context.font = `${fontSize} ${fontFamily}`;
  return context.measureText(' ').width;
}
