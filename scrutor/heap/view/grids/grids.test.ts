/*
 * Tests the grids over a heap snapshot by what their rows show and what their workers are asked. A
 * test describes its nodes, `heapOf` or a builder turns them into snapshot text, `load` reads that
 * with a worker of its own, and `show` puts a grid on the page and waits. Where rows have to come
 * from a worker, `idle` must be awaited before they are read. The helpers share the list of
 * workers, which starts empty for each test; the size of a worker's `providers` tells what the
 * rows still hold there.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startDebugger } from '../../../debugger/testing.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { ShowMoreDataGridNode } from '../../../grids/table/paging-node.ts';
import { showGrid } from '../../../grids/table/testing.ts';
import { postTask } from '../../../host/post-task.ts';
import { buildGraph, buildSnapshot, loadSnapshot, type TestNode } from '../../testing.ts';
import {
  clickHeader,
  highlightedName,
  instances,
  namesOf,
  numbersOf,
  rowNamed,
  settle,
  WatchedWorker,
} from '../testing.ts';
import { HeapSnapshotConstructorsDataGrid } from './constructors-data-grid.ts';
import { HeapSnapshotContainmentDataGrid, HeapSnapshotRetainmentDataGrid } from './containment-data-grid.ts';
import { HeapSnapshotDiffDataGrid } from './diff-data-grid.ts';
import { HeapSnapshotDominatorsDataGrid } from './dominators-data-grid.ts';
import type { HeapSnapshotSortableDataGrid } from './sortable-data-grid.ts';

type Nodes = Record<string, TestNode>;

/**
 * In the order of loading, so `workers[0]` belongs to the first snapshot of the test.
 */
let workers: WatchedWorker[];
/**
 * The list is spread at the call, so workers that were added since are waited for too.
 */
const idle = () => settle(...workers);

beforeEach(() => {
  startDebugger();
  // The setting outlives a test, and the one on edges turns it on.
  settings.showAdvancedHeapSnapshotProperties.set(false);
  workers = [];
});

/** A global object of no size holds them all. */
function heapOf(nodes: Nodes): string {
  // The edges are the names of the other nodes, so these are direct children of global. Its size
  // of 0 keeps the expected sums to the sizes that a test gives.
  return buildSnapshot({ global: { size: 0, id: 5, edges: Object.keys(nodes) }, ...nodes });
}

function load(text: string) {
  workers.push(new WatchedWorker());
  return loadSnapshot(text, workers.at(-1));
}

/**
 * The grid is on the page before it gets the snapshot, and is returned when the workers have come
 * to rest. The grid of retainers needs a node besides the snapshot and goes through
 * `showRetainers` instead.
 */
async function show<Grid extends HeapSnapshotSortableDataGrid>(grid: Grid, text: string): Promise<Grid> {
  showGrid(grid, 800);
  grid.setDataSource(await load(text));
  await idle();
  return grid;
}

const showSummary = (nodes: Nodes) => show(new HeapSnapshotConstructorsDataGrid(), heapOf(nodes));

async function open(grid: HeapSnapshotSortableDataGrid, ...names: string[]): Promise<void> {
  for (const name of names) {
    rowNamed(grid, name).expand();
    await idle();
  }
}

/**
 * Stays pending if the grid does not call back, and the test then ends by its timeout.
 */
function find(grid: HeapSnapshotSortableDataGrid, id: number): Promise<boolean> {
  return new Promise(resolve => grid.highlightObjectByHeapSnapshotId(id, resolve));
}

/** Runs of object rows as "first id-last id". */
function stretchesOf(grid: HeapSnapshotSortableDataGrid): string {
  // The first name, that of the opened class, is dropped. A paging row breaks a run because its
  // text does not begin with a digit: `…150 1301 1303 1305` becomes `…150 1301-1305`.
  const text = namesOf(grid)
    .slice(1)
    .map(name => name.trim().replace(/.*@/, ''))
    .join(' ');
  return text.replace(/(^| )(\d+)(?: \d+)* (\d+)/g, '$1$2-$3');
}

