/*
 * Drives the timeline model against a backend double and checks its state, the records it holds
 * and the events it sends. Commands wait there until a test answers them by name, so the time
 * between a request and its answer can be examined, and answers can come in an order the test
 * picks. Records and the console's announcements are pushed in the same way and reach the model
 * through the shared manager. The helpers read `backend`, `model` and `events`, which are set anew
 * before each test.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { longestWait } from '../../foundation/edit-queue.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import { nested, push, record, startTimelineManager } from '../testing.ts';
import { TimelineModel } from './timeline-model.ts';

let backend: TestBackend;
let model: TimelineModel;
/**
 * The listeners look this variable up when they fire, so a test can assign an empty list midway
 * and go on collecting.
 */
let events: string[];

/**
 * The timeline commands that still have no answer, in the order they were sent.
 */
const waiting = () =>
  backend.commands.map(({ method }) => method).filter(name => name.startsWith('Timeline.'));
const types = () => model.records.map(({ type }) => type);
const fromConsole = (event: string) => backend.report(`Timeline.${event}`, { consoleTimeline: true });

/**
 * Leaves the model in "recording" with the next record due to clear the held ones, since the
 * answer sets `_beginsAnew`.
 */
function startRecording(): void {
  model.startRecording(true);
  backend.answer('Timeline.start');
}

beforeEach(() => {
  // Has to come before the model, whose field initialiser takes `Velsor.timelineManager` and whose
  // constructor listens to it.
  backend = startTimelineManager();
  // Without a panel descriptor the dispatcher holds nothing back, so what the console announces
  // reaches the model at once.
  Velsor.scrutorView = { panelDescriptor: () => undefined } as unknown as ScrutorView;
  // The settings outlive a test, and one below switches this off.
  settings.timelineCaptureStacks.set(true);
  model = new TimelineModel();
  events = [];
  for (const type of ['RecordsCleared', 'RecordingStarted', 'RecordingStopped'] as const) {
    model.addEventListener(type, () => events.push(type));
  }
});

