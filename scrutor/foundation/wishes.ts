/**
 * A state that is wished for here and granted by the backend, which follows the wishes in their order, may refuse some,
 * and may answer in another order.
 */
export class Wishes<Value> {
  private _latest = 0;
  private _latestGranted = 0;
  private _isLatestRefused = false;

  /** Takes what holds before the first wish. */
  constructor(private _granted: Value) {}

  /** What holds as far as the backend has said. */
  get granted(): Value {
    return this._granted;
  }

  /**
   * Gives the callback for the reply to a new wish. After a refusal `takeBack` gets what holds instead, unless there
   * is a newer wish by then; once more, without a refusal, when an older wish turns out to have been granted.
   */
  callback(value: Value, takeBack: (granted: Value, refusal: string | null) => void) {
    const wish = ++this._latest;
    this._isLatestRefused = false;
    return (error: string | null): void => {
      if (!error && wish > this._latestGranted) {
        this._latestGranted = wish;
        this._granted = value;
      }
      if (error && wish === this._latest) this._isLatestRefused = true;
      if (this._isLatestRefused) takeBack(this._granted, error);
    };
  }
}
