/*
 * Drives a timeline panel as a user and a backend would, and checks what the page then shows:
 * rows, counter, details title, button titles. Records reach the panel either pushed through the
 * test backend during a recording or loaded from a blob URL. Commands stay open until a test
 * answers them, with `grant` or `backend.answer`, so the states between request and answer can be
 * tested too. Streamed records wait for the panel's refresh timer, whereas the end of a recording
 * draws at once; hence some tests run on fake timers and others simply stop. Many expected numbers
 * rest on ten rows filling the list.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { longestWait } from '../foundation/edit-queue.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { dragBy } from '../ui/input/testing.ts';
import { openMenu } from '../ui/menu/testing.ts';
import {
  click,
  counter,
  detailsTitle,
  find,
  findAll,
  press,
  rows,
  rowTitled,
  selectedRow,
  selectMode,
  showRecords,
  showTimeline,
  startRecording,
  stopRecording,
  textsOf,
  type,
} from './list/testing.ts';
import { push, record, task } from './testing.ts';

const recordButton = '.record-profile-status-bar-item';
const glueButton = '.glue-async-status-bar-item';
/**
 * Times are in ms here but in seconds at the panel. A paint at 1000 is a task until 1002 around a
 * Paint record until 1001; it is the inner record that gets the row.
 */
const paint = (start: number) => task(start, start + 2, record('Paint', start, start + 1));
/**
 * Starts lie 10 ms apart, so `paints(50)` has its last task at 1490, ending at 1492.
 */
const paints = (count: number) => Array.from({ length: count }, (_, index) => paint(1000 + index * 10));

/** What has been asked of the timeline since the last call, all of it granted. */
function grant(backend: TestBackend): string[] {
  // Other domains' commands are left out and stay unanswered. The names are collected before the
  // first answer, so a command that an answer sets off is not in the result.
  const methods = backend.commands.map(({ method }) => method).filter(name => name.startsWith('Timeline.'));
  for (const method of methods) backend.answer(method);
  return methods;
}

/**
 * Only announces a reload on the model; no page is navigated. The test of two reloads goes through
 * `reloadPage` and backend events instead.
 */
function reload(): void {
  Velsor.resourceTreeModel.dispatchEventToListeners('WillReloadPage');
}

function finishLoading(): void {
  Velsor.resourceTreeModel.dispatchEventToListeners('Load', 1);
}

// Done here and not at the end of the tests that fake the timers, because a failed expectation
// would skip it there and leave the following tests, some of which poll, with a clock that stands
// still.
afterEach(() => {
  vi.useRealTimers();
});

test('the button follows the backend, and rests while that has not answered', () => {
  const { backend } = showTimeline();
  for (const [method, before, after] of [
    ['Timeline.start', 'Record', 'Stop'],
    ['Timeline.stop', 'Stop', 'Record'],
  ]) {
    // The second click comes before any answer and has to be ignored: a single command is expected
    // below.
    click(recordButton);
    click(recordButton);
    // The array is evaluated from left to right, so the first title is read before `grant` answers
    // and the last one after it.
    expect([find(recordButton).title, grant(backend), find(recordButton).title]).toEqual([
      before,
      [method],
      after,
    ]);
  }
});

test('the window is the whole recording, until the rows fill the list', () => {
  const { panel, backend } = showTimeline();
  const times = () => [panel.windowStartTime(), panel.windowEndTime()];
  expect(times()).toEqual([-1, -1]);
  startRecording(backend);
  push(backend, ...paints(50));
  // The refresh is still waiting for its timer, so the window has no end of its own yet and
  // reports the last task's end, 1492 ms.
  expect(times()).toEqual([1, 1.492]);
  stopRecording(backend);
  // Stopping refreshes at once and closes the window in on ten rows. The tenth Paint starts at
  // 1090 and ends at 1091, which gives 1.091; its task's end at 1092 does not count.
  expect(times()).toEqual([1, 1.091]);
});