test('classes are sorted on the page, and ties go by name or, of distances, by retained size', async () => {
  const grid = await showSummary({
    ...instances('Set', 2, 101),
    Map: { size: 1497, id: 201 },
    WeakMap: { size: 3, id: 203 },
    Bag: { size: 1497, id: 205 },
  });
  expect(namesOf(grid)).toEqual(['Bag', 'Map', 'Set', 'WeakMap']);
  // Counts are shares of 8 nodes, as the snapshot has two besides global and the five given: 2 / 8
  // is 25% and 1 / 8 rounds to 13%. Sizes are shares of 3 + 1497 + 3 + 1497 = 3000, so 1497 rounds
  // to 50% and 3 to 0%.
  expect(numbersOf(rowNamed(grid, 'Set'))).toBe('1|2 25%|3 0%|3 0%');
  expect(numbersOf(rowNamed(grid, 'Bag'))).toBe('1|1 13%|1497 50%|1497 50%');

  const callCount = workers[0].calls.length;
  // The grid starts with retained size downwards, so the first click turns that round; a first
  // click on another column sorts upwards. The distances are all equal, and both clicks there give
  // the same order, since the tie by retained size is not reversed with the column.
  const orders = ['retainedSize', 'count', 'count', 'distance', 'distance', 'object', 'object'].map(
    column => {
      clickHeader(grid, column);
      return namesOf(grid).join();
    },
  );
  expect(orders).toEqual([
    'Set,WeakMap,Bag,Map',
    'Bag,Map,WeakMap,Set',
    'Set,Bag,Map,WeakMap',
    'Set,WeakMap,Bag,Map',
    'Set,WeakMap,Bag,Map',
    'Bag,Map,Set,WeakMap',
    'WeakMap,Set,Map,Bag',
  ]);
  // Classes are compared on the page; a sort that went to the worker would lengthen this list.
  expect(workers[0].calls).toHaveLength(callCount);
});

test('a number that its column has no room for keeps its start', async () => {
  const grid = await showSummary({ Big: { name: 'Big', size: 123_456_789 } });
  grid.element.parentElement!.style.width = '300px';
  const cell = rowNamed(grid, 'Big').element!.querySelector('.shallowSize-column')!;
  const number = cell.querySelector('span')!;
  // Without this the next check would also pass for a number that fits.
  expect(number.scrollWidth).toBeGreaterThan(number.clientWidth);
  expect(number.getBoundingClientRect().left).toBeGreaterThan(cell.getBoundingClientRect().left);
});

test('an object is revealed in the middle of its class, and the paging rows fill the gaps once', async () => {
  const grid = await showSummary(instances('Item', 500, 1001));
  clickHeader(grid, 'object');
  // 1301 is at index (1301 - 1001) / 2 = 150, so 150 rows are left out before it. The 100 rows
  // from there on reach to 1499, and 250 remain behind them.
  expect(await find(grid, 1301)).toBe(true);
  expect(highlightedName(grid)).toBe('Item @1301');
  expect(stretchesOf(grid)).toBe('…150 1301-1499 …250');

  const [before, after] = ['…150', '…250'].map(name => rowNamed(grid, name) as ShowMoreDataGridNode);
  before.showNext.click();
  after.showLast.click();
  // This click comes while the one before is at work and adds nothing: 250 - 100 leaves 150, where
  // two fetches would leave 50.
  after.showLast.click();
  await idle();
  expect(stretchesOf(grid)).toBe('1001-1199 …50 1301-1499 …150 1801-1999');

  // Index 95, which is there already. The 50 rows from 1201 to 1299 come with it and close the
  // gap, without doubling a row on either side.
  expect(await find(grid, 1191)).toBe(true);
  expect(highlightedName(grid)).toBe('Item @1191');
  expect(stretchesOf(grid)).toBe('1001-1499 …150 1801-1999');
  (rowNamed(grid, '…150') as ShowMoreDataGridNode).showAll.click();
  await idle();
  // Compared in full, since a doubled or absent id inside a run does not show in `stretchesOf`.
  expect(namesOf(grid).slice(1)).toEqual(Array.from({ length: 500 }, (_, n) => `  Item @${1001 + 2 * n}`));
});

