import { CallbackBarrier } from '../foundation/callback-barrier.ts';
import { briefWait, inTime } from '../foundation/in-time.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { DebuggerPausedDetails } from './paused-details.ts';

/**
 * A page may run an address again with another text, and then pause in either. Calls back once the texts are there
 * that tell them apart, at once when there is nothing to ask for, and without them when they do not come soon.
 */
export function loadRunningTexts(details: DebuggerPausedDetails, callback: () => void): void {
  const missing = new Set(
    details.allCallFrames().flatMap(({ script }) => {
      const runs = Velsor.debuggerModel.scriptsForSourceURL(script.sourceURL);
      if (script.isInlineScript() || runs.length < 2) return [];
      return [script, runs.at(-1)!].filter(run => run.content() === null);
    }),
  );
  if (!missing.size) {
    callback();
    return;
  }
  const barrier = new CallbackBarrier();
  for (const script of missing) script.requestContent(barrier.createCallback());
  barrier.callWhenDone(inTime(callback, callback, briefWait));
}
