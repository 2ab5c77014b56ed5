/*
 * Checks, on small graphs written out by hand, which nodes get flagged or counted as the page's,
 * how concatenated strings get their names, and how edges read as text. A graph is a record from
 * node keys to their type, size and edges; it is built, analysed, and then asked through its nodes
 * and edges.
 */
import { expect, test } from 'vitest';
import { buildGraph, buildSnapshot, type TestNode } from '../../testing.ts';
import { analyse, nodeNamed, nodesOf } from '../testing.ts';
import type { JSHeapSnapshotNode } from './js-node.ts';

/**
 * The second piece is listed before the first on purpose of order: the pieces must be found by
 * edge name, not by position.
 */
function cons(first: string, second: string): TestNode {
  return {
    type: 'concatenated string',
    edges: [
      ['internal', 'second', second],
      ['internal', 'first', first],
    ],
  };
}

/**
 * Two nodes, the root and "(GC roots)", come before the given ones, so index 2 is the first key of
 * the record.
 */
const nameOfFirst = (nodes: Record<string, TestNode>) => nodesOf(analyse(buildSnapshot(nodes)))[2].name();

test('which nodes may be queried, belong to the page, or are detached', () => {
  const snapshot = analyse(
    buildGraph({
      root: {
        type: 'synthetic',
        edges: [
          ['element', 0, '(GC roots)'],
          ['element', 1, '(Document DOM trees)'],
          ['element', 2, '(Detached DOM trees)'],
          ['shortcut', 'global', 'Window'],
        ],
      },
      '(GC roots)': { type: 'synthetic' },
      '(Document DOM trees)': { type: 'synthetic', edges: ['attached'] },
      '(Detached DOM trees)': { type: 'synthetic', edges: ['Detached DOM tree / 1', 'other'] },
      'Detached DOM tree / 1': { type: 'native', edges: ['detached'] },
      other: { edges: ['deeper'] },
      detached: { edges: ['deeper'] },
      deeper: {},
      attached: { id: 1000 },
      Window: { id: 99, edges: ['plain', ['internal', 'map', 'inner'], ['weak', 0, 'weakly']] },
      plain: { id: 97 },
      inner: { id: 95 },
      weakly: { id: 93 },
    }),
  );
  const namesWhere = (holds: (node: JSHeapSnapshotNode) => unknown) =>
    nodesOf(snapshot)
      .filter(holds)
      .map(node => node.name());
  // The walk starts at Window, the root's only child that is not synthetic; "inner" and "weakly"
  // hang behind barred edge types.
  expect(namesWhere(node => node.serialize().canBeQueried)).toEqual(['Window', 'plain']);
  // Only direct children of a fitting tree are flagged: "deeper" is one step too far, and "other"
  // is no tree by its class name.
  expect(namesWhere(node => node.serialize().detachedDOMTreeNode)).toEqual(['detached']);
  expect(namesWhere(node => node.isUserObject())).toEqual([
    '(Document DOM trees)',
    'attached',
    'Window',
    'plain',
    'inner',
  ]);
  // The 1000 of "attached" is larger but even, so it does not count.
  expect(snapshot.maxJsNodeId()).toBe(99);
});

test('without a page everything counts, also what only a socket holds, and the classes add up to the total', () => {
  const snapshot = analyse(
    buildGraph({
      root: { type: 'synthetic', size: 0, edges: ['A', ['shortcut', 'global', 'global']] },
      global: {},
      A: { edges: ['B'] },
      B: {},
    }),
  );
  // The root has size 0, so the sum holds although it is missing from the classes.
  const classes = snapshot.aggregates(false, 'allObjects');
  expect([...classes.keys()]).toEqual(['global', 'A', 'B']);
  expect([...classes.values()].reduce((sum, { self }) => sum + self, 0)).toBe(snapshot.totalSize);
  expect(snapshot.createNodesProviderForClass('B', 'allObjects').isEmpty()).toBe(false);
});

test('a concatenated string is named by its pieces, up to some 1024 characters', () => {
  const piece: TestNode = { type: 'string' };
  expect(
    nameOfFirst({ all: cons('ab', 'rest'), rest: cons('cd', 'ef'), ab: piece, cd: piece, ef: piece }),
  ).toBe('abcdef');

  const chain: Record<string, TestNode> = {};
  // Each link is the next link plus 100 characters. Ten pieces make 1000, still below 1024, so an
  // eleventh is taken whole: 1100.
  for (let link = 0; link < 40; link++) chain[`s${link}`] = cons(`s${link + 1}`, 's40');
  expect(nameOfFirst({ ...chain, s40: { type: 'string', name: 'x'.repeat(100) } })).toHaveLength(1100);
});

test('a string that contains itself has a name all the same', () => {
  // No piece ever adds text here, so only the limit on steps ends the reading.
  expect(nameOfFirst({ loop: cons('loop', 'loop') })).toBe('');
});

test('edges as steps of a path', () => {
  const edges: TestNode['edges'] = [
    ['context', 'total', 'Window'],
    ['element', 0, 'Window'],
    ['weak', 3, 'Window'],
    ['property', 'length', 'Window'],
    ['shortcut', 'x y', 'Window'],
    ['shortcut', '7', 'Window'],
    ['internal', 'map', 'Window'],
  ];
  const snapshot = analyse(buildSnapshot({ Window: { edges } }));
  const texts = Array.from(snapshot.edgesOf(nodeNamed(snapshot, 'Window')), String);
  expect(texts.join(' ')).toBe('->total [0] [[3]] .length ["x y"] [7] {map}');
});
