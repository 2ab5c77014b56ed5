/*
 * Drives the model from the backend's side: `report` and `paint` send it events, `switches` reads
 * back the commands it sent, and `walk` writes the tree as a string of ids in walking order. The
 * model, its backend and its page are made anew for each test, so no layer or early paint carries
 * over. The last test leaves the model aside and checks how a snapshot reads replies.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startDOMModel, TestPage } from '../../../dom/testing.ts';
import { mutationsOf, type TestBackend } from '../../../network/testing.ts';
import { layer } from '../testing.ts';
import type { Layer } from './layer.ts';
import { LayerSnapshot } from './layer-snapshot.ts';
import { LayerTreeModel } from './layer-tree-model.ts';

let backend: TestBackend;
let page: TestPage;
let model: LayerTreeModel;

beforeEach(() => {
  // The backend has to be there before the model, whose constructor registers a dispatcher and
  // listens to the DOM agent straight away.
  backend = startDOMModel();
  page = new TestPage(backend, '<p>');
  model = new LayerTreeModel();
  // Unsound reports are sent on purpose below. The mock keeps their assertions quiet and records
  // them for checking.
  vi.spyOn(console, 'assert').mockImplementation(() => {});
  return () => vi.restoreAllMocks();
});

/**
 * Called without an argument, it stands for a page that is not composited and so has no list.
 */
const report = (layers?: unknown) => backend.report('LayerTree.layerTreeDidChange', { layers });
const paint = (layerId: string, x: number) =>
  backend.report('LayerTree.layerPainted', { layerId, clip: { x, y: 0, width: 1, height: 1 } });
/**
 * The prefix `LayerTree.` has 10 characters, so `LayerTree.enable` becomes `enable`.
 */
const switches = () =>
  backend.commands
    .filter(({ method }) => method.startsWith('LayerTree.'))
    .map(({ method }) => method.slice(10));

/**
 * An undefined root falls back to the model's own, so a lookup that fails would walk the whole
 * tree. `push` returns a number, not true, so the walk is not cut short.
 */
function walk(root?: Layer): string {
  const ids: string[] = [];
  model.forEachLayer(layer => ids.push(layer.id()), root);
  return ids.join('');
}

test('asks for layers once, when the document is there, and again for each new document', () => {
  model.enable();
  model.disable();
  model.enable();
  model.enable();
  // `disable` is sent even while the model still waits. The document has by now been asked for
  // twice, but the first answer turns the state to on and the second then sends nothing.
  expect(switches()).toEqual(['disable']);
  page.load();
  expect(switches()).toEqual(['disable', 'enable']);

  backend.report('DOM.documentUpdated');
  page.load();
  expect(switches().slice(2)).toEqual(['disable', 'enable']);

  model.disable();
  backend.report('DOM.documentUpdated');
  page.load();
  expect(switches().slice(4)).toEqual(['disable']);
});

test('after a refused document it waits for the next', () => {
  model.enable();
  backend.answer('DOM.getDocument', 'none');
  expect(switches()).toEqual([]);
  page.load();
  expect(switches()).toEqual(['enable']);
});

test('layers keep their objects from report to report, and outlast a report without a list', () => {
  report([layer('r'), layer('a', 'r'), layer('b', 'a', { nodeId: 5 }), layer('c', 'r', { nodeId: 6 })]);
  const [b, c] = [model.layerById('b'), model.layerById('c')];
  expect([walk(), model.contentRoot()]).toEqual(['rabc', b]);
  expect(model.forEachLayer(layer => layer.id() === 'a')).toBe(true);

  // b moves from a to r and loses its node, so it falls back on r's node 4. Its object is the same
  // one, while a and c leave the map.
  report([layer('r', undefined, { nodeId: 4 }), layer('b', 'r')]);
  expect(model.layerById('b')).toBe(b);
  expect([walk(), b!.nodeIdForSelfOrAncestor(), model.layerById('c')]).toEqual(['rb', 4, undefined]);

  report();
  expect([walk(), model.contentRoot(), model.layerById('b')]).toEqual(['', undefined, b]);
  // c was dropped two reports ago, so its id now gets a new object.
  report([layer('c')]);
  expect(model.layerById('c')).not.toBe(c);
});

// s names itself and o a layer that is never listed, so neither finds a parent. The second a would
// close a circle through b and is skipped as a duplicate. The content root is a, although s and o
// have nodes and come earlier, because they do not hang below the root.
test('a layer without a sound parent stays in the map, unshown', () => {
  const withNode = { nodeId: 1 };
  const layers = [
    layer('r'),
    layer('s', 's', withNode),
    layer('o', 'later', withNode),
    layer('a', 'r', withNode),
    layer('b', 'a'),
    layer('a', 'b'),
  ];
  report(layers);
  // The second time the layers' objects exist already, and their former links must not count.
  report(layers);
  expect([walk(), model.contentRoot()?.id(), walk(model.layerById('s'))]).toEqual(['rab', 'a', 's']);
  expect(console.assert).toHaveBeenCalledWith(false, 'missing parent s for layer s');
});

// The early paint gives a its rectangle but leaves the count at 4; two later paints make it 6, and
// the next report sets it to 5. The early paint of b is forgotten, since the first report did not
// list b.
test("paints count on from the backend's number; an early one waits for one report", () => {
  paint('a', 7);
  paint('b', 8);
  report([layer('a', undefined, { paintCount: 4 })]);
  const a = model.layerById('a')!;
  expect([a.paintCount(), a.lastPaintRect()?.x]).toEqual([4, 7]);
  paint('a', 9);
  paint('a', 10);
  expect(a.paintCount()).toBe(6);
  report([layer('a', undefined, { paintCount: 5 }), layer('b', 'a')]);
  expect([a.paintCount(), a.lastPaintRect()?.x, model.layerById('b')!.lastPaintRect()]).toEqual([
    5,
    10,
    undefined,
  ]);
});

test('whatever a report holds, a layer has numbers', () => {
  for (const layers of mutationsOf([layer('a', undefined, { transform: Array(16).fill(1), anchorX: 1 })])) {
    report(layers);
    model.forEachLayer(layer => {
      const numbers = [layer.width(), layer.offsetX(), ...layer.anchorPoint(), ...(layer.transform() ?? [])];
      expect(numbers.every(Number.isFinite)).toBe(true);
    });
  }
});

// The https address is dropped silently, while the bare string counts as a refusal and is logged.
test('a replay leaves out steps of 0, and gives nothing but a picture that it holds itself', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const answers: unknown[] = [];
  for (const reply of [
    { dataURL: 'data:image/png;base64,' },
    { dataURL: 'https://spy.test/a.png' },
    'gone',
  ]) {
    new LayerSnapshot('s').requestImage(0, 7, url => answers.push(url));
    expect(backend.sent('LayerTree.replaySnapshot')[0].params).toEqual({ snapshotId: 's', toStep: 7 });
    backend.answer('LayerTree.replaySnapshot', reply);
  }
  expect(answers).toEqual(['data:image/png;base64,', undefined, undefined]);
  expect(logged.mock.calls).toEqual([['LayerTreeAgent.replaySnapshot(): gone']]);
});