test('what comes in place of a paging row at the top of the view is in view, and has the keys that pressed it', async () => {
  // These classes come below and give the grid enough height to scroll the paging row up to the
  // top edge.
  const others = Array.from({ length: 30 }, (_, n) => [`other${n}`, { name: `Other${n}`, size: 1 }]);
  const grid = await showSummary({ ...instances('Many', 250, 1001), ...Object.fromEntries(others) });
  await open(grid, 'Many');
  const paging = rowNamed(grid, '…150') as ShowMoreDataGridNode;
  paging.reveal();
  const topOf = (row: DataGridNode) =>
    row.element!.getBoundingClientRect().top - grid.scrollContainer.getBoundingClientRect().top;
  grid.scrollContainer.scrollTop += topOf(paging);
  // The browser sends its own scroll event later, and the grid has to know the new position before
  // the button is pressed.
  grid.scrollContainer.dispatchEvent(new Event('scroll'));
  expect(topOf(paging)).toBeCloseTo(0);
  paging.showNext.click();
  await idle();
  const { children } = rowNamed(grid, 'Many');
  // The rows 0 to 99 were there before, so index 100 is the first of those that took the paging
  // row's place.
  expect(topOf(children[100])).toBeCloseTo(0);

  const rest = rowNamed(grid, '…50') as ShowMoreDataGridNode;
  rest.reveal();
  // A click from script moves no focus, so the button gets it first, as it would have from the
  // keyboard. The button goes with its row, and the focus has to land on the grid.
  rest.showAll.focus();
  rest.showAll.click();
  await idle();
  expect(grid.selectedNode).toBe(children[200]);
  expect(document.activeElement).toBe(grid.scrollContainer);
});

test('a sort keeps what is open, fetches as many rows as there were and releases those that it drops', async () => {
  const items = instances('Item', 250, 1001);
  // Item200 has the id 1001 + 2 * 200 = 1401 and is opened by it below.
  items['Item200'].edges = ['a', 'b'];
  const grid = await showSummary({ ...items, a: { size: 1, id: 11 }, b: { size: 2, id: 13 } });
  await open(grid, 'Item');
  (rowNamed(grid, '…150') as ShowMoreDataGridNode).showAll.click();
  await idle();
  await open(grid, 'Item @1401');
  // Taken with the class and one of its objects open; a sort that kept its former providers would
  // raise it.
  const held = workers[0].providers.size;
  const below = () => namesOf(grid).filter(name => name.includes('::'));
  expect(below()).toEqual(['    b :: b @13', '    a :: a @11']);

  // The second and third click come while the first is at work.
  for (let click = 0; click < 3; click++) clickHeader(grid, 'shallowSize');
  await idle();
  // Three clicks on a new column are up, down and up, so the smallest come first: the classes a
  // and b, then Item with its object of size 1.
  expect(namesOf(grid).slice(2, 4)).toEqual(['Item', '  Item @1001']);
  // No paging row is among them: the sort asks for the 250 rows that were there and not for the
  // usual 100.
  expect(rowNamed(grid, 'Item').children).toHaveLength(250);
  expect(below()).toEqual(['    a :: a @11', '    b :: b @13']);
  expect(workers[0].providers.size).toBe(held);

  grid.dispose();
  expect(workers[0].providers.size).toBe(0);
});

