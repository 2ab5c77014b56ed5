import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { Download } from '../host/files/download.ts';
import { hostile, type TestBackend } from '../network/testing.ts';
import type { ProfilesPanel } from '../profiles/profiles-panel.ts';
import { chooseType, launcherButton, loadFile, showProfiles, sidebarRows } from '../profiles/testing.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { incompleteReply } from '../protocol/foreign.ts';
import { openMenu } from '../ui/menu/testing.ts';
import { View } from '../ui/view/view.ts';
import { HeapSnapshotFakeWorker } from './channel/fake-worker.ts';
import { HeapProfileHeader } from './heap-profile-header.ts';
import { HeapSnapshotProfileType } from './heap-snapshot-profile-type.ts';
import { HeapProfilerDispatcher } from './model/heap-profiler-dispatcher.ts';
import { buildSnapshot } from './testing.ts';
import { TrackingHeapSnapshotProfileType } from './tracking/tracking-profile-type.ts';

const text = buildSnapshot({ Window: { size: 90, edges: ['😀'] }, '😀': { id: 41 } });
const size = '100\u2009B';

let panel: ProfilesPanel;
let backend: TestBackend;
let snapshots: HeapSnapshotProfileType;
let recordings: TrackingHeapSnapshotProfileType;
let runningWorkers: Set<HeapSnapshotFakeWorker>;

class CountedWorker extends HeapSnapshotFakeWorker {
  override terminate(): void {
    runningWorkers.delete(this);
    super.terminate();
  }
}

beforeEach(() => {
  // Like the real one, this view asks for the snapshot when it is told that there is one.
  vi.spyOn(HeapProfileHeader.prototype, 'createView').mockImplementation(function (this: HeapProfileHeader) {
    return Object.assign(new View(), { profile: this, _refreshView: () => this.load(() => {}) }) as never;
  });
  runningWorkers = new Set();
  const createWorker = () => [...runningWorkers.add(new CountedWorker())].at(-1)!;
  const shown = showProfiles(() => {
    Velsor.heapProfilerDispatcher = new HeapProfilerDispatcher();
    return [new HeapSnapshotProfileType(createWorker), new TrackingHeapSnapshotProfileType(createWorker)];
  });
  ({ panel, backend } = shown);
  [snapshots, recordings] = shown.types;
});
afterEach(() => vi.restoreAllMocks());

const report = (event: string, params?: object) => backend.report(`HeapProfiler.${event}`, params);
const answer = (command: string, error?: string) => backend.answer(`HeapProfiler.${command}`, error);
const sent = (command: string) => backend.sent(`HeapProfiler.${command}`).map(({ params }) => params);
const errors = () => vi.mocked(Velsor.showErrorMessage).mock.calls.flat();
const reportTaken = (uid: number) =>
  report('addProfileHeader', { header: { uid, title: `Snapshot ${uid}` } });

function stream(chunks: string[], error?: string): void {
  for (const chunk of chunks) report('addHeapSnapshotChunk', { uid: 1, chunk });
  answer('getHeapSnapshot', error);
}

function cut(count: number): string[] {
  const length = Math.ceil(text.length / count);
  return Array.from({ length: count }, (_, piece) => text.slice(piece * length, (piece + 1) * length));
}

/** Its text has been asked for. */
function takeSnapshot(): HeapProfileHeader {
  panel.toggleRecordButton();
  reportTaken(1);
  return snapshots.getProfile(1)!;
}

function startRecording(): HeapProfileHeader {
  panel._showLauncherView();
  chooseType('Record');
  panel.toggleRecordButton();
  return recordings.profileBeingRecorded()!;
}

