/*
 * Checks the highlights painted on the mirror's canvas, by reading pixels back and by the title
 * over them. The tests play the backend: a highlight asks for the node's box, and the test decides
 * when the answer comes. So asking, answering and hiding can be put in any order, and late answers
 * tried. The title's placement is checked with plain numbers and needs no mirror.
 */
import { expect, test, vi } from 'vitest';
import { Size } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { pixelAt } from '../../ui/view/testing.ts';
import { placeTitle } from './node-title.ts';
import { Mirror, startDevice } from './testing.ts';

const square = (from: number, to: number) => [from, from, to, from, to, to, from, to];
const model = {
  margin: square(20, 100),
  border: square(30, 90),
  padding: square(40, 80),
  content: square(50, 70),
  width: 60,
  height: 61,
};

async function showMirror(): Promise<Mirror> {
  const mirror = new Mirror(startDevice(), `<p id="a" class="${'c'.repeat(60)}"></p><b></b><i></i>`);
  await mirror.casting();
  await mirror.showFrame(1);
  return mirror;
}

const title = (mirror: Mirror) =>
  mirror.view.element.querySelector('.screencast-element-title:not(.hidden)')?.textContent;
/** The red of the four regions, from the outside in, on a black page that is shown twice as large. */
const reds = (mirror: Mirror, scrolled = 0) =>
  [25, 35, 45, 60].map(x => pixelAt(mirror.canvas, 2 * x, 2 * (60 - scrolled))[0]);
/**
 * At a precision of -0.7 a value may be off by half of 10 to the power of 0.7, about 2.5.
 */
const tints = [162, 168, 81, 73].map(red => expect.closeTo(red, -0.7));

test('each region is tinted once, and follows the scrolling page', async () => {
  const mirror = await showMirror();
  Velsor.domAgent.highlightDOMNode(mirror.page.id('p'));
  mirror.backend.answer('DOM.getBoxModel', { model });
  expect([reds(mirror), title(mirror)]).toEqual([tints, `p#a${'c'.repeat(50)}…60 × 61`]);

  // The page's y of 60 now lies 15 below the viewport's corner, at 30 on the canvas. The tints
  // follow before another answer has come, as the box is kept in the page's pixels.
  await mirror.showFrame(2, { viewport: { x: 0, y: 45, width: 200, height: 300 } });
  expect([reds(mirror, 45), mirror.sent('DOM.getBoxModel').length]).toEqual([tints, 1]);

  Velsor.domAgent.hideDOMNodeHighlight();
  // An answer that comes after hiding must not bring the highlight back; 2 is the bare grey of the
  // second frame.
  mirror.backend.answer('DOM.getBoxModel', { model });
  expect([reds(mirror, 45), title(mirror)]).toEqual([[2, 2, 2, 2], undefined]);
  expect(mirror.sent('DOM.hideHighlight')).toEqual([]);
});

test('what is lit when the mirror goes on, off or changes its size does not stay lit', async () => {
  const mirror = new Mirror(startDevice(), '<p></p>');
  Velsor.domAgent.setHighlighter();
  Velsor.domAgent.highlightDOMNodeForTwoSeconds(mirror.page.id('p'));
  await mirror.casting();
  expect(mirror.sent('DOM.hideHighlight')).toHaveLength(1);

  await mirror.showFrame(1);
  Velsor.domAgent.highlightDOMNode(mirror.page.id('p'));
  mirror.backend.answer('DOM.getBoxModel', { model });
  expect(title(mirror)).toBe('p60 × 61');
  mirror.view.doResize();
  expect(title(mirror)).toBeUndefined();
});

test('one box is asked for at a time, and only that of the highlighted node is drawn', async () => {
  const mirror = await showMirror();
  for (const selector of ['p', 'b', 'i'])
    Velsor.domAgent.highlightDOMNode(mirror.page.id(selector), 'padding');
  // This answers for p while i is already highlighted, so nothing is drawn; b was overtaken while
  // it waited and is not asked for.
  mirror.backend.answer('DOM.getBoxModel', { model });
  expect([title(mirror), mirror.sent('DOM.getBoxModel')]).toEqual([
    undefined,
    [{ nodeId: mirror.page.id('i') }],
  ]);
  mirror.backend.answer('DOM.getBoxModel', { model });
  expect([reds(mirror), title(mirror)]).toEqual([[1, 1, tints[2], 1], 'i60 × 61']);
});

test('picking: a move highlights, a click chooses, and the page feels neither', async () => {
  const mirror = await showMirror();
  const { backend, page } = mirror;
  const picked = vi.fn();
  Velsor.domAgent.addEventListener('InspectNodeRequested', ({ data }) => picked(data));
  await mirror.showFrame(2, { pageScaleFactor: 2 });
  Velsor.domAgent.setInspectModeEnabled(true, false);
  // The move to 10 is asked about at once, and 31 replaces 20 in waiting. At a page scale of 2, 31
  // by 40 becomes 15.5 by 20, rounded to 16 by 20.
  for (const x of [10, 20, 31]) mirror.mouse('pointermove', x, 40);
  backend.answer('DOM.getNodeForLocation', 'nothing there');
  expect(mirror.sent('DOM.getNodeForLocation')).toEqual([{ x: 16, y: 20 }]);
  backend.answer('DOM.getNodeForLocation', { nodeId: page.id('b') });
  backend.answer('DOM.getBoxModel', { model });
  expect(title(mirror)).toBe('b60 × 61');

  mirror.mouse('click', 31, 40);
  backend.answer('DOM.getNodeForLocation', { nodeId: page.id('b') });
  expect([picked.mock.calls, mirror.sent('Input.dispatchMouseEvent')]).toEqual([[[page.id('b')]], []]);

  // The mode ends while the question is open: its answer may neither highlight i nor ask for a
  // box, and b loses its title.
  mirror.mouse('pointermove', 50, 50);
  Velsor.domAgent.setInspectModeEnabled(false, false);
  backend.answer('DOM.getNodeForLocation', { nodeId: page.id('i') });
  expect([title(mirror), mirror.sent('DOM.getBoxModel')]).toEqual([undefined, []]);
});

// The title is 100 by 20, the picture 200 by 300. Under a node that ends at 290 the title would
// pass the lower edge, so it goes above the node's top of 200, to 176. At the sides 2 px stay
// free: an x of -5 becomes 2, and 150 becomes 98.
test.each([
  ['below a node', 10, 10, 50, { x: 10, y: 53, arrow: 'up' }],
  ['above a node at the lower edge', -5, 200, 290, { x: 2, y: 176, arrow: 'down' }],
  ['on a node that fills the picture', 150, 0, 300, { x: 98, y: 7 }],
  ['for a node above the picture', 10, -50, -1, { x: 10, y: 7, arrow: 'up' }],
  ['for a node below the picture', 10, 301, 400, { x: 10, y: 273, arrow: 'down' }],
])('the title %s', (_name, x, top, bottom, placement) => {
  const quad = [top, top, bottom, bottom].map(y => ({ x, y }));
  expect(placeTitle(new Size(100, 20), quad, new Size(200, 300))).toEqual(placement);
});