test('a class that was closed during a sort opens in the new order, and reveals the right object', async () => {
  const grid = await showSummary(instances('Item', 3, 1001));
  await open(grid, 'Item');
  rowNamed(grid, 'Item').collapse();
  // Turns the order round while the class is closed: 1001, of size 1, moves from the last place to
  // the first. Its new place, applied to rows still in the old order, would mark 1005.
  clickHeader(grid, 'retainedSize');
  expect(await find(grid, 1001)).toBe(true);
  expect(highlightedName(grid)).toBe('Item @1001');

  rowNamed(grid, 'Item').collapse();
  clickHeader(grid, 'retainedSize');
  await open(grid, 'Item');
  expect(namesOf(grid)).toEqual(['Item', '  Item @1005', '  Item @1003', '  Item @1001']);
});

test('the class filter hides open rows and later classes too, and gives way to a revealed object', async () => {
  const grid = await showSummary({ ...instances('Set', 101, 1001), Map: { id: 11 }, WeakMap: { id: 13 } });
  await open(grid, 'Set');
  // Matched anywhere in the name and without regard to case, so WeakMap passes as well.
  grid.changeNameFilter('mA');
  expect(namesOf(grid)).toEqual(['Map', 'WeakMap']);
  // The lower end is outside the range and the upper one inside: Map with 11 drops out, and Set
  // keeps 1001. The name filter still holds, so Set stays hidden.
  grid.setSelectionRange({ minNodeId: 11, maxNodeId: 1001 });
  await idle();
  expect(namesOf(grid)).toEqual(['WeakMap']);

  // Clears the name filter but not the range, hence the single object below Set.
  expect(await find(grid, 1001)).toBe(true);
  expect(namesOf(grid)).toEqual(['WeakMap', 'Set', '  Set @1001']);
});

test('of quickly chosen ranges the first and the last are computed; what lies outside is not found', async () => {
  const grid = await showSummary(instances('Item', 9, 1001));
  // None of these is awaited. While 0..1001 is being computed, 0..1005 takes the place of 0..1003,
  // which does not reach the worker.
  for (const maxNodeId of [1001, 1003, 1005]) grid.setSelectionRange({ minNodeId: 0, maxNodeId });
  await idle();
  const asked = workers[0].calls.filter(call => call.methodName === 'aggregates');
  expect(asked.map(call => call.methodArguments![1])).toEqual(['allObjects', '0..1001', '0..1005']);

  // 1009 is in the heap but above the range, and 4242 is nowhere. Neither search opens the class.
  expect([await find(grid, 1009), await find(grid, 4242)]).toEqual([false, false]);
  expect(namesOf(grid)).toEqual(['Item']);
  await open(grid, 'Item');
  // The class with 1001, 1003 and 1005.
  expect(namesOf(grid)).toHaveLength(4);
});

test('a range and a highlight that come before the snapshot apply when it comes', async () => {
  const summary = new HeapSnapshotConstructorsDataGrid();
  summary.setSelectionRange({ minNodeId: 1001, maxNodeId: 1003 });
  const dominators = new HeapSnapshotDominatorsDataGrid();
  const answers: boolean[] = [];
  for (const grid of [summary, dominators]) {
    // The dominators grid answers no at once and gives no second answer when the snapshot has
    // come. The summary gives none here, or there would be more than the one `false` below.
    grid.highlightObjectByHeapSnapshotId(1003, found => answers.push(found));
    await show(grid, heapOf(instances('Item', 3, 1001)));
    expect(highlightedName(grid)).toBe('Item @1003');
  }
  expect(namesOf(summary)).toEqual(['Item', '  Item @1003']);
  expect(answers).toEqual([false]);
});

