/*
 * Drives `DebuggerModel` through a test backend and checks the commands it sends, the events it
 * dispatches and the state it shows. Commands collect in `backend.commands` and stay open until a
 * test answers them, so a test decides whether a reply comes early, late, out of order or not at
 * all. The setup before each test replaces the shared `backend`, `model` and `events`, with script
 * '1' already parsed. `sent()` empties the command list as it reads it, so commands it has
 * returned can no longer be answered.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { mutationsOf, type TestBackend } from '../network/testing.ts';
import { DebuggerLocation } from './debugger-location.ts';
import { DebuggerModel } from './debugger-model.ts';
import { callFrame, pageURL, parseScript, pause, startDebugger } from './testing.ts';

let backend: TestBackend;
let model: DebuggerModel;
let events: string[];

beforeEach(() => {
  backend = startDebugger();
  model = Velsor.debuggerModel;
  parseScript(backend, '1');
  events = [];
  // The listeners come after script '1' is parsed, so its `ParsedScriptSource` is not in `events`
  // and the tests can compare the whole list.
  for (const type of Object.values(DebuggerModel.Events))
    model.addEventListener(type, () => events.push(type));
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** What was sent since the last call. */
const sent = () => backend.commands.splice(0).map(({ method, params }) => [method.split('.')[1], params]);
const lines = () => model.callFrames?.map(frame => frame.location.lineNumber);

test('enabling sends the stored choices, whatever the backend answers, and so does each change', () => {
  // Without this experiment `applySkipStackFrameSettings` returns early and `skipStackFrames`
  // would be missing below.
  vi.spyOn(experimentsSettings.frameworksDebuggingSupport, 'isEnabled').mockReturnValue(true);
  onTestFinished(() => void settings.skipStackFramesSwitch.set(false));
  settings.skipStackFramesPattern.set('vendor');
  settings.skipStackFramesSwitch.set(true);
  const fresh = new DebuggerModel();
  // Both replies are errors. The callback of `enable` does not look at its error, so the debugger
  // counts as enabled; the missing result of `canSetScriptSource` reads as false.
  backend.answer('Debugger.canSetScriptSource', 'Unknown');
  backend.answer('Debugger.enable', 'Unknown');
  expect([fresh.debuggerEnabled(), fresh.canSetScriptSource()]).toEqual([true, false]);
  expect(sent()).toEqual([
    ['setPauseOnExceptions', { state: 'none' }],
    ['setAsyncCallStackDepth', { maxDepth: 0 }],
    ['skipStackFrames', { script: 'vendor' }],
  ]);

  settings.pauseOnExceptionStateString.set('all');
  settings.enableAsyncStackTraces.set(true);
  // `model` and `fresh` both listen to the same settings, so a command can be sent more than once;
  // hence no exact list.
  expect(sent()).toEqual(
    expect.arrayContaining([
      ['setPauseOnExceptions', { state: 'all' }],
      ['setAsyncCallStackDepth', { maxDepth: 4 }],
    ]),
  );
});

