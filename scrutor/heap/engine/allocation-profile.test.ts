/*
 * Checks the allocation figures on a small traced snapshot in which B calls alloc on two paths,
 * for 2 objects below A and for 5 below C. The first test starts from the functions that allocated
 * and climbs to their callers, always with ids that an earlier answer gave it. The second damages
 * the function id at the top of the trace tree.
 */
import { afterEach, expect, test } from 'vitest';
import type { SerializedAllocationNode } from '../channel/records.ts';
import { buildTracedSnapshot, type TestCall } from '../testing.ts';
import { HeapSnapshot } from './heap-snapshot.ts';
import { analyse } from './testing.ts';

// The flag is static, so a test that left it on would change what later tests read.
afterEach(() => {
  HeapSnapshot.enableAllocationProfiler = false;
});

const told = (nodes: SerializedAllocationNode[]) =>
  nodes.map(({ name, count, hasChildren }) => `${name} ${count}${hasChildren ? '…' : ''}`);

const throughB = (count: number): TestCall => ({
  name: 'B',
  calls: [{ name: 'alloc', count, size: count * 8 }],
});
const text = buildTracedSnapshot([
  { name: 'A', count: 1, size: 8, calls: [throughB(2)] },
  { name: 'C', calls: [throughB(5)] },
]);

test('the functions that allocated, and their callers up to each fork', () => {
  HeapSnapshot.enableAllocationProfiler = true;
  const statuses: unknown[] = [];
  const snapshot = analyse([...text], statuses);
  expect(statuses).toContain('Loading strings…');
  expect(statuses.slice(-2)).toEqual(['Buiding allocation statistics…', 'Done']);

  const tops = snapshot.allocationTracesTops();
  // B and C allocated nothing themselves and are left out. The 2 + 5 = 7 objects of alloc have
  // size 8 each, hence 56 below.
  expect(told(tops)).toEqual(['alloc 7…', 'A 1…']);
  expect(tops[0]).toMatchObject({ size: 56, scriptName: 'http://shop.example/app.js', line: 12, column: 3 });
  // Asking again must not issue new ids.
  expect(snapshot.allocationTracesTops()).toEqual(tops);

  const callers = snapshot.allocationNodeCallers(tops[0].id);
  expect(Object.values(callers).map(told)).toEqual([['B 7…'], ['A 2…', 'C 5…']]);
  const further = snapshot.allocationNodeCallers(callers.branchingCallers[1].id);
  expect(Object.values(further).map(told)).toEqual([['(root) 5'], []]);
  expect(() => snapshot.allocationNodeCallers(99)).toThrow();
});

test('a trace through an unknown function is refused, unless traces are not read', () => {
  const damaged = text.replace('"trace_tree":[0,0', '"trace_tree":[0,99');
  const snapshot = analyse(damaged);
  expect(() => snapshot.allocationTracesTops()).toThrow('no allocation traces');
  HeapSnapshot.enableAllocationProfiler = true;
  expect(() => analyse(damaged)).toThrow('Invalid function id 99');
});
