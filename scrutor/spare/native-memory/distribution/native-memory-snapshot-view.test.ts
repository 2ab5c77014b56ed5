/*
 * Takes a snapshot through the profiles panel and checks the grid that shows it: names, bars,
 * sorting and the rows under Images. Two answers feed the grid. The distribution is there when
 * capture returns, while the graph passes through a worker, so the tests poll for what depends on
 * it.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../../foundation/settings/settings.ts';
import { HeapSnapshotFakeWorker } from '../../../heap/channel/fake-worker.ts';
import { namesOf, rowNamed } from '../../../heap/view/testing.ts';
import { showProfiles, sidebarRows } from '../../../profiles/testing.ts';
import { nativeWorkerClasses } from '../engine/native-worker-classes.ts';
import { NativeMemoryProfileType } from '../native-profile-types.ts';
import { page, serve } from '../testing.ts';
import type { NativeMemorySnapshotView } from './native-memory-snapshot-view.ts';
import type { NativeSnapshotDataGrid } from './native-snapshot-data-grid.ts';

const KB = 1024;

/**
 * The children add up to 2430 KB, which leaves a remainder of 570 KB, or 19.0%.
 */
const distribution = {
  name: 'ProcessPrivateMemory',
  size: 3000 * KB,
  children: [
    { name: 'DOM', size: 600 * KB, children: [{ name: 'Text', size: 300 * KB }] },
    { name: 'JSHeap', size: 1500 * KB },
    { name: 'Image', size: 300 * KB },
    { name: 'CSS', size: 30 * KB },
  ],
};

/** The graph is still on its way into the worker. */
function capture(
  memoryBlock: object,
  { showsRemainders = false, graph = page } = {},
): NativeSnapshotDataGrid {
  // Has to come before the capture, since the view reads the setting when it makes its grid.
  settings.createSetting('showNativeSnapshotUninstrumentedSize', false).set(showsRemainders);
  const { panel, backend } = showProfiles(() => [
    new NativeMemoryProfileType(() => new HeapSnapshotFakeWorker(nativeWorkerClasses)),
  ]);
  panel.toggleRecordButton();
  serve(backend, graph, memoryBlock);
  return (panel.visibleView as NativeMemorySnapshotView).dataGrid!;
}

/**
 * Reads a bar as it is laid out: the length is its share of the element around it, in percent.
 * Thin spaces become underscores so that they can be seen in the expected texts.
 */
function barOf(grid: NativeSnapshotDataGrid, name: string) {
  const cell = rowNamed(grid, name).element!.querySelector('.size-column')!;
  const bar = cell.querySelector<HTMLElement>('.size-bar')!;
  return {
    text: `${cell.firstChild!.textContent} ${bar.textContent}`.replaceAll('\u2009', '_'),
    length: Math.round((100 * bar.offsetWidth) / bar.parentElement!.offsetWidth),
    color: bar.style.backgroundColor,
    isDimmed: bar.parentElement!.matches('.dimmed'),
  };
}

test('a distribution shows its bars, opens "Images", and keeps it open when sorted', async () => {
  const grid = capture(distribution);
  expect(namesOf(grid)).toEqual(['JavaScript heap', 'DOM', 'Images', 'CSS']);
  expect(barOf(grid, 'JavaScript heap')).toEqual({
    text: '1_500_KB 50.0%',
    length: 50,
    color: 'rgb(102, 204, 51)',
    isDimmed: false,
  });

  await userEvent.click(rowNamed(grid, 'Images').element!.cells[0]);
  await userEvent.keyboard('{ArrowRight}');
  // The slice cuts off the three rows down to Images and the CSS row at the end, which leaves the
  // pictures.
  await expect
    .poll(() => namesOf(grid).slice(3, -1))
    .toEqual(['  hero.jpg', '  logo.png', '  HTMLCanvasElement']);
  const { color } = barOf(grid, 'Images');
  // 10 KB of 3000 KB are 0.3%. The row takes the colour of Images but is dimmed.
  expect(barOf(grid, 'logo.png')).toMatchObject({ text: '10_KB 0.3%', color, isDimmed: true });
  await expect.poll(sidebarRows).toEqual(['[Snapshot 1: 2.9\u2009MB]']);

  // Sorting by name reaches the opened rows too, and they stay below Images.
  await userEvent.click(grid.headerTableHeader('name')!.firstElementChild!);
  expect(namesOf(grid).join()).toBe(
    'CSS,DOM,Images,  HTMLCanvasElement,  hero.jpg,  logo.png,JavaScript heap',
  );
});

test.each<[string, (grid: NativeSnapshotDataGrid) => void]>([
  ['closed again', grid => rowNamed(grid, 'Images').collapse()],
  ['left open', () => {}],
  ['sorted', grid => grid.headerTableHeader('name')!.click()],
])('"Images" gets its rows when it was opened and %s before the list came', async (_, act) => {
  const grid = capture(distribution);
  rowNamed(grid, 'Images').expand();
  act(grid);
  await expect.poll(() => rowNamed(grid, 'Images').children.length).toBe(3);
  // The row that was closed must show its three rows as soon as it is opened again.
  rowNamed(grid, 'Images').expand();
  expect(namesOf(grid).filter(name => name.startsWith(' '))).toHaveLength(3);
});

test('without pictures "Images" has nothing to open', async () => {
  const grid = capture(distribution, { graph: [[{ className: 'Root', id: 1, size: 1 }]] });
  // Until the list has come the row claims to have children; a list without pictures takes that
  // back.
  expect(rowNamed(grid, 'Images').hasChildren).toBe(true);
  await expect.poll(() => rowNamed(grid, 'Images').hasChildren).toBe(false);
});

test('with the setting on, the total and the remainder have rows, through a sort too', () => {
  const grid = capture(distribution, { showsRemainders: true });
  rowNamed(grid, 'DOM').expand();
  expect(barOf(grid, 'Other').text).toBe('570_KB 19.0%');
  // The grid starts with the largest first, so this click turns the order round: 30, 300, 570,
  // 600, 1500 KB.
  grid.headerTableHeader('size')!.click();
  expect(namesOf(grid).join()).toBe('Total,  CSS,  Images,  Other,  DOM,    Text,  JavaScript heap');
  rowNamed(grid, 'Total').collapse();
  // Sorted while Total is closed: the new order must show once it opens, with DOM closed again.
  grid.headerTableHeader('size')!.click();
  rowNamed(grid, 'Total').expand();
  expect(namesOf(grid).join()).toBe('Total,  JavaScript heap,  DOM,  Other,  Images,  CSS');
});

// The shares are 0 of 1 KB, 1 KB of a total of 0, which must not end in a division by zero, and -1
// of 4 KB, where only the text tells the -25.0%.
test.each<[string, object, string, string]>([
  ['a block without a size', { size: KB, children: [{ name: 'A' }] }, 'A', '0_KB 0.0%'],
  ['a total of 0', { children: [null, { name: 'A', size: KB }] }, 'A', '1_KB 0.0%'],
  ['a negative remainder', { size: 4 * KB, children: [{ size: 5 * KB }] }, 'Other', '-1_KB -25.0%'],
])('%s gives no bar', (_, block, name, text) => {
  const grid = capture(block, { showsRemainders: true });
  expect(barOf(grid, name)).toMatchObject({ text, length: 0, color: 'rgb(153, 153, 153)' });
});