describe('taking a snapshot', () => {
  test('from the click to its size, and to its removal', async () => {
    panel.toggleRecordButton();
    panel.toggleRecordButton();
    expect(sent('takeHeapSnapshot')).toEqual([{ reportProgress: true }]);
    answer('takeHeapSnapshot');
    report('reportHeapSnapshotProgress', { done: 21, total: 50 });
    expect(sidebarRows()).toEqual(['Snapshotting…: 42% *']);
    reportTaken(1);
    expect(sidebarRows()).toEqual(['[Snapshot 1: Loading… *]']);

    const header = snapshots.getProfile(1)!;
    const loaded = new Promise(resolve => header.load(resolve));
    expect(sent('getHeapSnapshot')).toEqual([{ uid: 1 }]);
    stream(cut(50));
    expect(await loaded).toMatchObject({ nodeCount: 4 });
    expect([sidebarRows(), header.maxJSObjectId]).toEqual([[`[Snapshot 1: ${size}]`], 0]);

    panel._removeProfileHeader(header);
    expect([sent('removeProfile'), runningWorkers.size, errors()]).toEqual([[{ uid: 1 }], 0, []]);
  });

  test('a snapshot gets its text, also when a former one has the same number', async () => {
    takeSnapshot();
    stream([text]);
    await expect.poll(sidebarRows).toEqual([`[Snapshot 1: ${size}]`]);
    takeSnapshot();
    stream([text]);
    await expect.poll(sidebarRows).toEqual([`Snapshot 1: ${size}`, `[Snapshot 1: ${size}]`]);
  });

  test.each([
    ['a refusal', () => answer('takeHeapSnapshot', 'No heap')],
    ['a record without a uid', () => report('addProfileHeader', { header: hostile })],
  ])('%s takes the placeholder away, and the next one gets its own record', (_, fail) => {
    panel.toggleRecordButton();
    fail();
    expect([sidebarRows(), errors().length]).toEqual([[], 1]);
    expect(takeSnapshot().title).toBe('Snapshot 1');
  });

  test('records go to the requests in their order, also when one is deleted or a file is loading', async () => {
    panel.toggleRecordButton();
    panel._removeProfileHeader(snapshots.profileBeingRecorded()!);
    startRecording();
    panel.toggleRecordButton();
    panel._showLauncherView();
    chooseType('Take');
    panel.toggleRecordButton();

    reportTaken(1);
    answer('takeHeapSnapshot');
    report('reportHeapSnapshotProgress', { done: 1, total: 2 });
    expect(sidebarRows()).toEqual(['Snapshotting…', '[Recording…: 50% *]']);
    expect(sent('removeProfile')).toEqual([{ uid: 1 }]);
    reportTaken(2);
    reportTaken(3);
    loadFile('old.heapsnapshot', text);
    reportTaken(4);
    expect([snapshots, recordings].map(type => type.getProfiles().map(({ uid }) => uid))).toEqual([[3], [2]]);
    await expect.poll(sidebarRows).toContain(`old: ${size}`);
  });

  test('a snapshot that is deleted while it loads ends its worker', () => {
    panel._removeProfileHeader(takeSnapshot());
    stream([text]);
    expect([runningWorkers.size, errors()]).toEqual([0, []]);
  });
});