describe('a pause', () => {
  test('keeps the frames of known scripts, and ends its live locations when the page goes on', () => {
    const stack = (scriptId: string, more = {}) => ({ callFrames: [callFrame(scriptId, 9)], ...more });
    // The middle stack has only a frame of an unknown script. The chain is expected to end before
    // it, although the stack behind it has a known frame.
    const asyncStackTrace = stack('1', { asyncStackTrace: stack('gone', { asyncStackTrace: stack('1') }) });
    pause(backend, [callFrame('1', 3), callFrame('gone', 4), callFrame('1', 5)], { asyncStackTrace });
    const details = model.debuggerPausedDetails()!;
    expect([lines(), details.breakpointIds, details.asyncStackTrace!.asyncStackTrace]).toEqual([
      [3, 5],
      [],
      null,
    ]);
    expect(model.selectedCallFrame()).toBe(details.callFrames[0]);
    expect(sent()).toEqual([['setOverlayMessage', { message: 'Paused in debugger' }]]);

    const moved = vi.fn();
    details.callFrames[1].createLiveLocation(moved);
    details.asyncStackTrace!.callFrames[0].createLiveLocation(moved);
    backend.report('Debugger.resumed');
    model.scriptForId('1')!.updateLocations();
    // One call for each location as it is made. The update after the resume adds none, because
    // ending the pause disposes the live locations of its frames, those of the async stack
    // included.
    expect(moved).toHaveBeenCalledTimes(2);
    expect([model.isPaused(), model.selectedCallFrame()]).toEqual([false, null]);
    expect(events).toEqual(['DebuggerPaused', 'CallFrameSelected', 'DebuggerResumed']);
  });

  test('ends without a resume when the page begins anew', () => {
    // Without frames there is nothing to select, so `CallFrameSelected` is absent below, yet the
    // model counts as paused.
    pause(backend, []);
    backend.report('Debugger.globalObjectCleared');
    expect([model.isPaused(), model.scripts.size]).toEqual([false, 0]);
    expect(events).toEqual(['DebuggerPaused', 'GlobalObjectCleared']);
  });

  test('waits briefly for the texts of an address that has run twice, and only while it lasts', () => {
    vi.useFakeTimers();
    // Two scripts at one address make the pause wait for texts. The test never answers that
    // request, so only the timer can end the wait.
    for (const scriptId of ['2', '3']) parseScript(backend, scriptId, `${pageURL}app.js`);
    const isPausedLater = () => {
      vi.runAllTimers();
      return model.isPaused();
    };
    pause(backend, [callFrame('2', 0)]);
    backend.report('Debugger.resumed');
    // The resume came during the wait and cleared `_nextPause`, so the end of the wait announces
    // nothing.
    expect(isPausedLater()).toBe(false);
    pause(backend, [callFrame('2', 0)]);
    expect(model.isPaused()).toBe(false);
    expect(isPausedLater()).toBe(true);
  });

  test.for(['resume', 'stepInto', 'stepOver', 'stepOut'] as const)(
    '%s follows the removal of the overlay, and tells of a refusal',
    command => {
      const answered = vi.fn();
      model[command](answered);
      // The step is held back until the removal of the overlay is answered; a refusal of the
      // removal, as below, releases it too.
      expect(backend.sent(`Debugger.${command}`)).toEqual([]);
      backend.answer('Debugger.setOverlayMessage', 'No overlay');
      backend.answer(`Debugger.${command}`, 'Not paused');
      expect(answered.mock.calls).toEqual([['Not paused']]);
    },
  );

  test('is left also when the removal of the overlay is never answered', () => {
    vi.useFakeTimers();
    model.resume();
    vi.runAllTimers();
    expect(backend.sent('Debugger.resume')).toHaveLength(1);
    // The time-out has already sent the resume, so this late reply must not send a second one.
    backend.answer('Debugger.setOverlayMessage');
    expect(backend.sent('Debugger.resume')).toHaveLength(1);
  });

  test('at the call that is to be stepped into is not reported, unless that step is refused', () => {
    const runToTarget = (lineNumber: number) => {
      // Drops older overlay commands, so that the answer to `Debugger.setOverlayMessage` further
      // down reaches the one that the step is waiting for.
      backend.commands.length = 0;
      model.stepIntoSelection(new DebuggerLocation('1', 7, 0));
      backend.answer('Debugger.continueToLocation');
      pause(backend, [callFrame('1', lineNumber)]);
    };
    runToTarget(6);
    pause(backend, [callFrame('1', 7)]);
    expect(lines()).toEqual([7]);

    // The pause is told before the reply.
    model.stepIntoSelection(new DebuggerLocation('1', 8, 0));
    backend.report('Debugger.resumed');
    pause(backend, [callFrame('1', 8)]);
    backend.answer('Debugger.continueToLocation');
    expect(model.isPaused()).toBe(false);
    pause(backend, [callFrame('1', 8)]);
    expect(lines()).toEqual([8]);

    backend.report('Debugger.resumed');
    runToTarget(7);
    expect(model.isPaused()).toBe(false);
    backend.answer('Debugger.setOverlayMessage');
    backend.answer('Debugger.stepInto', 'Cannot step');
    expect(lines()).toEqual([7]);
  });

  // The commands are wrapped in functions because `model` has no value yet when this table is
  // built.
  test.for([
    ['Debugger.setScriptSource', () => model.setScriptSource('1', 'text', () => {})],
    ['Debugger.restartFrame', () => model.selectedCallFrame()!.restart()],
  ] as const)('is reported anew after %s, or stepped out of', ([method, change]) => {
    pause(backend, [callFrame('1', 3)], { reason: 'XHR', hitBreakpoints: ['b'] });
    change();
    backend.answer(method, 'Refused');
    change();
    backend.answer(method, { callFrames: [callFrame('1', 2)] });
    expect(lines()).toEqual([2]);
    expect(model.debuggerPausedDetails()).toMatchObject({ reason: 'XHR', breakpointIds: ['b'] });

    backend.commands.length = 0;
    change();
    backend.answer(method, { callFrames: [callFrame('1', 1)], result: { stack_update_needs_step_in: true } });
    backend.answer('Debugger.setOverlayMessage');
    expect([lines(), sent()]).toEqual([[2], [['stepInto', undefined]]]);

    // Its stack is out of date when the page has moved on, or when a later one has come before it.
    for (const moveOn of [() => pause(backend, [callFrame('1', 5)]), change]) {
      change();
      moveOn();
      backend.commands.reverse();
      for (let line = 6; backend.sent(method).length; line++)
        backend.answer(method, { callFrames: [callFrame('1', line)] });
    }
    expect(lines()).toEqual([6]);
  });

  test('takes over evaluation and the names for completion', () => {
    const scope = (objectId: string) => ({ type: 'local', object: { type: 'object', objectId } });
    pause(backend, [callFrame('1', 3, { callFrameId: 'top', scopeChain: [scope('a'), scope('b')] })]);
    const evaluated = vi.fn();
    Velsor.runtimeModel.evaluate('total', 'console', true, false, false, false, evaluated);
    expect(backend.sent('Debugger.evaluateOnCallFrame')[0].params).toMatchObject({ callFrameId: 'top' });
    backend.answer('Debugger.evaluateOnCallFrame', { result: { type: 'number', value: 4 } });
    expect(evaluated.mock.calls).toMatchObject([[{ description: '4' }, false]]);
    expect(events.at(-1)).toBe('ConsoleCommandEvaluatedInSelectedCallFrame');

    // The command may have assigned a variable.
    events.length = 0;
    // The same frame id with 'c' in place of 'a': scopes are matched to frames by id, and the
    // frame object itself stays selected.
    const renewed = callFrame('1', 3, { callFrameId: 'top', scopeChain: [scope('c'), scope('b')] });
    backend.answer('Debugger.getBacktrace', { callFrames: [renewed] });
    // The event comes a second time once the backtrace has replaced the scopes, so that listeners
    // can read the new ones.
    expect(events).toEqual(['ConsoleCommandEvaluatedInSelectedCallFrame']);
    expect(model.selectedCallFrame()!.scopeChain).toMatchObject([scope('c'), scope('b')]);

    const prompt = document.createElement('div');
    prompt.textContent = 'to';
    const word = new Range();
    word.selectNodeContents(prompt);
    const completed = vi.fn();
    Velsor.runtimeModel.completionsForTextPrompt(prompt, word, false, completed);
    backend.answer('Runtime.getProperties', { result: [{ name: 'total' }, { name: 'cart' }] });
    backend.answer('Runtime.getProperties', { result: [{ name: 'top' }] });
    // Names from both scopes are merged, kept if they begin with 'to' and sorted: 'cart' drops
    // out, and 'top' precedes 'total' although it arrived later.
    expect(completed.mock.calls).toEqual([[['top', 'total']]]);
  });
});

