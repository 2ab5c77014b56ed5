/*
 * Drives the canvas log, the replay and the argument popover against a test backend whose replies
 * are given by hand. The log tests build a CallLog directly from short strings of letters. The
 * replay and popover tests open a whole view through showTraceLog, click its buttons, and compare
 * the requests that still wait for an answer, written as text like "replayTraceLog(log, 3)". Calls
 * count from 0 in those requests, but from 1 in the row names. Time moves only when a test
 * advances it, so polling and lost answers are tested without real waiting.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { parseScript } from '../../debugger/testing.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import type { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { showGrid } from '../../grids/table/testing.ts';
import { mutationsOf, type TestBackend } from '../../network/testing.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import { CallLog } from './log/call-log.ts';
import { CallRow } from './log/call-row.ts';
import { StateGrid } from './state/state-grid.ts';
import { choose, find, showTraceLog, waiting } from './testing.ts';
import { resourceStateOf, traceLogOf } from './trace-log.ts';

// Only these two functions are faked, so promises, dates and animation frames keep running as
// usual.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
// Real timers and unspied methods come back after each test, or the spy on Linkifier would go on
// counting in later ones.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** One call a letter: "d" draws, "e" ends a frame, "E" does both. */
function callsOf(letters: string): object[] {
  return [...letters].map(letter => ({
    functionName: letter,
    isDrawingCall: /[dE]/.test(letter),
    isFrameEndCall: /e/i.test(letter),
  }));
}

/**
 * Each argument is one reply of the backend. The offset grows by the length of each reply, so
 * calls are numbered on: after "-d-" the next reply starts at index 3.
 */
function logOf(...replies: string[]): CallLog {
  const log = new CallLog();
  let offset = 0;
  for (const letters of replies) {
    log.append(traceLogOf({ calls: callsOf(letters) }, offset)!);
    offset += letters.length;
  }
  return log;
}

/**
 * Shortens a heading to its first letter and its number: the pattern drops what lies between the
 * first character and the "#", so "Draw call group #2" becomes "D2". A call gets its index plus
 * one, as a user counts.
 */
