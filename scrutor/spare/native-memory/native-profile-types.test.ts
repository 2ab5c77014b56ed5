/*
 * Drives both native profile types through a profiles panel, with a test backend that answers only
 * when told to. A test calls `show`, which sets `panel` and `backend`, starts a capture, and then
 * lets `serve` send the chunks and the reply, so that it can look at the state in between. The
 * first test runs the real worker, the others a fake one with the same class table. What depends
 * on a loaded graph is polled.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Velsor } from '../../foundation/velsor.ts';
import { HeapSnapshotFakeWorker } from '../../heap/channel/fake-worker.ts';
import type { HeapSnapshotView } from '../../heap/view/heap-snapshot-view.ts';
import { namesOf, numbersOf, rowNamed } from '../../heap/view/testing.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { chooseType, launcherButton, showProfiles, sidebarRows } from '../../profiles/testing.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { nativeWorkerClasses } from './engine/native-worker-classes.ts';
import { NativeMemoryProfileType, NativeSnapshotProfileType } from './native-profile-types.ts';
import { chunksOf, command, graphMeta, page, sendChunks, serve } from './testing.ts';

let panel: ProfilesPanel;
let backend: TestBackend;

/** Without a maker of workers, they are the real ones. */
function show(createWorker?: () => HeapSnapshotFakeWorker): void {
  ({ panel, backend } = showProfiles(() => [
    new NativeSnapshotProfileType(createWorker),
    new NativeMemoryProfileType(createWorker),
  ]));
}

const fakeWorker = () => new HeapSnapshotFakeWorker(nativeWorkerClasses);
const view = () => panel.visibleView as HeapSnapshotView;
const rows = () => namesOf(view().dataGrid);
const firstItem = () => document.querySelector('.heap-snapshot-sidebar-tree-item')!;
/**
 * The sizes in `page` add up to 219648 bytes, which is 214.5 KB and shows as 215.
 */
const loaded = (number: number) => `[Snapshot ${number}: 215\u2009KB]`;

// The dispatcher outlives a test.
afterEach(() => {
  panel.clearResultsButton.element.click();
  // A command without a reply would stay the dispatcher's oldest and swallow the next test's
  // chunks. The captures are cleared before, so these replies reach none of them.
  while (backend.sent(command).length) backend.answer(command);
});

test('a graph in three chunks opens through the real worker as a heap view', async () => {
  show();
  await userEvent.click(launcherButton()!);
  expect(backend.commands).toMatchObject([{ method: command, params: { withGraph: true } }]);
  expect(sidebarRows()).toEqual(['[Snapshot 1: Loading… *]']);
  // The classes then stand by what they retain: 219648, 215040, 9216 and 4096 bytes.
  serve(backend);
  await expect
    .poll(rows)
    .toEqual(['Pellam::Document', 'Pellam::CachedImage', 'Pellam::Bitmap', 'Pellam::HTMLCanvasElement']);
  await expect.poll(sidebarRows).toEqual([loaded(1)]);
  // The document has 512 bytes of its own but retains all 219648, as the root reaches the other
  // objects only through it.
  expect(numbersOf(rowNamed(view().dataGrid, 'Pellam::Document'))).toMatch(/^0\|1 .*\|512 .*\|219648 /);

  rowNamed(view().dataGrid, 'Pellam::CachedImage').expand();
  await expect.poll(rows).toContain('  Pellam::CachedImage @3');
  rowNamed(view().dataGrid, 'Pellam::CachedImage @3').select();
  // The document's edge leads to 7, the logo's base id. This row appears only if that was resolved
  // to the real id, 3.
  await expect.poll(() => namesOf(view().retainmentDataGrid)[0]).toBe('[logo] in Pellam::Document @6');
});

