import type { PressWatch } from './press-watch.ts';

/** The least time between two rebuilds, in ms. An animated page changes its styles in every frame. */
const rebuildInterval = 250;

/** Keeps a wish for a rebuild until it can be granted, which is never under a pressed mouse button. */
export class RebuildPacer {
  private _isWanted = false;
  private _isResting = false;

  /** Whoever makes `_mayRebuild` true again calls `resume`. */
  constructor(
    private readonly _rebuild: () => void,
    private readonly _mayRebuild: () => boolean,
    private readonly _presses: PressWatch,
  ) {}

  get isWanted(): boolean {
    return this._isWanted;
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
    this._presses.afterClick(this._grant);
  }

  private readonly _grant = () => {
    if (!this._isWanted || this._isResting || !this._mayRebuild()) return;
    this._isWanted = false;
    this._isResting = true;
    setTimeout(() => {
      this._isResting = false;
      this.resume();
    }, rebuildInterval);
    this._rebuild();
  };
}
