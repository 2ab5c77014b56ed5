/*
 * Drives an overview strip in the page with synthetic pointer, wheel and key events, and checks
 * the edges that its window ends up with. Each test gets a fresh strip, 500 px wide, and the
 * helpers add 50 to a position in it to get the one in the page. Pointer and wheel events go to
 * whatever lies on top at that point, so layout and stacking count, too.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { OverviewGrid } from './overview-grid.ts';

let overview: OverviewGrid;
let changes = 0;

beforeEach(() => {
  overview = new OverviewGrid('test');
  overview.element.style.cssText = 'left: 50px; width: 500px; height: 80px';
  document.body.append(overview.element);
  overview.addEventListener('WindowChanged', () => changes++);
  changes = 0;
});

afterEach(() => overview.element.remove());

const inStrip = 60;
const inLabelBar = 10;

/** Presses at one place of the strip, drags to the other and lets go; in px from its left side. */
function drag(from: number, to: number, y = inStrip): void {
  const at = (x: number) => ({ clientX: 50 + x, clientY: y, pointerId: 7, bubbles: true, cancelable: true });
  // The topmost element gets the whole drag, so `y` and `from` decide whether strip, label bar or
  // handle reacts.
  const target = document.elementFromPoint(50 + from, y)!;
  expect(overview.element.contains(target)).toBe(true);
  target.dispatchEvent(new PointerEvent('pointerdown', at(from)));
  target.dispatchEvent(new PointerEvent('pointermove', at(to)));
  target.dispatchEvent(new PointerEvent('pointerup', at(to)));
}

function turnWheel(options: WheelEventInit): boolean {
  const init = { clientX: 50 + 250, clientY: inStrip, bubbles: true, cancelable: true, ...options };
  return document.elementFromPoint(300, inStrip)!.dispatchEvent(new WheelEvent('wheel', init));
}

/**
 * In px of the strip, to a tenth: 0.2 becomes 1000 / 10 = 100.
 */
const edges = () => [overview.windowLeft, overview.windowRight].map(edge => Math.round(edge * 5000) / 10);

// A click spreads 7 px to both sides. A drag of less than 14 px grows to the right, so 200 to 205
// ends at 214; behind 495 only 5 px are left, so that one grows to the left, to 481.
test.each([
  ['a click', 100, 100, [93, 107]],
  ['a click at the side', 3, 3, [0, 10]],
  ['a short drag', 200, 205, [200, 214]],
  ['a short drag at the right side', 490, 495, [481, 495]],
  ['a drag to the left, beyond the side', 300, -80, [0, 300]],
])('%s makes a new window', (_, from, to, window) => {
  overview.setWindow(0.7, 0.9);
  drag(from, to);
  expect(edges()).toEqual(window);
  // One for `setWindow` and one for the release; until then only the band follows the pointer.
  expect(changes).toBe(2);
  expect(overview.element.querySelector('.overview-grid-window-selector')).toBeNull();
});

test('the label bar moves the window, the handles resize it', () => {
  overview.setWindow(0.2, 0.5);
  drag(175, 25, inLabelBar);
  expect(edges()).toEqual([0, 150]);
  drag(75, 490, inLabelBar);
  expect(edges()).toEqual([350, 500]);
  drag(350, 200, inLabelBar);
  expect(edges()).toEqual([200, 500]);
  drag(499, 300, inLabelBar);
  expect(edges()).toEqual([200, 300]);
  drag(300, 100, inLabelBar);
  // The right edge stops 14 px after the `offsetLeft` of the left handle, which is not quite the
  // window's edge at 200.
  expect(edges()).toEqual([200, 212]);
  drag(200, 7, inLabelBar);
  expect(edges()).toEqual([0, 212]);
});

