/*
 * Tests the heap snapshot view inside the profiles panel, with a backend whose reports and answers
 * are given by hand. `takeSnapshot` plays one recording through and `openFile` loads a file; both
 * leave the new snapshot on screen. The tests then work the selects, menus, headers and find bar,
 * and compare the rows, the retainers and what the backend was sent. After a step that goes to a
 * worker, `idle` has to be awaited. `view()` asks the panel at each call, so a view that is to be
 * examined after another has taken its place must be kept in a variable.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { stopClock } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { DataGrid } from '../../grids/table/data-grid.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { loadFile, showProfiles, sidebarRows } from '../../profiles/testing.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { HeapSnapshotProfileType } from '../heap-snapshot-profile-type.ts';
import { HeapProfilerDispatcher } from '../model/heap-profiler-dispatcher.ts';
import { buildSnapshot } from '../testing.ts';
import type { HeapSnapshotView } from './heap-snapshot-view.ts';
import { clickHeader, highlightedName, namesOf, rowNamed, settle, WatchedWorker } from './testing.ts';

let panel: ProfilesPanel;
let backend: TestBackend;
let type: HeapSnapshotProfileType;
let workers: WatchedWorker[];

const idle = () => settle(...workers);
const view = () => panel.visibleView as HeapSnapshotView;

beforeEach(() => {
  workers = [];
  // `push` gives the new length, so this is the worker just added. They stand in the order of the
  // snapshots: `workers[1]` belongs to the second.
  const createWorker = () => workers[workers.push(new WatchedWorker()) - 1];
  ({ panel, backend } = showProfiles(() => {
    Velsor.heapProfilerDispatcher = new HeapProfilerDispatcher();
    type = new HeapSnapshotProfileType(createWorker);
    return [type];
  }));
});

/** "Owner" holds an object of each class, under the id that is given. */
function heapOf(objects: Record<string, number>): string {
  const nodes = Object.entries(objects).map(([name, id]) => [name, { id }]);
  return buildSnapshot({ Owner: { id: 5, edges: Object.keys(objects) }, ...Object.fromEntries(nodes) });
}

async function takeSnapshot(uid: number, objects: Record<string, number>): Promise<void> {
  panel.toggleRecordButton();
  // The highest id goes with the header and is where the filter's ranges meet: after { A: 11 } and
  // { A: 11, B: 21 } the second range is above 11 and up to 21. The header has to be reported
  // before the chunk, which refers to it by uid.
  const maxJSObjectId = Math.max(...Object.values(objects));
  backend.report('HeapProfiler.addProfileHeader', { header: { title: `S${uid}`, uid, maxJSObjectId } });
  backend.answer('HeapProfiler.takeHeapSnapshot');
  backend.report('HeapProfiler.addHeapSnapshotChunk', { uid, chunk: heapOf(objects) });
  backend.answer('HeapProfiler.getHeapSnapshot');
  await idle();
}

async function openFile(name: string, objects: Record<string, number>): Promise<void> {
  loadFile(`${name}.heapsnapshot`, heapOf(objects));
  // The file is read in its own time. Its title is the file's name without the ending.
  await expect.poll(() => type.getProfiles().at(-1)?.title).toBe(name);
  panel._showProfile(type.getProfiles().at(-1));
  await idle();
}

const selectOf = (kind: string) => document.querySelector<HTMLSelectElement>(`.heap-${kind}-select`)!;

/** The chosen one in brackets. */
function optionsOf(kind: 'base' | 'filter'): string[] {
  return [...selectOf(kind).options].map(({ text, selected }) => (selected ? `[${text}]` : text));
}

async function choose(kind: 'view' | 'base' | 'filter', label: string): Promise<void> {
  await userEvent.selectOptions(selectOf(kind), label);
  await idle();
}

async function remove(title: string): Promise<void> {
  panel._removeProfileHeader(type.getProfiles().find(header => header.title === title)!);
  await idle();
}

