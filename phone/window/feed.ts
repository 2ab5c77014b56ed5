/** The shortest pause between two pushes, whatever the window asks for. */
const shortestInterval = 50;

/** Pushes again and again while the window wants it: at once, then after each pause. */
export class Feed {
  /** A push that takes its time looks here before it sends. */
  isOn = false;
  /** Tells the run that was stopped from the one that followed it. */
  #run = 0;

  constructor(private readonly push: () => void | Promise<void>) {}

  start(interval: number): { result: boolean } {
    this.isOn = true;
    const run = ++this.#run;
    const next = async () => {
      if (run !== this.#run) return;
      await this.push();
      setTimeout(next, Math.max(interval || 1000, shortestInterval));
    };
    setTimeout(next);
    return { result: true };
  }

  stop(): { result: boolean } {
    this.isOn = false;
    this.#run++;
    return { result: true };
  }
}