test('classes that take many slices end in the order of the last click, and an object waits for them', async () => {
  const classes = Array.from({ length: 300 }, (_, n) => [`C${1000 + n}`, { size: 1 + n, id: 1001 + 2 * n }]);
  const snapshot = await load(heapOf(Object.fromEntries(classes)));
  let now = 0;
  // Each look at the clock takes a millisecond, so the slices of time run out however fast the
  // machine is. The snapshot has been loaded before this.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => ++now);
  onTestFinished(() => clock.mockRestore());
  const grid = new HeapSnapshotConstructorsDataGrid();
  showGrid(grid);
  const { rootNode } = grid;
  const appendChild = rootNode.appendChild.bind(rootNode);
  // Halfway through the 300 classes a click asks for another order. It is posted as a task so that
  // it falls between two slices and not into the middle of one.
  rootNode.appendChild = row => {
    appendChild(row);
    if (rootNode.children.length === 150) postTask(() => clickHeader(grid, 'object'));
  };
  grid.setDataSource(snapshot);
  // C1000 is the smallest class and so the last by retained size; its object is asked for before
  // the rows are complete.
  expect(await find(grid, 1001)).toBe(true);
  // By name the classes rise from C1000 to C1299, as in `classes`. The order before the click is
  // the reverse.
  expect(namesOf(grid).filter(name => !name.includes('@'))).toEqual(classes.map(([name]) => name));
});

test('a dominated object is found through the chunks of its dominators, and its mark starts again', async () => {
  const items = instances('Item', 80, 1001);
  items['Item40'].edges = ['leaf'];
  const text = buildSnapshot({
    global: { id: 5, edges: Object.keys(items) },
    ...items,
    leaf: { id: 7, size: 0 },
  });
  const grid = await show(new HeapSnapshotDominatorsDataGrid(), text);
  expect(await find(grid, 7)).toBe(true);
  // Item40 has the size 41, to which its leaf of size 0 adds nothing. The 39 larger ones, 42 to
  // 80, stay behind the paging row.
  expect(namesOf(grid).slice(0, 4)).toEqual(['global @5', '  …39', '  Item @1081', '    leaf @7']);
  expect(highlightedName(grid)).toBe('leaf @7');

  // Read anew at each call, since a restart makes another animation.
  const animation = () => rowNamed(grid, 'leaf @7').element!.cells[0].getAnimations()[0];
  // Brought to its end, a mark that was merely left in place would not be running afterwards.
  animation().finish();
  await find(grid, 7);
  expect(animation().playState).toBe('running');

  expect(await find(grid, 4242)).toBe(false);
  expect(Velsor.log).toHaveBeenCalledWith('Cannot find corresponding heap snapshot node');
});

test('a long string is drawn in part and copied whole; gigabytes leave room for their percentage', async () => {
  const name = 'x'.repeat(500_000);
  const others = Array.from({ length: 9 }, (_, number): [string, TestNode] => [
    `text${number}`,
    { type: 'string', name: number + name, size: 50 + number },
  ]);
  const grid = await showSummary({
    Big: { size: 3_456_789_012 },
    ...Object.fromEntries(others),
    text: { type: 'string', name, id: 21 },
  });
  const [number, percent] = rowNamed(grid, 'Big').element!.querySelectorAll('.retainedSize-column span');
  // With a precision of -1 the bottoms may differ by less than 5 pixels, which a percentage
  // wrapped to the next line would exceed.
  expect(percent.getBoundingClientRect().bottom).toBeCloseTo(number.getBoundingClientRect().bottom, -1);
  expect(rowNamed(grid, 'Big').cellsToCopy().at(-1)).toBe(`${number.textContent} ${percent.textContent}`);

  await open(grid, '(string)');
  const rows = [...grid.displayedNodes()];
  // The classes Big and (string), and ten strings.
  expect(rows).toHaveLength(2 + 10);
  const row = rows.at(-1)!;
  expect(row.element!.textContent.length).toBeLessThan(2000);
  // The copied text has the 500,000 characters that the cell leaves out.
  expect(row.textToCopy()).toContain(`"${name}" @21`);
});

