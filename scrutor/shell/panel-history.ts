/** Names of the panels shown, in the order shown; no two neighbours are equal. */
export class PanelHistory {
  private readonly _names: string[] = [];
  private _position = -1;
  /** A step back or forward shows a panel, which must not become a new entry. */
  private _isMoving = false;

  push(name: string): void {
    if (this._isMoving) return;
    this._names.length = this._position + 1;
    if (this._names.at(-1) !== name) this._names.push(name);
    this._position = this._names.length - 1;
  }

  /** Goes one step and hands the panel's name to `show`; false at either end. */
  move(step: -1 | 1, show: (name: string) => void): boolean {
    const name = this._names[this._position + step];
    if (name === undefined) return false;
    this._position += step;
    this._isMoving = true;
    try {
      show(name);
    } finally {
      this._isMoving = false;
    }
    return true;
  }
}
