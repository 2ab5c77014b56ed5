import { median } from './timing.ts';

/**
 * The main thread's work for a step and for the frame that shows it, in milliseconds: the median of some
 * rounds.
 */
export async function frameCost(step: (round: number) => void, rounds = 11): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; ++round) {
    // Rows near the view follow in the next frames.
    await new Promise(resolve => setTimeout(resolve, 150));
    const frame = timeNextFrame();
    const start = performance.now();
    step(round);
    times.push(performance.now() - start + (await frame));
  }
  return median(times);
}

/** From the frame's first callback to the task behind it: scripts, styles, layout and painting. */
export function timeNextFrame(): Promise<number> {
  return new Promise(resolve => {
    requestAnimationFrame(() => {
      const start = performance.now();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - start);
      port2.postMessage(undefined);
    });
  });
}
