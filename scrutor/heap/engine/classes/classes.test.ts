/*
 * Checks the grouping of heap objects into classes and the comparison of two snapshots, on tiny
 * hand-made heaps. Each test builds a graph, runs the whole analysis on it, and then reads class
 * records or the ids that a provider serves. Sizes are chosen so that a wrong sum shows which
 * object was missed or taken twice.
 */
import { expect, test } from 'vitest';
import { createComparator } from '../../channel/records.ts';
import { buildGraph, buildSnapshot, type TestNode } from '../../testing.ts';
import type { HeapSnapshotNodesProvider } from '../providers.ts';
import { analyse } from '../testing.ts';

function idsOf(provider: HeapSnapshotNodesProvider): number[] {
  // Sorting by id makes the expected lists independent of the order in which the nodes lie.
  provider.sortAndRewind(createComparator(['id', true, 'id', true]));
  return provider.serializeItemsRange(0, 100).items.map(node => node.id);
}

/** A window that holds these objects, each given as "class id size". */
function heapOf(...objects: string[]) {
  // The whole text is the key, so objects of one class stay separate nodes; only `name` puts them
  // together.
  const nodes: Record<string, TestNode> = { Window: { edges: objects } };
  for (const object of objects) {
    const [name, id, size] = object.split(' ');
    nodes[object] = { name, id: Number(id), size: Number(size) };
  }
  return analyse(buildSnapshot(nodes));
}

test('a class counts the page’s objects that have a size or are native, and retains nothing twice', () => {
  const classes = analyse(
    buildGraph({
      root: {
        type: 'synthetic',
        edges: [
          ['shortcut', 'global', 'Window'],
          ['element', 1, '(Document DOM trees)'],
          ['element', 2, '(GC roots)'],
        ],
      },
      '(GC roots)': { type: 'synthetic', size: 0 },
      '(Document DOM trees)': { type: 'synthetic', size: 0 },
      Window: { edges: ['outer', 'beside', 'Empty', 'Native', 'run', ['weak', 0, 'Foreign']] },
      outer: { name: 'A', size: 1, edges: ['B'] },
      B: { size: 2, edges: ['inner'] },
      inner: { name: 'A', size: 4 },
      beside: { name: 'A', size: 8 },
      Empty: { size: 0 },
      Native: { type: 'native', size: 0 },
      run: { type: 'closure', edges: ['code'] },
      code: { type: 'code' },
      Foreign: {},
    }),
  ).aggregates(false, 'allObjects');
  // Classes come in the order of their first counted node. `Empty` has no size and is not native,
  // so it is missing, while `Native` stays with size 0.
  expect([...classes.keys()]).toEqual(['Window', 'A', 'B', 'Native', '(closure)', '(compiled code)']);
  // Own sizes are 1 + 4 + 8 = 13. `outer` retains 1 + 2 + 4 = 7 and `beside` 8, which makes 15;
  // `inner` lies below `outer` and adds nothing more.
  expect(classes.get('A')).toEqual({
    count: 3,
    distance: 1,
    self: 13,
    maxRet: 15,
    type: 'object',
    name: 'A',
  });
  expect(classes.get('B')).toMatchObject({ distance: 2, maxRet: 6 });
  expect(classes.get('(closure)')).toMatchObject({ type: 'closure', name: undefined, maxRet: 20 });
});

test('objects of two kinds with one class name are one class', () => {
  const snapshot = analyse(
    buildSnapshot({
      Window: { edges: ['(system)'] },
      '(system)': { id: 7, edges: ['cell'] },
      cell: { type: 'hidden', id: 9 },
    }),
  );
  // The cell lies below the other object of its class, so its size enters `maxRet` only through
  // that one.
  expect(snapshot.aggregates(false, 'allObjects').get('(system)')).toMatchObject({ count: 2, maxRet: 20 });
  expect(idsOf(snapshot.createNodesProviderForClass('(system)', 'allObjects'))).toEqual([7, 9]);
});

test('a range takes the ids above its start up to its end, and is kept under its key', () => {
  const snapshot = heapOf('A 10 1', 'A 11 1', 'A 20 1', 'A 21 1');
  const classes = snapshot.aggregates(false, '10..20', { minNodeId: 10, maxNodeId: 20 });
  expect([...classes.keys()]).toEqual(['A']);
  expect(snapshot.aggregates(true, '10..20', { minNodeId: 0, maxNodeId: 99 })).toBe(classes);
  expect(idsOf(snapshot.createNodesProviderForClass('A', '10..20'))).toEqual([11, 20]);
  expect(() => snapshot.createNodesProviderForClass('Window', '10..20')).toThrow();
});

test('a comparison goes by ids, class by class', () => {
  const base = heapOf('A 31 1', 'A 11 2', 'A 21 4', 'constructor 13 8', 'Same 15 1');
  const later = heapOf('A 41 16', 'A 21 999', 'A 17 32', '__proto__ 43 64', 'Same 15 2');
  later.aggregates(false, 'allObjects');
  // Class records alone are no comparison: nothing is kept under 1 until the diff is calculated.
  expect(() => later.createAddedNodesProvider(1, 'A')).toThrow();
  const diff = later.calculateSnapshotDiff(1, base.aggregatesForDiff());

  expect([...diff.keys()]).toEqual(['A', 'constructor', '__proto__']);
  // Added are 17 and 41, 32 + 16 = 48; removed are 11 and 31, 2 + 1 = 3. Id 21 is on both sides,
  // so its growth to 999 does not count.
  expect(diff.get('A')).toMatchObject({
    addedCount: 2,
    removedCount: 2,
    addedSize: 48,
    removedSize: 3,
    sizeDelta: 45,
  });
  expect(diff.get('constructor')).toMatchObject({ countDelta: -1, sizeDelta: -8 });
  expect(diff.get('__proto__')).toMatchObject({ countDelta: 1, sizeDelta: 64 });
  expect(idsOf(later.createAddedNodesProvider(1, 'A'))).toEqual([17, 41]);
  expect(idsOf(base.createDeletedNodesProvider(diff.get('A')!.deletedIndexes))).toEqual([11, 31]);
  // A new number is needed here, as 1 would return the comparison already kept.
  expect(later.calculateSnapshotDiff(2, later.aggregatesForDiff()).size).toBe(0);
});
