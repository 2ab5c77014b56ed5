/*
 * Checks dominators, retained sizes, distances and the report on unreachable nodes, each on graphs
 * built for the purpose. Random graphs are compared with a slow second calculation that follows
 * the definition directly; the other tests state their expected numbers outright. Graphs are given
 * either as numbered edges through analyseEdges or by node name through buildGraph. Whatever is
 * logged to the console during a test is collected in report, which starts empty for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type EdgeType, HeapBuilder } from '../../../../phone/page/heap/heap-builder.ts';
import { Random } from '../../../../phone/recording/random.ts';
import { buildGraph, buildSnapshot, type TestNode } from '../../testing.ts';
import { analyse, nodeNamed, nodesOf, tamper } from '../testing.ts';

let report: string[];

beforeEach(() => {
  report = [];
  vi.spyOn(console, 'log').mockImplementation(line => report.push(line));
});
afterEach(() => vi.restoreAllMocks());

type Edge = [from: number, type: EdgeType, to: number];

/** Node 0 is the root; node n has the size n + 1. With a page, node 1 holds its document. */
function analyseEdges(nodeCount: number, edges: Edge[], hasPage = false) {
  const builder = new HeapBuilder();
  for (let node = 0; node < nodeCount; node++) {
    // The document's node also has the size n + 1, on which the expected sizes below rely.
    if (hasPage && node === 1) builder.add('synthetic', '(Document DOM trees)', 2);
    else builder.add('object', 'Thing', node + 1);
  }
  for (const [from, type, to] of edges)
    builder.link(from, type, type === 'weak' || type === 'element' ? 0 : 'link', to);
  return analyse(builder.text());
}

function reachedFrom(starts: number[], edges: Edge[]): Set<number> {
  // A set's loop also visits members added while it runs, so this goes on until no edge leads to a
  // new node.
  const reached = new Set(starts);
  for (const node of reached) for (const [from, , to] of edges) if (from === node) reached.add(to);
  return reached;
}

/** By the definition: a node dominates what is no longer reached without it. */
function naiveAnalysis(nodeCount: number, edges: Edge[], hasPage: boolean) {
  // The targets of the root's shortcuts stand for the page's globals. What they and the document's
  // node reach without weak edges belongs to the page.
  const globals = edges.filter(([from, type]) => !from && type === 'shortcut').map(([, , to]) => to);
  // Without a page every node counts as owned, which leaves the ownership condition below without
  // effect.
  const owned = hasPage
    ? reachedFrom(
        [...globals, 1],
        edges.filter(([, type]) => type !== 'weak'),
      )
    : new Set(Array(nodeCount).keys());
  // From the root, every edge that is not weak holds. From elsewhere a shortcut does not, nor does
  // an edge from a node that is not owned to one that is.
  const holding = edges.filter(
    ([from, type, to]) =>
      type !== 'weak' && (!from || (type !== 'shortcut' && (owned.has(from) || !owned.has(to)))),
  );
  const nodes = [...Array(nodeCount).keys()];
  const reached = reachedFrom([0], holding);
  const dominated = nodes.map(node => {
    // The root's group includes the nodes that nothing holds, so their sizes count towards it.
    if (!node) return nodes;
    // Taking away all edges into a node cuts it off, and with it whatever has no other way from
    // the root.
    const without = reachedFrom(
      [0],
      holding.filter(([, , to]) => to !== node),
    );
    return nodes.filter(other => other === node || (reached.has(other) && !without.has(other)));
  });
  // The groups of a node's dominators lie inside one another, so the smallest group belongs to the
  // nearest dominator. The root finds no other node and falls back to 0, itself.
  const dominatorOf = (node: number) =>
    nodes
      .filter(other => other !== node && dominated[other].includes(node))
      .sort((a, b) => dominated[a].length - dominated[b].length)[0] ?? 0;
  return {
    dominators: nodes.map(dominatorOf),
    sizes: dominated.map(group => group.reduce((sum, node) => sum + node + 1, 0)),
  };
}

