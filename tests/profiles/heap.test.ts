/*
 * Tests the heap profiler's panel: snapshots, recorded allocations, and files that are loaded.
 * Some tests use the stored data of the shop page, others a phone that refuses or ignores the
 * commands, and files are built with HeapBuilder so that classes, sizes and ids are known.
 * Recording and loading take time, so the helpers return when the entry's title says that the work
 * has ended. Workers are counted as well, because a deleted snapshot or a failed load must not
 * leave one running.
 */
import type { Locator } from 'playwright';
import { expect } from 'vitest';
import { HeapBuilder } from '../../phone/page/heap/heap-builder.ts';
import { test } from '../browser.ts';
import { Profiles } from './testing.ts';

const storedData = 'scrutor.html?page=2';
/**
 * The scripted phones refuse or ignore this whole set, so that neither a start nor a clean-up gets
 * a normal answer.
 */
const heapCommands = [
  'enable',
  'takeHeapSnapshot',
  'startTrackingHeapObjects',
  'stopTrackingHeapObjects',
  'removeProfile',
].map(command => `HeapProfiler.${command}`);

const mainRows = (profiles: Profiles) => profiles.find('.views-container tr.revealed');
const names = (rows: Locator) => rows.locator('.object-column').allTextContents();
const rowOf = (profiles: Profiles, name: string | RegExp) =>
  mainRows(profiles).filter({
    has: profiles.page.locator('.object-column').getByText(name, { exact: true }),
  });
const showView = (profiles: Profiles, label: string) =>
  profiles.find('.heap-view-select').selectOption({ label });
const workerCount = ({ page }: Profiles) =>
  page.workers().filter(worker => worker.url().includes('heap')).length;

async function chooseType(profiles: Profiles, name: string): Promise<void> {
  // The launcher with the types shows when the "Profiles" entry is selected, so this works from an
  // open profile too.
  await profiles.item('Profiles').click();
  await profiles.find('.profile-launcher-view label').filter({ hasText: name }).click();
}

async function takeSnapshot(profiles: Profiles, title: string): Promise<void> {
  await profiles.recordButton.click();
  // The title ends with the size once the snapshot is complete. The dot before MB stands for the
  // space, of whatever kind it is.
  await expect
    .poll(async () => (await profiles.items()).at(-1))
    .toMatch(new RegExp(`^${title}: [\\d.]+.MB$`));
  // The size in the title does not mean that the rows are there, so the view is waited for
  // separately.
  await rowOf(profiles, 'Product').waitFor();
}

/** Returns when the load has ended, well or badly. */
async function load(profiles: Profiles, name: string, text: string): Promise<void> {
  await profiles.load(`${name}.heapsnapshot`, text);
  await expect.poll(async () => (await profiles.items()).at(-1)).toMatch(new RegExp(`^${name}: [^*]*$`));
}

/** A global object that holds one object of each class; the ids begin at `firstId`. */
function heapOf(classNames: string[], firstId = 101): HeapBuilder {
  const heap = new HeapBuilder();
  const root = heap.add('synthetic', '', 0);
  const global = heap.add('object', 'Global', 100);
  heap.link(root, 'shortcut', 'global', global);
  // Sizes fall from 50, so rows sorted by size keep the order of the names. Ids go up in steps of
  // two: with a first id of 101 the second class gets 101 + 2 * 1 = 103, and with 11 it gets 13.
  for (const [index, name] of classNames.entries())
    heap.append(global, heap.add('object', name, 50 - index, firstId + 2 * index));
  return heap;
}

