/*
 * Checks the lists that a snapshot hands out in windows: nodes under a dominator, edges of a node,
 * and its retainers. A provider is first given an order by sortAndRewind() and then asked for
 * ranges, whose records are compared with a full sort or a written-out list. The edge lists also
 * show which edges the snapshot's filters let through, with and without hidden data. The last test
 * uses the provider as a cursor instead, whose position is kept between walks.
 */
import { expect, test } from 'vitest';
import { Random } from '../../../phone/recording/random.ts';
import { createComparator, type SortFields } from '../channel/records.ts';
import { buildSnapshot, type TestNode } from '../testing.ts';
import type { HeapSnapshotEdgesProvider } from './providers.ts';
import { analyse, nodeNamed } from './testing.ts';

/**
 * Shows at most the first 100 edges, as "edge name:target name"; for a retainer the node is the
 * one that holds the edge.
 */
function namesOf(provider: HeapSnapshotEdgesProvider, fields: SortFields): string {
  provider.sortAndRewind(createComparator(fields));
  const { items } = provider.serializeItemsRange(0, 100);
  return items.map(edge => `${edge.name}:${edge.node.name}`).join(' ');
}

test('windows in any order, and positions, are those of a full sort', () => {
  // A fixed seed, so that a failing round can be repeated.
  const random = new Random(1);
  const objects = Array.from({ length: 250 }, (_, number) => ({
    name: 'A',
    id: 101 + 2 * number,
    size: random.between(1, 20),
  }));
  const nodes: Record<string, TestNode> = Object.fromEntries(
    objects.map(object => [`@${object.id}`, object]),
  );
  const snapshot = analyse(buildSnapshot({ Window: { edges: Object.keys(nodes) }, ...nodes }));
  const provider = snapshot.createNodesProviderForDominator(nodeNamed(snapshot, 'Window').nodeIndex);
  // No order has been set yet, and a range cannot be asked for before that.
  expect(() => provider.serializeItemsRange(0, 1)).toThrow();

  for (let round = 0; round < 40; round++) {
    const sign = round % 2 ? 1 : -1;
    // toSorted is stable, so objects of equal size stay in order of id in both directions. The
    // provider must agree: its second key, the distance, is the same for all children of Window
    // and cannot part them.
    const sorted = objects.toSorted((a, b) => sign * (a.size - b.size)).map(object => object.id);
    provider.sortAndRewind(createComparator(['selfSize', sign > 0, 'distance', false]));
    // All ten windows follow one call of sortAndRewind(), so each must be right whatever ranges
    // came before it.
    for (let window = 0; window < 10; window++) {
      // Some windows are empty or run over the end: 230 to 280 gives 20 items and the end position
      // 250, while 300 gives none and ends at 300.
      const begin = random.of([0, 0, 50, 100, 150, 200, 230, 250, 300]);
      const end = begin + random.of([0, 20, 50, 100]);
      const ids = sorted.slice(begin, end);
      const { items, ...positions } = provider.serializeItemsRange(begin, end);
      expect(items.map(node => node.id)).toEqual(ids);
      expect(positions).toEqual({ totalLength: 250, startPosition: begin, endPosition: begin + ids.length });
    }
    // No object has the id 1, hence -1.
    expect([sorted[round], 1].map(id => provider.nodePosition(id))).toEqual([round, -1]);
  }
  expect(() => provider.serializeItemsRange(2, 1)).toThrow('Start position > end position: 2 > 1');
});

test('edges by name: texts, then numbers, and "__proto__" last in both directions', () => {
  const snapshot = analyse(
    buildSnapshot({
      Window: {
        edges: [
          ['property', '__proto__', 's'],
          ['element', 10, 's'],
          ['property', 'b', 's'],
          ['internal', '__proto__', 'L'],
          ['shortcut', '9px', 's'],
          ['property', 'Z', 's'],
        ],
      },
      s: { size: 1 },
      L: { size: 99 },
    }),
  );
  const provider = snapshot.createEdgesProvider(nodeNamed(snapshot, 'Window').nodeIndex, false);
  // The shortcut "9px" has become the number 9 and comes before 10. The two "__proto__" edges tie
  // by name, so the size decides: L with 99 before s with 1.
  expect(namesOf(provider, ['!edgeName', true, 'selfSize', false])).toBe(
    'Z:s b:s 9:s 10:s __proto__:L __proto__:s',
  );
  expect(namesOf(provider, ['!edgeName', false, 'selfSize', true])).toBe(
    '10:s 9:s b:s Z:s __proto__:s __proto__:L',
  );
  // With the size first, "__proto__" is last only among the edges of equal size.
  expect(namesOf(provider, ['selfSize', false, '!edgeName', true])).toBe(
    '__proto__:L Z:s b:s 9:s 10:s __proto__:s',
  );
  expect(namesOf(provider, ['id', false, '_name', false])).toBe('__proto__:L __proto__:s 10:s b:s 9:s Z:s');
});