test('dominators and retained sizes agree with their definition on random graphs', () => {
  // Property is listed three times so that half of the draws, on average, are ordinary holding
  // edges.
  const types: EdgeType[] = ['property', 'property', 'property', 'internal', 'weak', 'shortcut'];
  for (let seed = 1; seed <= 400; seed++) {
    const random = new Random(seed);
    const hasPage = seed % 2 === 0;
    // With a page there must be at least two nodes, since node 1 is the document's.
    const nodeCount = random.between(hasPage ? 2 : 1, 60);
    const anyNode = () => random.between(0, nodeCount - 1);
    const edges: Edge[] = [
      [0, 'shortcut', anyNode()],
      [0, 'property', anyNode()],
    ];
    if (hasPage) edges.push([0, 'element', 1]);
    // Between 1 and 3 edges per node, depending on the seed. A fraction is rounded up: 7 nodes
    // with seed 1 give 10.5, so 11 edges are added.
    for (let left = nodeCount * (1 + (seed % 5) / 2); left > 0; left--) {
      edges.push([anyNode(), random.of(types), anyNode()]);
    }
    const snapshot = analyseEdges(nodeCount, edges, hasPage);
    const found = { dominators: [...snapshot.dominatorsTree], sizes: [...snapshot.retainedSizes] };
    // The seed in the message is enough to build the failing graph again.
    expect(found, `seed ${seed}`).toEqual(naiveAnalysis(nodeCount, edges, hasPage));
  }
});

// Node 3 can be reached through 1 and 6 or through 2, and node 6 through 1 or through 2 and 3, so
// both fall to the root. Node 5 is reached from 2 directly and falls to it too. Only 4 has a
// single way in, through 3.
test('a way round that is found late moves the dominators further down, too', () => {
  const edges = ['01', '02', '16', '23', '25', '34', '36', '45', '63'].map(
    ([from, to]): Edge => [Number(from), 'property', Number(to)],
  );
  expect([...analyseEdges(7, edges).dominatorsTree]).toEqual([0, 0, 0, 0, 3, 0, 0]);
});

// Every node also points back to node 1. These edges offer no way past any link of the chain, so
// the last node is still dominated by the one before it.
test('a chain far deeper than the call stack', () => {
  const length = 100_000;
  const edges: Edge[] = [];
  for (let node = 0; node < length; node++)
    edges.push([node, 'property', node + 1], [node + 1, 'property', 1]);
  expect(analyseEdges(length + 1, edges).dominatorsTree.at(-1)).toBe(length - 1);
});

test('retained sizes go beyond 32 bits', () => {
  // Each size alone fits into 32 unsigned bits, whose limit is just below 4.3e9; their sum does
  // not.
  const snapshot = analyse(buildSnapshot({ Window: { size: 3e9, edges: ['Big'] }, Big: { size: 3e9 } }));
  expect(snapshot.totalSize).toBe(6e9);
  expect(snapshot.aggregates(false, 'allObjects').get('Window')!.maxRet).toBe(6e9);
});

test('distances are from the user’s roots where those reach, and never along a weak edge', () => {
  const snapshot = analyse(
    buildGraph({
      root: { edges: ['(GC roots)', 'Window'] },
      '(GC roots)': { type: 'synthetic', edges: ['group'] },
      group: { edges: ['far', 'kept'] },
      Window: { edges: [['internal', 'native_context', 'context']] },
      context: { edges: ['near', ['weak', 0, 'weakly']] },
      near: { edges: [['hidden', 0, 'far']] },
      far: {},
      kept: { edges: ['below'] },
      below: {},
      weakly: {},
    }),
  );
  // The way from context through near gives far the distance 2, and it keeps that although group,
  // measured in the second round, would make it 0. Nothing but group leads to kept, so it does get
  // 0.
  expect(Object.fromEntries(nodesOf(snapshot).map(node => [node.name(), node.distance()]))).toEqual({
    root: -5,
    '(GC roots)': 0,
    group: 0,
    Window: 0,
    context: 0,
    near: 1,
    far: 2,
    kept: 0,
    below: 1,
    weakly: -5,
  });
  // Its own 10 and near's 10. The node far is also held through group, and weakly hangs on a weak
  // edge, so neither is included.
  expect(nodeNamed(snapshot, 'context').retainedSize()).toBe(20);
  expect(nodeNamed(snapshot, 'weakly').dominatorIndex()).toBe(snapshot.rootNodeIndex);
  // A node that only a weak edge reaches is not reported as corruption.
  expect(report).toEqual([]);
  // This graph has neither a native_context edge nor a (GC roots) node, and both nodes stay
  // without a distance.
  expect([...analyse(buildGraph({ root: { edges: ['Window'] }, Window: {} })).nodeDistances]).toEqual([
    -5, -5,
  ]);
});

