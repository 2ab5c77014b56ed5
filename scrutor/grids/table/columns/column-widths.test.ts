/*
 * Checks how a grid shares its width among columns, both in the pure share calculation and in
 * grids that are shown and measured in pixels. Most tests build a grid, show it at a given width,
 * drag a border with synthetic pointer events and compare header widths before and after. Widths
 * such as 414 are chosen so that 400 px remain for the columns beside the 14 px corner. Tests of
 * named grids share stored weights through settings, so they empty the setting before and after.
 */
import { expect, test } from 'vitest';
import { settings } from '../../../foundation/settings/settings.ts';
import { DataGrid } from '../data-grid.ts';
import { DataGridNode } from '../data-grid-node.ts';
import { replaceSortableValues } from '../sortable-data-grid.ts';
import { nextFrame, showGrid } from '../testing.ts';
import { percentagesOf } from './column-widths.ts';
import type { ResizeMethod } from './columns.ts';

/**
 * offsetWidth is in whole pixels, so a column of 133.33 px counts as 133, and a hidden one as 0.
 */
const widthsOf = (grid: DataGrid) => grid.columnsArray.map(({ headerCell }) => headerCell.offsetWidth);

/** Four columns of 100 px and the corner. */
function showColumns(name?: string): DataGrid {
  const grid = new DataGrid(['a', 'b', 'c', 'd'].map(id => ({ id, title: id, weight: 10 })));
  // Setting a name loads the stored weights and applies them, so only a grid without a name needs
  // the explicit call.
  if (name) grid.setName(name);
  else grid.applyColumnWeights();
  showGrid(grid, 414);
  return grid;
}

/**
 * Resizers are numbered by the column on their left. A positive distance moves the border to the
 * right.
 */
function drag(grid: DataGrid, resizer: number, distance: number): void {
  const element = grid.resizers[resizer];
  const { left, top } = element.getBoundingClientRect();
  const send = (type: string, x: number) =>
    element.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, button: 0, clientX: x, clientY: top + 5 }),
    );
  // The handle begins 3 px left of its border, so the pointer grips the border itself and the
  // distance is exactly what the border moves.
  send('pointerdown', left + 3);
  send('pointermove', left + 3 + distance);
  // Letting go is what saves the weights of a named grid.
  send('pointerup', left + 3 + distance);
}

// In the first case the shares 1, 1, 98 are bounded to 20, 20, 80, and the 20 points too many come
// off the last. Thirty columns cannot have 5 % each, so the minimum drops to 3. Without bounds the
// sum may stay at 99, and with a maximum of 20 two columns stop at 40 together.
test.each<[number[], number | undefined, number | undefined, number[]]>([
  [[1, 1, 98], 20, 80, [20, 20, 60]],
  [Array(30).fill(1), 5, undefined, Array(30).fill(3)],
  [[1, 1, 1], undefined, undefined, [33, 33, 33]],
  [[0, 0], 5, 80, [50, 50]],
  [[1, 1], undefined, 20, [20, 20]],
])('shares of %j between %s and %s', (measures, minimum, maximum, expected) => {
  expect(percentagesOf(measures, minimum, maximum)).toEqual(expected);
});

// The method decides which two columns trade pixels; the others keep theirs. In the last case the
// pointer goes far beyond the grid, and the left column stops at 24 px.
test.each<[ResizeMethod, number, number, number[]]>([
  ['nearest', 1, 30, [100, 130, 70, 100]],
  ['last', 1, 30, [100, 130, 100, 70]],
  ['first', 1, 30, [130, 100, 70, 100]],
  ['nearest', 0, -500, [24, 176, 100, 100]],
])('dragging with the method "%s" moves border %s by %s px', (method, resizer, distance, expected) => {
  const grid = showColumns();
  grid.resizeMethod = method;
  expect(widthsOf(grid)).toEqual([100, 100, 100, 100]);
  drag(grid, resizer, distance);
  expect(widthsOf(grid).map(Math.round)).toEqual(expected);
  // Header and rows are separate tables, so the rows' widths are compared too. The slice leaves
  // out the corner's cell.
  const filler = grid.dataTableBody.querySelector<HTMLTableRowElement>('.filler')!;
  expect([...filler.cells].slice(0, 4).map(cell => cell.offsetWidth)).toEqual(widthsOf(grid));
});

test('a column begins with its own width, the others share the rest', () => {
  // Without weights the browser's first layout supplies them: 400 - 100 leaves 300 px for two
  // columns.
  const grid = new DataGrid([{ width: '100px' }, {}, {}]);
  showGrid(grid, 414);
  expect(widthsOf(grid)).toEqual([100, 150, 150]);
});