describe('when the backend falls silent', () => {
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  test('a snapshot that nothing is heard of says so, and is kept when it comes after all', () => {
    panel.toggleRecordButton();
    vi.advanceTimersByTime(29_000);
    report('reportHeapSnapshotProgress', { done: 21, total: 50 });
    vi.advanceTimersByTime(29_000);
    expect(sidebarRows()).toEqual(['Snapshotting…: 42% *']);
    vi.advanceTimersByTime(1000);
    expect(sidebarRows()).toEqual(['Snapshotting…: The phone has not answered.']);
    reportTaken(1);
    expect(sidebarRows()).toEqual(['[Snapshot 1: Loading… *]']);
  });

  test.each([
    ['a snapshot', () => snapshots, () => panel.toggleRecordButton(), 'Snapshotting…'],
    [
      'a recording',
      () => recordings,
      () => {
        startRecording();
        panel.toggleRecordButton();
      },
      'Recording…',
    ],
  ])('%s that never comes makes room for the next one', (_, typeOf, take, title) => {
    take();
    const lost = typeOf().profileBeingRecorded()!;
    vi.advanceTimersByTime(30_000);
    expect([panel.whyBusy(typeOf()), typeOf().getProfiles()]).toEqual([undefined, []]);
    take();
    expect(sidebarRows().map(row => row.replace(/[[\]]/g, ''))).toEqual([
      `${title}: The phone has not answered.`,
      title,
    ]);
    backend.commands.length = 0;
    panel._removeProfileHeader(lost);
    expect(backend.commands).toEqual([]);
  });

  test('a snapshot does without the last answer, but not without the rest of its text', () => {
    takeSnapshot();
    for (const [index, state] of ['The phone has not answered.', size].entries()) {
      report('addHeapSnapshotChunk', { uid: 1, chunk: cut(2)[index] });
      vi.advanceTimersByTime(40_000);
      expect(sidebarRows()).toEqual([`[Snapshot 1: ${state}]`]);
    }
  });

  test('a snapshot that never came keeps nothing from the next one, once it is deleted', () => {
    panel.toggleRecordButton();
    backend.commands.length = 0;
    panel._removeProfileHeader(snapshots.profileBeingRecorded()!);
    panel.toggleRecordButton();
    reportTaken(2);
    answer('takeHeapSnapshot');
    vi.advanceTimersByTime(6000);
    expect([sidebarRows(), errors()]).toEqual([['[Snapshot 2: Loading… *]'], []]);
    expect(sent('removeProfile')).toEqual([]);
  });

  test('a snapshot that no answer follows goes to the first request that waits', () => {
    const recording = startRecording();
    panel.toggleRecordButton();
    panel._showLauncherView();
    chooseType('Take');
    panel.toggleRecordButton();
    reportTaken(1);
    expect(recording.title).toBe('Recording…');
    vi.advanceTimersByTime(6000);
    expect([recording.title, snapshots.profileBeingRecorded()?.title]).toEqual([
      'Snapshot 1',
      'Snapshotting…',
    ]);
  });

  test('a recording whose stop is never answered keeps no statistics from the next one', () => {
    panel._removeProfileHeader(startRecording());
    backend.commands.length = 0;
    const { ids } = startRecording()._profileSamples!;
    answer('startTrackingHeapObjects');
    report('lastSeenObjectId', { lastSeenObjectId: 9, timestamp: 1000 });
    expect(ids).toEqual([9]);
  });

  test('a file waits for the snapshot that is being taken, but not for long', () => {
    panel.toggleRecordButton();
    loadFile('early.heapsnapshot', text);
    vi.advanceTimersByTime(6000);
    loadFile('late.heapsnapshot', text);
    expect(sidebarRows()).toEqual(['Snapshotting…', 'late: Loading… *']);
  });

  test('a snapshot whose command is answered first has time for as long as there is progress', () => {
    panel.toggleRecordButton();
    answer('takeHeapSnapshot');
    for (let done = 1; done < 5; done++) {
      vi.advanceTimersByTime(4000);
      report('reportHeapSnapshotProgress', { done, total: 5 });
    }
    reportTaken(1);
    expect([sidebarRows(), errors()]).toEqual([['[Snapshot 1: Loading… *]'], []]);
  });

  test('a snapshot that went with its page gets no time from the next one, nor its record', () => {
    for (const pause of [3000, 1000]) {
      panel.toggleRecordButton();
      answer('takeHeapSnapshot');
      report('reportHeapSnapshotProgress', { done: 1, total: 5 });
      if (pause === 3000) report('resetProfiles');
      vi.advanceTimersByTime(pause);
    }
    for (let done = 2; done < 5; done++) {
      report('reportHeapSnapshotProgress', { done, total: 5 });
      vi.advanceTimersByTime(1000);
    }
    reportTaken(1);
    expect([sidebarRows(), errors()]).toEqual([['[Snapshot 1: Loading… *]'], []]);
  });

  test('an answer that no record follows is a refusal', () => {
    panel.toggleRecordButton();
    answer('takeHeapSnapshot');
    vi.advanceTimersByTime(6000);
    expect([sidebarRows(), errors()]).toEqual([[], [expect.stringContaining(incompleteReply)]]);
  });
});

