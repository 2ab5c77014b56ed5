/*
 * Runs the whole layers panel against a scripted backend and checks tree, picture, details and
 * snapshots together. Before each test the same three layers are reported. The tests then send
 * pointer events, report changed layers or answer pending requests, and read the result from the
 * DOM or from the messages sent. Rows and slabs are picked by index, which at the start means
 * root, a, b.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { dragBy } from '../../ui/input/testing.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { paintedRuns } from '../../ui/view/testing.ts';
import { layer, showLayers } from './testing.ts';

const showPaintRects = settings.createSetting('showPaintRects', false);
// Has to be in place before a panel is made, because the view subscribes in its constructor and
// skips a missing setting.
settings.showPaintRects = showPaintRects;

let shown: ReturnType<typeof showLayers>;
/** The content root, with "a" and "b" side by side on it. Only "b" has no node. */
let root: object;
let a: object;
let b: object;

beforeEach(() => {
  shown = showLayers('<div id="a"></div>');
  root = layer('root', undefined, { nodeId: shown.page.id('body'), width: 400, height: 200 });
  a = layer('a', 'root', { nodeId: shown.page.id('#a'), offsetX: 10, offsetY: 20 });
  b = layer('b', 'root', { offsetX: 200, width: 50, invisible: true });
  shown.report(root, a, b);
  // Vitest runs the returned function after each test. The timers are put back here so that a test
  // failing halfway does not leave fake ones to the next.
  return () => {
    shown.panel.detach();
    vi.useRealTimers();
  };
});

const all = (selector: string) => [...shown.panel.element.querySelectorAll<HTMLElement>(selector)];
const texts = (selector: string) => all(selector).map(element => element.textContent);
const slabs = () => all('.layer-container');
const details = () => texts('.layer-details-table td + td');
const sent = (method: string) => shown.backend.sent(method).map(({ params }) => params);

/**
 * The views look up what lies at the event's coordinates, so the centre of the element has to be
 * given and not just the target.
 */
function pointAt(element: Element, type: string): void {
  const { x, y, width, height } = element.getBoundingClientRect();
  element.dispatchEvent(
    new PointerEvent(type, { bubbles: true, clientX: x + width / 2, clientY: y + height / 2 }),
  );
}

test('rows are named by the nearest node, and follow its changes', () => {
  expect(texts('li')).toEqual(['html > body (400 × 200)', 'div#a (100 × 100)', 'html > body (50 × 100)']);
  // Changing the id makes LayerLabels drop its selectors. Node 999 is unknown, so b falls back to
  // its layer id.
  shown.page.setAttribute('#a', 'id', 'other');
  shown.report(root, a, layer('b', 'root', { nodeId: 999 }));
  expect(texts('li').slice(1)).toEqual(['div#other (100 × 100)', '#b (100 × 100)']);
});

test('the content root is centred, and the layers lie in it with their transforms', () => {
  const view = all('.layers-3d-view')[0];
  view.style.cssText = 'width: 500px; height: 300px';
  // toFixed(5) turns the 0.000001 into the 0 of the expected matrix.
  const transform = [1, 0.000001, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 0, 0, 1];
  const turned = { ...b, transform, anchorX: 0.5, anchorY: 0.25, anchorZ: 2 };
  shown.report({ ...root, width: 920, height: 520 }, a, turned);
  const [outer, plain, other] = slabs();
  expect([outer.style.transform, outer.style.left, outer.style.top]).toEqual([
    'scale3d(0.5, 0.5, 0.5)',
    '20px',
    '20px',
  ]);
  // At the scale of 0.5 the lift of 20 screen pixels becomes 40, and a, at depth 1, has the first
  // grey: 144 + 20 × 0.
  expect([new DOMMatrix(getComputedStyle(plain).transform).m43, plain.style.backgroundColor]).toEqual([
    40,
    'rgba(144, 144, 144, 0.8)',
  ]);
  expect(all('.side-wall.top')[0].offsetHeight).toBe(8);
  expect([other.style.transform, other.style.transformOrigin]).toEqual([
    'matrix3d(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 0, 0, 1) translateZ(40px)',
    '50% 25% 2px',
  ]);
});