describe('recording', () => {
  test('lasts from the answer to the start until the answer to the stop, refused or not', () => {
    model._addRecord(record('Old', 1));
    model.startRecording(true);
    expect(backend.sent('Timeline.start')[0].params).toEqual({
      maxCallStackDepth: 30,
      bufferEvents: false,
      includeDomCounters: true,
      includeGPUEvents: false,
    });
    // Dropped: collecting begins with the answer, not with the request.
    push(backend, record('Early', 2));
    backend.answer('Timeline.start');
    push(backend, record('First', 3));
    model.stopRecording();
    // Still kept, because `_collectionEnabled` lasts until the stop is answered.
    push(backend, record('Last', 4));
    expect(model.state).toBe('stopping');
    while (waiting().includes('Timeline.stop')) backend.answer('Timeline.stop', 'No');
    push(backend, record('Late', 5));
    expect(types()).toEqual(['First', 'Last']);
    // The clearing comes second: it waits for the first new record, not for the start.
    expect(events).toEqual(['RecordingStarted', 'RecordsCleared', 'RecordingStopped']);
  });

  test('asks for no stacks when they are switched off', () => {
    settings.timelineCaptureStacks.set(false);
    model.startRecording(true);
    expect(backend.sent('Timeline.start')[0].params?.maxCallStackDepth).toBe(0);
  });

  test('what is held stays until the first new record comes, which may be never', () => {
    fromConsole('started');
    model.startRecording(true);
    // The console's recording already collects, and only a granted start would make this record
    // clear the list.
    push(backend, record('Old', 1));
    // The refusal also ends the console's recording, as the reference given back sends a stop to
    // the backend.
    backend.answer('Timeline.start', 'No timeline here');
    backend.answer('Timeline.stop');
    events = [];
    startRecording();
    model.stopRecording();
    // Ending resets `_beginsAnew`, so the unused wish to clear does not pass to the console's
    // recording that follows.
    backend.answer('Timeline.stop');
    fromConsole('started');
    push(backend, record('Console', 2));
    fromConsole('stopped');
    expect([types(), events]).toEqual([
      ['Old', 'Console'],
      ['RecordingStarted', 'RecordingStopped', 'RecordingStarted', 'RecordingStopped'],
    ]);
  });

  test('holds one reference however often it is started; a further start only begins anew', () => {
    model.startRecording(true);
    model.startRecording(true);
    backend.answer('Timeline.start');
    push(backend, record('Paint', 1), record('Paint', 2));
    // Sends no command: the model has its reference, so this only marks the next record, the first
    // Layout, as the one that clears both Paints.
    model.startRecording(true);
    push(backend, record('Layout', 3), record('Layout', 4));
    expect([types(), model.state]).toEqual([['Layout', 'Layout'], 'recording']);
    model.stopRecording();
    model.stopRecording();
    expect(waiting()).toEqual(['Timeline.stop']);
    backend.answer('Timeline.stop');
    expect(model.state).toBe('idle');
  });

  // With the stop answered first, the model passes through "starting" to "recording". With the
  // start first, it goes straight to "recording" and the late stop no longer counts. With the stop
  // alone, it collects nothing and keeps Old.
  test.each([
    [['stop', 'start'], 'recording', ['New']],
    [['start', 'stop'], 'recording', ['New']],
    [['stop'], 'starting', ['Old']],
  ])('a start during a stop follows it; answered: %j', (answers, state, held) => {
    startRecording();
    push(backend, record('Old', 1));
    model.stopRecording();
    model.startRecording(true);
    // Changes nothing, as the first of the two already holds the reference for the recording to
    // come.
    model.startRecording(true);
    expect(waiting()).toEqual(['Timeline.stop', 'Timeline.start']);
    for (const answer of answers) backend.answer(`Timeline.${answer}`);
    push(backend, record('New', 2));
    expect([model.state, types()]).toEqual([state, held]);
    model.stopRecording();
    backend.answer('Timeline.start');
    backend.answer('Timeline.stop');
    expect([model.state, types()]).toEqual(['idle', held]);
  });

  test('a refused start is released and told, and can be tried again', () => {
    const refused = vi.fn();
    model.startRecording(true, refused);
    backend.answer('Timeline.start', 'No timeline here');
    expect(refused.mock.calls).toEqual([['No timeline here']]);
    expect([model.state, events]).toEqual(['idle', []]);
    // Sends a command again only because the refused reference was released; otherwise the manager
    // would count two and call back at once.
    startRecording();
    expect(model.state).toBe('recording');
  });

  test('an answer to a start that was stopped meanwhile starts nothing', () => {
    const refused = vi.fn();
    // Granted or refused, the answer finds that its reference is no longer the model's and is
    // ignored.
    for (const answer of [{}, 'No']) {
      model.startRecording(true, refused);
      model.stopRecording();
      backend.answer('Timeline.start', answer);
      backend.answer('Timeline.stop');
      expect([model.state, waiting()]).toEqual(['idle', []]);
    }
    expect(events).not.toContain('RecordingStarted');
    expect(refused).not.toHaveBeenCalled();
  });

  test('an answer that has not come for long holds up nothing, and counts no more when it comes', () => {
    const now = vi.spyOn(performance, 'now').mockReturnValue(0);
    onTestFinished(() => now.mockRestore());
    const give = (time: number) => {
      now.mockReturnValue(time);
      return [model.giveUpLostAnswer(), model.state];
    };
    model.startRecording(true);
    // The limit itself still counts as waiting; one millisecond more gives up.
    expect([give(longestWait), give(longestWait + 1)]).toEqual([
      [false, 'starting'],
      [true, 'idle'],
    ]);
    model.startRecording(true);
    // This answers the older start, which was given up. The newer one stays behind the stop that
    // giving up has sent.
    backend.answer('Timeline.start');
    expect([model.state, waiting()]).toEqual(['starting', ['Timeline.stop', 'Timeline.start']]);
    backend.answer('Timeline.stop');
    backend.answer('Timeline.start');
    model.stopRecording();
    // The stop was asked for at `longestWait + 1`, so almost two waits have passed.
    expect(give(3 * longestWait)).toEqual([true, 'idle']);
    model.startRecording(true);
    // The answer to the stop given up above must not end the start made since.
    backend.answer('Timeline.stop');
    backend.answer('Timeline.start');
    expect(model.state).toBe('recording');
  });

  test("shares another client's timeline without a command", () => {
    // The manager now counts one, so the model's start makes it two and its stop one again; both
    // call back at once.
    Velsor.timelineManager.start();
    backend.answer('Timeline.start');
    model.startRecording(true);
    expect(model.state).toBe('recording');
    model.stopRecording();
    expect([model.state, waiting()]).toEqual(['idle', []]);
  });
});

