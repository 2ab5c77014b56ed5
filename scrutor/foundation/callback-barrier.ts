/**
 * Runs one callback after a set of asynchronous operations have all reported back. Make every callback
 * before `callWhenDone`, and see that each is called exactly once; a barrier serves one time.
 */
export class CallbackBarrier {
  private _pendingCount = 0;
  private _outgoingCallback?: () => void;

  /** What to hand to an operation; its arguments go on to `userCallback`. */
  createCallback<Arguments extends unknown[]>(
    userCallback?: (...args: Arguments) => void,
  ): (...args: Arguments) => void {
    console.assert(
      !this._outgoingCallback,
      'CallbackBarrier.createCallback() is called after CallbackBarrier.callWhenDone()',
    );
    this._pendingCount++;
    return (...args) => {
      console.assert(this._pendingCount > 0, 'CallbackBarrier: more calls than callbacks');
      userCallback?.(...args);
      if (--this._pendingCount === 0) this._outgoingCallback?.();
    };
  }

  /** At once when nothing is pending. */
  callWhenDone(callback: () => void): void {
    console.assert(!this._outgoingCallback, 'CallbackBarrier.callWhenDone() is called multiple times');
    this._outgoingCallback = callback;
    if (!this._pendingCount) callback();
  }
}