test('two snapshots lead to a leak and to what holds it; the view outlives its base', async ({ open }) => {
  const page = await open(storedData);
  const profiles = await Profiles.show(page);
  await chooseType(profiles, 'Take Heap Snapshot');
  await takeSnapshot(profiles, 'Snapshot 1');
  await takeSnapshot(profiles, 'Snapshot 2');
  await showView(profiles, 'Comparison');
  // Of all classes only those that changed between the snapshots are listed.
  await expect.poll(() => names(mainRows(profiles))).toEqual(['CartListener', '(closure)']);
  expect(await rowOf(profiles, 'CartListener').locator('.countDelta-column').textContent()).toBe('+12');

  await rowOf(profiles, 'CartListener').locator('.object-column').click();
  await page.keyboard.press('ArrowRight');
  const leaked = mainRows(profiles).filter({ hasText: 'CartListener @' }).first().locator('.object-column');
  const name = await leaked.textContent();
  await leaked.click();
  // The path of what holds the object: a place in an array, which is the listeners property of the
  // cart.
  await expect
    .poll(() => names(profiles.find('.retaining-paths-view tr.revealed')))
    .toEqual([expect.stringMatching(/^\[12\] in Array @/), expect.stringMatching(/^listeners in Cart @/)]);

  await leaked.click({ button: 'right' });
  await page.locator('.soft-context-menu').getByText('Reveal in Dominators View').click();
  const marked = profiles.find('.highlighted-row .object-column');
  // The name includes the object's id, so this is the same object and not just one of its class.
  expect(await marked.textContent()).toBe(name);
  expect(await profiles.find('.sidebar-tree-item.selected .title').textContent()).toBe('Snapshot 2');
  await marked.locator('.value').hover();
  await page.locator('.popover', { hasText: 'cartchanged' }).waitFor();

  await showView(profiles, 'Comparison');
  // One worker for each snapshot; deleting the first must end its worker and leave the other.
  expect(workerCount(profiles)).toBe(2);
  await profiles.choose('Snapshot 1', 'Delete');
  await expect.poll(() => workerCount(profiles)).toBe(1);
  await profiles.item('Snapshot 2').click();
  // The base is gone, so the snapshot can be compared with itself alone, which gives no rows.
  expect(await profiles.find('.heap-base-select option').allTextContents()).toEqual(['Snapshot 2']);
  await expect.poll(() => mainRows(profiles).count()).toBe(0);
  // Another view still works, so the remaining snapshot did not depend on the deleted one.
  await showView(profiles, 'Containment');
  await mainRows(profiles).filter({ hasText: 'Window / shop.test' }).waitFor();
});

test('allocations grow as bars, and a window over them selects the classes of that time', async ({
  open,
}) => {
  const page = await open(storedData);
  const profiles = await Profiles.show(page);
  await chooseType(profiles, 'Record Heap Allocations');
  await profiles.button.click();
  const barCount = () =>
    profiles.find('.heap-recording-overview-canvas').evaluate((canvas: HTMLCanvasElement) => {
      // A canvas without width has no pixels to read, and getImageData would throw.
      if (!canvas.width) return 0;
      // Takes one line of pixels near the bottom, which bars of different heights all cross.
      const { data } = canvas.getContext('2d')!.getImageData(0, canvas.height - 2, canvas.width, 1);
      const isBlue = (x: number) => x >= 0 && data[4 * x + 2] > data[4 * x] + 60;
      // Counts the left edges of blue runs: with blue at 3, 4, 5 and 9 only 3 and 9 have no blue
      // neighbour on the left, so there are 2 bars. Index -1 counts as not blue.
      return Array.from({ length: canvas.width }, (_, x) => x).filter(x => isBlue(x) && !isBlue(x - 1))
        .length;
    });
  await expect.poll(barCount).toBeGreaterThan(1);
  // A second, higher mark shows that bars are added while the recording runs.
  await expect.poll(barCount).toBeGreaterThan(7);
  await profiles.recordButton.click();
  await rowOf(profiles, 'Product').waitFor();

  const { x, y } = (await profiles.find('#heap-recording-view').boundingBox())!;
  const select = async (from: number, to: number) => {
    await page.mouse.move(x + from, y + 60);
    await page.mouse.down();
    // Moves in three steps, so that the drag passes through points in between.
    await page.mouse.move(x + to, y + 60, { steps: 3 });
    await page.mouse.up();
  };
  const selectedSize = () => profiles.find('.heap-selected-size').textContent();
  // An early stretch, in which the listeners and their closures were allocated.
  await select(12, 50);
  await expect.poll(() => names(mainRows(profiles))).toEqual(['CartListener', '(closure)']);
  expect(await selectedSize()).toMatch(/^Selected size: [\d.]+.KB$/);
  // A stretch in which nothing was allocated: the size is 0 and the rows go.
  await select(800, 900);
  await expect.poll(selectedSize).toMatch(/^Selected size: 0.B$/);
  await expect.poll(() => mainRows(profiles).count()).toBe(0);
  const filter = profiles.find('.heap-filter-select');
  expect(await filter.locator('option:checked').textContent()).toBe('Objects allocated in the selected time');
  await filter.selectOption('All objects');
  await rowOf(profiles, 'Product').waitFor();
  // The space before the 0 matters: a size such as 10 B would not count as empty.
  await expect.poll(selectedSize).not.toMatch(/ 0.B$/);
});

test('deleting a running recording frees the button and stops the backend', async ({ open, phone }) => {
  const profiles = await Profiles.show(await open(storedData));
  await chooseType(profiles, 'Record Heap Allocations');
  await profiles.button.click();
  // The asterisk marks an entry that is still at work.
  await expect.poll(profiles.items).toEqual(['Recording… *']);
  await profiles.choose('Recording…', 'Delete');
  // Deleting must reach the phone as well: tracking is stopped, and the profile is removed there.
  await phone.command('HeapProfiler.stopTrackingHeapObjects');
  await phone.command('HeapProfiler.removeProfile');
  expect([await profiles.items(), await profiles.button.textContent()]).toEqual([[], 'Start']);
  expect(await profiles.recordButton.getAttribute('class')).not.toContain('toggled-on');
});

