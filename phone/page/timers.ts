/** Takes a timer back; harmless once it has run. */
export type Cancel = () => void;

/** The timers of one window: none runs after its socket has closed. */
export class Timers {
  readonly #running = new Set<NodeJS.Timeout>();
  #haveEnded = false;

  after(milliseconds: number, action: () => void): Cancel {
    if (this.#haveEnded) return () => {};
    const timer = setTimeout(() => {
      this.#running.delete(timer);
      action();
    }, milliseconds);
    this.#running.add(timer);
    return () => {
      clearTimeout(timer);
      this.#running.delete(timer);
    };
  }

  end(): void {
    this.#haveEnded = true;
    for (const timer of this.#running) clearTimeout(timer);
    this.#running.clear();
  }
}
