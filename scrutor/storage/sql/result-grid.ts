import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { nothingFoundText } from '../../ui/view/empty-view.ts';

/** What every column gets of the width at least. */
export const minColumnPercent = 5;

/** None for a result without columns. */
export function createResultGrid(
  columnNames: string[],
  values: unknown[],
  emptyText = nothingFoundText(),
): DataGrid | undefined {
  const grid = DataGrid.createSortableDataGrid(columnNames, values);
  if (!grid) return undefined;
  grid.rowHeight = readingRowHeight;
  grid.emptyText = () => emptyText;
  return grid;
}
