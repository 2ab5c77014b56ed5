/*
 * Drives the canvas profiler through its switch, record button and picker, against a backend whose
 * answers and events each test gives by hand. What matters is mostly the order: answers that come
 * late, are refused, or arrive for a recording that has ended. The tests then look at the commands
 * still waiting, the state of the buttons and the sidebar. The timers are faked so that polling
 * moves only when a test advances it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { launcherButton, showProfiles, sidebarRows } from '../testing.ts';
import { CanvasProfileType } from './canvas-profile-type.ts';
import { choose, showCanvasProfiler, switchButton, waiting } from './testing.ts';

// Just the two functions that polling uses are replaced; other clocks stay real.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => vi.useRealTimers());

/**
 * Returns with the start of a recording still unanswered, so each test decides how the backend
 * replies.
 */
function showRecorder() {
  const profiler = showCanvasProfiler();
  choose(profiler.type.statusBarItems[0].querySelector('select')!, 'Consecutive Frames');
  profiler.panel.toggleRecordButton();
  return profiler;
}

describe('the switch', () => {
  test('nothing is captured until the backend has agreed', () => {
    const { panel, backend, types } = showProfiles(() => [new CanvasProfileType()]);
    switchButton(types[0]).click();
    // A string as the answer stands for an error. The switch stays off, so the click on the record
    // button below sends no command.
    backend.answer('Canvas.enable', 'No');
    panel.toggleRecordButton();
    expect([waiting(backend), launcherButton()!.disabled]).toEqual([[], true]);
    const { disabled, title } = panel.recordButton.element as HTMLButtonElement;
    expect([disabled, title]).toEqual([true, 'Canvas Profiler is disabled.']);
    expect(types[0].decorationElement().textContent).toBe('Canvas Profiler is disabled.Enable');
  });

  // An error counts like a yes: if the backend cannot tell whether there are older canvases, the
  // page is loaded again to be sure.
  test.each([
    [{ result: false }, 0],
    [{ result: true }, 1],
    ['No', 1],
  ])('after the answer %j on canvases that were there, the page loads %d times', (answer, reloads) => {
    const { panel, backend, types } = showProfiles(() => [new CanvasProfileType()]);
    switchButton(types[0]).click();
    // The second click comes before the first answer, yet a single reply about the canvases leaves
    // nothing waiting.
    switchButton(types[0]).click();
    backend.answer('Canvas.enable');
    backend.answer('Canvas.enable');
    backend.answer('Canvas.hasUninstrumentedCanvases', answer);
    expect([waiting(backend), launcherButton()!.disabled]).toEqual([[], false]);
    expect(panel.recordButton.element.matches(':enabled')).toBe(true);
    expect(backend.sent('Page.reload')).toHaveLength(reloads);
  });

  test('turned off, it ends a recording and has a page with canvases load again', () => {
    const { panel, backend, type } = showRecorder();
    backend.answer('Canvas.startCapturing', { traceLogId: 'a' });
    // Without a reported canvas, turning the switch off would not load the page again.
    backend.report('Canvas.contextCreated', { frameId: 'any' });
    switchButton(type).click();
    backend.answer('Canvas.disable');
    expect(waiting(backend)).toContain('stopCapturing(a)');
    expect([panel.recordButton.toggled, backend.sent('Page.reload').length]).toEqual([false, 1]);
  });
});

test('frames with canvases are offered, and logs go by their frame or their id', () => {
  const { panel, backend, type } = showCanvasProfiler();
  const picker = type.statusBarItems[1];
  const mainId = Velsor.resourceTreeModel.mainFrame!.id;
  // Captures a single frame and returns the frame id that the command carried. The command is read
  // before it is answered, since an answer takes it off the list.
  const capture = (traceLogId: string) => {
    panel.toggleRecordButton();
    const { params } = backend.sent('Canvas.captureFrame')[0];
    backend.answer('Canvas.captureFrame', { traceLogId });
    return params?.frameId;
  };
  const titles = () => type.getProfiles().map(({ title }) => title);

  // No canvas has been reported yet, so the command names no frame.
  expect(capture('a')).toBeUndefined();
  backend.report('Canvas.contextCreated', { frameId: 'child' });
  backend.report('Canvas.contextCreated', { frameId: mainId });
  // The child has a canvas but is not attached yet, which leaves only the main frame to choose,
  // and the picker stays hidden.
  expect([capture('b'), picker.matches('.hidden')]).toEqual([mainId, true]);
  backend.report('Page.frameAttached', { frameId: 'child', parentFrameId: mainId });
  choose(picker.querySelector('select')!, '<iframe>');
  // Both answers name the log c. The second finds it in the latest header and adds none, so d
  // becomes Trace Log 4.
  expect([capture('c'), capture('c'), picker.matches('.hidden')]).toEqual(['child', 'child', false]);
  backend.report('Page.frameDetached', { frameId: 'child' });
  expect([capture('d'), picker.matches('.hidden')]).toEqual([mainId, true]);

  // The frame is gone by now, but c still carries its id and is removed by it; d goes by its log
  // id.
  backend.report('Canvas.traceLogsRemoved', { frameId: 'child' });
  backend.report('Canvas.traceLogsRemoved', { traceLogId: 'd' });
  expect(titles()).toEqual(['Trace Log 1', 'Trace Log 2']);
  backend.commands.length = 0;
  // An event without ids removes all logs that are left.
  backend.report('Canvas.traceLogsRemoved');
  expect(waiting(backend)).toEqual(['dropTraceLog(a)', 'dropTraceLog(b)']);
  panel.clearResultsButton.element.click();
  capture('e');
  // Clearing the results starts the numbering again.
  expect(titles()).toEqual(['Trace Log 1']);
});

