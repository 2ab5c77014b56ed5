/** For wishes that come faster than they are served: one is under way, and of the later ones the newest waits. */
export class OneAtATime<Wish extends object> {
  private _isBusy = false;
  private _waiting: Wish | undefined;

  /** `_serve` calls `done` once, however it has fared. */
  constructor(private readonly _serve: (wish: Wish, done: () => void) => void) {}

  add(wish: Wish): void {
    this._waiting = wish;
    if (!this._isBusy) this._serveWaiting();
  }

  dropWaiting(): void {
    this._waiting = undefined;
  }

  private _serveWaiting(): void {
    const wish = this._waiting;
    this._waiting = undefined;
    this._isBusy = Boolean(wish);
    if (wish) this._serve(wish, () => this._serveWaiting());
  }
}