test('a switch that the backend refuses is said, and breakpoints are again as they were', () => {
  Velsor.showErrorMessage = vi.fn();
  model.setBreakpointsActive(false);
  backend.refuse('Debugger.setBreakpointsActive', 'Busy');
  expect(model.breakpointsActive()).toBe(true);
  settings.pauseOnExceptionStateString.set('uncaught');
  backend.answer('Debugger.setPauseOnExceptions', 'Busy');
  expect(vi.mocked(Velsor.showErrorMessage).mock.calls).toEqual([
    ['The breakpoints could not be deactivated: Busy'],
    ['The pauses on exceptions could not be changed: Busy'],
  ]);
});

// Each row holds the wishes in order, the reply to each, and the state left at the end.
// Breakpoints start active, so two refusals leave true; in the last row false is granted and true
// refused, which leaves false.
test.for([
  [[false, true], ['Busy', 'Busy'], true],
  [[false, true, false], ['Busy', {}, {}], false],
  [[false, true], [{}, 'Busy'], false],
] as const)(
  'after %j, answered by %j, the switch of the breakpoints shows %s',
  ([wishes, replies, shown]) => {
    for (const isReversed of [false, true]) {
      backend = startDebugger();
      for (const active of wishes) Velsor.debuggerModel.setBreakpointsActive(active);
      if (isReversed) backend.commands.reverse();
      // The replies are reversed along with the commands, so each wish keeps its own reply and
      // only the order of arrival differs.
      for (const reply of isReversed ? replies.toReversed() : replies)
        backend.answer('Debugger.setBreakpointsActive', reply);
      expect(Velsor.debuggerModel.breakpointsActive()).toBe(shown);
    }
  },
);

