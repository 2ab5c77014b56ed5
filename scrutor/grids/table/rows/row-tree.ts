import type { DataGrid } from '../data-grid.ts';
import type { DataGridNode } from '../data-grid-node.ts';
import { gridHeight } from './row-list.ts';

/**
 * Keeps the grid's list of rows in step with the tree: a row is listed while it is attached and every
 * ancestor is expanded. What is listed below a row follows it without a gap.
 */
export function listRow(grid: DataGrid, row: DataGridNode): void {
  const { rows } = grid;
  const previous = predecessorOf(row);
  if (!row._expanded && previous === rows.last) {
    rows.setHeight(row, listedHeightOf(row));
    rows.append(row);
  } else {
    rows.insertAfter(previous, collect(row, []));
  }
  grid.rowsChanged();
}

/** Lists what shows below a row that has just been expanded, or whose children are new. */
export function listChildren(grid: DataGrid, row: DataGridNode): void {
  unlistChildren(row);
  const found: DataGridNode[] = [];
  for (const child of row.children) if (child._isAttached) collect(child, found);
  grid.rows.insertAfter(row.isRoot ? undefined : row, found);
  grid.rowsChanged();
}

export function unlistRow(row: DataGridNode): void {
  const grid = row.dataGrid;
  if (grid?.rows.has(row)) grid.rowsLeave(row, lastListedOf(row));
}

export function unlistChildren(row: DataGridNode): void {
  const grid = row.dataGrid;
  if (!grid) return;
  if (row.isRoot) {
    if (grid.rows.first) grid.rowsLeave(grid.rows.first, grid.rows.last!);
    return;
  }
  if (!row._expanded || !grid.rows.has(row)) return;
  const last = lastListedOf(row);
  if (last !== row) grid.rowsLeave(grid.rows.after(row).next().value, last);
}

/** What the list keeps of a row's height, asked of the row anew. */
export function listedHeightOf(row: DataGridNode): number {
  return row.isFilteredOut() ? 0 : (row.ownHeight ?? gridHeight);
}

/** The row and what shows below it, in display order. */
export function collect(row: DataGridNode, found: DataGridNode[]): DataGridNode[] {
  row._listedHeight = listedHeightOf(row);
  found.push(row);
  if (row._expanded) for (const child of row.children) if (child._isAttached) collect(child, found);
  return found;
}

function predecessorOf(row: DataGridNode): DataGridNode | undefined {
  const rows = row.dataGrid!.rows;
  let sibling = row.previousSibling;
  while (sibling && !rows.has(sibling)) sibling = sibling.previousSibling;
  if (sibling) return lastListedOf(sibling);
  return row.parent?.isRoot ? undefined : row.parent;
}

/**
 * The last listed row of a listed row's subtree. The list is asked, not the children: their owner may have
 * sorted them since.
 */
function lastListedOf(row: DataGridNode): DataGridNode {
  let last = row;
  if (!row._expanded) return last;
  for (const next of row.dataGrid!.rows.after(row)) {
    if (!isBelow(next, row)) break;
    last = next;
  }
  return last;
}

function isBelow(row: DataGridNode, ancestor: DataGridNode): boolean {
  let parent = row.parent;
  while (parent && parent !== ancestor) parent = parent.parent;
  return parent === ancestor;
}