test('edges and values are written by their types', async () => {
  const address = `http://shop.example/${'x'.repeat(40)}/end`;
  // An edge is given as its type, its name or index, and its target. A bare name stands for an
  // edge to the node of that name.
  const edges: TestNode['edges'] = [
    ['property', '', 'plain'],
    ['element', 3, 'anonymous'],
    ['context', 'run', 'run'],
    ['internal', 'elements', 'list'],
    ['hidden', 1, 'system'],
    'pattern',
    'text',
    'frame',
  ];
  const text = buildSnapshot({
    global: { id: 5, edges },
    plain: { name: 'Object', size: 8, id: 11 },
    anonymous: { type: 'closure', name: '', size: 7, id: 13 },
    run: { type: 'closure', size: 6, id: 15 },
    list: { type: 'array', name: '', size: 5, id: 17 },
    pattern: { type: 'regexp', name: 'a+', size: 4, id: 19 },
    text: { type: 'string', name: '<img src=x>', size: 3, id: 21 },
    frame: { name: `Window / ${address}`, size: 2, id: 23 },
    system: { type: 'hidden', size: 1, id: 25 },
  });
  const plain = await show(new HeapSnapshotContainmentDataGrid(), text);
  await open(plain, 'global :: global @5');
  const shown = [
    '(empty) ::  @11',
    '[3] :: function() @13',
    'run :: function run() @15',
    'elements :: [] @17',
    'pattern :: /a+/ @19',
    'text :: "<img src=x>" @21',
    'frame :: Window / shop.example/xxxxxxx…xxxxxxxxxxxxxxx/end @23',
  ];
  // The string that looks like markup has to come out as text; as an element it would have none,
  // and its name would not match.
  expect(namesOf(plain).slice(1, -1)).toEqual(shown.map(name => `  ${name}`));
  const classesOf = (name: string) =>
    [...rowNamed(plain, name).element!.querySelectorAll('.object-column span')].map(span => span.className);
  expect(classesOf(shown[2])).toContain('console-formatted-number');
  expect(classesOf(shown[3]).slice(0, 3)).toEqual([
    'console-formatted-null',
    'grayed',
    'value console-formatted-object',
  ]);
  expect(classesOf(shown[5])).toContain('value console-formatted-string highlight');
  expect(rowNamed(plain, shown[0]).hasChildren).toBe(false);

  // Turned on before the second grid is made. The hidden edge then has a row, under its index 1.
  settings.showAdvancedHeapSnapshotProperties.set(true);
  const advanced = await show(new HeapSnapshotContainmentDataGrid(), text);
  await open(advanced, 'global :: global @5');
  expect(namesOf(advanced)).toContain('  1 :: system @25');
});

async function showRetainers(text: string, nodeNumber: number) {
  const grid = new HeapSnapshotRetainmentDataGrid();
  const completed = vi.fn();
  // Added before a node is chosen, as the event comes with the first selection.
  grid.contentEvents.addEventListener('ExpandRetainersComplete', completed);
  showGrid(grid);
  const snapshot = await load(text);
  const select = async (number: number) => {
    // The grid takes five times the node's number: for number 5 that is 25.
    grid.setDataSource(snapshot, 5 * number);
    await idle();
  };
  await select(nodeNumber);
  expect(completed).toHaveBeenCalledOnce();
  return { grid, select };
}

test('the nearest retainers open by themselves, 19 at most; those of former selections are released', async () => {
  const chain = Object.fromEntries(
    Array.from({ length: 31 }, (_, n) => [`n${n}`, { id: 101 + 2 * n, edges: n < 30 ? [`n${n + 1}`] : [] }]),
  );
  // `buildSnapshot` puts two nodes in front, so n30 is number 32.
  const { grid, select } = await showRetainers(buildSnapshot(chain), 2 + 30);
  // The chain has 30 retainers above n30, so it is the limit that stops the opening and not the
  // end of the chain.
  expect([...grid.displayedNodes()].filter(row => row.expanded)).toHaveLength(19);

  // Not awaited, so n3 is chosen while the grid is at work on n20. What was fetched for n20 and
  // n30 must be gone from the worker afterwards.
  void select(2 + 20);
  await select(2 + 3);
  expect(namesOf(grid)).toEqual(['n3 in n2 @105', '  n2 in n1 @103']);
  expect(workers[0].providers.size).toBe(3);

  grid.reset();
  // A sort after the reset must bring back neither rows nor providers.
  clickHeader(grid, 'object');
  await idle();
  expect([namesOf(grid), workers[0].providers.size]).toEqual([[], 0]);
});

