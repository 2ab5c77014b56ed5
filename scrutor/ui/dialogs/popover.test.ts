import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { AnchorBox, createChild, createElementWithClass, Size } from '../../foundation/page/elements.ts';
import { View } from '../view/view.ts';
import { Popover } from './popover.ts';
import { PopoverHelper } from './popover-helper.ts';
import { placePopover } from './popover-placement.ts';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

function box(width: number, height: number): HTMLElement {
  const element = createElementWithClass('div');
  element.style.width = `${width}px`;
  element.style.height = `${height}px`;
  return element;
}

const frames = () => [...document.querySelectorAll('.popover')];

describe('placing', () => {
  const view = new Size(1000, 800);
  const preferred = new Size(200, 100);
  const wishes = { preferred, hasFixedHeight: true };

  test.each([
    ['below', new AnchorBox(100, 100, 40, 20), wishes, { x: 80, y: 135, height: 100, arrowEdge: 'top' }],
    ['above', new AnchorBox(100, 700, 40, 20), wishes, { x: 80, y: 585, height: 100, arrowEdge: 'bottom' }],
    [
      'above on request',
      new AnchorBox(100, 200, 40, 20),
      { ...wishes, direction: Popover.Orientation.Bottom },
      { y: 85, arrowEdge: 'bottom' },
    ],
    [
      'above against the request where there is more room',
      new AnchorBox(100, 700, 40, 20),
      { ...wishes, direction: Popover.Orientation.Top },
      { arrowEdge: 'bottom' },
    ],
    [
      'shrunk to the room above',
      new AnchorBox(100, 700, 40, 20),
      { preferred: new Size(200, 900), hasFixedHeight: false },
      { y: 10, height: 665, width: 211 },
    ],
    [
      'over the anchor when it must not shrink',
      new AnchorBox(100, 300, 40, 20),
      { ...wishes, preferred: new Size(200, 700) },
      { y: 90, height: 700 },
    ],
    [
      'at the right edge',
      new AnchorBox(900, 100, 40, 20),
      wishes,
      { x: 790, arrowEnd: 'right', arrowOffset: 60 },
    ],
    [
      'as wide as the window',
      new AnchorBox(500, 100, 40, 20),
      { preferred: new Size(2000, 100), hasFixedHeight: false },
      { x: 10, width: 980, height: 111, arrowEnd: 'left', arrowOffset: 490 },
    ],
    [
      'never narrower than 50',
      new AnchorBox(100, 100),
      { ...wishes, preferred: new Size(30, 9) },
      { width: 50 },
    ],
  ])('%s', (_name, anchor, asked, expected) => {
    expect(placePopover(anchor, view, asked)).toMatchObject(expected);
  });
});

test('the frame fits its content, and its arrow points at the anchor', () => {
  const text = createElementWithClass('div');
  text.textContent = 'No wider than its text, on one line';
  const popover = new Popover();
  for (const x of [300, window.innerWidth - 60]) {
    const anchor = new AnchorBox(x, 100, 16, 10);
    popover.show(text, anchor);
    const content = text.parentElement!;
    expect(text.offsetWidth).toBeLessThan(400);
    expect([content.scrollWidth, content.scrollHeight]).toEqual([content.clientWidth, content.clientHeight]);
    const arrow = popover.element.querySelector('.arrow')!.getBoundingClientRect();
    expect(Math.abs(arrow.x + arrow.width / 2 - (anchor.x + anchor.width / 2))).toBeLessThan(2);
    expect(arrow.top).toBeGreaterThan(anchor.y);
    expect(arrow.bottom).toBeLessThan(content.getBoundingClientRect().top);
  }
});