test('while a file loads, the record button is grey and says why', async () => {
  const buttons = () =>
    [panel.recordButton.element, launcherButton()!].map(({ disabled, title }) => [disabled, title]);
  loadFile('saved.heapsnapshot', text);
  expect(buttons()).toEqual(Array(2).fill([true, 'A file is being loaded.']));
  await expect.poll(buttons).toEqual([
    [false, 'Take heap snapshot.'],
    [false, ''],
  ]);
});

describe('a load that fails', () => {
  test.each([
    ['No such snapshot', () => stream([text], 'No such snapshot')],
    ['Snapshot token not found', () => stream([])],
    ['Incomplete JSON', () => stream(cut(2).slice(0, 1))],
    ['JSON', () => stream(['{"snapshot":{oops}', '"nodes"', '['])],
    ['Invalid toNodeIndex 95', () => stream([text.replace(/15\],\n"strings"/, '95],"strings"')])],
    ['Out of memory', () => [...runningWorkers][0].dispatchEventToListeners('error', 'Out of memory')],
  ])('%s', async (reason, fail) => {
    const header = takeSnapshot();
    fail();
    await expect.poll(sidebarRows).toEqual([expect.stringMatching(/Snapshot 1: Failed to load\.]?$/)]);
    header.load(() => {});
    expect(errors()).toEqual([expect.stringMatching(new RegExp(`'Snapshot 1'.*${reason}`))]);
    expect([runningWorkers.size, snapshots.getProfiles(), header.canSaveToFile()]).toEqual([0, [], false]);
  });

  test('a file that cannot be read leaves the type free for the next', async () => {
    vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValueOnce(new DOMException('Gone', 'NotFoundError'));
    loadFile('lost.heapsnapshot', text);
    await expect.poll(sidebarRows).toEqual(["lost: 'lost.heapsnapshot' not found."]);
    expect(runningWorkers.size).toBe(0);

    loadFile('kept.heapsnapshot', text);
    await expect.poll(() => snapshots.getProfiles()[0]?.maxJSObjectId).toBe(41);
    const [header] = snapshots.getProfiles();
    expect(header.canSaveToFile()).toBe(false);
    panel._removeProfileHeader(header);
    expect(backend.commands).toEqual([]);
  });
});

describe('saving', () => {
  let files: Blob[];
  let header: HeapProfileHeader;

  beforeEach(async () => {
    files = [];
    const pieces: string[] = [];
    vi.spyOn(Download.prototype, 'append').mockImplementation(piece => pieces.push(piece));
    // A blob encodes each of its pieces by itself.
    vi.spyOn(Download.prototype, 'save').mockImplementation(async () => {
      files.push(new Blob(pieces.splice(0)));
    });
    header = takeSnapshot();
    stream(cut(4));
    await expect.poll(() => header.canSaveToFile()).toBe(true);
  });

  async function startSave(): Promise<void> {
    header.saveToFile();
    await expect.poll(() => sent('getHeapSnapshot')).toHaveLength(1);
  }

  test('the file has every chunk, however many come, and no broken character', async () => {
    const middle = text.indexOf('😀') + 1;
    for (const chunks of [[text.slice(0, middle), text.slice(middle)], cut(9)]) {
      await startSave();
      expect([sidebarRows(), header.canSaveToFile()]).toEqual([['[Snapshot 1: Saving… 0%]'], false]);
      report('addHeapSnapshotChunk', { uid: 1, chunk: chunks[0] });
      await expect.poll(sidebarRows).toEqual(['[Snapshot 1: Saving… 25%]']);
      stream(chunks.slice(1));
      await expect.poll(() => files).toHaveLength(1);
      expect(await files.pop()!.text()).toBe(text);
      expect(sidebarRows()).toEqual([`[Snapshot 1: ${size}]`]);
    }
  });

  test('is offered no more when the connection has gone', () => {
    const labels = () => openMenu(document.querySelector('.heap-snapshot-sidebar-tree-item')!).labels;
    expect(labels()).toEqual(['Load…', 'Save…', 'Delete']);
    vi.spyOn(ScrutorBackend, 'isConnectionClosed', 'get').mockReturnValue(true);
    expect(labels()).toEqual(['Load…', '(Save… (the connection is closed))', 'Delete']);
  });

  test('a refusal, an answer without text and a deletion leave no file', async () => {
    const closed = vi.spyOn(Velsor.fileManager, 'close');
    const endings = [
      () => stream(cut(4).slice(0, 2), 'Gone'),
      () => stream([]),
      () => {
        report('addHeapSnapshotChunk', { uid: 1, chunk: text });
        panel._removeProfileHeader(header);
        stream([text]);
      },
    ];
    for (const [count, end] of endings.entries()) {
      await startSave();
      end();
      await expect.poll(() => closed.mock.calls).toHaveLength(count + 1);
    }
    expect(files).toEqual([]);
    expect(errors()).toEqual(["Failed to save 'Snapshot 1': Gone", expect.stringContaining('lacks')]);
    expect(runningWorkers.size).toBe(0);
  });
});

