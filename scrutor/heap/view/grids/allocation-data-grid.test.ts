import { expect, onTestFinished, test } from 'vitest';
import { startDebugger } from '../../../debugger/testing.ts';
import { showGrid } from '../../../grids/table/testing.ts';
import { HeapSnapshot } from '../../engine/heap-snapshot.ts';
import { buildSnapshot, loadSnapshot } from '../../testing.ts';
import { namesOf, rowNamed, settle, WatchedWorker } from '../testing.ts';
import { AllocationDataGrid } from './allocation-data-grid.ts';

/** "make" allocates; "b" calls it and "a" calls that, from "left" and from "right". Only "make" has a script. */
function tracedSnapshot(): string {
  const { snapshot, nodes, edges, strings } = JSON.parse(buildSnapshot({ global: {} }));
  const names = ['(root)', 'left', 'right', 'a', 'b', 'make'];
  const script = strings.push('http://shop.example/app.js') - 1;
  const infos = names.flatMap((name, id) => [
    id,
    strings.push(name) - 1,
    name === 'make' ? script : 0,
    1,
    12,
    3,
  ]);
  const path = (id: number, caller: number, size: number) =>
    [id, caller, 0, 0, [id + 1, 3, 0, 0, [id + 2, 4, 0, 0, [id + 3, 5, 1, size, []]]]] as const;
  snapshot.trace_function_count = names.length;
  snapshot.meta.trace_function_info_fields = [
    'function_id',
    'name',
    'script_name',
    'script_id',
    'line',
    'column',
  ];
  snapshot.meta.trace_node_fields = ['id', 'function_id', 'count', 'size', 'children'];
  const trace_tree = [1, 0, 0, 0, [...path(10, 1, 300), ...path(20, 2, 100)]];
  return JSON.stringify({ snapshot, nodes, edges, trace_function_infos: infos, trace_tree, strings });
}

test('a function opens its chain of single callers at once, and keeps its link', async () => {
  startDebugger();
  HeapSnapshot.enableAllocationProfiler = true;
  onTestFinished(() => {
    HeapSnapshot.enableAllocationProfiler = false;
  });
  const worker = new WatchedWorker();
  const grid = new AllocationDataGrid();
  showGrid(grid);
  grid.setDataSource(await loadSnapshot(tracedSnapshot(), worker));
  await settle(worker);
  const top = rowNamed(grid, 'shop.example/app.js:12make');
  top.refresh();
  const link = top.element!.querySelector('.profile-node-file');
  expect([...top.element!.cells].slice(0, 2).map(cell => cell.textContent)).toEqual(['2', '400']);

  top.expand();
  await settle(worker);
  expect(namesOf(grid).slice(1)).toEqual(['  b', '    a', '      left', '      right']);
  top.refresh();
  expect(top.element!.querySelector('.profile-node-file')).toBe(link);
  expect(link).not.toBeNull();

  top.collapseRecursively();
  top.expand();
  expect(namesOf(grid)).toHaveLength(5);
});
