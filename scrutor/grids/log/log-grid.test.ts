/*
 * Checks in a real scroll container when `EndWatch` takes a scroll as a wish to follow the newest
 * rows. Rows are added in the middle of a scroll or between two scrolls, so that the height at the
 * start of a scroll differs from the present one. The second test takes away both signs of a
 * scroll's end that the watch relies on.
 */
import { expect, onTestFinished, test } from 'vitest';
import { DataGridNode } from '../table/data-grid-node.ts';
import { showGrid } from '../table/testing.ts';
import { createLogGrid, EndWatch } from './log-grid.ts';

function showWatched() {
  const grid = createLogGrid('test', [{ id: 'name', title: 'Name' }]);
  grid.rowHeight = 20;
  showGrid(grid);
  const watch = new EndWatch(grid);
  const add = (count: number) => {
    for (let row = 0; row < count; row++) grid.rootNode.appendChild(new DataGridNode({ name: 'row' }));
    grid.writePage();
  };
  return { grid, scroller: grid.scrollContainer, watch, add };
}

test('who glides to the end follows it, though rows come before the browser is there', async () => {
  const { grid, scroller, watch, add } = showWatched();
  const glide = async (top: number) => {
    scroller.scrollTo({ top, behavior: 'smooth' });
    await new Promise(resolve => scroller.addEventListener('scroll', resolve, { once: true }));
    // The watch has heard this first scroll event already, as its listener is older, and keeps the
    // height without these three rows.
    add(3);
    await new Promise(resolve => scroller.addEventListener('scrollend', resolve, { once: true }));
  };
  add(100);
  await glide(1000);
  expect([scroller.scrollTop, watch.isFollowed]).toEqual([1000, false]);
  // The target is the old end, 60 px short of the new one.
  await glide(scroller.scrollHeight);
  await expect.poll(() => grid.isScrolledToLastRow() && watch.isFollowed).toBe(true);
});

test('a list that has grown scrolls down also where the browser tells of no end of a scroll', async () => {
  const property = Object.getOwnPropertyDescriptor(window, 'onscrollend')!;
  const hide = (event: Event) => event.stopImmediatePropagation();
  // `EndWatch` looks for this property at each scroll.
  delete (window as Partial<Window>).onscrollend;
  window.addEventListener('scrollend', hide, true);
  onTestFinished(() => {
    Object.defineProperty(window, 'onscrollend', property);
    window.removeEventListener('scrollend', hide, true);
  });
  const { grid, scroller, watch, add } = showWatched();
  const scrollTo = async (top: number) => {
    scroller.scrollTop = top;
    await new Promise(resolve => scroller.addEventListener('scroll', resolve, { once: true }));
  };
  add(100);
  await scrollTo(1000);
  // A height kept from 100 rows, about 2000 px, would make the next scroll look like one to the
  // end.
  add(100);
  await scrollTo(2000);
  grid.writePage();
  expect([scroller.scrollTop, watch.isFollowed]).toEqual([2000, false]);
});
