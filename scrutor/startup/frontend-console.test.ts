/*
 * Runs the message queue on fake timers and the error counter on real frames, with the first test
 * kept ahead of the other because it needs Velsor.console to be unset, which startModels() ends.
 */
import { expect, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { startModels } from '../network/testing.ts';
import type { ScrutorView } from '../shell/scrutor-view.ts';
import { log, showErrorMessage, watchErrorCounts } from './frontend-console.ts';

test('what is said before there is a console stands in it as soon as there is one', () => {
  vi.useFakeTimers();
  const revealViewInDrawer = vi.fn();
  Velsor.scrutorView = { currentPanel() {}, revealViewInDrawer } as unknown as ScrutorView;
  const shown = () =>
    Velsor.console.messages.map(entry => [entry.level, (entry as unknown as { message: string }).message]);
  log('first', 'warning');
  showErrorMessage('second');
  vi.advanceTimersByTime(5000);
  startModels();
  // The console exists now, but the queue is looked at once in 1000 ms, so both messages wait for
  // the tick at 6000.
  expect([shown(), revealViewInDrawer.mock.calls]).toEqual([[], []]);
  vi.advanceTimersByTime(1000);
  const early = [
    ['warning', 'first'],
    ['error', 'second'],
  ];
  expect([shown(), revealViewInDrawer.mock.calls]).toEqual([early, [['console']]]);
  log('third');
  expect(shown()).toEqual([...early, ['debug', 'third']]);
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test('errors that come together are counted once, and none after a clear', async () => {
  startModels();
  const setErrorAndWarningCounts = vi.fn();
  Velsor.scrutorView = { setErrorAndWarningCounts } as unknown as ScrutorView;
  watchErrorCounts();
  for (let count = 0; count < 3; count++) log('broken', 'error');
  await expect.poll(() => setErrorAndWarningCounts.mock.calls).toEqual([[3, 0]]);
  // The clear reports 0, 0 at once; the frame that this message asked for comes later, reads the
  // emptied counts and reports 0, 0 again.
  log('broken', 'error');
  Velsor.console.clearMessages();
  await expect
    .poll(() => setErrorAndWarningCounts.mock.calls.slice(1))
    .toEqual([
      [0, 0],
      [0, 0],
    ]);
});
