/*
 * Drives a grid in a real browser page with keys, double clicks and context menus, and checks
 * which cell is open and what the grid reports to its owner. Each test gets its grid from
 * showEntries, whose callbacks log into one array in the order they run, while edited reads the
 * open cell from the page. Steps within a test build on each other, because selection, focus and
 * row positions carry over, so they can't be reordered freely.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { installFocusTracking } from '../../../ui/input/focus.ts';
import { ContextMenu } from '../../../ui/menu/context-menu.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { DataGrid } from '../data-grid.ts';
import { DataGridNode } from '../data-grid-node.ts';
import { showGrid } from '../testing.ts';

installFocusTracking();

/** An editable list of entries with a creation row; "kind" cannot be edited. */
function showEntries(keys: string[]) {
  // An edit is logged as row index, column, old value, new text; a deletion as 'delete' and the
  // key. The callbacks only log, so a "deleted" row stays in the grid.
  const calls: unknown[][] = [];
  const grid = new DataGrid(
    [{ id: 'key', editable: true }, { id: 'kind' }, { id: 'value', editable: true }],
    (node, ...change) => calls.push([node.parent!.children.indexOf(node), ...change]),
    node => {
      calls.push(['delete', node.data['key']]);
    },
    () => calls.push(['refresh']),
  );
  showGrid(grid);
  for (const key of keys) grid.rootNode.appendChild(new DataGridNode({ key, kind: 'text', value: '1' }));
  // Added after the entries, so its index equals the number of keys.
  grid.addCreationNode(false);
  // Grid keys are handled only when the event's target is the grid's element or its scroll
  // container.
  grid.element.focus();
  /** Row and column of the cell that is being edited. */
  const edited = () => {
    const cell = grid.dataTableBody.querySelector('td .editing');
    if (!cell) return undefined;
    return [grid.rootNode.children.indexOf(grid.editingNode!), grid.columnIdentifierFromNode(cell)];
  };
  return { grid, calls, edited };
}

test('a new entry: type, Tab, type, Tab', async () => {
  const { grid, calls, edited } = showEntries(['a']);
  grid.creationNode!.revealAndSelect();
  await userEvent.keyboard('{Enter}');
  expect(edited()).toEqual([1, 'key']);
  await userEvent.keyboard('{Enter}');
  expect(edited()).toBeUndefined();
  expect(calls).toEqual([]);

  // Opening a cell selects its whole text, so typing replaces it. The changed key turns this row
  // into a normal one and a new creation row follows: three rows. Tab then skips "kind", which is
  // not editable.
  await userEvent.keyboard('{Enter}name{Tab}');
  expect(edited()).toEqual([1, 'value']);
  expect(grid.rootNode.children).toHaveLength(3);
  await userEvent.keyboard('x{Tab}');
  expect(calls).toEqual([
    [1, 'key', undefined, 'name'],
    [1, 'value', undefined, 'x'],
  ]);
  expect(edited()).toEqual([2, 'key']);
  // Tab in the untouched first cell of the creation row ends the edit instead of moving to
  // "value".
  await userEvent.keyboard('{Tab}');
  expect(edited()).toBeUndefined();
  expect(grid.rootNode.children).toHaveLength(3);
});

test('moving back, cancelling, and texts that stay the same', async () => {
  const { grid, calls, edited } = showEntries(['a', 'b']);
  grid.rootNode.children[1].select();
  // Nothing editable lies before "key", so the edit goes to the last editable column of the row
  // above.
  await userEvent.keyboard('{Enter}{Shift>}{Tab}{/Shift}');
  expect(edited()).toEqual([0, 'value']);
  // The first step goes from "value" to "key" in row 0; the second finds neither a column nor a
  // row before it.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Shift>}{Tab}{/Shift}');
  expect(edited()).toBeUndefined();
  await userEvent.keyboard('{Enter}other{Escape}');
  expect(calls).toEqual([]);
  expect(grid.rootNode.children[0].element!.cells[0].querySelector('div')!.textContent).toBe('a');

  await userEvent.dblClick(grid.rootNode.children[0].element!.cells[1]);
  expect(edited()).toBeUndefined();
  await userEvent.dblClick(grid.rootNode.children[0].element!.cells[2]);
  const text = 'longer than its column '.repeat(4);
  await userEvent.keyboard(`${text}{Enter}`);
  expect(calls).toEqual([[0, 'value', '1', text]]);
  const field = grid.rootNode.children[0].element!.cells[2].firstElementChild!;
  // The field is back at its beginning, although typing 92 characters may have scrolled it.
  expect([field.textContent, field.scrollLeft]).toEqual([text, 0]);
});

