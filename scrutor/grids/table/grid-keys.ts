import { consume } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { isMac } from '../../host/platform.ts';
import type { DataGrid } from './data-grid.ts';
import type { DataGridNode } from './data-grid-node.ts';
import { editFirstCell } from './editing/cell-editing.ts';
import { isCreationRow } from './editing/creation-node.ts';

/** Those with which a browser scrolls what has the focus. */
const scrollingKeys = new Set([
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'],
  ...['PageUp', 'PageDown', 'Home', 'End', ' '],
]);

/** Moves the selection, opens and closes rows, edits and deletes. What it does not handle goes on. */
export function handleGridKey(grid: DataGrid, event: KeyboardEvent): void {
  // A cell that is edited, a selector in the header or a button in a row has keys of its own.
  if (event.target !== grid.element && event.target !== grid.scrollContainer) {
    if (grid.editingNode && event.key === 'Tab') leaveCell(event);
    return;
  }
  if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) showSelectedRow(grid);
  if (leadsTo('End', event) ? grid.goToEnd() : leadsTo('Home', event) && grid.goToStart()) {
    consume(event, true);
    return;
  }
  if (event.shiftKey || event.metaKey || event.ctrlKey) return;
  const row = grid.selectedNode;
  const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : undefined;
  const isHandled = row
    ? handleKey(grid, row, event)
    : step !== undefined && choose(grid.selectableNeighbourOfGap(step));
  if (isHandled) consume(event, true);
  // The Tab key and a click on the header lead to the whole grid, which does not scroll.
  else if (scrollingKeys.has(event.key)) grid.scrollContainer.focus({ preventScroll: true });
}

function leadsTo(place: 'Home' | 'End', event: KeyboardEvent): boolean {
  const { key, shiftKey, altKey, ctrlKey, metaKey } = event;
  if (shiftKey || altKey) return false;
  const arrow = place === 'End' ? 'ArrowDown' : 'ArrowUp';
  return metaKey ? key === arrow && !ctrlKey && isMac() : key === place;
}

/** The browser is about to ask for a menu. It belongs to the selected row, which has no element while out of view. */
function showSelectedRow(grid: DataGrid): void {
  grid.selectedNode?.reveal();
  grid.writePage();
}

/**
 * Losing the focus commits the edit, which knows the key already. The browser must not move the focus itself:
 * behind the last field of a page, it would take it from the cell that is edited next.
 */
function leaveCell(event: KeyboardEvent): void {
  event.preventDefault();
  (event.target as HTMLElement).blur();
}

function handleKey(grid: DataGrid, row: DataGridNode, event: KeyboardEvent): boolean {
  switch (event.key) {
    case 'ArrowUp':
      return !event.altKey && choose(grid.selectableNeighbourOf(row, -1));
    case 'ArrowDown':
      return !event.altKey && choose(grid.selectableNeighbourOf(row, 1));
    case 'ArrowLeft':
      return moveOut(row, event.altKey);
    case 'ArrowRight':
      return moveIn(row, event.altKey);
    case 'Backspace':
    case 'Delete':
      // On a Mac, Alt and Backspace take a word back, and the field may have just closed.
      if (!grid.deleteCallback || event.altKey) return false;
      if (!grid.selectedNodeInView() || !grid.choice.isKnown(row) || isCreationRow(row)) return true;
      grid.deleteCallback(row);
      // The owner may have chosen another row meanwhile.
      if (grid.selectedNode === row) grid.changeNodeAfterDeletion();
      return true;
    case 'Enter':
      if (!grid.editCallback || isComposing(event)) return false;
      if (grid.choice.isKnown(row)) editFirstCell(grid, row);
      return true;
    default:
      return false;
  }
}

function choose(row: DataGridNode | undefined): boolean {
  row?.revealAndSelect();
  return row !== undefined;
}

function moveOut(row: DataGridNode, wholeSubtree: boolean): boolean {
  if (row.expanded) {
    if (wholeSubtree) row.collapseRecursively();
    else row.collapse();
    return true;
  }
  if (!row.parent || row.parent.isRoot) return false;
  if (row.parent.selectable) return choose(row.parent);
  row.parent.collapse();
  return true;
}

function moveIn(row: DataGridNode, wholeSubtree: boolean): boolean {
  if (!row.revealed) {
    row.reveal();
    return true;
  }
  if (!row.hasChildren) return false;
  if (row.expanded) return choose(row.children.find(child => !child.isFilteredOut()));
  if (wholeSubtree) row.expandRecursively();
  else row.expand();
  return true;
}
