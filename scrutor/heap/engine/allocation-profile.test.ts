import { afterEach, expect, test } from 'vitest';
import type { SerializedAllocationNode } from '../channel/records.ts';
import { buildSnapshot } from '../testing.ts';
import { HeapSnapshot } from './heap-snapshot.ts';
import type { TraceRecords } from './reading/parsed-snapshot.ts';
import { analyse } from './testing.ts';

afterEach(() => {
  HeapSnapshot.enableAllocationProfiler = false;
});

const functions = ['A', 'B', 'C', 'alloc'];

function call(name: string, count: number, ...children: TraceRecords[]): TraceRecords {
  return [0, name === 'unknown' ? 99 : functions.indexOf(name) + 1, count, count * 8, children.flat()];
}

function withTraces(tree: TraceRecords): string {
  const { snapshot, nodes, edges, strings } = JSON.parse(buildSnapshot({ Window: {} }));
  snapshot.trace_function_count = functions.length;
  snapshot.meta.trace_function_info_fields = [
    'function_id',
    'name',
    'script_name',
    'script_id',
    'line',
    'column',
  ];
  snapshot.meta.trace_node_fields = ['id', 'function_id', 'count', 'size', 'children'];
  const script = strings.push('app.js') - 1;
  const infos = functions.flatMap((name, number) => [
    number + 1,
    strings.push(name) - 1,
    script,
    1,
    10 + number,
    2,
  ]);
  return JSON.stringify({ snapshot, nodes, edges, trace_function_infos: infos, trace_tree: tree, strings });
}

const told = (nodes: SerializedAllocationNode[]) =>
  nodes.map(({ name, count, hasChildren }) => `${name} ${count}${hasChildren ? '…' : ''}`);

const text = withTraces(
  call(
    '(root)',
    0,
    call('A', 1, call('B', 0, call('alloc', 2))),
    call('C', 0, call('B', 0, call('alloc', 5))),
  ),
);

test('the functions that allocated, and their callers up to each fork', () => {
  HeapSnapshot.enableAllocationProfiler = true;
  const statuses: unknown[] = [];
  const snapshot = analyse([...text], statuses);
  expect(statuses).toContain('Loading strings…');
  expect(statuses.slice(-2)).toEqual(['Buiding allocation statistics…', 'Done']);

  const tops = snapshot.allocationTracesTops();
  expect(told(tops)).toEqual(['alloc 7…', 'A 1…']);
  expect(tops[0]).toMatchObject({ size: 56, scriptName: 'app.js', line: 13, column: 2 });
  expect(snapshot.allocationTracesTops()).toEqual(tops);

  const callers = snapshot.allocationNodeCallers(tops[0].id);
  expect(Object.values(callers).map(told)).toEqual([['B 7…'], ['A 2…', 'C 5…']]);
  const further = snapshot.allocationNodeCallers(callers.branchingCallers[1].id);
  expect(Object.values(further).map(told)).toEqual([['(root) 5'], []]);
  expect(() => snapshot.allocationNodeCallers(99)).toThrow();
});

test('a trace through an unknown function is refused, unless traces are not read', () => {
  const damaged = withTraces(call('(root)', 0, call('unknown', 1)));
  const snapshot = analyse(damaged);
  expect(() => snapshot.allocationTracesTops()).toThrow('no allocation traces');
  HeapSnapshot.enableAllocationProfiler = true;
  expect(() => analyse(damaged)).toThrow('Invalid function id 99');
});