async function selectObject(className: string, id: number): Promise<void> {
  rowNamed(view().dataGrid, className).expand();
  // This wait brings the object's row, and the one after the selection brings its retainers.
  await idle();
  rowNamed(view().dataGrid, `${className} @${id}`).select();
  await idle();
}

function menuOf(grid: DataGrid, name: string, cell = 0) {
  return openMenu(rowNamed(grid, name).element!.cells[cell]);
}

test('base and filter offer the finished snapshots, and a choice stays with its snapshot', async () => {
  await takeSnapshot(1, { A: 11 });
  await takeSnapshot(2, { A: 11, B: 21 });
  await takeSnapshot(3, { A: 11, B: 21, C: 31 });
  await takeSnapshot(4, { A: 11, B: 21, C: 31, D: 41 });
  // Starts a fifth snapshot that is left unfinished, so the lists below have four entries.
  panel.toggleRecordButton();
  expect(optionsOf('base')).toEqual(['S1', 'S2', '[S3]', 'S4']);
  // The base belongs to the comparison and the filter to the summary, which is what is on screen.
  expect([selectOf('base').checkVisibility(), selectOf('filter').checkVisibility()]).toEqual([false, true]);

  // Ids above 21 and up to 31.
  await choose('filter', 'Objects allocated between S2 and S3');
  expect(namesOf(view().dataGrid)).toEqual(['C']);
  // Without S2 the range begins at the 11 of S1, so B with its 21 comes in.
  await remove('S2');
  expect(optionsOf('filter')).toEqual([
    'All objects',
    'Objects allocated before S1',
    '[Objects allocated between S1 and S3]',
    'Objects allocated between S3 and S4',
  ]);
  expect(namesOf(view().dataGrid)).toEqual(['B', 'C']);

  await choose('view', 'Comparison');
  expect(document.activeElement).toBe(view().dataGrid.element);
  expect(namesOf(view().dataGrid)).toEqual(['D']);
  await choose('base', 'S1');
  expect(namesOf(view().dataGrid)).toEqual(['B', 'C', 'D']);
  // The chosen base goes, and the one before S4 takes its place. When S3 goes too, S4 is compared
  // with itself.
  await remove('S1');
  expect([optionsOf('base'), namesOf(view().dataGrid)]).toEqual([['[S3]', 'S4'], ['D']]);
  await remove('S3');
  expect([optionsOf('base'), namesOf(view().dataGrid)]).toEqual([['[S4]'], []]);
  expect(view().dataGrid.element.querySelector('.empty-note')!.textContent).toBe('No differences.');

  await choose('view', 'Summary');
  // Both ends of the chosen range have been removed by now.
  expect(optionsOf('filter')[0]).toBe('[All objects]');
  expect(namesOf(view().dataGrid)).toEqual(['Owner', 'A', 'B', 'C', 'D']);
});

