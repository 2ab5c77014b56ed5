/** Sends one change, and calls `done` once when it has been answered or when there was nothing to send. */
export type EditStep = (done: () => void) => void;

/** A backend that takes longer to answer, in ms, may never do so. */
export const longestWait = 5000;

/** In ms. A phone that was asleep still does what it was told, and only then answers. After this time it never will. */
export const longestSleep = 600_000;

/**
 * The changes of one field on their way to the backend, one at a time. What a change has to send depends on
 * the reply to the one before (insert a declaration, or overwrite it?), so a step looks at that state when it
 * runs, not when it is given. One that is not answered in time holds up the others no longer.
 *
 * With previews alone it serves any wishes that come faster than they are met, such as those of a moving mouse.
 */
export class EditQueue {
  /** Ends the step that is in flight. */
  private _done: (() => void) | undefined;
  private readonly _steps: EditStep[] = [];
  private _preview: EditStep | undefined;

  constructor(private readonly _longestWait = longestWait) {}

  /** A change that only shows what is being typed. It never runs if anything newer comes while it waits. */
  preview(step: EditStep): void {
    this._preview = step;
    this._runNext();
  }

  /** A change that must not be lost, such as a commit or a cancel. It runs at once if nothing is in flight. */
  enqueue(step: EditStep): void {
    this.dropPreview();
    this._steps.push(step);
    this._runNext();
  }

  /** The preview that waits never runs; a step in flight goes on. */
  dropPreview(): void {
    this._preview = undefined;
  }

  private _runNext(): void {
    if (this._done) return;
    const step = this._steps.shift() ?? this._preview;
    if (!step) return;
    if (step === this._preview) this._preview = undefined;
    const done = () => {
      clearTimeout(timer);
      if (done !== this._done) return;
      this._done = undefined;
      this._runNext();
    };
    this._done = done;
    const timer = setTimeout(done, this._longestWait);
    step(done);
  }
}