function nameOf(row: DataGridNode): string {
  return row instanceof CallRow ? String(row.index + 1) : String(row.data[1]).replace(/(?<=.).*#/, '');
}

/**
 * Writes a tree as one line. Rows with children are followed by theirs in brackets, so "D1(1 2)"
 * is a group of two calls.
 */
function shapeOf({ children }: DataGridNode): string {
  return children.map(row => `${nameOf(row)}${row.hasChildren ? `(${shapeOf(row)})` : ''}`).join(' ');
}

function step(name: string): void {
  find(`.canvas-replay-${name}`).click();
}

/**
 * The resource is "a" whichever call was replayed. When several replays wait, the oldest gets the
 * answer.
 */
function answerReplay(backend: TestBackend, imageURL?: string): void {
  backend.answer('Canvas.replayTraceLog', { resourceState: { id: 'a', imageURL }, replayTime: 2 });
}

describe('the log', () => {
  // In the third case, calls 3 and 4 first join D1, as nothing has been drawn after them. Call 6
  // draws, so they move to the new group D2, ahead of 5 and 6. In the fourth case two frames have
  // ended, and call 6 opens a third.
  test.each([
    [[''], ''],
    [['-d-d-'], 'D1(1 2) D2(3 4 5)'],
    [['-d-', '-', '-d'], 'D1(1 2) D2(3 4 5 6)'],
    [['dEd-e', '-'], 'F1(D1(1) D2(2)) F2(D3(3 4 5)) F3(D4(6))'],
    [['--e', 'd'], 'F1(D1(1 2 3)) F2(D2(4))'],
  ])('groups the replies %j as %s', (replies, shape) => {
    const log = logOf(...replies);
    // Takes effect only with exactly one frame, which is why the second and third shapes start
    // with "D" and the others keep their "F".
    log.flattenSingleFrame();
    expect(shapeOf(log.grid.rootNode)).toBe(shape);
  });

  test('is stepped through by calls and by drawing calls', () => {
    // The tree is F1(D1(1 2) D2(3 4 5 6)) F2(D3(7 8)). Calls 2, 4 and 8 draw; 6 and 8 end a frame.
    const log = logOf('-d-d-e-E');
    const walk = (count: number, move: () => void) =>
      Array.from({ length: count }, () => {
        move();
        return nameOf(log.grid.selectedNode!);
      }).join(' ');
    // Nothing has been expanded yet, so the last row on display is the frame itself, not call 8.
    expect(walk(1, () => log.selectLast())).toBe('F2');
    expect(walk(1, () => log.selectFirst())).toBe('F1');
    // F1 stands for the last call of its last group, which is call 6 at index 5.
    expect(log.selectedCallIndex()).toBe(5);
    // The ninth step finds no call behind the last one and keeps the selection.
    expect(walk(9, () => log.stepToCall(true))).toBe('1 2 3 4 5 6 7 8 8');
    // Going back from 8, call 7 is passed over because it draws nothing, and the group comes
    // before its frame. Nothing precedes F1, so the fourth step stays there.
    expect(walk(4, () => log.stepToDrawingCall(false))).toBe('D3 F2 F1 F1');
    // Nothing follows F2, so the second step goes to the last row on display. That is call 8 now,
    // since the steps above have expanded its frame and group.
    expect(walk(2, () => log.stepToDrawingCall(true))).toBe('F2 8');
    expect(walk(8, () => log.stepToCall(false))).toBe('7 6 5 4 3 2 1 1');
    expect(walk(3, () => log.stepToDrawingCall(true))).toBe('2 D2 F2');
  });

  // The log is F1(D1(1 2) D2(3 4)). The frame stood for call 4, so the selection passes to D2 and
  // the index stays 3. A group or a call keeps its own selection, though its row moves up a level.
  test.each([
    ['the frame', 0, 'D2', 3],
    ['a group', 1, 'D1', 1],
    ['a call', 2, '1', 0],
  ])('keeps the selected call when its only frame goes, with %s selected', (_, rowsBelow, name, index) => {
    const log = logOf('-d-E');
    log.selectFirst();
    let row = log.grid.selectedNode!;
    // Goes down by first children: one step reaches D1, two reach call 1.
    for (let step = 0; step < rowsBelow; step++) [row] = row.children;
    row.revealAndSelect();
    log.flattenSingleFrame();
    expect([nameOf(log.grid.selectedNode!), log.selectedCallIndex()]).toEqual([name, index]);
  });

  test('writes calls and accesses, and makes a link once however often its row is drawn', () => {
    const linkify = vi.spyOn(Linkifier.prototype, 'linkifyLocation');
    // The first value would turn into an element if it were written as markup. The second must
    // show the name of its enumeration member instead of its number.
    const values = [
      { type: 'string', description: '<b>' },
      { enumName: 'RGBA', description: '18' },
    ];
    const backend = showTraceLog({});
    parseScript(backend, '1', 'http://shop.test/pen.js');
    const log = new CallLog();
    const calls = [
      { functionName: 'f', arguments: values, result: { type: 'number', description: '1' } },
      { property: 'font', value: values[0], sourceURL: 'http://shop.test/pen.js', lineNumber: 3 },
    ];
    log.append(traceLogOf({ calls }, 0)!);
    showGrid(log.grid);
    const [frame] = log.grid.rootNode.children;
    for (let round = 0; round < 2; round++) {
      frame.collapse();
      // The page is written while the frame is collapsed, so that the second round has to draw the
      // rows again.
      log.grid.writePage();
      frame.expandRecursively();
      const texts = frame.children[0].children.map(row =>
        [...row.element!.cells].map(cell => cell.textContent),
      );
      expect(texts).toEqual([
        ['1', 'f("<b>", RGBA) => 1', '', ''],
        ['2', 'context.font = "<b>"', 'pen.js:3', ''],
      ]);
    }
    expect(linkify.mock.calls).toEqual([['http://shop.test/pen.js', 2, 0]]);
  });

  test('and the state show whatever a backend sends', () => {
    showTraceLog({});
    const value = { type: 'string', description: 'a', enumName: '', remoteObject: {}, resourceId: 'r' };
    const call = {
      functionName: 'f',
      property: 'p',
      arguments: [value],
      result: value,
      sourceURL: 'u',
      lineNumber: 1,
    };
    const descriptor = { name: 'n', enumValueForName: 1, value, values: [{ name: 'm' }], isArray: true };
    // Each payload gets a log of its own. The pattern below catches a missing member that has
    // leaked into the text as "undefined" or "NaN".
    for (const payload of mutationsOf({ calls: [call], contexts: [value], startOffset: 0 })) {
      const log = new CallLog();
      showGrid(log.grid);
      // A payload that yields no trace log is replaced by an empty one, so that the steps also run
      // on a log without rows.
      log.append(traceLogOf(payload, 0) ?? traceLogOf({}, 0)!);
      log.selectFirst();
      log.stepToCall(true);
      expect(log.grid.element.textContent).not.toMatch(/undefined|NaN/);
    }
    const state = new StateGrid(() => '');
    showGrid(state.grid);
    // Here a single grid takes all payloads in turn, so each one also has to replace what the last
    // one showed.
    for (const payload of mutationsOf({ id: 'r', descriptors: [descriptor] })) {
      state.show(resourceStateOf(payload));
      expect(state.grid.element.textContent).not.toMatch(/undefined|NaN/);
    }
  });
});

describe('the replay', () => {
  test('follows a running capture to its newest row, asking only for what is new', () => {
    // The frame with calls 1 and 2 is selected on arrival, which sends the replay that is answered
    // next.
    const backend = showTraceLog({ calls: callsOf('-E'), alive: true });
    answerReplay(backend);
    vi.advanceTimersByTime(500);
    expect(waiting(backend)).toEqual(['getTraceLog(log, 2)', 'getTraceLog(log, 0, 0)']);
    backend.answer('Canvas.getTraceLog', { traceLog: { calls: callsOf('d-'), startOffset: 2 } });
    backend.answer('Canvas.getTraceLog', { traceLog: {} });
    // This is ten polling intervals. The last answer did not say that the capture is alive, so no
    // further question follows, and only the replay of the new last call, index 3, is waiting.
    vi.advanceTimersByTime(5000);
    expect(waiting(backend)).toEqual(['replayTraceLog(log, 3)']);
  });

  test('stays at the call that the user looks at while a running capture has no news', () => {
    const backend = showTraceLog({ calls: callsOf('---'), alive: true });
    answerReplay(backend);
    step('next-step');
    answerReplay(backend);
    vi.advanceTimersByTime(500);
    // The reply has no calls but is alive: polling goes on, while the selection stays on call 1.
    backend.answer('Canvas.getTraceLog', { traceLog: { calls: [], startOffset: 3, alive: true } });
    expect(waiting(backend).join()).not.toContain('replay');
  });

  test('is asked for once at a time, then for the call that is selected by then', () => {
    const backend = showTraceLog({ calls: callsOf('---d') });
    // The view has selected the only group, which stands for index 3. The two steps lead to index
    // 0 and then 1 while that replay is still out.
    for (const name of ['next-step', 'next-step']) step(name);
    expect(waiting(backend)).toEqual(['replayTraceLog(log, 3)']);
    answerReplay(backend, 'data:,3');
    // Index 0 is never asked for, because the selection had left it by the time the answer came.
    // The spinner stays on for the second replay, even though the first picture is already shown.
    expect([waiting(backend), find('.canvas-replay-spinner').checkVisibility()]).toEqual([
      ['replayTraceLog(log, 1)'],
      true,
    ]);
    expect(find('.canvas-replay-stage img').getAttribute('src')).toBe('data:,3');

    backend.answer('Canvas.replayTraceLog', 'No');
    backend.answer('Canvas.getResourceState', 'No');
    expect(find('.canvas-replay-info:not(.hidden)').textContent).toBe('Replay time: -');
    // The visibility property is checked too, so a picture that is hidden but keeps its room also
    // counts as not shown.
    expect(find('.canvas-replay-stage img').checkVisibility({ visibilityProperty: true })).toBe(false);
  });

  test('that is never answered holds up the next only for a while, and changes nothing when it comes late', () => {
    const backend = showTraceLog({ calls: callsOf('---d') });
    for (const name of ['next-step', 'next-step']) step(name);
    vi.advanceTimersByTime(longestWait);
    // Once the wait is over the second replay goes out, although the first still has no answer.
    expect(waiting(backend)).toEqual(['replayTraceLog(log, 3)', 'replayTraceLog(log, 1)']);
    answerReplay(backend, 'data:,3');
    expect(find('.canvas-replay-stage img').getAttribute('src')).toBeNull();
    answerReplay(backend, 'data:,1');
    expect(find('.canvas-replay-stage img').getAttribute('src')).toBe('data:,1');
  });

  test('shows the picture of the context that is chosen when the answer comes', () => {
    const contexts = ['a', 'b', 'b'].map(resourceId => ({ resourceId, description: resourceId }));
    const backend = showTraceLog({ calls: callsOf('d'), contexts });
    answerReplay(backend, 'data:,a');
    const select = find<HTMLSelectElement>('.canvas-replay-controls select');
    expect(select.length).toBe(3);
    choose(select, 'b');
    // The question about "b" is still open when the choice returns to "a", so its answer must not
    // replace the picture of "a". It is kept all the same: choosing "b" again shows it without a
    // new request.
    choose(select, 'a');
    backend.answer('Canvas.getResourceState', { resourceState: { id: 'b', imageURL: 'data:,b' } });
    expect(find('.canvas-replay-stage img').getAttribute('src')).toBe('data:,a');
    choose(select, 'b');
    expect([find('.canvas-replay-stage img').getAttribute('src'), waiting(backend)]).toEqual(['data:,b', []]);
  });
});

describe('resting on an argument', () => {
  // The empty first argument puts the tested one at position 1. The step expands the log so that
  // the call's row is drawn, and the second that passes covers the delay before a popover opens.
  function restOn(argument: object): TestBackend {
    const backend = showTraceLog({ calls: [{ functionName: 'f', arguments: [{}, argument] }] });
    answerReplay(backend);
    step('next-step');
    const element = find('.canvas-profile-view .canvas-call-argument:last-of-type');
    const { x, y } = element.getBoundingClientRect();
    element.dispatchEvent(new MouseEvent('mousemove', { bubbles: true, clientX: x + 1, clientY: y + 1 }));
    vi.advanceTimersByTime(1000);
    return backend;
  }
  const popoverText = () => document.querySelector('.object-popover-value')?.textContent;

  // Enumeration members appear in hexadecimal with at least four digits: 18 gives 0x0012, and
  // 703710 gives the longer 0xABCDE. A plain number opens nothing. A string opens a popover only
  // from 151 characters on, or when it has a line break.
  test.each([
    [{ enumName: 'A', description: '18' }, '0x0012'],
    [{ enumName: 'A', description: '703710' }, '0xABCDE'],
    [{ type: 'number', description: '18' }, undefined],
    [{ type: 'string', description: 'a'.repeat(150) }, undefined],
    [{ type: 'string', description: 'a'.repeat(151) }, `"${'a'.repeat(151)}"`],
    [{ type: 'string', description: 'a\nb' }, '"a\nb"'],
  ])('case %# needs no backend', (argument, text) => {
    restOn(argument);
    expect(popoverText()).toBe(text);
  });

  test.each([true, false])(
    'an object is evaluated, and marked only if the pointer has stayed: %s',
    hasStayed => {
      const backend = restOn({ type: 'object', description: 'Thing' });
      expect(waiting(backend)).toContain('evaluateTraceLogCallArgument(log, 0, 1, popover)');
      // Pressing the mouse elsewhere closes the popover before the value arrives, so the late
      // answer must neither show it nor mark the argument.
      if (!hasStayed)
        find('.canvas-replay-stage').dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
      backend.answer('Canvas.evaluateTraceLogCallArgument', { result: { type: 'string', value: 'thing' } });
      expect(popoverText()).toBe(hasStayed ? '"thing"' : undefined);
      // The first match is the empty argument. A third one exists only when a marked copy was
      // added, and that has to lie on top of the argument.
      const [, original, copy] = [...document.querySelectorAll('.canvas-profile-view .canvas-call-argument')];
      if (hasStayed)
        expect(copy.getBoundingClientRect().x).toBeCloseTo(original.getBoundingClientRect().x, 0);
      else expect(copy).toBeUndefined();
    },
  );
});
