import { EditingConfig, startEditing } from '../../../ui/input/editing.ts';
import type { DataGrid } from '../data-grid.ts';
import { columnOf, type DataGridNode } from '../data-grid-node.ts';
import { isCreationRow } from './creation-node.ts';

/** What was typed into cells and has not arrived, by what was stored there when the edit began. */
export interface UnsentCellTexts {
  /** The next edit of the cell goes on with it, once. */
  take(row: DataGridNode, columnId: string, stored: string): string | undefined;
  keep(row: DataGridNode, columnId: string, stored: string, text: string): void;
}

/** Edits the cell around an element; for a row itself, and on the creation row always, the first editable one. */
export function editCellAt(grid: DataGrid, target: Element): void {
  const row = grid.dataGridNodeFromNode(target) ?? grid.creationNode;
  if (!row) return;
  if (isCreationRow(row) || target === row.element) editFirstCell(grid, row);
  else editColumn(grid, row, grid.columns.get(grid.columnIdentifierFromNode(target) ?? '')?.ordinal);
}

export function editFirstCell(grid: DataGrid, row: DataGridNode): void {
  editColumn(grid, row, editableColumn(grid, -1, 1));
}

/** Selects the row and edits its cell in the column at that position. */
function editColumn(grid: DataGrid, row: DataGridNode, ordinal: number | undefined): void {
  if (ordinal === undefined) return;
  row.revealAndSelect();
  const { identifier } = grid.columnsArray[ordinal];
  const cell = [...(row.element?.cells ?? [])].find(candidate => columnOf(candidate) === identifier);
  if (cell) editCell(grid, row, cell);
}

function editCell(grid: DataGrid, row: DataGridNode, cell: HTMLTableCellElement): void {
  grid.editingNode = row;
  const field = fieldOf(cell);
  const columnId = columnOf(cell)!;
  // The cell may show only the beginning.
  const stored = String(row.data[columnId] ?? '');
  field.textContent = stored;
  const config = new EditingConfig(
    (element, newText, oldText, _context, moveDirection) =>
      commit(grid, element, newText, newText !== oldText, moveDirection),
    () => endEdit(grid, stopEditing(grid)),
  );
  config.begunText = grid.unsentTexts?.take(row, columnId, stored);
  config.unsentHandler = text => grid.unsentTexts?.keep(row, columnId, stored, text);
  config.canBreakLines = true;
  if (startEditing(field, config)) getSelection()?.selectAllChildren(field);
}

/** The block in the cell cuts and indents the text, also after the edit. */
function fieldOf(cell: HTMLTableCellElement): HTMLElement {
  return cell.querySelector('div') ?? cell;
}

/** The row's data may have changed meanwhile. Its cells stay: a click that has ended the edit is aimed at one. */
function stopEditing(grid: DataGrid): DataGridNode | undefined {
  const row = grid.editingNode;
  grid.editingNode = undefined;
  if (!row) return undefined;
  for (const cell of row._element?.cells ?? []) {
    const column = grid.columns.get(columnOf(cell) ?? '');
    if (!column?.editable) continue;
    const field = fieldOf(cell);
    row.writeCellText(field, column.identifier);
    renewBox(field);
  }
  return row;
}

/** Chromium leaves the "…" out of a cut text that has been scrolled, for as long as its box lasts. */
function renewBox(field: HTMLElement): void {
  field.style.display = 'none';
  field.getBoundingClientRect();
  field.style.display = '';
}

/** The Tab key may have led to the row's next cell, which then ends it. */
function endEdit(grid: DataGrid, row: DataGridNode | undefined): void {
  if (row && grid.editingNode !== row) grid.dispatchEventToListeners('EditingEnded', row);
}

function commit(
  grid: DataGrid,
  element: Element,
  newText: string,
  hasChanged: boolean,
  moveDirection: string,
): void {
  const row = grid.editingNode;
  const column = grid.columns.get(grid.columnIdentifierFromNode(element) ?? '');
  if (!row || !column) {
    endEdit(grid, stopEditing(grid));
    return;
  }
  const { identifier } = column;
  const stored = row.data[identifier];
  if (hasChanged) {
    row.data[identifier] = newText;
    grid.editCallback?.(row, identifier, stored, newText);
    if (isCreationRow(row)) grid.addCreationNode(false);
  }
  stopEditing(grid);
  moveOn(grid, row, column.ordinal, moveDirection, hasChanged);
  endEdit(grid, row);
}

/** Edits the cell that Tab or Shift+Tab leads to, if there is one. */
function moveOn(
  grid: DataGrid,
  row: DataGridNode,
  ordinal: number,
  moveDirection: string,
  hasChanged: boolean,
): void {
  if (!moveDirection) return;
  const step = moveDirection === 'forward' ? 1 : -1;
  const first = editableColumn(grid, -1, 1);
  // An empty new entry is left without a trace.
  if (step > 0 && isCreationRow(row) && ordinal === first && !hasChanged) return;
  const beside = editableColumn(grid, ordinal, step);
  if (beside !== undefined) {
    editColumn(grid, row, beside);
    return;
  }
  const next = grid.neighbourOf(row, step);
  if (next) editColumn(grid, next, step > 0 ? first : editableColumn(grid, grid.columnsArray.length, -1));
}

/** The position of the next editable column that shows, or none. */
function editableColumn(grid: DataGrid, from: number, step: 1 | -1): number | undefined {
  const columns = grid.columnsArray;
  for (let ordinal = from + step; ordinal >= 0 && ordinal < columns.length; ordinal += step) {
    if (columns[ordinal].editable && !columns[ordinal].hidden) return ordinal;
  }
  return undefined;
}
