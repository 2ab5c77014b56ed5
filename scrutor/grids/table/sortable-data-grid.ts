import type { DataGrid } from './data-grid.ts';
import { DataGridNode } from './data-grid-node.ts';

/** What of a text, or of a column's title, is in view in any window. */
const lettersToKeep = 8;

/** More than a number takes that was calculated with; what is longer is a text of digits. */
const digitsToKeep = 24;

/**
 * Fills a grid with values that are given row after row, and lets it sort itself. Its columns are known by
 * their positions.
 */
export function showSortableValues(grid: DataGrid, values: unknown[]): void {
  appendValues(grid, values);
  grid.addEventListener('SortingChanged', () => sortByColumn(grid));
}

/**
 * For values that were read again: the grid stays in its order, and where the user has scrolled it. Rows that are as
 * they were stay, too, with what is selected in them.
 */
export function replaceSortableValues(grid: DataGrid, values: unknown[]): void {
  const known = new Map(grid.rootNode.children.map(row => [JSON.stringify(row.data), row]));
  grid.rootNode.removeChildren();
  appendValues(grid, values, known);
  sortByColumn(grid);
}

function appendValues(grid: DataGrid, values: unknown[], known = new Map<string, DataGridNode>()): void {
  const columnCount = grid.columnsArray.length;
  keepNumbersWhole(grid, values);
  for (let start = 0; start < values.length; start += columnCount) {
    const entries = values.slice(start, start + columnCount).map((value, index) => [String(index), value]);
    const data = Object.fromEntries(entries);
    const key = known.size ? JSON.stringify(data) : '';
    const row = known.get(key) ?? new DataGridNode(data);
    known.delete(key);
    row.selectable = false;
    grid.rootNode.appendChild(row);
  }
}

/** In any window, since a part of a number looks like another one. Of other texts the start is enough. */
function keepNumbersWhole({ columnsArray }: DataGrid, values: unknown[]): void {
  const longest = columnsArray.map(() => '');
  const areNumbers = columnsArray.map(() => true);
  values.forEach((value, place) => {
    const index = place % columnsArray.length;
    const text = textOf(value);
    if (text.length > longest[index].length) longest[index] = text;
    if (typeof value !== 'number') areNumbers[index] &&= isNumber(text);
  });
  columnsArray.forEach((column, index) => {
    const text = longest[index].slice(0, areNumbers[index] ? digitsToKeep : lettersToKeep);
    column.wholeTexts = [column.title!.slice(0, lettersToKeep), text];
  });
}

function textOf(value: unknown): string {
  return value instanceof Node ? (value.textContent ?? '') : String(value ?? '');
}

function sortByColumn(grid: DataGrid): void {
  const identifier = grid.sortColumnIdentifier;
  if (identifier === undefined) return;
  const sign = grid.isSortOrderAscending() ? 1 : -1;
  const rows = [...grid.rootNode.children];
  const texts = new Map(rows.map(row => [row, textOf(row.data[identifier])]));
  const isNumeric = [...texts.values()].every(isNumber);
  rows.sort((a, b) => {
    const left = texts.get(a)!;
    const right = texts.get(b)!;
    if (isNumeric) return sign * (Number.parseFloat(left) - Number.parseFloat(right) || 0);
    return left < right ? -sign : left > right ? sign : 0;
  });
  grid.rootNode.removeChildren();
  for (const row of rows) grid.rootNode.appendChild(row);
}

/** Whether the whole text is a decimal number; a blank one reads as 0. */
function isNumber(text: string): boolean {
  return /^([+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?)?$/i.test(text.trim());
}
