import type { DataGrid } from '../data-grid.ts';
import { type DataGridNode, link } from '../data-grid-node.ts';
import { compareKeys, type SortKey, SortKeys } from './key-order.ts';
import { collect } from './row-tree.ts';

/** Negative, zero or positive, as the first row stands before, with or behind the second. */
export interface RowComparator<Row extends DataGridNode = DataGridNode> {
  (a: Row, b: Row): number;
  /** Present when the comparator goes by this value alone. A sort of all rows then reads it once a row. */
  key?: (row: Row) => SortKey;
  /** Whether the largest key comes first. */
  isDescending?: boolean;
}

/**
 * The comparator for rows that are ordered by one value: numbers by size, texts by code units. It is much
 * faster for long lists than a function that compares two rows.
 */
export function compareByKey<Row extends DataGridNode>(
  key: (row: Row) => SortKey,
  isDescending = false,
): RowComparator<Row> {
  const sign = isDescending ? -1 : 1;
  const comparator: RowComparator<Row> = (a, b) => sign * compareKeys(key(a), key(b));
  comparator.key = key;
  comparator.isDescending = isDescending;
  return comparator;
}

/** More changed rows than this share of all are not placed one by one. */
const shareToSortAll = 1 / 8;

/** Puts the top level's rows into order, in the grid's list and in their sibling links. */
export function sortRows(
  grid: DataGrid,
  comparator: RowComparator,
  reverseMode: boolean,
  changedRows: Iterable<DataGridNode> | undefined,
  isSameOrder: boolean,
): void {
  const { rows, rootNode } = grid;
  const isFlat = rows.length === rootNode.children.length;
  if (changedRows) {
    const changed = [...new Set(changedRows)].filter(row => row.parent === rootNode);
    grid.updateFilter(changed);
    if (isSameOrder && isFlat && changed.length <= rows.length * shareToSortAll) {
      placeRows(grid, changed, compareWithSummaries(comparator, reverseMode));
      return;
    }
    if (isSameOrder) grid.rowsMove(changed);
  }
  if (isFlat && comparator.key) {
    const { children } = rootNode;
    const order = orderByKey(
      grid,
      children,
      comparator.key,
      reverseMode !== (comparator.isDescending ?? false),
    );
    rows.reorder(children, order, (row, previous, next) => {
      row.previousSibling = previous;
      row.nextSibling = next;
    });
  } else {
    const sorted = [...rows].filter(row => row.parent === rootNode);
    sorted.sort(compareWithSummaries(comparator, reverseMode));
    for (let index = 0; index <= sorted.length; ++index) link(sorted[index - 1], sorted[index]);
    const listed = isFlat ? sorted : sorted.flatMap(row => collect(row, []));
    rows.reorder(listed, Uint32Array.from(listed.keys()));
  }
  if (changedRows && isSameOrder) grid.rowsChanged();
  else grid.rowsReordered();
}

/** The places of the children in their new order. */
function orderByKey(
  { rows }: DataGrid,
  children: DataGridNode[],
  key: (row: DataGridNode) => SortKey,
  isDescending: boolean,
): Uint32Array {
  // Read in the order of arrival, which is how rows and their data lie in memory: any other order is much slower.
  const keys = new SortKeys(children.length);
  const summaries = new Set<number>();
  for (let index = 0; index < children.length; ++index) {
    const row = children[index];
    row._index = index;
    if (isSummary(row)) summaries.add(index);
    keys.set(index, key(row));
  }
  const order = keys.sort(rows.indices(), isDescending);
  if (!summaries.size) return order;
  const ordinary = order.filter(index => !summaries.has(index));
  order.set(ordinary);
  order.set([...summaries], ordinary.length);
  return order;
}

/** Rows with the mark `summaryRow` in their data stand last. */
function compareWithSummaries(comparator: RowComparator, reverseMode: boolean): RowComparator {
  return (a, b) => {
    const bySummary = Number(isSummary(a)) - Number(isSummary(b));
    return bySummary || (reverseMode ? comparator(b, a) : comparator(a, b));
  };
}

function isSummary(row: DataGridNode): boolean {
  return Boolean(row._data?.['summaryRow']);
}

/**
 * Places the changed rows among the others, which are in order. A row that still stands right stays, so
 * equal rows do not change places.
 */
function placeRows(
  grid: DataGrid,
  changed: DataGridNode[],
  compare: (a: DataGridNode, b: DataGridNode) => number,
): void {
  const { rows } = grid;
  const places = new Map(changed.map(row => [row, rows.placeOf(row)]));
  changed.sort((a, b) => places.get(a)! - places.get(b)!);

  const misplaced: DataGridNode[] = [];
  for (let start = 0; start < changed.length; ) {
    let end = start + 1;
    while (end < changed.length && changed[end] === changed[end - 1].nextSibling) end++;
    const next = changed[end - 1].nextSibling;
    let previous = changed[start].previousSibling;
    for (const row of changed.slice(start, end)) {
      if ((previous && compare(previous, row) > 0) || (next && compare(row, next) > 0)) misplaced.push(row);
      else previous = row;
    }
    start = end;
  }

  for (const row of misplaced) {
    grid.rowsLeave(row, row);
    link(row.previousSibling, row.nextSibling);
  }
  for (const row of misplaced) {
    const previous = rows.lastThatPasses(other => compare(other, row) <= 0);
    const next = previous ? previous.nextSibling : rows.first;
    rows.insertAfter(previous, [row]);
    link(previous, row);
    link(row, next);
  }
  if (misplaced.length) grid.rowsChanged();
}