test('a file is no neighbour of what the backend has taken, and outlives its reset', async () => {
  await takeSnapshot(1, { A: 11 });
  await openFile('saved', { Stored: 901 });
  await takeSnapshot(2, { A: 11, B: 21 });
  // The base is S1, though the file stands between the two. With the file's 901 as its lower end,
  // the range up to 21 would be empty.
  expect([optionsOf('base'), optionsOf('filter')]).toEqual([
    ['[S1]', 'saved', 'S2'],
    ['[All objects]', 'Objects allocated before S1', 'Objects allocated between S1 and S2'],
  ]);
  await choose('filter', 'Objects allocated between S1 and S2');
  expect(namesOf(view().dataGrid)).toEqual(['B']);

  panel._showProfile(type.getProfiles()[1]);
  await idle();
  expect(optionsOf('filter')).toEqual(['[All objects]', 'Objects allocated before saved']);
  // Takes S1 and S2 away but not the file, which is on screen and keeps its rows.
  backend.report('HeapProfiler.resetProfiles');
  expect([sidebarRows(), namesOf(view().dataGrid)]).toEqual([
    [expect.stringMatching(/^\[saved/)],
    ['Owner', 'Stored'],
  ]);
});

test('files are compared with one another, also when the newest was opened first', async () => {
  await openFile('third', { A: 11, B: 21, C: 31 });
  await openFile('second', { A: 11, B: 21 });
  await openFile('first', { A: 11 });
  panel._showProfile(type.getProfiles()[0]);
  await idle();
  // The ends are ordered by their ids and not by their places in the list: second ends at 21 and
  // first at 11, so B lies between.
  await choose('filter', 'Objects allocated between second and first');
  expect(namesOf(view().dataGrid)).toEqual(['B']);
  // The range now runs from the 11 of first to the 31 of third.
  await remove('second');
  expect(namesOf(view().dataGrid)).toEqual(['B', 'C']);
  await choose('view', 'Comparison');
  expect([optionsOf('base'), namesOf(view().dataGrid)]).toEqual([
    ['third', '[first]'],
    ['B', 'C'],
  ]);
});

test('a deleted object has its retainers in the base, is revealed there, and goes with it', async () => {
  await takeSnapshot(1, { Kept: 11, Gone: 13 });
  await takeSnapshot(2, { New: 21, Kept: 11 });
  // Kept, because `view()` gives the view of S1 after the reveal.
  const second = view();
  await choose('view', 'Comparison');
  await selectObject('Gone', 13);
  // The newer heap has no object 13, so its retainers have to come from S1.
  expect(namesOf(second.retainmentDataGrid)).toEqual(['Gone in Owner @5']);

  menuOf(second.dataGrid, 'Gone @13').choose('Reveal in Dominators View');
  await idle();
  expect([view().profile.title, highlightedName(view().dataGrid)]).toEqual(['S1', 'Gone @13']);

  await remove('S1');
  expect([view(), namesOf(second.retainmentDataGrid)]).toEqual([second, []]);
  // With S1 gone, S2 is compared with itself, and that leaves no rows to hold anything in its
  // worker.
  expect(workers[1].providers.size).toBe(0);
});

test('the retainers are those of the row that is selected in the grid on screen', async () => {
  await takeSnapshot(1, { Kept: 11, Other: 13 });
  const retainers = () => namesOf(view().retainmentDataGrid);
  await selectObject('Kept', 11);
  await choose('view', 'Dominators');
  // This grid has no selected row yet, and that of the summary does not count while it is off
  // screen.
  expect(retainers()).toEqual([]);
  rowNamed(view().dataGrid, 'Owner @5').expand();
  await idle();
  rowNamed(view().dataGrid, 'Other @13').select();
  await idle();
  expect(retainers()).toEqual(['Other in Owner @5']);
  await choose('view', 'Summary');
  // The summary has kept its selected row, which counts again without a new click.
  expect(retainers()).toEqual(['Kept in Owner @5']);
});

test('deleting a snapshot releases what its comparison held in the base', async () => {
  await takeSnapshot(1, { Gone: 13 });
  await takeSnapshot(2, { New: 21 });
  await choose('view', 'Comparison');
  // The row is in the view of S2, but what it holds is in the worker of S1.
  await selectObject('Gone', 13);
  await remove('S2');
  // S1 is still in the panel, so its worker has to go on without the providers of the comparison.
  expect([workers[0].providers.size, workers[0].isTerminated]).toEqual([0, false]);
  // Now in the view of S1: opening the class needs an answer from the same worker.
  await selectObject('Gone', 13);
});

test('a row of a file is revealed in that file, and the backend hears nothing of it', async () => {
  await takeSnapshot(1, { Live: 11 });
  await selectObject('Live', 11);
  view().retainmentDataGrid.rootNode.children[0].select();
  const inspected = () => backend.sent('Console.addInspectedHeapObject').map(({ params }) => params);
  // First the selected object, then its retainer, the owner with the id 5.
  expect(inspected()).toEqual([{ heapObjectId: 11 }, { heapObjectId: 5 }]);

  await openFile('saved', { Stored: 11 });
  expect(optionsOf('base')).toEqual(['S1', '[saved]']);
  await selectObject('Stored', 11);
  // The file has an object 11 as well, but the backend's heap is another, so no third message goes
  // out.
  expect(inspected()).toHaveLength(2);
  const { dataGrid, retainmentDataGrid } = view();
  // A class is no object to reveal, and the number cells of an object have no menu either.
  expect([menuOf(dataGrid, 'Stored').labels, menuOf(dataGrid, 'Stored @11', 1).labels]).toEqual([[], []]);
  expect(menuOf(retainmentDataGrid, 'Stored in Owner @5').labels).toEqual([
    'Reveal in Summary View',
    'Reveal in Dominators View',
  ]);

  menuOf(dataGrid, 'Stored @11').choose('Reveal in Dominators View');
  await idle();
  expect([selectOf('view').value, highlightedName(view().dataGrid)]).toEqual(['Dominators', 'Stored @11']);
  menuOf(view().dataGrid, 'Owner @5').choose('Reveal in Summary View');
  await idle();
  expect([view().profile.title, highlightedName(view().dataGrid)]).toEqual(['saved', 'Owner @5']);

  // `dataGrid` is the grid of the summary, which is on screen again. A class has no retainers of
  // its own, so those of the object go.
  rowNamed(dataGrid, 'Stored').select();
  expect(namesOf(retainmentDataGrid)).toEqual([]);
});

test('the summary shows all objects again for one to reveal that the chosen ones leave out, and only then', async () => {
  await takeSnapshot(1, { A: 11 });
  await takeSnapshot(2, { A: 11, B: 21 });
  // Ids above 11 and up to 21, so B is in and Owner with its 5 is out.
  await choose('filter', 'Objects allocated between S1 and S2');
  await choose('view', 'Dominators');
  rowNamed(view().dataGrid, 'Owner @5').expand();
  await idle();
  const reveal = async (grid: DataGrid, row: string) => {
    menuOf(grid, row).choose('Reveal in Summary View');
    await idle();
    return [highlightedName(view().dataGrid), selectOf('filter').value];
  };
  expect(await reveal(view().dataGrid, 'B @21')).toEqual(['B @21', 'Objects allocated between S1 and S2']);
  await selectObject('B', 21);
  // Owner is outside the range, so the filter has to give way; for B it could stay.
  expect(await reveal(view().retainmentDataGrid, 'B in Owner @5')).toEqual(['Owner @5', 'All objects']);
});

test('an object of the page is looked for in the first snapshot that may hold it, and in no file', async () => {
  const target = document.createElement('div');
  target.addEventListener('contextmenu', event => {
    const menu = new ContextMenu(event);
    menu.appendApplicableItems(RemoteObject.fromPayload({ type: 'object', objectId: 'o' }));
    menu.show();
  });
  const reveal = async (heapSnapshotObjectId: string) => {
    openMenu(target).choose('Reveal in Dominators View');
    backend.answer('HeapProfiler.getHeapObjectId', { heapSnapshotObjectId });
    await idle();
  };
  await openFile('saved', { Stored: 151, Last: 999 });
  // Ids in a file have nothing to do with those of the page, so with a file alone there is nothing
  // to offer.
  expect(openMenu(target).labels).toEqual([]);

  await takeSnapshot(1, { A: 51, B: 99 });
  // The highest ids are now 99 in S1 and 199 in S2. They decide where the search begins: 51 is in
  // both and is found in S1, while 151 is above 99 and leads to S2.
  await takeSnapshot(2, { A: 51, C: 151, D: 199 });
  await reveal('51');
  expect([view().profile.title, highlightedName(view().dataGrid)]).toEqual(['S1', 'A @51']);
  await reveal('151');
  expect([view().profile.title, highlightedName(view().dataGrid)]).toEqual(['S2', 'C @151']);
  // Above both highest ids, so no snapshot is searched, S2 stays on screen and no error is shown.
  await reveal('999');
  expect(sidebarRows().at(-1)).toMatch(/^\[S2/);

  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
  // Below 199, so S2 may hold it and is searched; it has no such object, and that brings the
  // message.
  await reveal('153');
  await expect
    .poll(() => Velsor.showErrorMessage)
    .toHaveBeenCalledWith('Cannot find corresponding heap snapshot node');
});

test('changeView calls back when the grid has its rows, unless another has taken its place', async () => {
  await takeSnapshot(1, { A: 11 });
  const called: string[] = [];
  const change = (title: string) => view().changeView(title, () => called.push(title));
  change('Containment');
  // Takes the place of the containment grid before that has its rows, so the first callback is
  // dropped.
  change('Dominators');
  expect(called).toEqual([]);
  await idle();
  // The summary has had its rows since the snapshot was taken. One of these two calls is answered
  // at once and the other later, which is why the third entry is polled for.
  change('Summary');
  change('Summary');
  expect(called).toEqual(['Dominators', 'Summary']);
  await expect.poll(() => called).toHaveLength(3);
});

test('a search takes the classes that pass the filter and the rows that are there, and follows them', async () => {
  stopClock();
  const many = Object.fromEntries(Array.from({ length: 300 }, (_, n) => [`Class${n}`, 101 + 2 * n]));
  await takeSnapshot(1, { ...many, Map: 11 });
  await takeSnapshot(2, { ...many, Map: 11, WeakMap: 1001 });
  await selectObject('Map', 11);
  const callCount = workers[1].calls.length;
  const counts: number[] = [];
  view().performSearch(' mAP ', (_, count) => counts.push(count));
  expect([counts, workers[1].calls.length]).toEqual([[3], callCount]);

  // From the first match, index 0, the way back goes round to the last; the step forward then
  // returns to the first.
  view().jumpToPreviousSearchResult();
  expect([
    view().currentSearchResultIndex(),
    view().dataGrid.selectedNode!.element!.cells[0].className,
  ]).toEqual([2, 'object-column disclosure highlight']);
  view().jumpToNextSearchResult();
  expect(view().dataGrid.selectedNode).toBe(rowNamed(view().dataGrid, 'Map'));
  const ends = () => [view().showingFirstSearchResult(), view().showingLastSearchResult()];
  expect(ends()).toEqual([true, false]);
  view().jumpToLastSearchResult();
  expect([view().dataGrid.selectedNode, ends()]).toEqual([
    rowNamed(view().dataGrid, 'WeakMap'),
    [false, true],
  ]);
  // Redrawing makes new cells, so the highlight has to be drawn again with them.
  const [cell] = view().dataGrid.selectedNode!.element!.cells;
  view().refreshVisibleData();
  expect([cell.isConnected, view().dataGrid.selectedNode!.element!.cells[0].outerHTML]).toEqual([
    false,
    cell.outerHTML,
  ]);

  await userEvent.fill(view().element.querySelector('.class-name-filter')!, 'w');
  // The counts are changes that add up to the number of matches: -3 takes back the three, and 1 is
  // WeakMap, which alone passes the filter.
  expect(counts).toEqual([3, -3, 1]);
  await choose('view', 'Comparison');
  expect([counts[3], counts.at(-1)]).toEqual([-1, 1]);
  await choose('view', 'Containment');
  // The match is taken back and no new count follows, as this view offers none.
  expect(counts.at(-1)).toBe(-1);

  await choose('view', 'Summary');
  // The search ended when the containment view came, and returning to the summary does not revive
  // it.
  expect([view().element.querySelector('td.highlight'), ends()]).toEqual([null, [false, false]]);
  counts.length = 0;
  for (const query of ['@x', '@4242', '@11']) {
    view().performSearch(query, (_, count) => counts.push(count));
    await idle();
  }
  expect([counts, highlightedName(view().dataGrid)]).toEqual([[0, 0, 1], 'Map @11']);
  expect(view().element.querySelector<HTMLInputElement>('.class-name-filter')!.value).toBe('');

  // Each letter is a search, and the one before may still be looking.
  for (const query of ['@1001', '@10014']) view().performSearch(query, (_, count) => counts.push(count));
  // Object 1001 exists and 10014 does not. The answer for the former query has to be dropped, or
  // WeakMap would be highlighted.
  await idle();
  expect([counts.at(-1), highlightedName(view().dataGrid)]).toEqual([0, 'Map @11']);
});

test('sorting and filtering leave the selected object and its retainers, also under an open find bar', async () => {
  await takeSnapshot(1, { A: 11, Map: 13, WeakMap: 15 });
  panel.searchableView().showSearchField();
  await userEvent.fill(document.querySelector('.profiles .search-replace')!, 'map');
  await selectObject('WeakMap', 15);
  // The row itself is compared below, so a new row for the same object would not do.
  const selected = view().dataGrid.selectedNode;

  clickHeader(view().dataGrid, 'count');
  await idle();
  clickHeader(view().dataGrid, 'object');
  await idle();
  await userEvent.fill(view().element.querySelector('.class-name-filter')!, 'm');
  await idle();
  expect([view().dataGrid.selectedNode, rowNamed(view().dataGrid, 'WeakMap @15')]).toEqual([
    selected,
    selected,
  ]);
  expect(namesOf(view().retainmentDataGrid)).toEqual(['WeakMap in Owner @5']);
  expect(document.querySelector('.profiles .search-results-matches')!.textContent).toBe('3 matches');
});

test('the handle sets the height of the retainers and leaves room to both grids', async () => {
  await takeSnapshot(1, { A: 11 });
  const { element } = view();
  const pane = element.querySelector('.retaining-paths-view')!;
  // A positive distance moves the pointer up and makes the pane taller. A drag starts from the
  // height that the one before has left.
  const drag = (distance: number) => {
    const handle = element.querySelector('.retainers-view-header')!;
    handle.dispatchEvent(new PointerEvent('pointerdown', { clientY: 300, bubbles: true }));
    for (const name of ['pointermove', 'pointerup'])
      handle.dispatchEvent(new PointerEvent(name, { clientY: 300 - distance, bubbles: true }));
    return pane.clientHeight;
  };
  const third = pane.clientHeight;
  expect(third).toBe(Math.round(element.clientHeight / 3));
  // The height is held at both ends: 5000 would push the upper grid out and -5000 the lower one,
  // and either keeps 80 pixels.
  expect([drag(50), drag(5000), drag(-5000)]).toEqual([third + 50, element.clientHeight - 80, 80]);
});

test('a double click on a number selects no text, one on a name does', async () => {
  await takeSnapshot(1, { A: 11 });
  const { cells } = rowNamed(view().dataGrid, 'A').element!;
  // `dispatchEvent` returns false when a listener has prevented the default, which for a second
  // press is to select a word. The event has to be cancelable, or the result would be true for
  // both cells.
  const passes = (cell: Element) =>
    cell.dispatchEvent(new MouseEvent('mousedown', { detail: 2, bubbles: true, cancelable: true }));
  expect([passes(cells[0]), passes(cells[4])]).toEqual([true, false]);
});

test('resting on an object asks the backend for it, and says so when that has none', async () => {
  await takeSnapshot(1, { A: 11 });
  await selectObject('A', 11);
  const value = rowNamed(view().dataGrid, 'A @11').element!.querySelector<HTMLElement>('.value')!;
  // Or it would be looked for by its text, which the retainers get too when they are drawn.
  value.dataset.testid = 'value';
  await userEvent.hover(value);
  const asked = () => backend.sent('HeapProfiler.getObjectByHeapObjectId');
  // The request goes out after the pointer has rested for a while, so it is polled for.
  await expect.poll(() => asked().length).toBe(1);
  expect(asked()[0].params).toEqual({ objectId: '11', objectGroup: 'popover' });
  // Answered without an object, which leads to the note in place of a preview.
  backend.answer('HeapProfiler.getObjectByHeapObjectId');
  expect(document.querySelector('.popover')!.textContent).toBe('"Preview is not available"');
});