test('one popover shows at a time, again and again until it is disposed', () => {
  const view = new View();
  const wasShown = vi.spyOn(view, 'wasShown');
  const anchor = new AnchorBox(100, 100, 10, 10);
  const first = new Popover();
  first.showView(view, anchor);
  const second = new Popover();
  second.show(box(20, 20), anchor);
  expect(first.isShowing()).toBe(false);
  expect(frames()).toEqual([second.element]);

  first.showView(view, anchor);
  expect(wasShown).toHaveBeenCalledTimes(2);
  expect(frames()).toEqual([first.element]);
  first.dispose();
  first.show(box(20, 20), anchor);
  expect(frames()).toEqual([]);
});

describe('hovering', () => {
  let panel: HTMLElement;
  let anchors: HTMLElement[];
  const onHide = vi.fn();

  beforeEach(() => {
    vi.useFakeTimers();
    vi.resetAllMocks();
    panel = createChild(document.body, 'div');
    anchors = [0, 1].map(() => panel.appendChild(box(100, 20)));
  });

  function help(disableOnClick?: boolean): PopoverHelper<HTMLElement> {
    return new PopoverHelper(
      panel,
      element => anchors.find(anchor => anchor === element),
      (anchor, popover) => popover.show(box(60, 20), anchor),
      onHide,
      disableOnClick,
    );
  }

  function point(type: string, target: Element, relatedTarget?: Element): void {
    const { x, y } = target.getBoundingClientRect();
    const init = { clientX: x + 5, clientY: y + 5, bubbles: true, relatedTarget };
    target.dispatchEvent(new MouseEvent(type, init));
  }

  /** The pointer is elsewhere afterwards. */
  function leavePanel(): void {
    panel.dispatchEvent(new MouseEvent('mouseout', { clientX: 900, clientY: 700 }));
  }

  test('a popover comes after a rest, the next one sooner, and goes when the pointer has left', () => {
    const helper = help();
    point('mousemove', anchors[0]);
    vi.advanceTimersByTime(999);
    expect(helper.isPopoverVisible()).toBe(false);
    vi.advanceTimersByTime(1);
    const [first] = frames();
    expect(first).toBeDefined();

    point('mousemove', anchors[1]);
    vi.advanceTimersByTime(550);
    point('mousemove', anchors[1]);
    vi.advanceTimersByTime(50);
    expect(onHide).toHaveBeenCalledOnce();
    expect(frames()).toHaveLength(1);
    expect(frames()[0]).not.toBe(first);

    leavePanel();
    vi.advanceTimersByTime(499);
    expect(frames()).toHaveLength(1);
    vi.advanceTimersByTime(1);
    expect(frames()).toEqual([]);
    expect(onHide).toHaveBeenCalledTimes(2);
  });

  test('a popover stays while the pointer is in it or back on its anchor', () => {
    help();
    point('mousemove', anchors[0]);
    vi.advanceTimersByTime(1000);
    const content = document.querySelector('.popover .content')!;
    leavePanel();
    vi.advanceTimersByTime(400);
    point('mousemove', content);
    vi.advanceTimersByTime(2000);
    expect(frames()).toHaveLength(1);
    point('mouseleave', content, panel);
    point('mousemove', anchors[0]);
    vi.advanceTimersByTime(2000);
    expect(frames()).toHaveLength(1);
    point('mouseleave', content, panel);
    vi.advanceTimersByTime(500);
    expect(frames()).toEqual([]);
  });

  test('none comes when the pointer has left the panel or the anchor is gone', () => {
    help();
    point('mousemove', anchors[0]);
    leavePanel();
    vi.advanceTimersByTime(5000);
    expect(frames()).toEqual([]);
    point('mousemove', anchors[0]);
    anchors[0].remove();
    vi.advanceTimersByTime(5000);
    expect(frames()).toEqual([]);
  });

  test.each([
    [false, 1],
    [true, 0],
  ])('a press on the anchor shows at once, or hides (%s)', (disableOnClick, count) => {
    help(disableOnClick);
    point('mousemove', anchors[0]);
    point('mousedown', anchors[0]);
    vi.advanceTimersByTime(0);
    expect(frames()).toHaveLength(count);
    vi.advanceTimersByTime(5000);
    expect(frames()).toHaveLength(count);
  });
});
