import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';

/** What every column gets of the width at least. */
export const minColumnPercent = 5;

/** None for a result without columns. */
export function createResultGrid(columnNames: string[], values: unknown[]): DataGrid | undefined {
  const grid = DataGrid.createSortableDataGrid(columnNames, values);
  if (grid) grid.rowHeight = readingRowHeight;
  return grid;
}