test('a filter and a search look beyond a window that nobody has chosen', () => {
  const stamps = Array.from({ length: 50 }, (_, index) =>
    record('TimeStamp', 1000 + index * 10, undefined, { data: { message: `stamp ${index}.` } }),
  );
  const record50 = (backend: TestBackend) => {
    startRecording(backend);
    push(backend, ...stamps);
    stopRecording(backend);
  };
  const filter = (text: string) => type('.filter-text-filter input', text);
  const find49 = () => type('.toolbar-search input', 'stamp 49');
  const matches = () => find('.search-results-matches').textContent;

  const { panel, backend } = showTimeline();
  record50(backend);
  expect(counter()).toBe('10 of 50 records shown');
  // Stamp 49 lies at 1490, beyond the ten rows of the window, so it shows up only if filtering
  // opens the window.
  filter('stamp 49');
  expect(rows()).toEqual(['stamp 49.']);
  // The filter stays for the next recording.
  record50(backend);
  // With text in the filter the panel does not close in on a screenful; otherwise the window would
  // leave out the only match.
  expect(rows()).toEqual(['stamp 49.']);
  filter('');

  // Without filter text the new recording closes in on its first ten rows again, so the search too
  // has to open the window.
  record50(backend);
  panel.searchableView().showSearchField();
  find49();
  expect([matches(), selectedRow()]).toEqual(['1 of 1', 'stamp 49.']);
  // Each change of the filter text resets the search, and Home leads the selection away, so
  // finding the next match has to start afresh and still arrive at stamp 49.
  filter('stamp 4');
  filter('');
  press('Home');
  panel.searchableView().handleFindNextShortcut();
  expect([matches(), selectedRow()]).toEqual(['1 of 1', 'stamp 49.']);

  // Dragging makes this a window chosen by the user. `openUnlessChosen` then leaves it alone, and
  // the search finds nothing outside it.
  dragBy(find('.overview-grid-window-resizer-right'), -500);
  find49();
  expect(matches()).toBe('0 of 0');
});

test('wheel and keys lead from thousands of frames to one, and on to its neighbour', () => {
  const frame = (_: unknown, id: number) => {
    // 6000 frames at 16 ms make 96 seconds, starting ten minutes in.
    const start = 600_000 + id * 16;
    const fire = record('FireAnimationFrame', start + 1, start + 5, { data: { id } });
    return task(start, start + 9, record('BeginFrame', start), fire);
  };
  showRecords(...Array.from({ length: 6000 }, frame));
  selectMode('Frames');
  const overview = find('.overview-grid');
  const { x, y, width } = overview.getBoundingClientRect();
  const turn = (deltas: WheelEventInit) =>
    overview.dispatchEvent(new WheelEvent('wheel', { clientX: x + width / 2, clientY: y + 50, ...deltas }));
  // Reads the frame's id from the parentheses that end the last row's text. NaN when there are
  // none, which fails the comparisons.
  const shown = () => Number(/\((\d+)\)$/.exec(rows().join())?.[1]);
  const frameCount = () => Number(/\((\d+) frames\)/.exec(detailsTitle())![1]);

  // The limit on the notches lets a zoom that gets stuck fail at the expectation below instead of
  // looping forever.
  for (let notch = 0; notch < 200 && frameCount() > 1; notch++) turn({ deltaY: -100 });
  expect([frameCount(), rows().length]).toEqual([1, 1]);
  const reached = shown();
  turn({ deltaX: 100 });
  expect([frameCount(), shown()]).toEqual([1, reached + 1]);
  press('ArrowLeft', overview);
  expect([frameCount(), shown()]).toEqual([1, reached]);

  press('ArrowDown', overview);
  expect(frameCount()).toBeGreaterThan(1);
  for (let step = 0; step < 9 && frameCount() > 1; step++) press('ArrowUp', overview);
  // Zooming out and in again may end on a neighbour, so a difference of one frame is accepted.
  expect([frameCount(), Math.abs(shown() - reached) < 2]).toEqual([1, true]);
});

test('a refusal is told to who asked for the recording, and leaves a reload to be recorded', () => {
  const { backend } = showTimeline();
  const showErrorMessage = vi.fn();
  Velsor.showErrorMessage = showErrorMessage;
  for (const ask of [() => click(recordButton), reload]) {
    ask();
    backend.answer('Timeline.start', 'No timeline');
    expect(find(recordButton).title).toBe('Record');
  }
  // One call for two refusals: the click is told about its failure, the reload is not.
  expect(showErrorMessage.mock.calls).toEqual([['Could not start recording: No timeline']]);
});

