/*
 * Plays the phone's side of a canvas capture: starts a recording, answers its commands by hand,
 * and times first the reply that holds the log, then steps back through it.
 */
import { find, showCanvasProfiler } from '../../scrutor/profiles/canvas/testing.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { frameCost, timeNextFrame } from '../frame-cost.ts';

/** In ms of the main thread. The replays answer with the given states in turn, so that each step changes values. */
export async function showAndStep(
  traceLog: string,
  states: object[],
): Promise<{ shown: number; step: number }> {
  const { panel, backend } = showCanvasProfiler();
  panel.toggleRecordButton();
  backend.answer('Canvas.captureFrame', { traceLogId: 'log' });
  // The reply is built as text, so that parsing it belongs to the measured time. Its id is that of
  // the last command sent.
  const reply = `{"id":${backend.commands.pop()!.id},"result":{"traceLog":${traceLog}}}`;
  await timeNextFrame();
  // One round only, as a command is answered once.
  const shown = await frameCost(() => ScrutorBackend.dispatch(reply), 1);

  const replayed = (round: number) =>
    backend.answer('Canvas.replayTraceLog', { resourceState: states[round % states.length], replayTime: 1 });
  // The first replay gets states[1], so that round 0 with states[0] already changes values.
  replayed(1);
  find('.canvas-sidebar-show-hide-button').click();
  const step = await frameCost(round => {
    find('.canvas-replay-prev-step').click();
    replayed(round);
  });
  panel.clearResultsButton.element.click();
  return { shown, step };
}