test('a capture cannot be saved, and its view asks the backend nothing', async () => {
  show(fakeWorker);
  panel.toggleRecordButton();
  serve(backend);
  await expect.poll(rows).toContain('Pellam::Bitmap');
  rowNamed(view().dataGrid, 'Pellam::Bitmap').expand();
  await expect.poll(rows).toContain('  Pellam::Bitmap @4');
  const row = rowNamed(view().dataGrid, 'Pellam::Bitmap @4');
  row.select();

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Runs even if an assertion below fails, so the fake clock does not leak into later tests.
  onTestFinished(() => void vi.useRealTimers());
  row.element!.querySelector('.value')!.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  // Gives a delayed hover time to send a command. The capture's own one has been answered and is
  // off the list.
  vi.advanceTimersByTime(5000);
  expect(backend.commands).toEqual([]);
  expect(openMenu(firstItem()).labels).toEqual(['Load…', 'Delete']);
});

test('one capture runs at a time, each type counts its own, and only finished ones can be compared', () => {
  show(fakeWorker);
  const snapshots = panel.getProfileType('NATIVE_SNAPSHOT')!;
  panel.toggleRecordButton();
  panel._showLauncherView();
  chooseType('Capture Native Memory');
  // Refused, though another type is chosen: the first capture still waits for its reply.
  panel.toggleRecordButton();
  expect([backend.sent(command).length, snapshots.getProfiles().length]).toEqual([1, 0]);
  // Nothing is awaited here, because the reply's handler clears `isTemporary` itself, whatever the
  // worker still has to do.
  serve(backend);
  panel.toggleRecordButton();
  expect([snapshots.getProfiles().length, panel.recordButton.toggled]).toEqual([1, false]);
  expect(sidebarRows()).toEqual(['Snapshot 1', 'Snapshot 1'].map(text => expect.stringContaining(text)));
});

/**
 * Passes the header's check of the reply, so that a failure must come from the graph.
 */
const whole = { memoryBlock: {}, graphMeta };
const root = { className: 'Root', id: 2, size: 1 };

// A row holds its title, the chunks, the reply and a part of the expected message. The first three
// are turned down before the graph is read. In the seventh, class index 1 points past a list of
// one string.
test.each<[string, unknown[], object | string, string]>([
  ['an error', chunksOf(page), 'Not here', 'Not here'],
  ['no meta record', chunksOf(page), { memoryBlock: {} }, 'lacks'],
  ['no block', chunksOf(page), { graphMeta }, 'lacks'],
  ['an empty meta record', chunksOf(page), { memoryBlock: {}, graphMeta: {} }, '"id" is missing'],
  ['an edge to nowhere', chunksOf([[{ ...root, edges: { lost: 99 } }]]), whole, 'unknown id 99'],
  ['a negative size', chunksOf([[{ ...root, size: -1 }]]), whole, 'damaged'],
  ['a class beyond the strings', [{ strings: [''], nodes: [1, 0, 2, 1, 0] }], whole, 'node type'],
  ['no graph', [null, { nodes: 5 }], whole, 'no nodes'],
])('%s fails the load once, and the next capture works', async (_, chunks, reply, reason) => {
  show(fakeWorker);
  panel.toggleRecordButton();
  sendChunks(backend, chunks);
  backend.answer(command, reply);
  await expect.poll(() => sidebarRows()[0]).toMatch(/Snapshot 1: Failed to load\.\]?$/);
  launcherButton()!.click();
  serve(backend);
  // The failed capture has used up number 1.
  await expect.poll(() => sidebarRows()[1]).toBe(loaded(2));
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(reason));
});

test('a deleted capture leaves no spinner and no worker, and what comes for it is dropped', async () => {
  const workers: HeapSnapshotFakeWorker[] = [];
  // `push` returns the new length, so the index is that of the worker just added.
  show(() => workers[workers.push(fakeWorker()) - 1]);
  panel.toggleRecordButton();
  const terminate = vi.spyOn(workers[0], 'terminate');
  openMenu(firstItem()).choose('Delete');
  expect([sidebarRows(), terminate.mock.calls.length]).toEqual([[], 1]);

  launcherButton()!.click();
  // Answers the deleted capture, whose command is still the oldest. The second one must stay as it
  // is until the next `serve`.
  serve(backend, [[{ className: 'Stale', id: 9, size: 1 }]]);
  expect(sidebarRows()).toEqual(['[Snapshot 2: Loading… *]']);
  serve(backend);
  await expect.poll(sidebarRows).toEqual([loaded(2)]);
  await expect.poll(() => rows().length).toBe(4);
  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
});