test('a backend that refuses gives one error for each attempt, and files still load', async ({
  open,
  phone,
}) => {
  for (const command of heapCommands) phone.refuse(command, 'no');
  const profiles = await Profiles.show(await open());
  await chooseType(profiles, 'Take Heap Snapshot');
  await profiles.button.click();
  await expect.poll(profiles.errors).toEqual(['Failed to take a heap snapshot: no']);
  await chooseType(profiles, 'Record Heap Allocations');
  await profiles.button.click();
  // The first error is the one from the snapshot. Comparing the whole rest shows that the second
  // attempt added exactly one.
  await expect
    .poll(async () => (await profiles.errors()).slice(1))
    .toEqual(['Failed to record heap allocations: no']);
  expect([await profiles.items(), await profiles.button.textContent()]).toEqual([[], 'Start']);

  // Loading a file needs no answer from the phone.
  await load(profiles, 'kept', heapOf(['Kept']).text());
  await profiles.item('kept').click();
  await rowOf(profiles, 'Kept').waitFor();
});

test('a backend that never answers leaves placeholders that can be deleted', async ({ open, phone }) => {
  for (const command of heapCommands) phone.ignore(command);
  const page = await open();
  const profiles = await Profiles.show(page);
  await chooseType(profiles, 'Take Heap Snapshot');
  await profiles.button.click();
  await profiles.choose('Snapshotting…', 'Delete');
  await chooseType(profiles, 'Record Heap Allocations');
  // Starts and then stops. The stop is not answered either, so the entry stays as a placeholder.
  await profiles.recordButton.click();
  await profiles.recordButton.click();
  await profiles.choose('Recording…', 'Delete');
  expect([await profiles.items(), await profiles.button.textContent()]).toEqual([[], 'Start']);

  await load(profiles, 'kept', heapOf(['Kept']).text());
  await profiles.item('kept').click();
  await rowOf(profiles, 'Kept').waitFor();
  expect(await page.locator('#error-warning-count').isVisible()).toBe(false);
});

test('damaged files say why they fail and leave no worker; odd class names are rows like any other', async ({
  open,
}) => {
  const profiles = await Profiles.show(await open(storedData));
  const oddNames = ['constructor', '__proto__', '<img src=x>'];
  const sound = heapOf(oddNames).text();
  const astray = heapOf([]);
  // The heap has just the root and the global object, so an edge to node 99 leads nowhere, while
  // the JSON itself is valid.
  astray.link(1, 'property', 'nowhere', 99);
  await load(profiles, 'base', heapOf(oddNames, 11).text());
  await load(profiles, 'sound', sound);
  await load(profiles, 'hello', 'hello');
  // Cuts the text shortly before its edges begin, so the file ends in the middle of a snapshot.
  await load(profiles, 'half', sound.slice(0, sound.indexOf('"edges"') - 10));
  await load(profiles, 'astray', astray.text());
  // The first two entries are the sound files.
  expect((await profiles.items()).slice(2)).toEqual(
    ['hello', 'half', 'astray'].map(name => `${name}: Failed to load.`),
  );
  await expect
    .poll(async () => (await profiles.errors()).filter(text => text.includes('Failed to load')))
    .toEqual([
      expect.stringMatching(/'hello': .*Snapshot token not found/),
      expect.stringMatching(/'half': ./),
      expect.stringMatching(/'astray': Invalid toNodeIndex/),
    ]);
  // The workers of the two sound files; the three failed loads have given theirs up.
  await expect.poll(() => workerCount(profiles)).toBe(2);

  await profiles.item('sound').click();
  // Sorted by size: 100 for the global object, then 50, 49 and 48.
  await expect.poll(() => names(mainRows(profiles))).toEqual(['Global', ...oddNames]);
  await showView(profiles, 'Comparison');
  expect(await profiles.find('.heap-base-select option').allTextContents()).toEqual(['base', 'sound']);
  // Objects are matched by id. The ids of the odd classes differ between the files, so all three
  // are listed, while the global object is the same in both and is not.
  await expect.poll(() => names(mainRows(profiles))).toEqual(oddNames);
  await rowOf(profiles, '__proto__').locator('.object-column').click();
  await profiles.page.keyboard.press('ArrowRight');
  // Rows 0 and 1 are the first two classes. Below the opened one comes the object that is new, 103
  // from this file, and then the one that is gone, 13 from the base.
  await expect
    .poll(async () => (await names(mainRows(profiles))).slice(2, 4))
    .toEqual(['__proto__ @103', '__proto__ @13']);

  await chooseType(profiles, 'Take Heap Snapshot');
  // Failed loads do not get in the way of a new snapshot, and loaded files do not count in its
  // number.
  await takeSnapshot(profiles, 'Snapshot 1');
});