test("a reload is recorded until the page has loaded, but touches neither the user's recording nor a hidden panel", () => {
  const { panel, backend } = showTimeline();
  reload();
  expect(grant(backend)).toEqual(['Timeline.start']);
  push(backend, paint(1000));
  // A second reload during a recording that a reload began drops the first page's records. That is
  // why the counter below has one record, not two.
  reload();
  push(backend, paint(2000));
  finishLoading();
  expect([grant(backend), counter()]).toEqual([['Timeline.stop'], '1 of 1 records shown']);
  reload();
  grant(backend);
  // A refused reload brings no load event, so this has to end the recording as well. The record
  // already shown survives.
  Velsor.resourceTreeModel.dispatchEventToListeners('ReloadRefused');
  expect([grant(backend), counter()]).toEqual([['Timeline.stop'], '1 of 1 records shown']);

  startRecording(backend);
  push(backend, paint(3000));
  reload();
  finishLoading();
  // The user's own recording runs on through reload and load: no command is sent, and the paint
  // from before the reload is still counted below.
  expect(grant(backend)).toEqual([]);
  stopRecording(backend);
  expect(counter()).toBe('1 of 1 records shown');

  panel.detach();
  reload();
  expect(grant(backend)).toEqual([]);
});

test("each of two reloads is recorded, though the first page's load or stop is still to be told", () => {
  const { backend } = showTimeline();
  const model = Velsor.resourceTreeModel;
  const navigate = () => backend.report('Page.frameNavigated', { frame: { id: 'main', url: 'http://a/' } });
  const load = () => backend.report('Page.loadEventFired', { timestamp: 1 });
  model.reloadPage();
  navigate();
  model.reloadPage();
  // This load belongs to the first page while the second reload is under way. It must not end the
  // recording, so `grant` finds a start without a stop.
  load();
  expect(grant(backend)).toEqual(['Timeline.start']);
  navigate();
  load();
  model.reloadPage();
  // The stop was still unanswered when the next reload came. The start has to follow it, in this
  // order, or the stop would end the new recording.
  expect(grant(backend)).toEqual(['Timeline.stop', 'Timeline.start']);
  push(backend, paint(1000));
  navigate();
  load();
  expect([grant(backend), counter()]).toEqual([['Timeline.stop'], '1 of 1 records shown']);

  startRecording(backend);
  click(recordButton);
  model.reloadPage();
  expect(grant(backend)).toEqual(['Timeline.stop', 'Timeline.start']);
});

