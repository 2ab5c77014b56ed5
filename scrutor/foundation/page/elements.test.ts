/*
 * Runs the element helpers against real layout in a browser document: scrolling, class names,
 * siblings, measuring and positions across frames. Sizes are set by inline styles so that the
 * expected numbers can be worked out from them.
 */
import { afterEach, expect, test } from 'vitest';
import {
  boxInWindow,
  containsEventPoint,
  createChild,
  isScrolledToBottom,
  measurePreferredSize,
  offsetRelativeToWindow,
  removeMatchingStyleClasses,
  removeSubsequentNodes,
  Size,
} from './elements.ts';

// The tests share one body, and one of them expects to find exactly its own elements there.
afterEach(() => document.body.replaceChildren());

function place(element: HTMLElement, css: string) {
  element.style.cssText = css;
  return element;
}

test('a list at its end says so on screens where offsets have fractions', () => {
  const list = place(createChild(document.body, 'div'), 'height: 100.4px; overflow: auto');
  place(createChild(list, 'div'), 'height: 1000.7px');
  expect(isScrolledToBottom(list)).toBe(false);
  // Far more than there is to scroll; the browser stops at the end, near 900.3.
  list.scrollTop = 10_000;
  expect(isScrolledToBottom(list)).toBe(true);
  list.scrollTop -= 4;
  expect(isScrolledToBottom(list)).toBe(false);
});

test('only the first class that matches whole goes', () => {
  const cell = createChild(document.body, 'div', 'sortable sort-ascending sort-descending');
  removeMatchingStyleClasses(cell, 'sort-\\w+');
  expect(cell.className).toBe('sortable sort-descending');
  // Both alternatives occur in 'sortable', but neither is a whole class name. Without grouping,
  // 'sort' could match at its start or 'able' at its end.
  removeMatchingStyleClasses(cell, 'sort|able');
  expect(cell.className).toBe('sortable sort-descending');
});

test('removing siblings stops before the given node', () => {
  const [first, , third] = ['i', 'b', 'u', 's'].map(name => createChild(document.body, name as 'i'));
  // The first node goes as well, not only those behind it; 'u' is the limit and stays.
  removeSubsequentNodes(first, third);
  expect([...document.body.children].map(child => child.localName)).toEqual(['u', 's']);
  removeSubsequentNodes(third);
  expect(document.body.childNodes).toHaveLength(0);
});

test('measuring leaves no trace', () => {
  const label = document.createElement('div');
  place(createChild(label, 'div'), 'width: 70px; height: 20px');
  label.style.position = 'absolute';
  // An element outside the document has no layout. Once measured, the label must be detached again
  // and have its inline style as before.
  expect(measurePreferredSize(label)).toEqual(new Size(70, 20));
  expect(label.isConnected).toBe(false);
  expect(label.style.cssText).toBe('position: absolute;');
});

test('boxes add up over frames, are cut at the window, and exclude their border', () => {
  const frame = place(
    createChild(document.body, 'iframe'),
    'position: fixed; left: 30px; top: 40px; border: 0',
  );
  const inner = place(
    createChild((frame as HTMLIFrameElement).contentDocument!.body, 'div'),
    'position: fixed; left: 5px; top: 6px; width: 5000px; height: 10px',
  );
  // The frame's 30 and 40 are added to the element's 5 and 6. The offset alone carries no size.
  expect(offsetRelativeToWindow(inner, window)).toMatchObject({ x: 35, y: 46, width: 0, height: 0 });
  expect(boxInWindow(inner, window)).toEqual({ x: 35, y: 46, width: innerWidth - 35, height: 10 });
  // With no window given, the position stays relative to the frame's own.
  expect(boxInWindow(inner)).toMatchObject({ x: 5, y: 6 });
  // The event point is in the frame's coordinates too: x = 5 lies right on the left edge, which
  // does not count as inside.
  expect(containsEventPoint(inner, { clientX: 5, clientY: 10 })).toBe(false);
  expect(containsEventPoint(inner, { clientX: 6, clientY: 10 })).toBe(true);
});