test('objects are found by their id when the root is the last node', () => {
  const text = buildGraph({
    Leaf: { id: 7 },
    Window: { id: 5, edges: ['Leaf'] },
    root: { id: 1, edges: ['Window'] },
  });
  // A node takes five values in the node list, so the third one starts at index 10.
  const snapshot = analyse(tamper(text, document => Object.assign(document.snapshot, { root_index: 10 })));
  expect(snapshot.nodeClassName(7)).toBe('Leaf');
  expect(snapshot.nodeClassName(9)).toBeNull();
  // The list begins with the object itself and stops before the root. It is therefore empty for
  // the root, while an unknown id gives null.
  expect([7, 1, 9].map(id => snapshot.dominatorIdsForNode(id))).toEqual([[7, 5], [], null]);
  expect([snapshot.maxJsNodeId(), snapshot.totalSize]).toEqual([7, 30]);
});

// Window reaches key and table, so the page owns them; socket hangs on the root alone and is not
// owned. Both entries appear twice, as an edge from the key and as an edge from the table, and
// only one of the two may hold the value.
test('the value of a weak map’s entry goes with its key, or with the map when the page does not own the key', () => {
  const entry = (number: number, key: string, value: string): [EdgeType, string, string] => [
    'internal',
    `${number} / part of key (${key}) -> value (${value} @99) pair in WeakMap (table @21)`,
    value,
  ];
  const snapshot = analyse(
    buildGraph({
      root: {
        type: 'synthetic',
        edges: [
          ['shortcut', 'global', 'Window'],
          ['element', 1, 'socket'],
          ['element', 2, '(Document DOM trees)'],
        ],
      },
      '(Document DOM trees)': { type: 'synthetic' },
      Window: { edges: ['key', 'table'] },
      key: { id: 11, edges: [entry(1, 'Key @11', 'note')] },
      socket: { id: 13, edges: [entry(1, 'Socket @13', 'state')] },
      table: {
        type: 'array',
        id: 21,
        edges: [['weak', 1, 'key'], entry(2, 'Key @11', 'note'), entry(4, 'Socket @13', 'state')],
      },
      note: {},
      state: { edges: ['data'] },
      data: {},
    }),
  );
  // With 10 for each node, key retains note (20) and table retains state and data (30). The edge
  // from socket does not hold state, so socket keeps only its own 10.
  const sizes = ['key', 'socket', 'table', 'state'].map(name => nodeNamed(snapshot, name).retainedSize());
  expect(sizes).toEqual([20, 10, 30, 20]);
});

test('unreached nodes are reported with their retainers, up to a cycle and to 100 lines', () => {
  analyse(buildGraph({ root: {}, A: { edges: ['B'] }, B: { edges: ['A'] } }));
  // Each indented line names an edge and the node it comes from. From A the report goes to B and
  // back to A, where it stops, and then B gets its turn.
  expect(report.slice(0, 5)).toEqual([
    'Error: Corrupted snapshot. 2 nodes are unreachable from the root:',
    '{"id":3,"name":"A","distance":-5,"nodeIndex":5,"selfSize":10,"type":"object"}',
    '  edgeName: A nodeClassName: B',
    '  edgeName: B nodeClassName: A',
    expect.stringContaining('"name":"B"'),
  ]);

  // The first snapshot has already filled the list, which would spoil the count below.
  report = [];
  const nodes = Array.from({ length: 500 }, (_, number): [string, TestNode] => [
    `n${number}`,
    { edges: number === 1 ? ['n2'] : [] },
  ]);
  // Unreached nodes still count towards the total: 500 times 10.
  expect(analyse(buildGraph(Object.fromEntries(nodes))).totalSize).toBe(5000);
  expect(report).toHaveLength(100);
});