test('a column keeps its least width, and the widest one gives the room', () => {
  // This is the key that setName builds from 'least-widths-test', so the grids below read and
  // write this setting.
  const setting = settings.createSetting('dataGrid-least-widths-test-columnWeights', {});
  setting.set({});
  const show = (width: number) => {
    const grid = new DataGrid([
      { id: 'a', weight: 30 },
      { id: 'b', weight: 10, wholeTexts: ['12', '1234567890'] },
      { id: 'c', weight: 60 },
    ]);
    // Must precede setName: with 'last', a stored weight that differs does not mark the last
    // column as the user's own.
    grid.resizeMethod = 'last';
    grid.setName('least-widths-test');
    showGrid(grid, width);
    // Rows that are out of view must not make room for columns of their own.
    for (let row = 0; row < 200; ++row)
      grid.rootNode.appendChild(new DataGridNode({ a: row, b: 1234567890 }));
    grid.writePage();
    return grid;
  };
  // Room enough for ten digits of any font.
  expect(widthsOf(show(2014))).toEqual([600, 200, 1200]);
  // By weight the 400 px would be 120, 40 and 240. The second needs more than 40 for its digits,
  // and the third pays the difference.
  const grid = show(414);
  const row = grid.dataTableBody.querySelector<HTMLTableRowElement>('.revealed')!;
  const text = row.cells[1].firstElementChild!;
  // Equal widths mean that nothing of the text is cut off.
  expect(text.scrollWidth).toBe(text.clientWidth);
  const least = row.cells[1].offsetWidth;
  expect(widthsOf(grid)).toEqual([120, least, 280 - least]);
  expect([...row.cells].map(cell => cell.offsetWidth)).toEqual([120, least, 280 - least, 14]);
  // The column is already at its least width, so this drag changes no widths.
  drag(grid, 1, -30);
  // What the user has widened gives no room, though it is the widest then.
  drag(grid, 0, 80);
  expect(widthsOf(grid)).toEqual([200, least, 200 - least]);
  // A new grid takes up the stored weights 50, 10 and 40, and still treats the first column as the
  // user's.
  expect(widthsOf(show(414))).toEqual([200, least, 200 - least]);
  expect(widthsOf(show(2014)).slice(0, 2)).toEqual([1000, 200]);
  setting.set({});
});

test('numbers are whole, other texts as far as there is room', () => {
  const values = [7, 'a long name that gives the room', '99.5', 1_234_567_890, 'x', ''];
  const grid = DataGrid.createSortableDataGrid(['id', 'name', 'price'], values)!;
  showGrid(grid, 250);
  grid.autoSizeColumns(5);
  const isWhole = ({ clientWidth, scrollWidth }: Element) => scrollWidth <= clientWidth;
  const { cells } = grid.dataTableBody.querySelectorAll<HTMLTableRowElement>('.revealed')[1];
  expect([...cells].slice(0, 3).map(cell => isWhole(cell.firstElementChild!))).toEqual([true, true, true]);
  expect(grid.scrollContainer.scrollWidth).toBeLessThanOrEqual(250);

  // What the user has dragged holds against data that are read again.
  drag(grid, 1, 20);
  // Once a border has been dragged, sizing by content returns at once, so the longer name below
  // has no effect.
  const widths = widthsOf(grid);
  replaceSortableValues(grid, [1, 'a much longer name than all that were there before', 2]);
  grid.autoSizeColumns(5);
  expect(widthsOf(grid)).toEqual(widths);
});

test.each([false, true])(
  'with too little room for its columns a table scrolls sideways; inline: %s',
  async isInline => {
    const names = Array.from({ length: 12 }, (_, index) => `column ${index}`);
    const grid = DataGrid.createSortableDataGrid(
      names,
      names.map(() => 1_234_567_890),
    )!;
    if (isInline) grid.renderInline();
    showGrid(grid, 400);
    grid.autoSizeColumns(5);
    const { scrollContainer: scroller, columnsArray } = grid;
    const { headerCell, fillerCell } = columnsArray.at(-1)!;
    // Twelve columns of more than 70 px need over 840 px, so 400 cannot hold them.
    expect(headerCell.offsetWidth).toBeGreaterThan(70);
    scroller.scrollLeft = scroller.scrollWidth;
    // The header follows the rows through a scroll listener, which runs only after the script has
    // yielded.
    await nextFrame();
    const edgesOf = (element: Element) => {
      const { left, right } = element.getBoundingClientRect();
      return [left, right].map(Math.round);
    };
    const [left, right] = edgesOf(headerCell);
    const cell = isInline ? grid.dataTableBody.querySelector('.revealed')!.children[11] : fillerCell;
    expect(edgesOf(cell)).toEqual([left, right]);
    expect(right).toBeLessThanOrEqual(400);
    // The last resizer stands on the left border of the last column.
    expect(edgesOf(grid.resizers.at(-1)!)[0]).toBe(left - 3);

    // No neighbour has anything to give.
    const width = columnsArray[10].headerCell.offsetWidth;
    drag(grid, 10, 50);
    const growth = columnsArray[10].headerCell.offsetWidth - width;
    // Columns have whole pixels, and share what is left over.
    expect([49, 50, 51]).toContain(growth);
    showGrid(grid, 2000);
    // With room enough the columns fill the grid again, except for a corner of at most 14 px.
    const room = 2000 - edgesOf(headerCell)[1];
    expect([room >= 0, room <= 14]).toEqual([true, true]);
  },
);

test('a named grid remembers its weights', () => {
  const setting = settings.createSetting('dataGrid-widths-test-columnWeights', {});
  setting.set({});
  drag(showColumns('widths-test'), 0, 50);
  // 40 weights on 400 px make 0.1 a pixel, so 150 and 50 px are stored as 15 and 5.
  expect(setting.get()).toEqual({ a: 15, b: 5, c: 10, d: 10 });
  expect(widthsOf(showColumns('widths-test'))).toEqual([150, 50, 100, 100]);
  setting.set({});
});

test('a hidden column has no width, no cells and no border', () => {
  const grid = showColumns();
  grid.setColumnVisible('b', false);
  grid.applyColumnWeights();
  // Three equal weights share the 400 px.
  expect(widthsOf(grid).map(Math.round)).toEqual([133, 0, 133, 133]);
  const [first, second] = grid.resizers;
  // The first border now joins the columns at 0 and 2, skipping the hidden one.
  expect([first.leftNeighboringColumnIndex, first.rightNeighboringColumnIndex]).toEqual([0, 2]);
  expect(second.offsetWidth).toBe(0);
  expect(grid.element.classList.contains('hide-b-column')).toBe(true);
  // The column kept its weight while hidden, so the old widths return.
  grid.setColumnVisible('b', true);
  grid.applyColumnWeights();
  expect(widthsOf(grid)).toEqual([100, 100, 100, 100]);
});
