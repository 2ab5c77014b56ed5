/** The shortest pause between two pushes, whatever the window asks for. */
const shortestInterval = 50;

/** Pushes again and again while the window wants it: at once, then after each pause. */
export class Feed {
  #timer: NodeJS.Timeout | undefined;
  /** Tells the run that was stopped from the one that followed it. */
  #run = 0;

  constructor(private readonly push: () => void | Promise<void>) {}

  start(interval: number): { result: boolean } {
    this.stop();
    const run = this.#run;
    const pause = Math.max(interval || 1000, shortestInterval);
    const next = async () => {
      await this.push();
      if (run === this.#run) this.#timer = setTimeout(next, pause);
    };
    this.#timer = setTimeout(next);
    return { result: true };
  }

  stop(): { result: boolean } {
    clearTimeout(this.#timer);
    this.#run++;
    return { result: true };
  }
}