test('a row that is being edited stays in the page', async () => {
  const { grid, edited } = showEntries(Array.from({ length: 500 }, (_, index) => `k${index}`));
  grid.rootNode.children[3].select();
  await userEvent.keyboard('{Enter}new');
  grid.scrollContainer.scrollTop = 6000;
  // Rows get their elements as they come into view, so this waits until the scroll has taken
  // effect.
  await expect.poll(() => grid.rootNode.children[380].element).toBeDefined();
  expect(edited()).toEqual([3, 'key']);
  await userEvent.keyboard('{Enter}');
  expect(grid.rootNode.children[3].data['key']).toBe('new');
});

test('after a deletion the selection goes down, but not to the creation row', async () => {
  const { grid, calls } = showEntries(['a', 'b', 'c']);
  grid.rootNode.children[1].select();
  await userEvent.keyboard('{Delete}');
  expect(grid.selectedNode!.data['key']).toBe('c');
  // Only the creation row is below "c", so the selection goes up to "b", which is still there.
  await userEvent.keyboard('{Backspace}');
  expect(grid.selectedNode!.data['key']).toBe('b');
  // There is nothing to delete in the creation row, so no other takes its place.
  grid.creationNode!.revealAndSelect();
  await userEvent.keyboard('{Delete}{Delete}');
  expect(calls).toEqual([
    ['delete', 'b'],
    ['delete', 'c'],
  ]);
});

test('a row that is out of sight is shown, not deleted', async () => {
  const { grid, calls } = showEntries(Array.from({ length: 500 }, (_, index) => `k${index}`));
  grid.rootNode.children[3].select();
  grid.scrollToLastRow();
  // The first press only brings the selected row back into view; the second reaches the callback.
  await userEvent.keyboard('{Delete}');
  expect(calls).toEqual([]);
  expect(grid.isScrolledToLastRow()).toBe(false);
  await userEvent.keyboard('{Delete}');
  expect(calls).toEqual([['delete', 'k3']]);
});

test('a row that goes while its menu is open is edited no more, nor is another', () => {
  const { grid, edited } = showEntries(['a', 'b']);
  const [row, other] = grid.rootNode.children;
  const menu = openMenu(row.element!);
  grid.rootNode.removeChild(row);
  menu.choose('Edit');
  expect(edited()).toBeUndefined();
  // With the first row gone, "b" has index 0. The menu was opened on the row itself, so its first
  // editable cell opens.
  openMenu(other.element!).choose('Edit');
  expect(edited()).toEqual([0, 'key']);
});

test('the menu offers what the row allows', () => {
  const { grid } = showEntries(['a']);
  const labels: string[] = [];
  // Records labels in place of adding items. The spy sits on the shared prototype, so it has to be
  // restored at the end.
  const append = vi.spyOn(ContextMenu.prototype, 'appendItem').mockImplementation(function (
    this: ContextMenu,
    label: string,
  ) {
    labels.push(label.toLowerCase());
    return undefined as never;
  });
  const menuAt = (row: number, column?: number) => {
    // Emptied in place, because the spy keeps pushing into this same array.
    labels.length = 0;
    const element = grid.rootNode.children[row].element!;
    const target = column === undefined ? element : element.cells[column];
    target.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
    return labels.join(', ');
  };
  expect(menuAt(0, 0)).toBe('refresh, edit, delete');
  expect(menuAt(0, 1)).toBe('refresh, delete');
  // Without a cell the target is the row itself, where editing means its first editable cell, so
  // "edit" is offered again.
  expect(menuAt(0)).toBe('refresh, edit, delete');
  expect(menuAt(1, 0)).toBe('add new');
  append.mockRestore();
});