test('the wheel zooms around the pointer and scrolls sideways', () => {
  overview.setWindow(0.4, 0.6);
  turnWheel({ deltaY: -100 });
  expect(overview.windowRight - overview.windowLeft).toBeCloseTo(0.2 / 1.1);
  turnWheel({ deltaY: 3, deltaMode: WheelEvent.DOM_DELTA_LINE });
  expect(edges()).toEqual([200, 300]);
  expect(turnWheel({ deltaX: 100 })).toBe(false);
  // One notch moves by 120 * 0.3 = 36 px.
  expect(edges()).toEqual([236, 336]);
  turnWheel({ deltaX: 1000 });
  expect(edges()).toEqual([400, 500]);
  overview.zoom(20, 0.5);
  expect(edges()).toEqual([0, 500]);
});

// A factor of 1.1 ** -1000 would leave no width to enlarge again, so zooming stops at a millionth
// of the strip.
test('the wheel leads out again, however far it has zoomed in', () => {
  for (const deltaY of [-100_000, -100_000]) turnWheel({ deltaY });
  expect(overview.windowRight).toBeGreaterThan(overview.windowLeft);
  turnWheel({ deltaY: 100_000 });
  expect(edges()).toEqual([0, 500]);
});

test('arrow keys zoom around the middle of the window, and move it', () => {
  const press = (key: string) =>
    !overview.element.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
  drag(100, 300);
  expect(document.activeElement).toBe(overview.element);
  for (const [key, window] of [
    ['ArrowUp', [150, 250]],
    ['ArrowRight', [186, 286]],
    ['ArrowLeft', [150, 250]],
    ['ArrowDown', [100, 300]],
  ] as const)
    expect([press(key), edges()]).toEqual([true, window]);
  expect(press('Enter')).toBe(false);
});

test('small steps add up where the owner shows whole things only', () => {
  // Some of them share a px.
  const show = () => {
    const [left, right] = [Math.floor(overview.windowLeft * 999), Math.ceil(overview.windowRight * 999)];
    overview.setWindow(left / 999, right / 999);
  };
  let isShowing = false;
  overview.addEventListener('WindowChanged', () => {
    // `show` sets the window, which dispatches this event again; without the flag that would never
    // end.
    if (isShowing) return;
    isShowing = true;
    show();
    isShowing = false;
  });
  const shown = () => [overview.windowLeft, overview.windowRight].map(edge => Math.round(edge * 999));
  overview.setWindow(0.49, 0.51);
  for (let step = 0; step < 60; step++) turnWheel({ deltaY: -100 });
  expect(shown()).toEqual([499, 500]);
  // Each is a quarter of a notch, and a notch moves by at most the shown width, here one thing.
  // The quarters add up only because the wanted edges are remembered.
  for (let step = 0; step < 4; step++) turnWheel({ deltaX: 25 });
  expect(shown()).toEqual([500, 501]);
  // Zooming out starts from the shown width. From the far narrower wanted one, three steps, 1.33
  // times in all, would still show a single thing.
  for (let step = 0; step < 3; step++) turnWheel({ deltaY: 100 });
  expect(shown()[1] - shown()[0]).toBeGreaterThan(1);
});

test('disabled, it can still be moved; a reset enables it without a word', () => {
  overview.setWindow(0.2, 0.5);
  overview.setResizeEnabled(false);
  drag(300, 400);
  drag(250, 400, inLabelBar);
  expect(edges()).toEqual([100, 250]);
  drag(200, 250, inLabelBar);
  expect(edges()).toEqual([150, 300]);
  changes = 0;
  overview.reset();
  expect(edges()).toEqual([0, 500]);
  expect(changes).toBe(0);
  drag(300, 400);
  expect(edges()).toEqual([300, 400]);
});

test('a window too narrow to see is drawn wider than it is', () => {
  overview.setWindow(0.5, 0.501);
  expect(overview.windowRight).toBe(0.501);
  const box = overview.element.querySelector('.overview-grid-window')!.getBoundingClientRect();
  // Half of 14 px, spread evenly around the middle of 250 and 250.5.
  expect(box.width).toBeCloseTo(7);
  expect(box.x + box.width / 2).toBeCloseTo(50 + 250.25);
});
