/*
 * Checks which rows a scrolling list keeps in the page, with 20-pixel rows in a 100-pixel box:
 * five fill it, and fifty make 1000 pixels. The provider reads the shared item count at every
 * refresh, so a test changes the count and refreshes to see the effect.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { ViewportControl } from './viewport-control.ts';

let itemCount: number;
let list: ViewportControl;

beforeEach(() => {
  itemCount = 50;
  list = new ViewportControl({
    itemCount: () => itemCount,
    itemElement: index => {
      const element = createElementWithClass('div');
      element.style.height = '20px';
      element.textContent = String(index);
      return element;
    },
  });
  list.element.style.height = '100px';
  document.body.append(list.element);
  // Has to follow the append: outside the page the box has no height, and refresh returns at once.
  list.refresh();
});

afterEach(() => document.body.replaceChildren());

const rows = () => [...list.contentElement().children].map(({ textContent }) => Number(textContent));

async function scrollTo(top: number, expected: number[]): Promise<void> {
  list.element.scrollTop = top;
  // The list's own scroll listener was added earlier, so the rows are renewed before this one
  // resolves.
  await new Promise(resolve => list.element.addEventListener('scroll', resolve, { once: true }));
  expect(rows()).toEqual(expected);
}

test('only rows that are at least partly in view exist', async () => {
  expect(rows()).toEqual([0, 1, 2, 3, 4]);
  expect(list.rowsPerViewport()).toBe(5);
  expect(list.element.scrollHeight).toBe(1000);
  // The first row is 30 / 20 rounded down, 1; the last is 130 / 20 rounded up, 7, less one.
  await scrollTo(30, [1, 2, 3, 4, 5, 6]);
  expect([list.firstVisibleIndex(), list.lastVisibleIndex()]).toEqual([1, 6]);
  expect(list.element.scrollTop).toBe(30);
  expect(list.renderedElementAt(6)?.textContent).toBe('6');
  expect([list.renderedElementAt(0), list.renderedElementAt(7)]).toEqual([undefined, undefined]);
});

test('a row is brought to the edge that is asked for, unless it is in view', async () => {
  await scrollTo(30, [1, 2, 3, 4, 5, 6]);
  const scrolledTo = (index: number, makeLast?: boolean) => {
    list.element.scrollTop = 30;
    list.scrollItemIntoView(index, makeLast);
    return list.element.scrollTop;
  };
  // Row 6 is only partly in view, so it still moves: to 20 * 6 = 120, or to 20 * 7 - 100 = 40.
  expect([scrolledTo(3), scrolledTo(6), scrolledTo(6, true)]).toEqual([30, 120, 40]);
});

test('a list that got shorter than what was scrolled past shows its end', async () => {
  await scrollTo(900, [45, 46, 47, 48, 49]);
  itemCount = 10;
  // Ten rows leave 200 - 100 = 100 to scroll, so rendering starts from there and not from 900.
  list.refresh();
  expect(rows()).toEqual([5, 6, 7, 8, 9]);
  expect(list.element.scrollTop).toBe(100);
  itemCount = 0;
  list.refresh();
  expect(list.lastVisibleIndex()).toBe(-1);
  expect(list.element.scrollHeight).toBe(100);
});

test('a list that is not displayed keeps what it has', () => {
  list.element.style.display = 'none';
  itemCount = 0;
  list.refresh();
  expect(list.lastVisibleIndex()).toBe(4);
});