test('breakpoints that look active are activated again when that was never answered', () => {
  for (const active of [false, true]) model.setBreakpointsActive(active);
  // This grants the first wish, false, while the switch already shows the second, true.
  backend.answer('Debugger.setBreakpointsActive');
  // The second one is lost.
  backend.commands.length = 0;
  // Shown and wished are both true, but the last granted state is false, so the command goes out
  // again. Once it is granted, the same call sends nothing.
  model.setBreakpointsActive(true);
  backend.answer('Debugger.setBreakpointsActive');
  model.setBreakpointsActive(true);
  expect(sent()).toEqual([]);
});

test('pauses are skipped until the last time-out that was asked for', () => {
  vi.useFakeTimers();
  model.skipAllPausesUntilReloadOrTimeout(500);
  vi.advanceTimersByTime(400);
  model.skipAllPausesUntilReloadOrTimeout(500);
  // 800 ms have passed. The first time-out, due at 500, was cleared by the second call, which
  // moved the end to 900.
  vi.advanceTimersByTime(400);
  expect(sent()).toEqual(Array(2).fill(['setSkipAllPauses', { skipped: true, untilReload: true }]));
  vi.runAllTimers();
  expect(sent()).toEqual([['setSkipAllPauses', { skipped: false }]]);

  model.skipAllPausesUntilReloadOrTimeout(500);
  // The first refusal ends the skipping and clears the timer, so neither the second refusal nor
  // the timer sends anything more.
  for (let time = 0; time < 2; time++) Velsor.resourceTreeModel.dispatchEventToListeners('ReloadRefused');
  vi.runAllTimers();
  expect(sent().map(([, params]) => params)).toEqual([
    { skipped: true, untilReload: true },
    { skipped: false },
  ]);
});

describe('the inline scripts of a document', () => {
  beforeEach(() => {
    parseScript(backend, 'a', pageURL, { startLine: 10, startColumn: 8, endLine: 10, endColumn: 12 });
    parseScript(backend, 'b', pageURL, { startLine: 10, startColumn: 30, endLine: 12, endColumn: 2 });
  });

  // The last two positions lie in neither script, one in the gap before 'b' and one exactly at its
  // end, so they fall to the first script of the address.
  test.for([
    [10, 30, 'b'],
    [11, 0, 'b'],
    [10, 29, 'a'],
    [12, 2, 'a'],
  ] as const)('line %i, column %i lies in %s', ([line, column, scriptId]) => {
    expect(model.createRawLocationByURL(pageURL, line, column)).toEqual(
      new DebuggerLocation(scriptId, line, column),
    );
  });

  test('get no breakpoint in the markup before them', () => {
    model.setBreakpointByURL(pageURL, 10, 0, '');
    model.setBreakpointByScriptLocation(new DebuggerLocation('b', 11, 0), '');
    expect(backend.commands.map(({ params }) => params!.columnNumber)).toEqual([8, 0]);
  });

  test('stand in for a document that the backend no longer has', () => {
    const received = vi.fn();
    Velsor.resourceTreeModel.resourceForURL(pageURL)!.requestContent(received);
    backend.answer('Page.getResourceContent', 'No resource');
    backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
    backend.answer('Debugger.getScriptSource', { scriptSource: '\nb();\n  ' });
    expect(received.mock.calls[0][0].split('\n')[11]).toBe('b();');
  });
});

test('nothing that the backend may send throws', () => {
  const object = { type: 'object', objectId: 'o' };
  const frame = callFrame('1', 3, { scopeChain: [{ type: 'local', object }], returnValue: object });
  const asyncStackTrace = { callFrames: [frame], description: 'setTimeout' };
  const sound = {
    scriptParsed: { scriptId: '2', url: `${pageURL}a.js`, startLine: 0, endLine: 1, sourceMapURL: 'a.map' },
    breakpointResolved: { breakpointId: 'b', location: { scriptId: '1', lineNumber: 1 } },
    paused: {
      callFrames: [frame],
      reason: 'exception',
      data: object,
      hitBreakpoints: ['b'],
      asyncStackTrace,
    },
  };
  for (const [event, params] of Object.entries(sound)) {
    for (const mutated of mutationsOf(params)) {
      backend.report(`Debugger.${event}`, mutated as object);
      // Making live locations also puts the damaged positions and script ids to use, not just the
      // reading of the payload.
      for (const frame of model.callFrames ?? []) frame.createLiveLocation(() => {});
    }
  }
  expect(model.isPaused()).toBe(true);
});
