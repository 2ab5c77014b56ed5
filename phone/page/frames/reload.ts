/*
 * Replays one further load of the shop's home page to the window as a timed series of events. The
 * constructor records the whole load in advance and merges the recorded events with the page's own
 * stages into one list, sorted by time. Timers then work through that list as the page's clock
 * advances. Requests that have begun but not ended are tracked along the way, so that abandoning
 * the load can report them as canceled. The map of shown frames is passed in and changed in place.
 */
import type { BodyRecord } from '../../messages.ts';
import { type Frame, mainFrame, reviewsFrame } from '../../recording/home-page/frames.ts';
import { loaderIdOf, recordHomePage } from '../../recording/home-page/loading.ts';
import { Recorder } from '../../recording/recorder.ts';
import { type RecordedEvent, Recording } from '../../recording/recording.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { framePayload, type ShownFrames } from './resources.ts';

interface Step {
  /** On the page's clock. */
  time: number;
  act(): void;
}

/** The share of the time between the two documents' arrival after which the sheets and scripts have been read. */
const parsedAfter = 0.6;

/** One further load of the page, played as time goes by. */
export class Reload {
  readonly #recording: Recording;
  readonly #steps: Step[];
  readonly #unfinished = new Set<string>();
  #cancel: Cancel;

  constructor(
    private readonly page: ShopPage,
    private readonly load: number,
    private readonly shown: ShownFrames,
  ) {
    const recorder = new Recorder(load, new Date(page.now() * 1000), `${load}.`);
    const begin = recorder.time;
    const commits = recordHomePage(recorder, load);
    this.#recording = new Recording(() => recorder.takeLines());

    const entered = commits.get(mainFrame)!;
    const framed = commits.get(reviewsFrame)!;
    // With the main document entered at 10 s and the inner one at 12 s, this is 10 + 2 * 0.6 =
    // 11.2 s.
    const parsed = entered + (framed - entered) * parsedAfter;
    const loaded = this.#recording.endTime;
    // The sort is stable, so steps of equal time keep the order of this list. That keeps the load
    // event behind a recorded event that shares the end time.
    this.#steps = [
      { time: begin, act: () => page.reach('started') },
      { time: entered, act: () => this.#enter() },
      { time: parsed, act: () => this.#parsed(parsed) },
      { time: framed, act: () => this.#framed() },
      ...this.#exchangeSteps(begin),
      { time: loaded, act: () => this.#loaded(loaded) },
    ].sort((a, b) => a.time - b.time);
    this.#cancel = page.timers.after(0, () => this.#play());
  }

  body(requestId: string): BodyRecord | undefined {
    return this.#recording.body(requestId);
  }

  /** Another load takes over: what is under way is cancelled. */
  abandon(): void {
    this.#cancel();
    const timestamp = this.page.now();
    for (const requestId of this.#unfinished)
      this.page.send('Network.loadingFailed', { requestId, timestamp, errorText: '', canceled: true });
  }

  /** A document's exchange ends at the time of its commit, and so just after the frame has navigated. */
  #exchangeSteps(begin: number): Step[] {
    // An event without a timestamp takes the time of the one before it, or the beginning if it is
    // the first: 5.0, none, 5.2 play at 5.0, 5.0, 5.2.
    let time = begin;
    return this.#recording.events.map(event => {
      time = event.params.timestamp ?? time;
      return { time, act: () => this.#report(event) };
    });
  }

  /**
   * Runs whatever is due, then sets a single timer for the next step and keeps its cancel function
   * for `abandon`. The clock counts seconds but timers take milliseconds, hence the factor.
   */
  #play(): void {
    const { page } = this;
    while (this.#steps.length && this.#steps[0].time <= page.now()) this.#steps.shift()!.act();
    if (this.#steps.length)
      this.#cancel = page.timers.after((this.#steps[0].time - page.now()) * 1000, () => this.#play());
  }

  #report({ method, params }: RecordedEvent): void {
    if (method === 'Network.requestWillBeSent') this.#unfinished.add(params.requestId!);
    if (method === 'Network.loadingFinished' || method === 'Network.loadingFailed')
      this.#unfinished.delete(params.requestId!);
    this.page.send(method, params);
    this.page.timeline.exchanged({ method, params });
  }

  #enter(): void {
    // The inner frame is there only if an earlier load got as far as framing it; otherwise there
    // is nothing to detach.
    if (this.shown.delete(reviewsFrame)) this.page.send('Page.frameDetached', { frameId: reviewsFrame.id });
    this.page.reach('leaving');
    this.#navigate(mainFrame);
    this.page.reach('entered');
  }

  #parsed(timestamp: number): void {
    this.page.reach('parsed');
    this.page.send('Page.domContentEventFired', { timestamp });
  }

  #framed(): void {
    this.page.send('Page.frameAttached', { frameId: reviewsFrame.id, parentFrameId: mainFrame.id });
    this.#navigate(reviewsFrame);
    this.page.reach('framed');
  }

  #loaded(timestamp: number): void {
    this.page.reach('loaded');
    this.page.send('Page.loadEventFired', { timestamp });
  }

  #navigate(frame: Frame): void {
    const loaderId = this.page.ownLoader(loaderIdOf(frame, this.load));
    this.shown.set(frame, loaderId);
    this.page.send('Page.frameNavigated', { frame: framePayload(frame, loaderId) });
  }
}