test('a layer that becomes the content root is shown alone', () => {
  const [, slabOfA] = slabs();
  // Once root has no node, a becomes the content root; b is not inside it and so gets neither row
  // nor slab.
  shown.report({ ...root, nodeId: 0 }, a, b);
  expect([texts('li'), slabs()]).toEqual([['div#a (100 × 100)'], [slabOfA]]);
});

test('selection and hover are the same in tree, picture, details and page', () => {
  shown.panel.element.focus();
  pointAt(slabs()[1], 'click');
  expect([texts('li.selected'), all('.layer-container.selected'), document.activeElement]).toEqual([
    ['div#a (100 × 100)'],
    [slabs()[1]],
    all('.layer-tree')[0],
  ]);
  expect(sent('DOM.highlightNode')).toMatchObject([{ nodeId: shown.page.id('#a') }]);
  // The first name has an explanation. The second is also a property that plain objects inherit,
  // and must not be taken for one.
  shown.backend.answer('LayerTree.compositingReasons', { compositingReasons: ['video', 'constructor'] });
  expect(details()).toEqual(['10,20', '100 × 100', 'video,constructor', '39.1\u2009KB', '1']);
  expect(all('td span').map(span => span.title)).toEqual([
    'Composition due to association with a <video> element.',
    '',
  ]);

  pointAt(all('li')[2], 'mousemove');
  expect(all('.hovered')).toEqual([all('li')[2], slabs()[2]]);
  // mouseleave does not bubble here, so it is sent to the very element that listens.
  all('.layer-tree')[0].dispatchEvent(new MouseEvent('mouseleave'));
  expect(all('.hovered')).toEqual([]);

  shown.report(root, b);
  expect([all('.selected:is(li, .layer-container)'), texts('.empty-view')]).toEqual([
    [],
    ['Select a layer to see its details.'],
  ]);
});

test('reasons that come for the layer before are not shown', () => {
  pointAt(slabs()[1], 'click');
  pointAt(all('li')[2], 'mousedown');
  // Answers the request for a, though b has been selected since, so the cell stays empty.
  shown.backend.answer('LayerTree.compositingReasons', { compositingReasons: ['video'] });
  expect(details().slice(2, 4)).toEqual(['', '0\u2009B']);
  shown.backend.answer('LayerTree.compositingReasons', {});
  expect(details()[2]).toBe('n/a');
  pointAt(slabs()[1], 'click');
  expect(details()[2]).toBe('');
});

test('the selected layer stays selected when it moves to another parent, or is away for a report', () => {
  pointAt(slabs()[1], 'click');
  shown.panel.element.focus();
  shown.report(root, b, { ...a, parentLayerId: 'b' });
  // The third nested list is the one under b, so the row has moved and kept its selection.
  expect(texts('ol ol ol li.selected')).toEqual(['div#a (100 × 100)']);
  expect([details()[0], document.activeElement]).toEqual(['10,20', shown.panel.element]);

  shown.backend.report('LayerTree.layerTreeDidChange');
  expect([texts('li'), slabs(), texts('.empty-view')]).toEqual([[], [], ['No layers.']]);
  shown.report(root, a);
  expect([texts('li.selected'), slabs()[1].className]).toEqual([
    ['div#a (100 × 100)'],
    'layer-container selected',
  ]);
});

test('a drag turns the picture and selects nothing', () => {
  dragBy(slabs()[1], 40, -20);
  pointAt(slabs()[1], 'click');
  // 20px upwards / 2 gives 10deg about X, and 40px to the right / 4 gives 10deg about Y.
  expect(all('.rotating-container')[0].style.transform).toBe(
    'translateZ(10000px) rotateX(10deg) rotateY(10deg)',
  );
  expect(all('li.selected')).toEqual([]);
  dragBy(slabs()[1], 3);
  pointAt(slabs()[1], 'click');
  expect(all('li.selected')).toHaveLength(1);
});