test('records that stream in are drawn together, and only when one of them shows', () => {
  vi.useFakeTimers();
  const { panel, backend } = showTimeline();
  startRecording(backend);
  push(backend, paint(1000));
  vi.advanceTimersByTime(299);
  // The second record does not restart the timer: both are drawn 300 ms after the first, not after
  // the second.
  push(backend, paint(1010));
  expect(rows()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(rows()).toHaveLength(2);

  vi.runAllTimers();
  push(backend, task(1020, 1021, record('BeginFrame', 1020)));
  vi.runAllTimers();
  // The third task has nothing to show, so no refresh was scheduled and the counter keeps its old
  // total of 2.
  expect(counter()).toBe('2 of 2 records shown');

  const parent = panel.element.parentElement!;
  panel.detach();
  push(backend, record('GPUTask', 1025, 1026), paint(1030));
  expect(vi.getTimerCount()).toBe(0);
  panel.show(parent);
  // Showing the panel draws what was collected meanwhile. The total is now 4, the three paints and
  // the task with only a BeginFrame; the GPU task goes to its strip and is not counted.
  expect(counter()).toBe('3 of 4 records shown');
});

test('the counter catches up with the records beyond the window when the recording ends', () => {
  vi.useFakeTimers();
  const { backend } = showTimeline();
  startRecording(backend);
  push(backend, ...paints(20));
  vi.runAllTimers();
  push(backend, paint(5000));
  stopRecording(backend);
  // The paint at 5000 lies beyond the window and asked for no refresh, so before the stop the
  // total still read 20.
  expect(counter()).toBe('10 of 21 records shown');
});

test('a load ends the recording and holds the controls until it is done', async () => {
  const { panel, backend } = showTimeline();
  startRecording(backend);
  // The file comes in several pieces, with all but the first beyond the window.
  const padded = paints(30).map(record => ({ ...record, data: { padding: 'x'.repeat(400_000) } }));
  panel.loadFromURL(URL.createObjectURL(new Blob([JSON.stringify(['version', ...padded])])));
  const disabled = () => findAll('button.status-bar-item:disabled').map(button => button.title);
  expect(disabled()).toEqual(['Record', 'Clear', 'Collect Garbage', 'Glue asynchronous events to causes']);
  expect(openMenu(panel.element).labels).toEqual(['(Save Timeline Data…)', '(Load Timeline Data…)']);
  reload();
  // The one command comes from the load, which ends the recording; the reload during the load has
  // asked for nothing.
  expect(grant(backend)).toEqual(['Timeline.stop']);

  await expect.poll(disabled).toEqual([]);
  expect([counter(), find('.timeline-records-counter').checkVisibility()]).toEqual([
    '10 of 30 records shown',
    true,
  ]);
});

test('a file that has ended a recording leaves "Record" in use, also when the stop is never answered', async () => {
  const { panel, backend } = showTimeline();
  startRecording(backend);
  panel.loadFromURL(URL.createObjectURL(new Blob([JSON.stringify(['version', ...paints(3)])])));
  await expect.poll(() => find<HTMLButtonElement>(recordButton).disabled).toBe(false);
  // Moves the clock past the longest wait without waiting. The spy still calls through while its
  // argument is computed, so the time is the real one plus the wait, and then stands still.
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + longestWait + 1);
  onTestFinished(() => now.mockRestore());
  expect(find(recordButton).title).toBe('Record');
  click(recordButton);
  // The late answer to the abandoned stop must not disturb the start that was sent after it.
  backend.answer('Timeline.stop');
  backend.answer('Timeline.start');
  expect(find(recordButton).title).toBe('Stop');
});

test('while no record is selected, the details tell about the window, once the records are there', () => {
  vi.useFakeTimers();
  const { panel, backend } = showTimeline();
  startRecording(backend);
  push(backend, paint(1000), paint(1100));
  vi.runAllTimers();
  expect(detailsTitle()).toBe('DETAILS');
  const parent = panel.element.parentElement!;
  click(recordButton);
  panel.detach();
  // The recording ends while the panel is hidden, so the summary cannot be drawn now and has to
  // stay due until the panel is shown.
  backend.answer('Timeline.stop');
  panel.show(parent);
  // Times are told from the first record: the last task ends at 1102, and 1102 - 1000 gives 102
  // ms.
  expect(detailsTitle()).toBe('DETAILS: 0 – 102.000 ms');

  rowTitled('Paint').click();
  selectMode('Memory');
  expect([selectedRow(), detailsTitle()]).toEqual(['Paint', 'DETAILS: Paint']);
});

test('moving the window drops the selection for a summary; Clear drops both', () => {
  showRecords(paint(1000), task(1100, 1200, record('Layout', 1100, 1200)));
  rowTitled('Layout').click();
  dragBy(find('.overview-grid-window-resizer-right'), -700);
  expect([rows(), selectedRow()]).toEqual([['Paint'], undefined]);
  // The end depends on pixels, so only its tens are fixed. Anything in the sixties lies before the
  // Layout, which starts 100 ms in.
  expect(detailsTitle()).toMatch(/^DETAILS: 0 – 6\d\.\d+ ms$/);

  rowTitled('Paint').click();
  click('.clear-status-bar-item');
  expect([detailsTitle(), find('.timeline-details-view-body').textContent]).toEqual(['DETAILS', '']);
  expect([counter(), press('Home')]).toEqual(['0 of 0 records shown', false]);
});

