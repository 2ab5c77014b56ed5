/*
 * Checks the call stack pane in a real page against a test backend and the debugger model.
 * `showPause` wires the pane to the model in both directions and then pauses, so a click travels
 * from the pane to the model and back to the marked row. The tests read just what is visible, and
 * cover listing and copying, selection, restarting a frame and switching off the asynchronous
 * stacks.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, parseScript, pause, startDebugger } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { CallStackSidebarPane } from './call-stack-sidebar-pane.ts';
import { elementWith, showPane, textsOf } from './testing.ts';

const frame = (functionName: string, line: number) => callFrame('1', line, { functionName });
const row = (text: string) => elementWith(text, '.placard');
const shown = () => textsOf('.call-stack > *');

/** Paused two frames deep, with two stacks that scheduled them; joined to the model as in the panel. */
function showPause() {
  // Set explicitly because the last test switches it off, and before the pane is made because its
  // constructor reads it.
  settings.enableAsyncStackTraces.set(true);
  const backend = startDebugger();
  const model = Velsor.debuggerModel;
  const pane = showPane(new CallStackSidebarPane());
  pane.expand();
  // The listeners have to be in place before `pause`, whose event fills the list.
  model.addEventListener('DebuggerPaused', ({ data }) => pane.update(data.callFrames, data.asyncStackTrace));
  model.addEventListener('CallFrameSelected', ({ data }) => pane.setSelectedCallFrame(data));
  pane.addEventListener('CallFrameSelected', ({ data }) => model.setSelectedCallFrame(data));
  parseScript(backend, '1', 'http://shop.test/cart.js');
  // It has no description, so its header falls back to "[Async Call]".
  const older = { callFrames: [frame('start', 40)] };
  const asyncStackTrace = {
    description: 'setTimeout',
    callFrames: [frame('later', 30)],
    asyncStackTrace: older,
  };
  pause(backend, [frame('total', 9), frame('', 20)], { asyncStackTrace });
  return { backend, pane };
}

test('a pause is listed stack by stack with its status below, and copied as text', () => {
  const { pane } = showPause();
  pane.setStatus('first');
  pane.setStatus('Paused on assertion.');
  // Two frames, two headers with one frame each, and one status line: the second status has
  // replaced the first.
  expect(shown()).toHaveLength(7);
  expect(shown().at(-1)).toBe('Paused on assertion.');

  const copyText = vi.spyOn(ScrutorFrontendHost, 'copyText').mockImplementation(() => {});
  openMenu(row('[Async Call]')).choose('Copy Stack Trace');
  expect(copyText).toHaveBeenCalledWith(`total (cart.js:10)
(anonymous function) (cart.js:21)
[setTimeout]
later (cart.js:31)
[Async Call]
start (cart.js:41)
`);
  // An empty list means paused without frames, while null means running. Both take the status line
  // away.
  pane.update([], null);
  expect(shown()).toEqual([]);
  pane.update(null, null);
  expect(shown()).toEqual(['Not Paused']);
});

test('clicks, arrows and shortcuts select a frame, and a move off the list is not handled', async () => {
  const { pane } = showPause();
  const selected = () => textsOf('.placard.selected > .title');
  const shortcuts: (() => boolean)[] = [];
  pane.registerShortcuts((_keys, handler) => shortcuts.push(() => handler(new KeyboardEvent('keydown'))));
  // This relies on `registerShortcuts` registering the next frame before the previous one.
  const [next, previous] = shortcuts;
  // The selection starts at the top, so going back fails. The entries are evaluated from left to
  // right, so the title is read after the step forward.
  expect([previous(), next(), ...selected()]).toEqual([false, true, '(anonymous function)']);
  await userEvent.click(row('[setTimeout]'));
  expect(selected()).toEqual(['later']);
  // The arrow with Shift has to be ignored: if it moved up from "later", the plain one would only
  // return there instead of reaching "start".
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}{ArrowDown}');
  expect([...selected(), next()]).toEqual(['start', false]);
});

test('only frames of the present stack can be restarted', () => {
  const { backend, pane } = showPause();
  const restarted = vi.fn();
  pane.addEventListener('CallFrameRestarted', ({ data }) => restarted(data.functionName));
  expect(openMenu(row('later')).labels).toEqual(['Copy Stack Trace']);
  openMenu(row('total')).choose('Restart Frame');
  expect(backend.sent('Debugger.restartFrame')[0].params).toEqual({ callFrameId: 'frame-1-9' });
  expect(restarted).toHaveBeenCalledWith('total');
});

test('the box "Async" takes the other stacks away and the selection to the top, and leaves the pane open', async () => {
  const { pane } = showPause();
  // An asynchronous frame is selected first, so that removing its row forces the selection to
  // move.
  row('start').click();
  pane.titleElement.querySelector('input')!.focus();
  await userEvent.keyboard(' ');
  expect(settings.enableAsyncStackTraces.get()).toBe(false);
  // Hidden elements are left out of these texts, so this also proves that the space key did not
  // collapse the pane.
  expect(textsOf('.placard > .title')).toEqual(['total', '(anonymous function)']);
  expect(Velsor.debuggerModel.selectedCallFrame()!.functionName).toBe('total');
});
