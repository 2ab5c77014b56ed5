/*
 * Runs whole loads through `analyse` to check that a snapshot reads the same however its text is
 * cut, and that an incomplete or inconsistent document throws. Most tests share one small
 * document: four nodes of five values each and three edges of three, which the positions in the
 * damage table refer to.
 */
import { expect, test } from 'vitest';
import { buildSnapshot } from '../../testing.ts';
import { analyse, nodesOf, type SnapshotDocument, tamper } from '../testing.ts';
import { NumberScanner } from './number-scanner.ts';

/**
 * The id exceeds 2^31, so the scanner holds it as -294967295 until the unsigned list turns it back
 * into 4000000001.
 */
const text = buildSnapshot({ Window: { size: 12345, edges: ['a]{"b'] }, 'a]{"b': { id: 4_000_000_001 } }, 7);
const contentOf = (chunks: string | string[]) => nodesOf(analyse(chunks)).map(node => node.serialize());

test('a document may be cut anywhere', () => {
  const whole = contentOf(text);
  expect(whole.slice(2)).toMatchObject([
    { name: 'Window', selfSize: 12345, retainedSize: 12355 },
    { name: 'a]{"b', id: 4_000_000_001 },
  ]);
  for (let cut = 0; cut <= text.length; cut++) {
    expect(contentOf([text.slice(0, cut), text.slice(cut)])).toEqual(whole);
  }
  // With one character a piece, a key is found only because `_skipTo` keeps the tail of what it
  // has searched.
  expect(contentOf([...text])).toEqual(whole);
});

test('other members are skipped, and braces in the header’s texts do not end it', () => {
  const padded = text
    .replace('Snapshot 7', '}\\"}')
    .replace('"strings"', '"trace_function_infos":[1,2],"trace_tree":[1,[2,[]]],"strings"');
  expect(contentOf(padded)).toEqual(contentOf(text));
  expect(analyse(padded).updateStaticData()).toEqual({
    nodeCount: 4,
    rootNodeIndex: 0,
    totalSize: 12355,
    uid: 7,
  });
});

test('the page hears of every step', () => {
  const statuses: unknown[] = [];
  // The first piece ends before the third node's size: two nodes of five values and three more
  // make 13 of 20, hence 65%.
  const cut = text.indexOf('12345');
  analyse([text.slice(0, cut), text.slice(cut)], statuses);
  expect(statuses).toEqual([
    'Loading snapshot info…',
    'Loading nodes… 65%',
    'Loading nodes… 100%',
    'Loading edges… 100%',
    'Parsing strings…',
    'Processing snapshot…',
    'Building edge indexes…',
    'Marking invisible edges…',
    'Building retainers…',
    'Calculating node flags…',
    'Calculating distances…',
    'Building postorder index…',
    'Building dominator tree…',
    'Calculating retained sizes…',
    'Buiding dominated nodes…',
    'Finished processing.',
  ]);
});

// 2^32 wraps to 0, the minus and the point merely separate digits, and values beyond the fourth
// are dropped. The scan stops after the "]", so the 9 is not read.
test.each([
  ['[4294967296,-7,1.5]', [0, 7, 1, 5]],
  ['[]', [0, 0, 0, 0]],
  ['[1,2,3,4,5,6]', [1, 2, 3, 4]],
])('the numbers of %s', (list, values) => {
  const scanner = new NumberScanner(4);
  expect(scanner.scan(`${list},9`)).toBe(list.length);
  expect([...scanner.values]).toEqual(values);
});

test('a document that ends early is refused, wherever that is', () => {
  expect(() => analyse('')).toThrow('Snapshot token not found');
  expect(() => analyse('hello')).toThrow('Snapshot token not found');
  expect(() => analyse(text.slice(0, text.indexOf('"edges"') + 12))).toThrow('Incomplete JSON');
  // `close` needs the text only up to the last "]", so the loop leaves out the cut that drops just
  // the final character.
  for (let end = 0; end < text.length - 1; end++) expect(() => analyse(text.slice(0, end))).toThrow();
});

// Nodes start at multiples of 5, so a target of 7 falls inside a record, and 20 is the first
// position past the four nodes.
test.each<[string, (document: SnapshotDocument) => unknown]>([
  ['The field "self_size" is missing', ({ snapshot }) => snapshot.meta.node_fields.splice(3, 1, 'weight')],
  ['The field "type" is missing', ({ snapshot }) => Object.assign(snapshot, { meta: null })],
  ['The snapshot has no nodes', ({ snapshot }) => Object.assign(snapshot, { node_count: 0 })],
  [
    'The snapshot has no edges',
    ({ snapshot, nodes, edges }) => {
      snapshot.edge_count = 0;
      edges.length = 0;
      // The fifth value of a node is its edge count, which must agree with the header's total.
      for (let node = 0; node < nodes.length; node += 5) nodes[node + 4] = 0;
    },
  ],
  ['either first or last', ({ snapshot }) => Object.assign(snapshot, { root_index: 5 })],
  ['The nodes have 4 edges, but the snapshot has 3', ({ nodes }) => nodes.splice(9, 1, 1)],
  ['The list "edges" has 0 of 9 values', ({ edges }) => edges.splice(0)],
  ['The list "nodes" has 19 of 20 values', ({ nodes }) => nodes.splice(-1)],
  ['Invalid node type 99', ({ nodes }) => nodes.splice(5, 1, 99)],
  ['Invalid node name 99', ({ nodes }) => nodes.splice(6, 1, 99)],
  ['Invalid edge type 7', ({ edges }) => edges.splice(6, 1, 7)],
  ['Invalid edge name 99', ({ edges }) => edges.splice(7, 1, 99)],
  ['Invalid toNodeIndex 7', ({ edges }) => edges.splice(8, 1, 7)],
  ['Invalid toNodeIndex 20', ({ edges }) => edges.splice(8, 1, 20)],
])('a damaged snapshot is refused: %s', (message, damage) => {
  expect(() => analyse(tamper(text, damage))).toThrow(message);
});

test('an edge that carries a number may carry any', () => {
  // As a string's index 1e9 would be refused, like the 99 above; for these types it is the edge's
  // own number.
  const edges = (['element', 'hidden', 'weak'] as const).map(
    type => [type, 1e9, 'Window'] as [typeof type, number, string],
  );
  expect(analyse(buildSnapshot({ Window: { edges } })).totalSize).toBe(10);
});