test('details show at once, and an answer that comes late does not bring them back', () => {
  const layout = record('Layout', 1000, 1001, { data: { rootNode: 7 } });
  const { backend } = showRecords(layout, paint(1100));
  rowTitled('Layout').click();
  expect(detailsTitle()).toBe('DETAILS: Layout');
  rowTitled('Paint').click();
  const root = { nodeId: 1, nodeType: 9, nodeName: '#document' };
  // The node of the Layout takes two answers, the document first. Both arrive when Paint is
  // selected, and the panel compares the record with the selection before it sets the content.
  backend.answer('DOM.getDocument', { root });
  backend.answer('DOM.pushNodeByBackendIdToFrontend', { nodeId: 1 });
  expect(detailsTitle()).toBe('DETAILS: Paint');
});

test('records of a file name and outline no element of the page that is inspected now', async () => {
  const clip = [0, 0, 9, 0, 9, 9, 0, 9];
  const paint = record('Paint', 1000, 1001, { data: { clip, rootNode: 7 } });
  const { panel, backend } = showRecords(paint);
  const look = () => {
    backend.commands.length = 0;
    click('.timeline-tree-item .type');
    find('.timeline-tree-item .type').dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
    return backend.commands.map(({ method }) => method);
  };
  const asked = look();
  // Shows that pointing and clicking do ask the backend for a live record; without this the checks
  // on the file's record would prove nothing.
  expect(asked).toContain('DOM.highlightQuad');
  expect(asked).toContain('DOM.getDocument');
  panel.loadFromURL(URL.createObjectURL(new Blob([JSON.stringify(['version', paint])])));
  await expect.poll(() => find<HTMLButtonElement>(recordButton).disabled).toBe(false);
  expect(look()).not.toContain('DOM.highlightQuad');
  expect(backend.sent('DOM.getDocument')).toEqual([]);
});

test('nothing is marked as pointed at once a key has led to another panel and back', () => {
  const counters = { documents: 1, jsEventListeners: 1, nodes: 1 };
  const { panel } = showRecords(task(1000, 1003, record('Paint', 1000, 1001, { counters })), paint(1010));
  selectMode('Memory');
  const marks = () =>
    findAll('.hovered, .timeline-records .resources-curtain:not(.hidden), .memory-counter-value:not(:empty)')
      .length;
  for (const pointedAt of [
    '.timeline-tree-item',
    '.timeline-utilization-strip .timeline-graph-bar',
    '.memory-graphs-surface',
  ]) {
    // Synthetic events do not move the real pointer, so no leaving event follows when the panel
    // goes. The marks have to be removed by the panel as it hides.
    for (const type of ['mouseover', 'mousemove'])
      find(pointedAt).dispatchEvent(new MouseEvent(type, { bubbles: true }));
    expect(marks()).toBeGreaterThan(0);
    const parent = panel.element.parentElement!;
    panel.detach();
    panel.show(parent);
    expect(marks()).toBe(0);
  }
});

test('what is selected and open stays so from mode to mode', () => {
  const call = record('FunctionCall', 1000, 1009, { children: [record('Layout', 1001, 1002)] });
  showRecords(
    task(1000, 1010, record('BeginFrame', 1000), call),
    task(1020, 1030, record('BeginFrame', 1020)),
  );
  rowTitled('Function Call').click();
  // The first press opens the call, the second moves on to the Layout inside it.
  press('ArrowRight');
  press('ArrowRight');
  const shown = rows();
  // Frames comes twice, to be entered once from Events and once from Memory.
  for (const mode of ['Frames', 'Memory', 'Frames', 'Events']) {
    selectMode(mode);
    expect([rows(), selectedRow(), detailsTitle()]).toEqual([shown, 'Layout', 'DETAILS: Layout']);
  }
});

test('after the first minute the details still tell the two ends of the window apart', () => {
  const frame = (start: number) =>
    task(start, start + 9, record('BeginFrame', start), record('Paint', start));
  showRecords(frame(1000), ...[635_000, 635_016, 635_032, 635_048].map(frame));
  selectMode('Frames');
  find('.timeline-frame-strip:nth-of-type(3)').dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  // The third frame runs from 635016 to the next one's start at 635032. Less the first record's
  // 1000 ms that is 634016 / 60000 = 10.56693 and 634032 / 60000 = 10.56720 min; with three
  // decimals both would read 10.567.
  expect(detailsTitle()).toBe('DETAILS: 10.56693 min – 10.56720 min (1 frames)');
  selectMode('Events');
  expect(detailsTitle()).toBe('DETAILS: 10.56693 min – 10.56720 min');
  const ruler = textsOf('.timeline-axis .resources-divider-label').filter(Boolean);
  expect(ruler[0]).toMatch(/^10\.56\d{3}\u2009min$/);
});

