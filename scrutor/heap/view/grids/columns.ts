import { withThousandsSeparator } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { ColumnDescriptor, Order } from '../../../grids/table/columns/columns.ts';

/** In a grid that is narrower than this, in px, the numbers give way, so that the names keep some room. */
const roomyGridWidth = 740;

/** What each column of numbers has room for in any window. */
const bytesOfSmallHeap = withThousandsSeparator(9_999_999);

/** The column of the names and the triangles, which takes what the others leave. */
export function objectColumn(title: string): ColumnDescriptor {
  return { id: 'object', title, disclosure: true, sortable: true };
}

/** With `sort`, the grid is sorted by this column at first. */
export function numberColumn(id: string, title: string, pixels: number, sort?: Order): ColumnDescriptor {
  const width = `min(${pixels}px, ${(100 * pixels) / roomyGridWidth}cqw)`;
  return { id, title, width, wholeTexts: [bytesOfSmallHeap], sort, sortable: true, align: 'right' };
}

/** With room for the gigabytes of a large heap and their percentage. */
const sizeColumnWidth = 140;

export function sizeColumns(sort?: Order): ColumnDescriptor[] {
  return [
    numberColumn('shallowSize', UIString('Shallow Size'), sizeColumnWidth),
    numberColumn('retainedSize', UIString('Retained Size'), sizeColumnWidth, sort),
  ];
}
