import { postTask } from './post-task.ts';

/**
 * How long work runs before the page gets its turn, in ms: half a frame. A garbage collection of 40 ms may fall into
 * any slice, and together they are still no long task.
 */
export const sliceDuration = 8;

/**
 * Runs long work without blocking the page. The work is a generator that yields wherever it may rest; the clock is
 * read at each `yield`, so a loop over cheap steps yields every few hundred of them. The first slice runs at once:
 * short work is done when this returns.
 *
 * Returns what cancels the work; `done` is then never called.
 */
export function runInSlices<Result>(
  work: Iterator<unknown, Result>,
  done?: (result: Result) => void,
): () => void {
  let isCancelled = false;
  const slice = () => {
    const end = performance.now() + sliceDuration;
    while (!isCancelled) {
      const step = work.next();
      if (isCancelled) return;
      if (step.done) return done?.(step.value);
      if (performance.now() >= end) return postTask(slice);
    }
  };
  slice();
  return () => {
    isCancelled = true;
  };
}