describe('a recording of the console', () => {
  test('joins the records that are held, and ends from there', () => {
    model._addRecord(record('Old', 1));
    fromConsole('started');
    push(backend, record('New', 2));
    fromConsole('stopped');
    expect(types()).toEqual(['Old', 'New']);
    expect(events).toEqual(['RecordingStarted', 'RecordingStopped']);
  });

  test('is stopped from here by a start and a stop', () => {
    fromConsole('started');
    model.stopRecording();
    // Only now does the model hold a reference it can release, and the stop goes out.
    backend.answer('Timeline.start');
    // Ignored while the model is stopping, so the end is told once, by the answer to the stop.
    fromConsole('stopped');
    backend.answer('Timeline.stop');
    expect(events).toEqual(['RecordingStarted', 'RecordingStopped']);
  });

  test('does not end what the user has started', () => {
    startRecording();
    fromConsole('started');
    // The model holds a reference of its own, which marks the recording as the user's.
    fromConsole('stopped');
    expect(events).toEqual(['RecordingStarted']);
    model.stopRecording();
    expect(waiting()).toEqual(['Timeline.stop']);
  });
});

describe('records', () => {
  test('the bounds are those of the top-level records, in seconds', () => {
    // The child's end at 9 seconds does not count, so the maximum stays 5.
    model._addRecord(record('Paint', 2000, 5000, { children: [record('Late', 2000, 9000)] }));
    model._addRecord(record('TimeStamp', 1000));
    // An end that is no number does not move the maximum.
    model._addRecord({ type: 'Paint', startTime: 4000, endTime: '99999' });
    expect([model.minimumRecordTime(), model.maximumRecordTime()]).toEqual([1, 5]);
    // Starts at 2 seconds, less the minimum of 1.
    expect(model.recordOffsetInSeconds(model.records[0])).toBe(1);
    model.reset();
    expect([model.minimumRecordTime(), model.maximumRecordTime()]).toEqual([-1, -1]);
  });

  test('what is no record is dropped, and the next one is kept', () => {
    startRecording();
    const paint = record('Paint', 1);
    push(backend, undefined, null, 'Paint', { type: 'Paint' }, { startTime: 1 }, { type: 1, startTime: 1 });
    push(
      backend,
      { ...paint, startTime: '1' },
      { ...paint, startTime: -1 },
      { ...paint, startTime: 8.65e15 },
      { ...paint, children: [{ ...paint, endTime: 1e300 }] },
      { ...paint, children: {} },
      { ...paint, children: [paint, null] },
    );
    // One level more than the next test accepts, so the whole record is dropped; the valid one
    // after it shows that collecting goes on.
    push(backend, nested(501), paint);
    expect(model.records).toEqual([paint]);
  });

  test('one that is too deep for the pool of strings is kept as it came', () => {
    startRecording();
    push(backend, nested(500));
    expect(JSON.stringify(model.records)).toBe(JSON.stringify([nested(500)]));
  });
});

// Each case leaves the model in another state when the load begins: "recording", "starting" or
// "stopping".
test.each([
  ['runs', startRecording],
  ['starts', () => model.startRecording(true)],
  ['is stopping', () => [startRecording(), model.stopRecording()]],
])('a load ends a recording that %s, and no live record joins those of the file', async (_, begin) => {
  begin();
  const progress = new ProgressIndicator();
  const done = new Promise(resolve => progress.addEventListener('Done', resolve));
  model.loadFromFile(new File([JSON.stringify(['v', record('Saved', 1)])], 'a.json'), progress);
  // Comes after the load has dropped the reference, so it must not begin a recording.
  if (waiting().includes('Timeline.start')) backend.answer('Timeline.start');
  const pushLive = () => push(backend, record('Live', 2));
  // Pushes a live record in the middle of the load, as soon as a saved one is stored.
  model.addEventListener('RecordAdded', pushLive);
  await done;
  model.removeEventListener('RecordAdded', pushLive);
  push(backend, record('Live', 3));
  backend.answer('Timeline.stop');
  expect([types(), model.state, waiting(), model.isFromFile]).toEqual([['Saved'], 'idle', [], true]);

  // On the file's clock the page's records would be years away.
  fromConsole('started');
  expect(types()).toEqual(['Saved']);
  // The first clears the file's record and its mark, so the second simply joins.
  push(backend, record('Live', 4), record('Live', 5));
  expect([types(), model.isFromFile]).toEqual([['Live', 'Live'], false]);
});
