/** Notices that whoever was asked has fallen silent, so that others need not wait for an answer that never comes. */
export class SilenceTimer {
  private _timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly _silent: () => void) {}

  /** To be called with each question and at each sign of life. Then the silence may last so long, in ms. */
  restart(longestSilence: number): void {
    clearTimeout(this._timer);
    this._timer = setTimeout(this._silent, longestSilence);
  }

  stop(): void {
    clearTimeout(this._timer);
  }
}