describe('recording allocations', () => {
  test('the samples grow until the snapshot is there, and no new recording starts before it', () => {
    const samples = startRecording()._profileSamples!;
    report('heapStatsUpdate', { statsUpdate: [0, 10, 500, 0, 2, 200, -1, 1, 1, 1e9, 1, 1, hostile] });
    report('lastSeenObjectId', { lastSeenObjectId: 9, timestamp: 1000 });
    report('lastSeenObjectId', { lastSeenObjectId: hostile });
    panel.toggleRecordButton();
    report('heapStatsUpdate', { statsUpdate: [2, 1, 30] });
    report('lastSeenObjectId', { lastSeenObjectId: 21, timestamp: 31_001 });
    panel.toggleRecordButton();
    expect([panel.recordButton.toggled, sent('startTrackingHeapObjects').length]).toEqual([false, 1]);

    reportTaken(1);
    report('lastSeenObjectId', { lastSeenObjectId: 99, timestamp: 40_000 });
    expect(samples).toEqual({
      sizes: [200, undefined, 30],
      max: [500, undefined, 30],
      ids: [9, undefined, 21],
      timestamps: [1000, undefined, 31_001],
      totalTime: 60_000,
    });
    expect(sent('getHeapSnapshot')).toEqual([{ uid: 1 }]);
  });

  test.each([
    ['deleted', (header: HeapProfileHeader) => panel._removeProfileHeader(header)],
    ['reset by the backend', () => report('resetProfiles')],
  ])('a recording that is %s stops, and what it still sends reaches no other', (_, end) => {
    end(startRecording());
    expect([panel.recordButton.toggled, sent('stopTrackingHeapObjects').length]).toEqual([false, 1]);

    const next = startRecording();
    report('lastSeenObjectId', { lastSeenObjectId: 9, timestamp: 1000 });
    reportTaken(1);
    answer('stopTrackingHeapObjects');
    report('lastSeenObjectId', { lastSeenObjectId: 11, timestamp: 2000 });
    expect([next.title, next._profileSamples!.ids, sent('removeProfile')]).toEqual([
      'Recording…',
      [11],
      [{ uid: 1 }],
    ]);
  });

  test.each([
    [['start'], false],
    [['stop'], true],
    [['start', 'stop'], true],
  ])('a refused %j ends in one error and a free button', (refused, isStopped) => {
    startRecording();
    if (isStopped) panel.toggleRecordButton();
    for (const command of refused) backend.answer(`HeapProfiler.${command}TrackingHeapObjects`, 'No heap');
    expect([sidebarRows(), panel.recordButton.toggled, errors().length]).toEqual([[], false, 1]);
    expect(sent('stopTrackingHeapObjects')).toEqual([]);
    expect(startRecording().title).toBe('Recording…');
  });
});