test('hidden data is listed on request, or where nothing else holds an object; invisible edges never, nor the root or a weak edge as a retainer', () => {
  const snapshot = analyse(
    buildSnapshot({
      Window: {
        edges: [
          ['shortcut', 'foo', 'value'],
          ['property', 'foo', 'cell'],
          ['property', 'foo', 'value'],
          ['property', 'bar', 'cell'],
          ['hidden', 1, 'value'],
        ],
      },
      cell: { type: 'hidden', edges: [['internal', 'holds', 'Window']] },
      value: { edges: [['weak', 2, 'Window']] },
    }),
  );
  const [window, value] = ['Window', 'value'].map(name => nodeNamed(snapshot, name).nodeIndex);
  // The nodes are given no sizes, so this key cannot part them and the edges stay in the order in
  // which the provider lists them.
  const inOrder: SortFields = ['selfSize', true, 'selfSize', true];
  // The "foo" edge to the cell is invisible, as a shortcut has the same name. "bar" has no such
  // shortcut and is left out only because its target is hidden.
  expect(namesOf(snapshot.createEdgesProvider(window, false), inOrder)).toBe('foo:value foo:value');
  expect(namesOf(snapshot.createEdgesProvider(window, true), inOrder)).toBe(
    'foo:value foo:value bar:cell 1:value',
  );
  // Window is also held by the root and, weakly, by "value"; both are barred even when hidden data
  // is shown.
  expect(namesOf(snapshot.createRetainingEdgesProvider(window, true), inOrder)).toBe('holds:cell');
  // Retainers are listed the other way round from the edges of Window.
  expect(namesOf(snapshot.createRetainingEdgesProvider(value, true), inOrder)).toBe(
    '1:Window foo:Window foo:Window',
  );

  // The cell is hidden, but without it the list would be empty.
  expect(namesOf(snapshot.createRetainingEdgesProvider(window, false), inOrder)).toBe('holds:cell');
  // Here two ordinary retainers remain, so the hidden edge 1 stays out.
  expect(namesOf(snapshot.createRetainingEdgesProvider(value, false), inOrder)).toBe('foo:Window foo:Window');

  // Only the root holds this node, so showing hidden data does not help either.
  const gcRoots = nodeNamed(snapshot, '(GC roots)').nodeIndex;
  const none = snapshot.createRetainingEdgesProvider(gcRoots, false);
  expect([none.isEmpty(), none.serializeItemsRange(0, 9).totalLength]).toEqual([true, 0]);
  // Its one edge is weak, which bars it as a retainer but not as content.
  expect(snapshot.createEdgesProvider(value, false).isEmpty()).toBe(false);
  expect(() => snapshot.createNodesProviderForDominator(7)).toThrow('Invalid nodeIndex: 7');
});

test('a variable that a closure has taken from a loop shows in its context and has that as its retainer', () => {
  const snapshot = analyse(
    buildSnapshot({
      Window: { edges: ['listener'] },
      listener: { type: 'closure', edges: [['internal', 'context', 'scope']] },
      scope: {
        name: 'system / Context',
        edges: [
          ['context', 'ofFunction', 'item'],
          ['hidden', 0, 'item'],
          ['hidden', 1, 'info'],
          ['hidden', 2, 'code'],
        ],
      },
      item: {},
      info: { type: 'hidden' },
      code: { type: 'code' },
    }),
  );
  const [scope, item] = ['system / Context', 'item'].map(name => nodeNamed(snapshot, name).nodeIndex);
  const inOrder: SortFields = ['selfSize', true, 'selfSize', true];
  // Hidden edge 0 is shown because its owner is a context and its target belongs to the program;
  // "info" and "code" are the engine's.
  expect(namesOf(snapshot.createEdgesProvider(scope, false), inOrder)).toBe('ofFunction:item 0:item');
  expect(namesOf(snapshot.createRetainingEdgesProvider(item, false), inOrder)).toBe(
    '0:system / Context ofFunction:system / Context',
  );
});

test('a caller in the worker walks a list under its own filter, in the order that it has asked for', () => {
  const edges: TestNode['edges'] = ['b', ['hidden', 1, 'a'], 'c', ['weak', 2, 'a'], 'a'];
  const snapshot = analyse(buildSnapshot({ Window: { edges }, a: {}, b: {}, c: {} }));
  const { nodeIndex } = nodeNamed(snapshot, 'Window');
  // The given filter stands in for the usual one, so hidden edge 1 is kept and four of five
  // remain.
  const provider = snapshot.createEdgesProviderForTest(nodeIndex, edge => !edge.isWeak());
  const walk = () => {
    const names = [];
    for (; provider.hasNext(); provider.next()) names.push(provider.item().name());
    return names.join(' ');
  };
  // The second walk is empty because the first has left the cursor at the end.
  expect([provider.length, walk(), walk()]).toEqual([4, 'b 1 c a', '']);

  provider.sortAndRewind(createComparator(['!edgeName', true, 'id', true]));
  provider.serializeItemsRange(0, 1);
  // The window before asked for one item only; a walk over the whole list needs all of it in
  // order.
  provider.sortAll();
  expect(walk()).toBe('a b c 1');
});
