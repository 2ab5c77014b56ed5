import type { SelectableRows } from '../../../ui/text/row-selection.ts';
import type { DataGrid } from '../data-grid.ts';
import type { DataGridNode } from '../data-grid-node.ts';

/** The rows of the grid, which has them in that element, for selections of text. */
export function selectableRowsOf(grid: DataGrid, element: HTMLElement): SelectableRows<DataGridNode> {
  const { rows } = grid;
  return {
    element,
    rowOf: node => grid.dataGridNodeFromNode(node),
    elementOf: row => row._element,
    isDisplayed: row => rows.isDisplayed(row),
    neighbour: (row, step) => (rows.has(row) ? rows.neighbour(row, step) : undefined),
    rowsFrom: row => rows.displayedFrom(row),
    textToCopy: row => row.textToCopy(),
    cellsToCopy: row => row.cellsToCopy(),
    update: () => grid.writePage(),
  };
}
