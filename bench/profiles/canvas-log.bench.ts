/*
 * Makes the logs and replay states in Node and hands them to the page, so that making them is not
 * measured. Three logs go through the same measure: a small one as the baseline, then two of equal
 * length but different shape, each giving one row for showing and one for stepping.
 */
import { chartCalls, context } from '../../phone/page/canvas/chart.ts';
import { argumentPayload, callPayload, statePayload } from '../../phone/page/canvas/payloads.ts';
import { Replay } from '../../phone/page/canvas/replay.ts';
import { type Stage, timeRow } from '../scene.ts';

/** A long log of canvas calls, as many small frames and as one large one. */
export default async function canvasLog({ inPage }: Stage) {
  const page = inPage<typeof import('./canvas-log.page.ts')>('bench/profiles/canvas-log.page.ts');
  const measure = (frames: number, bars?: number) => {
    const calls = chartCalls(1, frames, bars);
    const traceLog = { calls: calls.map(callPayload), contexts: [argumentPayload(context)] };
    // Two states of one chart, after 4 and after 12 of its calls, so that successive replays
    // differ.
    const states = [4, 12].map(count => statePayload(context, new Replay(chartCalls(1, 1).slice(0, count))));
    // The log goes over as text, which the page puts into a reply as it is.
    return page.showAndStep(JSON.stringify(traceLog), states);
  };
  const small = await measure(2);
  const ms = (duration: number) => `${duration.toFixed(1)} ms`;
  const shapes = { '1,000 frames': await measure(1000), 'one frame': await measure(1, 9995) };
  return Object.entries(shapes).flatMap(([shape, { shown, step }]) => [
    timeRow(
      `20,000 canvas calls in ${shape}, from the reply to the painted log`,
      shown,
      300,
      `${ms(small.shown)} for 40 calls`,
    ),
    {
      what: 'A step in that log, with its replay, picture and sidebar',
      measured: ms(step),
      baseline: `${ms(small.step)} in 40 calls`,
      promise: 'less than 16 ms',
      kept: step < 16,
    },
  ]);
}