test('a retainer that is open further up is faded and stays closed', async () => {
  const text = buildGraph({
    root: { type: 'synthetic', size: 0, edges: [['shortcut', 'global', 'global']] },
    global: { id: 5, edges: ['a'] },
    a: { id: 7, edges: ['b'] },
    b: { id: 9, edges: ['a'] },
  });
  // `buildGraph` adds no nodes of its own, so b is number 3.
  const { grid } = await showRetainers(text, 3);
  await open(grid, 'b in a @7', 'a in b @9');
  // Taken as a child, because its text is the same as that of the row two levels up.
  const again = rowNamed(grid, 'a in b @9').children[0];
  expect(again.hasChildren).toBe(false);
  expect(again.element!.querySelector('.cycled-ancessor-node')!.textContent).toBe('b in a @7');
  expect(grid.element.querySelectorAll('.cycled-ancessor-node')).toHaveLength(1);
});

test('a comparison lists the new objects, then the deleted ones with what they held in the base', async () => {
  const old = instances('Item', 30, 1001);
  old['Item29'].edges = ['gone'];
  const base = await load(heapOf({ ...old, gone: { id: 11, size: 5 }, same: { id: 13 } }));
  const grid = await show(
    new HeapSnapshotDiffDataGrid(),
    heapOf({ same: { id: 13 }, ...instances('Item', 60, 2001) }),
  );
  grid.setBaseDataSource(base);
  await idle();
  // Sizes of 1 to 60 and of 1 to 30 add up to 1830 and 465, which differ by 1365. `same` has one
  // id in both heaps and gets no row.
  expect([...grid.displayedNodes()].map(numbersOf)).toEqual(['60|30|+30|1830|465|+1365', '0|1|−1|0|5|−5']);

  await open(grid, 'Item');
  // Fifty rows come first. The other 40 are the ten smallest new objects and the thirty deleted
  // ones.
  expect(stretchesOf(grid)).toBe('2119-2021 …40 gone');
  (rowNamed(grid, '…40') as ShowMoreDataGridNode).showAll.click();
  await idle();
  // The class is at 0 and the new objects are at 1 to 60, so these two are the seam between new
  // and deleted.
  expect(namesOf(grid).slice(60, 62)).toEqual(['  Item @2001', '  Item @1059']);
  expect(numbersOf(rowNamed(grid, 'Item @2001'))).toBe('•|||1||');
  expect(numbersOf(rowNamed(grid, 'Item @1059'))).toBe('|•|||30|');
  await open(grid, 'Item @1059', 'gone');
  // Object 1059 is not in the newer heap, so its child has to come from the base.
  expect(namesOf(grid)).toEqual(expect.arrayContaining(['    gone :: gone @11', '  gone @11']));

  // A snapshot has no differences from itself. Nothing is awaited here: the rows, and what they
  // held in both workers, are gone at once.
  grid.setBaseDataSource(grid.snapshot);
  expect([namesOf(grid), ...workers.map(worker => worker.providers.size)]).toEqual([[], 0, 0]);
});

test('bases with one uid are told apart, and the answer for a former base is dropped', async () => {
  const [first, second] = [await load(heapOf({ A: { id: 11 } })), await load(heapOf({ B: { id: 13 } }))];
  const grid = await show(new HeapSnapshotDiffDataGrid(), heapOf({}));
  grid.setBaseDataSource(first);
  await idle();
  expect(namesOf(grid)).toEqual(['A']);
  // A result that was kept by uid alone would show A again.
  grid.setBaseDataSource(second);
  await idle();
  expect(namesOf(grid)).toEqual(['B']);

  grid.setBaseDataSource(first);
  // Comes before the answer for the first base is in, and that answer must not fill the grid
  // afterwards.
  grid.setBaseDataSource(grid.snapshot);
  await idle();
  expect(namesOf(grid)).toEqual([]);
});
