/*
 * Loads a small traced snapshot, fills the grid from it and follows one function through opening,
 * refreshing and closing. Rows arrive only with the worker's answers, so a step that asks for some
 * is followed by a settle before anything is read.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startDebugger } from '../../../debugger/testing.ts';
import { showGrid } from '../../../grids/table/testing.ts';
import { HeapSnapshot } from '../../engine/heap-snapshot.ts';
import { buildTracedSnapshot, loadSnapshot, type TestCall } from '../../testing.ts';
import { namesOf, rowNamed, settle, WatchedWorker } from '../testing.ts';
import { AllocationDataGrid } from './allocation-data-grid.ts';

/** "make" allocates; "b" calls it and "a" calls that, from "left" and from "right". Only "make" has a script. */
function tracedSnapshot(): string {
  const path = (name: string, size: number): TestCall => ({
    name,
    calls: [{ name: 'a', calls: [{ name: 'b', calls: [{ name: 'make', count: 1, size }] }] }],
  });
  return buildTracedSnapshot([path('left', 300), path('right', 100)]);
}

test('a function opens its chain of single callers at once, and keeps its link', async () => {
  startDebugger();
  // The switch is static and outlives the test, so the handler puts it back even when an
  // expectation fails.
  HeapSnapshot.enableAllocationProfiler = true;
  onTestFinished(() => {
    HeapSnapshot.enableAllocationProfiler = false;
  });
  const worker = new WatchedWorker();
  const grid = new AllocationDataGrid();
  showGrid(grid);
  grid.setDataSource(await loadSnapshot(tracedSnapshot(), worker));
  await settle(worker);
  const top = rowNamed(grid, 'shop.example/app.js:12 make');
  top.refresh();
  const link = top.element!.querySelector('.profile-node-file');
  // Both paths end in the same function and are added up: 1 + 1 objects, 300 + 100 bytes.
  expect([...top.element!.cells].slice(0, 2).map(cell => cell.textContent)).toEqual(['2', '400']);

  top.expand();
  await settle(worker);
  expect(namesOf(grid).slice(1)).toEqual(['  b', '    a', '      left', '      right']);
  top.refresh();
  expect(top.element!.querySelector('.profile-node-file')).toBe(link);
  expect(link).not.toBeNull();

  top.collapseRecursively();
  // Nothing to settle here: the callers are already there, and a second request would add to the
  // five rows.
  top.expand();
  expect(namesOf(grid)).toHaveLength(5);
});
