import { expect, test } from 'vitest';
import { DataGridNode } from '../table/data-grid-node.ts';
import { showGrid } from '../table/testing.ts';
import { createLogGrid, EndWatch } from './log-grid.ts';

test('who glides to the end follows it, though rows come before the browser is there', async () => {
  const grid = createLogGrid('test', [{ id: 'name', title: 'Name' }]);
  grid.rowHeight = 20;
  showGrid(grid);
  const watch = new EndWatch(grid);
  const add = (count: number) => {
    for (let row = 0; row < count; row++) grid.rootNode.appendChild(new DataGridNode({ name: 'row' }));
    grid.writePage();
  };
  const { scrollContainer: scroller } = grid;
  const glide = async (top: number) => {
    scroller.scrollTo({ top, behavior: 'smooth' });
    await new Promise(resolve => scroller.addEventListener('scroll', resolve, { once: true }));
    add(3);
    await new Promise(resolve => scroller.addEventListener('scrollend', resolve, { once: true }));
  };
  add(100);
  await glide(1000);
  expect([scroller.scrollTop, watch.isFollowed]).toEqual([1000, false]);
  await glide(scroller.scrollHeight);
  await expect.poll(() => grid.isScrolledToLastRow() && watch.isFollowed).toBe(true);
});
