/*
 * Answers the canvas commands with a rehearsed capture. A capture turns the chart's calls into a
 * log, and the later commands find that log by its id to read it in slices, replay it up to a call
 * or look at single values. The map of logs is the shared state. A replay is kept on its log, so
 * the state of a resource can be asked for only after a replay of the same log. Leaving the page
 * drops the logs.
 */
import { reviewsFrame } from '../../recording/home-page/frames.ts';
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { type ChartCall, chartCalls, context, gold } from './chart.ts';
import { argumentPayload, callPayload, statePayload } from './payloads.ts';
import { Replay } from './replay.ts';

interface Log {
  calls: ChartCall[];
  /**
   * True from the start of a capture until it is stopped, also after the second frame has come in.
   */
  alive: boolean;
  /** The canvas as the last replay left it. */
  replay?: Replay;
  cancelNextFrame?: Cancel;
}

/** A capture that runs on sees the chart drawn once more after so many milliseconds, and then it rests. */
const secondFrameAfter = 300;

/** The one canvas of the page: the chart of ratings in the reviews' frame. */
export class CanvasDomain implements Domain {
  #isEnabled = false;
  readonly #logs = new Map<string, Log>();
  #captures = 0;

  readonly commands: Commands = {
    'Canvas.enable': () => {
      this.#isEnabled = true;
      this.#announceContext();
    },
    'Canvas.disable': () => {
      this.#isEnabled = false;
    },
    'Canvas.hasUninstrumentedCanvases': () => ({ result: !this.#isEnabled }),
    'Canvas.captureFrame': () => this.#add({ calls: this.#draw(1), alive: false }),
    'Canvas.startCapturing': () => {
      // Both frames are computed at once, and the log shows the first half. With five bars a frame
      // has 20 calls, so the log holds 20 at first and all 40 once the timer fires.
      const calls = this.#draw(2);
      const log: Log = { calls: calls.slice(0, calls.length / 2), alive: true };
      log.cancelNextFrame = this.page.timers.after(secondFrameAfter, () => {
        log.calls = calls;
      });
      return this.#add(log);
    },
    'Canvas.stopCapturing': ({ traceLogId }) => {
      const log = this.#find(traceLogId);
      // Without this a capture stopped early would still grow by its second frame. A log from a
      // single captured frame has no timer to cancel.
      log.cancelNextFrame?.();
      log.alive = false;
    },
    'Canvas.dropTraceLog': ({ traceLogId }) => {
      this.#logs.delete(traceLogId);
    },
    'Canvas.getTraceLog': ({ traceLogId, startOffset = 0, maxLength = Number.POSITIVE_INFINITY }) => {
      const { calls, alive } = this.#find(traceLogId);
      return {
        traceLog: {
          calls: calls.slice(startOffset, startOffset + maxLength).map(callPayload),
          contexts: [argumentPayload(context)],
          startOffset,
          alive,
          totalAvailableCalls: calls.length,
        },
      };
    },
    'Canvas.replayTraceLog': ({ traceLogId, stepNo }) => {
      const log = this.#find(traceLogId);
      // Counts from zero: step 0 replays one call, and step 19 replays the 20 calls of a whole
      // frame. A number outside the log is refused before the earlier replay is replaced.
      if (!log.calls[stepNo]) refuse('No call with this number');
      const start = performance.now();
      log.replay = new Replay(log.calls.slice(0, stepNo + 1));
      return { resourceState: statePayload(context, log.replay), replayTime: performance.now() - start };
    },
    'Canvas.getResourceState': ({ traceLogId, resourceId }) => {
      const replay = this.#find(traceLogId).replay ?? refuse('Nothing has been replayed');
      const resource = [context, gold].find(({ id }) => id === resourceId);
      return { resourceState: statePayload(resource ?? refuse('No resource with this id'), replay) };
    },
    'Canvas.evaluateTraceLogCallArgument': ({ traceLogId, callIndex, argumentIndex, objectGroup }) => {
      const { values, isWrite } =
        this.#find(traceLogId).calls[callIndex] ?? refuse('No call with this number');
      // A write holds just the one value, so the asked index is ignored for it.
      return { result: this.page.objects.wrap(values[isWrite ? 0 : argumentIndex], objectGroup) };
    },
  };

  constructor(private readonly page: ShopPage) {}

  reloading(stage: LoadStage): void {
    if (stage === 'framed' && this.#isEnabled) this.#announceContext();
    // The removal is reported only if there were logs to remove.
    if (stage !== 'leaving' || !this.#logs.size) return;
    this.#logs.clear();
    this.page.send('Canvas.traceLogsRemoved', {});
  }

  #announceContext(): void {
    this.page.send('Canvas.contextCreated', { frameId: reviewsFrame.id });
  }

  #draw(frames: number): ChartCall[] {
    if (!this.#isEnabled) refuse('Canvases are not instrumented');
    // The running number seeds the bar heights here and names the log in #add, so a capture has to
    // be drawn before it is added.
    return chartCalls(++this.#captures, frames);
  }

  #add(log: Log): { traceLogId: string } {
    const traceLogId = `log:${this.#captures}`;
    this.#logs.set(traceLogId, log);
    return { traceLogId };
  }

  #find(traceLogId: string): Log {
    return this.#logs.get(traceLogId) ?? refuse('No trace log with this id');
  }
}
