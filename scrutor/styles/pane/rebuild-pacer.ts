/** The least time between two rebuilds, in ms. An animated page changes its styles in every frame. */
const rebuildInterval = 250;

/**
 * Keeps a wish for a rebuild until it can be granted. A click needs its target to outlive the press, so nothing
 * is granted while a mouse button is down in one of the watched elements.
 */
export class RebuildPacer {
  private _isWanted = false;
  private _isResting = false;
  private _press: AbortController | undefined;

  /** Whoever makes `_mayRebuild` true again calls `resume`. */
  constructor(
    private readonly _rebuild: () => void,
    private readonly _mayRebuild: () => boolean,
    watchedElements: HTMLElement[],
  ) {
    for (const element of watchedElements) element.addEventListener('pointerdown', () => this._hold(), true);
  }

  get isWanted(): boolean {
    return this._isWanted;
  }

  get isButtonDown(): boolean {
    return Boolean(this._press);
  }

  request(): void {
    this._isWanted = true;
    this.resume();
  }

  /** A rebuild has begun for another reason. */
  forget(): void {
    this._isWanted = false;
  }

  resume(): void {
    if (!this._isWanted || this._isResting || this._press || !this._mayRebuild()) return;
    this._isWanted = false;
    this._isResting = true;
    setTimeout(() => {
      this._isResting = false;
      this.resume();
    }, rebuildInterval);
    this._rebuild();
  }

  private _hold(): void {
    if (this._press) return;
    const press = new AbortController();
    this._press = press;
    const release = ({ buttons }: PointerEvent) => {
      if (buttons) return;
      press.abort();
      this._press = undefined;
      // The click is still to come.
      setTimeout(() => this.resume());
    };
    // A context menu swallows the release; the next move tells of it.
    for (const type of ['pointerup', 'pointercancel', 'pointermove'] as const) {
      window.addEventListener(type, release, { capture: true, signal: press.signal });
    }
  }
}