describe('a recording', () => {
  test('is counted in its item until the log is finished, or a question fails', () => {
    // The log may end by itself, the question may fail, or the answer may lack a log. In the last
    // two cases the header keeps the 7 calls it knew.
    for (const end of [{ traceLog: { alive: false, totalAvailableCalls: 7 } }, 'No', {}]) {
      const { panel, backend } = showRecorder();
      backend.answer('Canvas.startCapturing', { traceLogId: 'a' });
      // This question is the view's. Once it is out of the way, the one that waits after 500 ms is
      // the header's own.
      backend.answer('Canvas.getTraceLog', 'The view gets nothing');
      vi.advanceTimersByTime(500);
      expect(waiting(backend)).toEqual(['getTraceLog(a, 0, 0)']);
      backend.answer('Canvas.getTraceLog', { traceLog: { alive: true, totalAvailableCalls: 7 } });
      expect(sidebarRows()).toEqual(['[Trace Log 1: Capturing… 7 calls *]']);

      panel.toggleRecordButton();
      backend.answer('Canvas.stopCapturing');
      vi.advanceTimersByTime(500);
      backend.answer('Canvas.getTraceLog', end);
      // Time for several more polls, to show that none is sent.
      vi.advanceTimersByTime(5000);
      expect([sidebarRows(), waiting(backend)]).toEqual([['[Trace Log 1: Captured 7 calls]'], []]);
    }
  });

  test('that is stopped before its id has come is stopped then, and the next one runs on', () => {
    const { panel, backend } = showRecorder();
    // The first click stops a recording that has no id yet, the second starts another. When a
    // arrives it is stopped at once, while the button stays on for b.
    panel.toggleRecordButton();
    panel.toggleRecordButton();
    backend.answer('Canvas.startCapturing', { traceLogId: 'a' });
    backend.answer('Canvas.startCapturing', { traceLogId: 'b' });
    expect(backend.sent('Canvas.stopCapturing').map(({ params }) => params)).toEqual([{ traceLogId: 'a' }]);
    expect(panel.recordButton.toggled).toBe(true);
  });

  // An answer without a log id is treated like a refusal.
  test.each([['No'], [{}]])('whose start is answered with %j frees the button, in silence', answer => {
    const { panel, backend } = showRecorder();
    backend.answer('Canvas.startCapturing', answer);
    expect([panel.recordButton.toggled, panel.recordButton.title]).toEqual([
      false,
      'Start capturing canvas frames.',
    ]);
    expect([sidebarRows(), launcherButton()!.textContent]).toEqual([[], 'Start']);
    expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
  });

  test.each(['the user', 'the backend', 'the clear button'])(
    'that is removed by %s is stopped first',
    remover => {
      const { panel, backend, type } = showRecorder();
      backend.answer('Canvas.startCapturing', { traceLogId: 'a' });
      if (remover === 'the user') type.getProfiles()[0].sidebarElement.ondelete();
      else if (remover === 'the backend') backend.report('Canvas.traceLogsRemoved');
      else panel.clearResultsButton.element.click();
      expect([panel.recordButton.toggled, launcherButton()!.textContent]).toEqual([false, 'Start']);

      // The log claims to be alive, but its header is disposed and must not start to poll again.
      backend.answer('Canvas.getTraceLog', { traceLog: { calls: [{}], alive: true } });
      expect(waiting(backend)).toEqual(['stopCapturing(a)', 'dropTraceLog(a)']);
      // The answer to the stop also reaches the disposed header; the five seconds after it show
      // that no timer was set.
      backend.answer('Canvas.stopCapturing');
      vi.advanceTimersByTime(5000);
      expect(waiting(backend)).toEqual(['dropTraceLog(a)']);
    },
  );
});
