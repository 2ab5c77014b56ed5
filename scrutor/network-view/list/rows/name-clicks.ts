import type { DataGrid } from '../../../grids/table/data-grid.ts';
import { openInNewTab } from '../../../host/links.ts';
import { endsDrag } from '../../../ui/text/text-selecting.ts';
import type { NetworkDataGridNode } from './network-data-grid-node.ts';

/** A click on a request's name is reported with its row; a double click opens its address. */
export function listenToNameClicks(grid: DataGrid, onClick: (row: NetworkDataGridNode) => void): void {
  // New traffic may move the rows before the button comes up again, so the row that was pressed counts.
  let pressed: NetworkDataGridNode | undefined;
  /** Where a double click began: its second press may already meet another row. */
  let firstPressed: NetworkDataGridNode | undefined;
  grid.dataTable.addEventListener('mousedown', event => {
    pressed = rowAtName(grid, event);
    if (event.detail < 2) firstPressed = pressed;
  });
  grid.dataTable.addEventListener('click', event => {
    const row = pressed ?? rowAtName(grid, event);
    pressed = undefined;
    if (row && !endsDrag(event)) onClick(row);
  });
  grid.dataTable.addEventListener('dblclick', () => {
    if (!firstPressed) return;
    if (firstPressed.dataGrid && !firstPressed.selected) firstPressed.select();
    openInNewTab(firstPressed.request.url);
  });
}

function rowAtName(grid: DataGrid, { target }: MouseEvent): NetworkDataGridNode | undefined {
  if (grid.columnIdentifierFromNode(target as Node) !== 'name') return undefined;
  return grid.dataGridNodeFromNode(target as Node) as NetworkDataGridNode | undefined;
}
