import type { RecordedEvent } from '../../recording/recording.ts';
import type { Commands, Domain, LoadStage } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { tasksUpTo, workFor } from './loading.ts';
import { MainThread, type TimelineOptions } from './main-thread.ts';
import { type Areas, visit } from './visit.ts';
import type { Area, Work } from './work.ts';

/** Milliseconds from one picture of the screen to the next. */
const frameLength = 1000 / 60;

/** What the page does while somebody records it. */
export class TimelineDomain implements Domain {
  #playback: Playback | undefined;

  readonly commands: Commands = {
    'Timeline.start': options => {
      if (this.#playback) return;
      this.#playback = new Playback(this.page, options);
      this.page.send('Timeline.started', { consoleTimeline: false });
    },
    'Timeline.stop': () => {
      if (this.#playback) {
        this.#playback.pause();
        this.#playback = undefined;
        this.page.send('Timeline.stopped', { consoleTimeline: false });
      }
      return { events: [] };
    },
  };

  constructor(private readonly page: ShopPage) {}

  reloading(stage: LoadStage): void {
    this.#playback?.reach(stage);
  }

  /** An exchange of a reload has taken a step. */
  exchanged(event: RecordedEvent): void {
    const work = this.#playback && workFor(event);
    if (work) this.#playback?.run([work]);
  }
}

/** Plays the visit frame by frame on the page's clock, and a load's work in between. */
class Playback {
  readonly #thread: MainThread;
  #areas: Areas;
  #frame = 0;
  /** None while there is no document to draw. */
  #nextFrameAt: number | undefined;
  #cancel: Cancel | undefined;

  constructor(
    private readonly page: ShopPage,
    options: TimelineOptions,
  ) {
    this.#thread = new MainThread(options, record => page.send('Timeline.eventRecorded', { record }));
    this.#areas = this.#findAreas();
    this.#resume();
  }

  pause(): void {
    this.#cancel?.();
    this.#nextFrameAt = undefined;
  }

  reach(stage: LoadStage): void {
    if (stage === 'entered') this.#areas = this.#findAreas();
    if (stage === 'started') this.pause();
    for (const task of tasksUpTo(stage, this.#areas)) this.run(task);
    if (stage === 'parsed') this.#resume();
  }

  run(task: Work[]): void {
    this.#catchUp();
    this.#thread.run(this.#now(), task);
  }

  #resume(): void {
    this.#cancel?.();
    this.#nextFrameAt = Math.max(this.#now(), this.#thread.busyUntil);
    this.#wait();
  }

  #wait(): void {
    this.#cancel = this.page.timers.after(frameLength, () => {
      this.#catchUp();
      this.#wait();
    });
  }

  /** The frames are the same however late the timer comes. */
  #catchUp(): void {
    while (this.#nextFrameAt !== undefined && this.#nextFrameAt <= this.#now()) {
      const time = this.#nextFrameAt;
      const { tasks, drawing } = visit(this.#frame++, this.#areas);
      this.#thread.run(time, [{ type: 'BeginFrame', data: { id: this.#frame } }]);
      for (const task of tasks) this.#thread.run(time, task);
      if (drawing.length) this.#thread.run(time, drawing);
      // A slow frame misses pictures of the screen, and the next one waits for its own.
      this.#nextFrameAt = time + Math.ceil((this.#thread.busyUntil - time) / frameLength) * frameLength;
    }
  }

  #now(): number {
    return this.page.now() * 1000;
  }

  /** Nothing is laid out: the boxes are made up, for a phone's screen. */
  #findAreas(): Areas {
    const area = (selector: string, x: number, y: number, width: number, height: number): Area => ({
      backendNodeId: this.page.document.backendIdOf(selector),
      quad: [x, y, x + width, y, x + width, y + height, x, y + height],
    });
    return {
      body: area('body', 0, 0, 360, 640),
      products: area('#products', 0, 96, 360, 544),
      card: area('.card', 12, 108, 162, 220),
      picture: area('.card img', 33, 120, 120, 120),
      badge: area('#cart', 220, 64, 128, 20),
    };
  }
}