test('glue is remembered, and rests among frames', async () => {
  const timer = { data: { timerId: 1 } };
  showRecords(record('TimerInstall', 1000, undefined, timer), record('TimerFire', 1100, 1101, timer));
  // Polled, because `setGlueRecords` reports through a callback and the rows may follow later.
  const state = () => expect.poll(() => [rows().length, find<HTMLButtonElement>(glueButton).disabled]);
  await state().toEqual([2, false]);
  click(glueButton);
  await state().toEqual([1, false]);
  expect(localStorage.timelineGlueRecords).toBe('true');
  selectMode('Frames');
  // Frames mode takes the records apart and disables the button, but leaves it toggled, so Memory
  // mode glues them again.
  await state().toEqual([2, true]);
  selectMode('Memory');
  await state().toEqual([1, false]);
});

// `toString` is a name that plain objects inherit, so a careless lookup among the modes would
// accept it. It has to fall back to Events, and the setting is rewritten to match.
test.for([
  ['Memory', 'Memory'],
  ['Frames', 'Frames'],
  ['toString', 'Events'],
])('the stored mode %s opens as %s', ([stored, mode]) => {
  const { panel } = showTimeline({ mode: stored });
  expect([...panel.element.classList].filter(name => name.endsWith('-view'))).toEqual([
    `timeline-${mode.toLowerCase()}-view`,
  ]);
  expect(settings.createSetting('timelineOverviewMode', '').get()).toBe(mode);
  expect(findAll('canvas').filter(canvas => canvas.checkVisibility()).length > 1).toBe(mode === 'Memory');
});

test('overview, bars and counters begin at one edge, whichever is dragged', () => {
  showTimeline({ mode: 'Memory' });
  const edges = () =>
    ['.timeline-overview-pane', '.timeline-axis', '#timeline-graphs', '.split-view-sidebar canvas'].map(
      selector => find(selector).getBoundingClientRect().left,
    );
  const [records, counters] = findAll('.split-view.hbox > .split-view-resizer');
  dragBy(records, 40);
  expect(edges()).toEqual([301, 301, 301, 301]);
  dragBy(counters, -40);
  // The second drag takes back the 40 px of the first, 301 - 40 = 261, though it is made at the
  // other resizer. So widths have to pass in both directions.
  expect(edges()).toEqual([261, 261, 261, 261]);
});

test.for([
  ['Memory', 400],
  ['Memory', 250],
  ['Events', 250],
] as const)('in %s mode a panel of %d px has rows', async ([mode, height]) => {
  const { panel, backend } = showTimeline({ mode });
  startRecording(backend);
  push(backend, ...paints(3));
  stopRecording(backend);
  const { parentElement } = panel.element;
  panel.detach();
  // The height changes while the panel is detached, so showing it has to fit the views to the new
  // room.
  parentElement!.style.height = `${height}px`;
  panel.show(parentElement!);
  // The third row, since the least height of the records is meant for three. It has to lie inside
  // the list and above the details' title.
  const { bottom } = findAll('.timeline-tree-item')[2].getBoundingClientRect();
  expect(bottom).toBeLessThanOrEqual(find('.timeline-records').getBoundingClientRect().bottom);
  expect(bottom).toBeLessThan(find('.timeline-details-view-title').getBoundingClientRect().top);
});

test('the details stand beside the records when the window is docked at the bottom', () => {
  showTimeline();
  // Below the records the details begin at the left edge, at 0; beside them they begin further
  // right.
  const isBeside = () => find('.timeline-details-view').getBoundingClientRect().left > 0;
  expect(isBeside()).toBe(false);
  Velsor.dockController.setDockSide('bottom');
  expect(isBeside()).toBe(true);
});