test('only a layer with a node of its own has a menu', () => {
  ContextMenu.registerProvider({
    appendApplicableItems: (_event, menu) => menu.appendItem('Reveal', () => {}),
  });
  // The row of b is labelled by an ancestor's node, but the menu asks for the layer's own.
  const menus = [slabs()[1], all('li')[1], slabs()[2], all('li')[2]].map(element => openMenu(element).labels);
  expect(menus).toEqual([['Reveal'], ['Reveal'], [], []]);
});

test('the mark of the last paint follows its setting at once, and changes colour with each paint', () => {
  const paint = () =>
    shown.backend.report('LayerTree.layerPainted', {
      layerId: 'a',
      clip: { x: 1, y: 2, width: 30, height: 40 },
    });
  const colors = () => all('.paint-rect:not(.hidden)').map(mark => mark.style.borderColor);
  paint();
  expect(colors()).toEqual([]);
  showPaintRects.set(true);
  // The layer starts with a paint count of 1, so the paint above was its second: 2 % 3 picks blue,
  // and the next one, 3 % 3, picks red.
  expect(colors()).toEqual(['rgb(0, 0, 255)']);
  paint();
  expect(colors()).toEqual(['rgb(255, 0, 0)']);
  showPaintRects.set(false);
  expect(colors()).toEqual([]);
});

test('what is reported to a hidden panel is drawn when it is shown', () => {
  shown.panel.detach();
  shown.report(root, a);
  // The hidden view skips its update, so the three old slabs are still there.
  expect(slabs()).toHaveLength(3);
  shown.panel.show(document.body);
  expect(slabs()).toHaveLength(2);
});

test('every snapshot but the latest is released, and late replies for them change nothing', () => {
  const { backend } = shown;
  // Counts the bars as separate painted runs in the bottom row of the canvas.
  const bars = () => {
    const canvas = all('canvas')[0] as HTMLCanvasElement;
    return paintedRuns(canvas, { y: canvas.height - 1 }).length;
  };
  pointAt(slabs()[1], 'dblclick');
  backend.answer('LayerTree.makeSnapshot', { snapshotId: 'first' });
  pointAt(slabs()[1], 'dblclick');
  pointAt(slabs()[2], 'dblclick');
  // These replies belong to the first snapshot, which later double-clicks have replaced.
  backend.answer('LayerTree.replaySnapshot', { dataURL: 'data:image/png,first' });
  backend.answer('LayerTree.profileSnapshot', { timings: [[1, 2]] });
  backend.answer('LayerTree.makeSnapshot', { snapshotId: 'second' });
  expect([all('img'), bars()]).toEqual([[], 0]);

  backend.answer('LayerTree.makeSnapshot', { snapshotId: 'third' });
  backend.answer('LayerTree.replaySnapshot', { dataURL: 'data:image/png,third' });
  backend.answer('LayerTree.profileSnapshot', { timings: [[1, 2, 0, 4]] });
  expect([all('img')[0].parentElement, bars()]).toEqual([slabs()[2], 4]);
  expect(sent('LayerTree.releaseSnapshot')).toEqual([{ snapshotId: 'first' }, { snapshotId: 'second' }]);

  // Has to come before the drags, so that timers started by them are fake. The three drags end in
  // a single request for a range of steps.
  vi.useFakeTimers();
  for (const distance of [-400, 300, 200]) dragBy(all('canvas')[0], distance);
  vi.advanceTimersByTime(1000);
  expect(sent('LayerTree.replaySnapshot')).toEqual([{ snapshotId: 'third', fromStep: 2, toStep: 3 }]);
});
